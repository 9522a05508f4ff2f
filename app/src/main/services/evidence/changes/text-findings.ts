// The quality look's readers of JSON, style sheets and Markdown, and what they share with the script reader.
import { capped } from '../../../../control-core/reports/counts.ts';
import { DEBT_MARKS } from '../../../../control-core/words/file-kinds.ts';
import { splitAtCode } from '../../../../shared/code-blocks.ts';
import { messageOf } from '../../../../shared/errors.ts';
import { sourceParser } from '../../../core/source-parser.ts';

const MARK = `(?:${DEBT_MARKS.join('|')})[ \\t]*:`;
const DEBT_MARK = new RegExp(`^${MARK}`, 'iu');
/** A cheap test before any comment is looked for. */
export const DEBT_MARK_ANYWHERE = new RegExp(MARK, 'iu');
const COMMENT_LEAD = /^\s*(?:\/{2,}|\/\*+|\*+|<!--)?\s*/;
const CSS_PAIRS: Readonly<Record<string, string>> = { '{': '}', '(': ')', '[': ']' };

export interface StaticFindings {
  readonly syntaxErrors: number;
  readonly errorLine: number | null;
  readonly unusedNames: readonly string[];
  /** Writes into state that another module of the project owns, and those modules. */
  readonly foreignWrites: number;
  readonly foreignSpecs: readonly string[];
  readonly debtMarks: number;
  readonly exportSignature: string;
}

export const textFindings = (
  errors: number,
  errorLine: number | null,
  debtMarks: number,
): StaticFindings => ({
  syntaxErrors: capped(errors),
  errorLine,
  unusedNames: [],
  foreignWrites: 0,
  foreignSpecs: [],
  debtMarks: capped(debtMarks),
  exportSignature: '',
});

/** A mark opens a line of the comment; inside a sentence it is only a word. */
export const carriesDebtMark = (comment: string): boolean =>
  comment.split('\n').some((line) => DEBT_MARK.test(line.replace(COMMENT_LEAD, '')));

/** The line, from 1, of a position. */
export function lineAt(text: string, position: number): number {
  let line = 1;
  for (let at = text.indexOf('\n'); at >= 0 && at < position; at = text.indexOf('\n', at + 1)) line += 1;
  return line;
}

export function cssFindings(text: string): StaticFindings {
  const errors: number[] = [];
  const open: number[] = [];
  let debts = 0;
  for (let at = 0; at < text.length; at += 1) {
    const sign = text.charAt(at);
    if (sign === '/' && text[at + 1] === '*') {
      const end = text.indexOf('*/', at + 2);
      if (end < 0) {
        errors.push(at);
        break;
      }
      if (carriesDebtMark(text.slice(at, end + 2))) debts += 1;
      at = end + 1;
    } else if (sign === '"' || sign === "'") {
      const end = stringEnd(text, at);
      if (text[end] !== sign) errors.push(at);
      at = end;
    } else if (sign === '\\') at += 1;
    else if ('{(['.includes(sign)) open.push(at);
    else if ('})]'.includes(sign) && CSS_PAIRS[text.charAt(open.pop() ?? -1)] !== sign) errors.push(at);
  }
  const count = errors.length + open.length;
  const first = Math.min(errors[0] ?? Infinity, open[0] ?? Infinity);
  return textFindings(count, count > 0 ? lineAt(text, first) : null, debts);
}

function stringEnd(text: string, start: number): number {
  let at = start + 1;
  while (at < text.length && text[at] !== text[start] && text[at] !== '\n') at += text[at] === '\\' ? 2 : 1;
  return at;
}

/** A fence that is never closed swallows the rest of the document: the one fault counted in Markdown. */
export function markdownFindings(text: string): StaticFindings {
  const pieces = splitAtCode(text);
  const open = pieces.length % 2 === 0 ? pieces.at(-1) : undefined;
  let debts = 0;
  for (let at = text.indexOf('<!--'); at >= 0; ) {
    const end = text.indexOf('-->', at + 4);
    if (end < 0) break;
    if (carriesDebtMark(text.slice(at, end))) debts += 1;
    at = text.indexOf('<!--', end + 3);
  }
  return open
    ? textFindings(1, lineAt(text, text.length - open.length), debts)
    : textFindings(0, null, debts);
}

/** The first error of JSON as settings files are written: with comments and trailing commas. */
function settingsFault(text: string): { readonly line: number | null } | undefined {
  const { error } = sourceParser().parseConfigFileTextToJson('settings.json', text);
  return error && { line: error.start === undefined ? null : lineAt(text, error.start) };
}

export function jsonFindings(marked: string): StaticFindings {
  const text = marked.replace(/^\uFEFF/, '');
  try {
    JSON.parse(text);
    return textFindings(0, null, 0);
  } catch (error) {
    const position = /at position (\d+)(?: \(.*\))?$/.exec(messageOf(error))?.[1];
    // Of a wrong word or a missing end the engine tells no position.
    const line = position ? lineAt(text, Number(position)) : settingsFault(text)?.line;
    return textFindings(1, line ?? null, 0);
  }
}

export function lenientJsonFindings(text: string): StaticFindings {
  const strict = jsonFindings(text);
  if (strict.syntaxErrors === 0) return strict;
  const fault = settingsFault(text);
  return fault ? textFindings(1, fault.line, 0) : textFindings(0, null, 0);
}
