// One proposed change of one file, whichever agent made it, and what the file would be afterwards.
// A change that doesn't fit its file gives null: a guessed text is worse than none.
import { diffDelta, patchedText } from './unified-diff.ts';

interface Replacement {
  readonly oldText: string;
  readonly newText: string;
  readonly replaceAll: boolean;
}

export interface AgentChange {
  readonly kind: 'EDIT' | 'CREATE';
  /** As the agent named it, not resolved. */
  readonly path: string;
  readonly oldTexts: readonly string[] | null;
  /** The farthest old line that a patch reaches. */
  readonly oldLineEnd: number | null;
  /** The whole content, the new pieces or the diff, as `format` says. */
  readonly newText: string;
  readonly format: 'REPLACEMENTS' | 'UNIFIED_DIFF' | 'WHOLE_FILE';
  readonly replacements?: readonly Replacement[];
}

/** What is needed of a change to derive its result. */
export type ChangeForm = {
  readonly [Name in 'oldTexts' | 'newText' | 'format' | 'replacements']?:
    | AgentChange[Name]
    | null
    | undefined;
};

/** At most one is known: the lines that the file gains, or the lines that it will have. */
interface LineChange {
  readonly delta: number | null;
  readonly absolute: number | null;
}

function occurrences(text: string, piece: string): number {
  let count = 0;
  for (let at = text.indexOf(piece); at >= 0; at = text.indexOf(piece, at + piece.length)) count++;
  return count;
}

const lineFeeds = (text: string) => occurrences(text, '\n');

/** A final line feed opens one more, empty line. */
export const lineCountOf = (text: string): number => (text === '' ? 0 : lineFeeds(text) + 1);

/** How often a replacement applies; 0 when its piece is missing, or is not unique where it must be. */
function timesApplied(text: string, { oldText, newText, replaceAll }: Replacement): number {
  if (typeof oldText !== 'string' || oldText === '' || typeof newText !== 'string') return 0;
  if (replaceAll) return occurrences(text, oldText);
  const first = text.indexOf(oldText);
  return first >= 0 && !text.includes(oldText, first + 1) ? 1 : 0;
}

type Replacements = readonly Replacement[] | null | undefined;

/** The text afterwards, and how many lines it has: these are known also where it is too long to be made. */
function afterReplacements(source: unknown, list: Replacements, maxChars = -1) {
  const unknown = { text: null, lines: null };
  if (typeof source !== 'string' || !list?.length) return unknown;
  let text = source;
  let lines = 0;
  for (const [index, replacement] of list.entries()) {
    const times = timesApplied(text, replacement);
    if (times === 0) return unknown;
    const { oldText, newText } = replacement;
    const length = text.length + times * (newText.length - oldText.length);
    lines = length === 0 ? 0 : lineCountOf(text) + times * (lineFeeds(newText) - lineFeeds(oldText));
    // Replacing every occurrence can multiply a text without bound.
    if (length > maxChars) return index === list.length - 1 ? { text: null, lines } : unknown;
    text = text.replaceAll(oldText, () => newText);
  }
  return { text, lines };
}

const isReplacing = (change: ChangeForm) =>
  change.format === 'REPLACEMENTS' || Array.isArray(change.oldTexts);

function replacementsOf({ replacements, oldTexts }: ChangeForm, newText: string): Replacements {
  return (
    replacements ??
    (oldTexts?.length === 1 ? oldTexts.map((oldText) => ({ oldText, newText, replaceAll: false })) : null)
  );
}

/** `source` is the empty text for a new file. */
export function resultingText(
  change: ChangeForm | null | undefined,
  source: unknown,
  maxChars?: number,
): string | null {
  if (typeof change?.newText !== 'string') return null;
  if (isReplacing(change))
    return afterReplacements(source, replacementsOf(change, change.newText), maxChars).text;
  if (change.format === 'UNIFIED_DIFF') return patchedText(source, change.newText);
  return change.format === 'WHOLE_FILE' ? change.newText : null;
}

export function lineChange(
  change: ChangeForm | null | undefined,
  source?: unknown,
  maxChars?: number,
): LineChange {
  if (typeof change?.newText !== 'string') return { delta: null, absolute: null };
  const { format, newText } = change;
  if (isReplacing(change)) {
    const { lines } = afterReplacements(source, replacementsOf(change, newText), maxChars);
    return { delta: null, absolute: lines };
  }
  return {
    delta: format === 'UNIFIED_DIFF' ? diffDelta(newText) : null,
    absolute: format === 'WHOLE_FILE' ? lineCountOf(newText) : null,
  };
}
