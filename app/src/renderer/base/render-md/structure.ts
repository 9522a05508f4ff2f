import type { AnswerSource } from '../../../shared/chat-records.ts';
import { codeBlock, takeFences } from './fences.ts';
import { inlineHtml } from './inline.ts';
import { type Blocks, isPlaceholder } from './markup.ts';
import { parseTables, type TableRoom } from './tables.ts';

interface Place {
  readonly blocks: Blocks;
  readonly sources: readonly AnswerSource[] | undefined;
  readonly room: TableRoom;
  /** How many lists and quotations stand around it. */
  readonly depth: number;
  readonly quoted: boolean;
  /** In a file a long line goes on in the next one, as programmers write it. In a chat each break is meant. */
  readonly flows: boolean;
}

/** Deeper lists go on at this level, deeper quotations keep their marks. */
const DEEPEST = 8;
/** "**Absent:** Jo", "✅ Paid", "• Two keys", and behind the end of a sentence or an item "– two keys". */
const OWN_LINE = /^(?:\*\*[^*]+:|[•·\u25A0-\u27BF\p{Extended_Pictographic}])/u;
const isLong = (line: string) => line.length > 60;

/**
 * Whether an editor has broken a line of a file here. Those of an address or a verse are shorter, and a paragraph in one line
 * is longer. A short line behind the end of a sentence is a greeting.
 */
function goesOn(line: string, next: string): boolean {
  if (!isLong(line) || line.length > 121 || /[\\\s]$/.test(line) || OWN_LINE.test(next)) return false;
  return !(/[.!?։]$/.test(line) && !isLong(next)) && !(/[.!?։;:]$/.test(line) && /^[–—] /.test(next));
}

// With "s": text copied from elsewhere may hold line signs that end no line here.
const HEADING = /^(#{1,6})\s+(.+)$/s;
export const ITEM = /^( *)([-*]|\d{1,9}[.)])(?:[ \t]+(.*))?$/s;
const TASK = /^\[([xXхХ~ ]?)\]\s+(\S.*)$/s;

/** A README's commands stand four blanks in. So may the first line of a paragraph, which begins like a sentence. */
const CODE = /^ {4,}(?:[a-z$./#{@~<]|[A-Z]{2,}(?![A-Za-z]))/;

/** More than three underscores are a line to write on, as on a worksheet. */
const isDivider = (line: string) =>
  /^ *[-*_]/.test(line) && /^(?:-{3,}|\*{3,}|_{3})$/.test(line.replace(/\s+/g, ''));
const isNumber = (marker: string | undefined) => marker !== '-' && marker !== '*';
const indentOf = (line: string) => line.length - line.trimStart().length;
const deeper = (place: Place): Place => ({ ...place, depth: place.depth + 1 });

/** The markup of a text, with placeholders for what stands in `blocks`. */
export function textMarkup(text: string, place: Place): string {
  const withoutBlocks = parseTables(takeFences(text, place.blocks), place.blocks, place.room);
  // Two blanks at its end say that a line of a file ends there. One of them stays, and is seen nowhere.
  const isMeant = (line: string) => place.flows && /\S {2,}$/.test(line);
  const lines = withoutBlocks.split('\n').map((line) => line.trimEnd() + (isMeant(line) ? ' ' : ''));
  return linesMarkup(
    lines.map((line) => line.replace(/^[ \t]+/, (blank) => blank.replaceAll('\t', '    '))),
    place,
  );
}

function linesMarkup(lines: readonly string[], place: Place): string {
  const inline = (text: string) => inlineHtml(text, place.blocks, place.sources);
  const shown: string[] = [];
  let paragraph: string[] = [];
  const endParagraph = () => {
    const endOf = (line: string, at: number) =>
      place.flows && goesOn(line, paragraph[at + 1] ?? '') ? ' ' : '\n';
    const text = paragraph
      .map((line, at) => line + endOf(line, at))
      .join('')
      .trimEnd();
    if (text) shown.push(`<p>${inline(text)}</p>`);
    paragraph = [];
  };
  for (let at = 0; at < lines.length; ) {
    const line = lines[at] as string;
    const block = blockAt(lines, at, place, paragraph.length > 0);
    if (block || !line) endParagraph();
    else paragraph.push(line.trimStart());
    if (block) shown.push(block.markup);
    at = block?.end ?? at + 1;
  }
  endParagraph();
  return shown.join('');
}

/** What begins at a line and is no paragraph. */
function blockAt(lines: readonly string[], at: number, place: Place, inParagraph: boolean) {
  const line = lines[at] as string;
  if (isDivider(line)) return { markup: '', end: at + 1 };
  if (isPlaceholder(line)) return { markup: line.trim(), end: at + 1 };
  const [, marks, title] = HEADING.exec(line) ?? [];
  if (marks && title) {
    const markup = inlineHtml(title, place.blocks, place.sources);
    return { markup: `<h${marks.length}>${markup}</h${marks.length}>`, end: at + 1 };
  }
  if (line.startsWith('>') && place.depth < DEEPEST) return quotation(lines, at, place);
  const [, , marker, text] = ITEM.exec(line) ?? [];
  // "In\n2024. ..." is a sentence, not a list.
  const beginsList =
    marker && (!inParagraph || (text && (!isNumber(marker) || Number.parseInt(marker, 10) === 1)));
  if (beginsList && place.depth <= DEEPEST) return list(lines, at, place);
  return place.depth === 0 && !inParagraph && CODE.test(line) ? indentedCode(lines, at) : undefined;
}

function indentedCode(lines: readonly string[], from: number) {
  const isCode = (line = '') => line.startsWith('    ') && !isPlaceholder(line);
  let end = from;
  while (isCode(lines[end]) || (lines[end] === '' && isCode(lines[end + 1]))) end += 1;
  return { markup: codeBlock(lines.slice(from, end).join('\n').replace(/^ {4}/gm, '')), end };
}

function quotation(lines: readonly string[], at: number, place: Place) {
  let end = at;
  while (lines[end]?.startsWith('>')) end += 1;
  const quoted = lines.slice(at, end).map((line) => line.replace(/^> ?/, ''));
  const markup = textMarkup(quoted.join('\n'), { ...deeper(place), quoted: true });
  return { markup: `<blockquote>${markup}</blockquote>`, end };
}

/** An item holds the lines indented under it, also after a blank line. */
function list(lines: readonly string[], from: number, place: Place) {
  const [, blank = '', first = ''] = ITEM.exec(lines[from] as string) ?? [];
  const numbered = isNumber(first);
  const items: string[][] = [];
  const numbers: number[] = [];
  let end = from;
  for (; end < lines.length; end += 1) {
    const line = lines[end] as string;
    const indent = indentOf(line);
    const inside = indent > blank.length + 1;
    const [, , marker, text = ''] = (inside && place.depth < DEEPEST ? null : ITEM.exec(line)) ?? [];
    const continues = marker && !isDivider(line) && (inside || isNumber(marker) === numbered);
    if (continues) {
      items.push([text]);
      numbers.push(Number.parseInt(marker, 10));
    } else if (!line || inside)
      items.at(-1)?.push(line.slice(Math.min(indent, blank.length + first.length + 1)));
    else break;
  }
  // Markdown counts by itself where all are "1.".
  const isCounted = !numbered || new Set(numbers).size < numbers.length;
  const shown = items.map((item, at) => {
    const number = numbers[at] as number;
    const isNext = at === 0 || isCounted || number === (numbers[at - 1] as number) + 1;
    return itemMarkup(item, numbered, deeper(place)).replace('<li', isNext ? '<li' : `<li value="${number}"`);
  });
  const [start] = numbers;
  const markup = numbered
    ? `<ol${start === 1 ? '' : ` start="${start}"`}>${shown.join('')}</ol>`
    : `<ul>${shown.join('')}</ul>`;
  return { markup, end };
}

function itemMarkup(lines: readonly string[], numbered: boolean, place: Place): string {
  const [, mark, text] = (numbered || place.quoted ? null : TASK.exec(lines[0] ?? '')) ?? [];
  if (text === undefined) return `<li>${linesMarkup(lines, place).replace(/^<p>([\s\S]*?)<\/p>/, '$1')}</li>`;
  const state = mark === '~' ? ' half' : mark?.trim() ? ' done' : '';
  const box = `<span class="md-task-box${state}">${state === ' done' ? '✓' : ''}</span>`;
  const whole = linesMarkup([text, ...lines.slice(1)], place);
  const [, words = inlineHtml(text, place.blocks, place.sources), rest = linesMarkup(lines.slice(1), place)] =
    /^<p>([\s\S]*?)<\/p>([\s\S]*)$/.exec(whole) ?? [];
  return `<li class="md-task-item"><div class="md-task">${box}<span>${words}</span></div>${rest}</li>`;
}
