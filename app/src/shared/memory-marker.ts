import { nextOf } from './next-of.ts';

// An agent asks to remember or forget something by a marker in its answer. The person never sees one.
const REMEMBER = '⟦ПАМЯТЬ:';
const FORGET = '⟦ЗАБЫТЬ:';

interface MemoryMarkers {
  readonly clean: string;
  readonly facts: readonly string[];
  readonly forgets: readonly string[];
}

export function parseMarkers(raw: unknown): MemoryMarkers {
  const text = typeof raw === 'string' ? raw : '';
  const facts: string[] = [];
  const forgets: string[] = [];
  const cut = cutMarkers(cutMarkers(text, REMEMBER, facts), FORGET, forgets);
  const clean =
    facts.length + forgets.length === 0
      ? text
      : cut
          .replace(/[⟦⟧]/g, '')
          .replace(/(?<![ \t])[ \t]+\n/g, '\n')
          .replace(/\n{3,}/g, '\n\n')
          .trim();
  return { clean, facts, forgets };
}

export const stripMemoryMarkers = (raw: unknown): string => parseMarkers(raw).clean;

/** A marker ends at the first closing bracket, on the line where its words begin. */
function cutMarkers(text: string, opening: string, found: string[]): string {
  const closing = nextOf(text, /⟧/);
  const lineEnd = nextOf(text, /[\n\r\u2028\u2029]/);
  let shown = '';
  let done = 0;
  for (let at = text.indexOf(opening); at !== -1; at = text.indexOf(opening, Math.max(done, at + 1))) {
    const colon = at + opening.length;
    let start = colon;
    while (/\s/.test(text[start] ?? '')) start += 1;
    // "⟦ПАМЯТЬ:⟧" holds nothing: it is no marker.
    const end = closing(start === colon ? start + 1 : start);
    if (end > lineEnd(start) || end === Number.POSITIVE_INFINITY) continue;
    found.push(text.slice(start, end).trim());
    shown += text.slice(done, at);
    done = end + (text[end + 1] === ' ' ? 2 : 1);
  }
  return shown + text.slice(done);
}

/** Hides a marker at the very end of a growing answer, whole or still being written. */
export function stripTrailingMemoryMarker(raw?: string | null): string {
  const text = raw ?? '';
  const from = text.lastIndexOf('⟧', text.length - 2) + 1;
  for (let at = text.indexOf('⟦', from); at !== -1; at = text.indexOf('⟦', at + 1)) {
    if (!['⟦ПАМЯТЬ', '⟦ЗАБЫТЬ'].some((opening) => beginsWith(text, at, opening))) continue;
    let end = at;
    while (text[end - 1] === '\n') end -= 1;
    return text.slice(0, end);
  }
  return text;
}

const beginsWith = (text: string, at: number, opening: string) =>
  text.startsWith(opening, at) || opening.startsWith(text.slice(at, at + opening.length + 1));
