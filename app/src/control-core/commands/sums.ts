// `i=$((i+1))`: a sum counts, and runs only what stands in a `$(…)` of its own.

const MAX_NESTED = 4;
const COMMAND = String.raw`\$\((?:[^()\x60]|\([^()\x60]*\))*\)`;
/** A `#` behind a blank would hide the end, and bash then run the rest. */
const TERM = String.raw`[\w\s+*/%<>=!?:,.&|^~[\]-]|(?<=\d)#|\$[\w#]|\$\{(?![^{}]+@\w\})[^{}()\x60'"\\]+\}|${COMMAND}`;
/** Brackets only in pairs: `$((make x); ls)` is no sum. */
const SUM = new RegExp(String.raw`\$\(\(((?:${TERM}|\((?:${TERM}|\((?:${TERM})*\))*\))+)\)\)`, 'g');
const COMMANDS = new RegExp(COMMAND, 'g');

/** The line with a number, or what the sum runs, in place of each sum: `$(($(wc -l < a) + 1))` gives `$(wc -l < a)`. */
export function withoutSums(line: string): string {
  let text = line;
  for (let depth = 0; depth < MAX_NESTED && text.includes('$(('); depth++)
    text = text.replace(SUM, (_, sum: string) => sum.match(COMMANDS)?.join('') ?? '0');
  return text;
}
