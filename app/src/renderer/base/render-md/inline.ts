import type { AnswerSource } from '../../../shared/chat-records.ts';
import { BREAK, EMPHASIS, FOOTNOTE, STRONG } from '../../../shared/md-marks.ts';
import { fileChip } from './file-chips.ts';
import { linkifyAddresses, linkifyAnchors, linkifyFootnotes } from './links.ts';
import { anchorHtml, type Blocks, escapeHtml, fill, HTTP_RE, keep } from './markup.ts';

/** The safe markup of a run of text: code first, so that nothing reaches into it, then links, then emphasis. */
export function inlineHtml(text: string, blocks: Blocks, sources?: readonly AnswerSource[]): string {
  const withoutCode = takeCode(text, (code) => keep(blocks, codeMarkup(code)));
  const cited = sources?.length ? linkifyFootnotes(withoutCode, sources) : withoutCode;
  return emphasize(linkify(cited, blocks)).replace(BREAK, '').replaceAll('\n', '<br>');
}

/** The safe markup of a table cell. Without `blocks`, links stay text. */
export function cellInline(raw: string, blocks?: Blocks): string {
  const text = raw.trim();
  if (!/[&<>*_~`[:]/.test(text)) return text;
  const own: Blocks = blocks ?? [];
  const withoutCode = takeCode(text, (code) => keep(own, `<code>${escapeHtml(code)}</code>`));
  const linked = blocks ? linkify(withoutCode, blocks) : escapeHtml(withoutCode);
  const markup = emphasize(linked);
  return blocks ? markup : fill(markup, own);
}

const linkify = (text: string, blocks: Blocks) =>
  linkifyAddresses(linkifyAnchors(escapeHtml(text), blocks), blocks);

const STRONG_UNDERSCORES = /(?<![\p{L}\p{N}_])__(?!\s)([^_]+)(?<!\s)__(?![\p{L}\p{N}_])/gu;

/** What is settled, as agents and people mark it in a list. */
const STRUCK = /~~(?!\s)([^~\n]+(?:~[^~\n]+)*)(?<!\s)~~/g;

/** "35 000 ₽" stays on one line. A row of room numbers must not. */
const SUM = /(?<![\d.,])\d{1,3}(?: \d{3}){1,3}(?!\d)(?: [₽€$֏%])?|\d [₽€$֏%]/g;

const emphasize = (markup: string) =>
  markup
    .replace(STRONG, '<strong>$1</strong>')
    .replace(STRONG_UNDERSCORES, '<strong>$1</strong>')
    .replace(EMPHASIS, '<em>$1</em>')
    .replace(STRUCK, '<s>$1</s>')
    .replace(SUM, '<span class="whole">$&</span>')
    .replace(FOOTNOTE, '<sup>$1$2</sup>');

function codeMarkup(code: string): string {
  const text = code.trim();
  if (HTTP_RE.test(text)) return anchorHtml(escapeHtml(text), escapeHtml(text));
  return fileChip(code) ?? `<code>${escapeHtml(code)}</code>`;
}

/** Replaces what stands between two equal runs of backticks. With only blanks between them they stay as typed. */
function takeCode(text: string, replace: (code: string) => string): string {
  const runs = [...text.matchAll(/`+/g)].map((run) => ({
    at: run.index,
    length: run[0].length,
    partner: -1,
  }));
  const later = new Map<number, number>();
  for (let index = runs.length - 1; index >= 0; index -= 1) {
    const run = runs[index] as (typeof runs)[number];
    run.partner = later.get(run.length) ?? -1;
    later.set(run.length, index);
  }
  let shown = '';
  let done = 0;
  for (let index = 0; index < runs.length; index += 1) {
    const open = runs[index] as (typeof runs)[number];
    const close = runs[open.partner];
    if (!close) continue;
    index = open.partner;
    const code = text.slice(open.at + open.length, close.at);
    if (!code.trim()) continue;
    shown += text.slice(done, open.at) + replace(open.length > 1 ? code.trim() : code);
    done = close.at + close.length;
  }
  return shown + text.slice(done);
}
