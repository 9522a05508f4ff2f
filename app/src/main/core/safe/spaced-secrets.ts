import { allMatches } from './all-matches.ts';

// Secrets that are told by the word before them, with blanks between.
const NAME = '(?:CLAUDE_CODE_OAUTH_TOKEN|\\b(?:GOOGLE|GEMINI)_API_KEY)';
const LEAD = new RegExp(`${NAME}[ \\t]*=[ \\t]*["'\`]?|\\b(Bearer)\\s+`, 'gi');
const LEAD_AT_END = new RegExp(`(?:${NAME}|\\bBearer)$`, 'i');
const LONGEST_LEAD = 'CLAUDE_CODE_OAUTH_TOKEN'.length;

// Code that names where the value comes from holds no secret; neither does a placeholder or a mask.
const VALUE = /(?!(?:process|os|import|Deno)\.)[^\s"'`$<({[=][^\s"'`]*/y;
const TOKEN = /[A-Za-z0-9._~+/=-]+/y;
// "Bearer authentication" is plain speech: a token has a digit or is longer than words are.
const isToken = (run: string) => run.length >= 8 && (/\d/.test(run) || /[A-Za-z]{20}/.test(run));

interface Span {
  readonly start: number;
  readonly end: number;
}

export function spacedSecrets(text: string): Span[] {
  const spans: Span[] = [];
  let covered = 0;
  for (const { 0: lead, 1: bearer, index } of allMatches(text, LEAD)) {
    const start = index + lead.length;
    // A name inside a value that is masked anyway would be read to its end again and again.
    if (start < covered) continue;
    const pattern = bearer ? TOKEN : VALUE;
    pattern.lastIndex = start;
    const run = pattern.exec(text)?.[0];
    if (run === undefined || (bearer && !isToken(run))) continue;
    covered = start + run.length;
    spans.push({ start, end: covered });
  }
  return spans;
}

/** Where a secret's lead begins that ends at `end`, a word's end, and may go on behind it; `end` when there is none. */
export function openLead(text: string, end: number): number {
  const bare = text[end - 1] === '=' ? trimmedEnd(text, end - 1) : end;
  const lead = LEAD_AT_END.exec(text.slice(Math.max(0, bare - LONGEST_LEAD - 1), bare))?.[0];
  if (lead === undefined) return end;
  const isBearer = lead.length === 'Bearer'.length;
  if (isBearer ? bare < end : bare === end && !/^\s*(?:=|$)/.test(text.slice(end))) return end;
  return bare - lead.length;
}

/** `end` without the white space before it. */
export function trimmedEnd(text: string, end: number): number {
  let at = end;
  while (at > 0 && text[at - 1]?.trim() === '') at -= 1;
  return at;
}
