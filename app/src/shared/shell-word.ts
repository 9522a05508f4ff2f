const PLAIN = /^[\p{L}\p{N}_./=:@%+,-]+$/u;

/** In double quotes a shell leaves it as it is, also the one into which a person types. */
export const HOLDS_IN_DOUBLE = /^(?:[^"$`\\!]|![ \n=(])*$/;

/** Quoted for a shell, so that the line does exactly what the card allows, and a program in it stays readable. */
export function shellWord(word: string): string {
  if (PLAIN.test(word)) return word;
  if (word.includes("'") && HOLDS_IN_DOUBLE.test(word)) return `"${word}"`;
  return `'${word.replaceAll("'", `'\\''`)}'`;
}
