// The one recipe by which the trace, the step memory and the task journal know a call or a target again.
import { sha256Hex } from '../../../../control-core/records/digests.ts';
import { MAX_TARGET_REFS } from '../../../../control-core/reports/execution-trace.ts';
import { isRecord, parseRecord, textOf } from '../../../../shared/values.ts';

/** Claude words the label of a command anew each time. Its timeout stays: waiting longer is another approach. */
export function callInputOf(name: string, input: unknown): unknown {
  if (name !== 'Bash' || !isRecord(input)) return input;
  const { description: _, ...rest } = input;
  return rest;
}

function canonicalArguments(name: string, text: string): string {
  const input = text.trimStart().startsWith('{') ? callInputOf(name, parseRecord(text)) : undefined;
  if (!isRecord(input)) return text;
  const members = Object.keys(input)
    .sort()
    .map((key) => `${JSON.stringify(key)}:${JSON.stringify(input[key])}`);
  return `{${members.join(',')}}`;
}

export function callFingerprint(name: string, argsJson?: unknown): string {
  const text = textOf(argsJson);
  try {
    return sha256Hex(`${name}\0${canonicalArguments(name, text)}`);
  } catch {
    // Nested too deeply to be written again.
    return sha256Hex(`${name}\0${text}`);
  }
}

/** Null when there are too many: a cut list would call a step unrelated whose link lay in the dropped tail. */
export function targetFingerprints(paths: readonly string[]): string[] | null {
  const distinct = [...new Set(paths)];
  return distinct.length > MAX_TARGET_REFS
    ? null
    : distinct.map((path) => callFingerprint('target', path)).sort();
}

/** The non-empty texts of a list, or of a single value. */
export const keysOf = (value: unknown): string[] =>
  (Array.isArray(value) ? value : [value]).filter((key) => textOf(key) !== '');
