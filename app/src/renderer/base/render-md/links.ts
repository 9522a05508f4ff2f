import type { AnswerSource } from '../../../shared/chat-records.ts';
import { fileRef } from '../../../shared/file-ref.ts';
import { replaceLinks } from '../../../shared/md-marks.ts';
import { t } from '../i18n.ts';
import { fileChipFrom } from './file-chips.ts';
import {
  anchorHtml,
  type Blocks,
  escapeQuotes,
  HTTP_RE,
  holdsPlaceholder,
  keep,
  withoutPlaceholders,
} from './markup.ts';

/** A picture's path may hold blanks and signs that tell code from a file's name elsewhere. */
const PICTURE = /^(?![a-z][\w+.-]*:)[^\n"*?]+\.(?:png|jpe?g|gif|webp|svg)$/i;

/** Takes links and pictures out of an escaped text. Only http and https addresses become real links. */
export function linkifyAnchors(escaped: string, blocks: Blocks): string {
  return replaceLinks(escaped, ({ source, image, text, address }) => {
    if ((!image && !text) || holdsPlaceholder(address)) return source;
    return keep(blocks, linkMarkup(image, text, address));
  });
}

/** Editors write a file's name as an address has it: "%20" for a blank. Signs of the markup stay as they are. */
function fileNameIn(address: string): string {
  try {
    return withoutPlaceholders(address.replace(/(?:%20|%[89a-f][\da-f])+/gi, decodeURIComponent));
  } catch {
    return address;
  }
}

function linkMarkup(image: boolean, text: string, address: string): string {
  if (image && PICTURE.test(address))
    return `<span class="md-img" draggable="true" title="${escapeQuotes(address)}">${text || address.slice(address.lastIndexOf('/') + 1)}</span>`;
  if (image && address.startsWith('data:image/'))
    return `<span class="md-viz md-svg"><img alt="" src="${escapeQuotes(address)}"></span>`;
  const path = fileNameIn(address);
  const file = fileRef(path, true);
  if (file) return fileChipFrom(path, file.name, file.ext, file.lines);
  if (HTTP_RE.test(address)) return anchorHtml(address, text || address);
  return `<span class="md-link" title="${escapeQuotes(path)}">${text || address}</span>`;
}

const BARE_ADDRESS = /(?<![\p{L}\p{N}_])https?:\/\/[^\s\uFFFF"]+/giu;
const ENDS_IN_ENTITY = /&(?:amp|lt|gt);$/;

/** Bare addresses go before emphasis is looked for: they may hold its marks. */
export function linkifyAddresses(escaped: string, blocks: Blocks): string {
  return escaped.replace(BARE_ADDRESS, (found) => {
    const address = withoutTail(found.split(/&[lg]t;/, 1)[0] ?? found);
    const rest = found.slice(address.length);
    return /\/\/./.test(address) ? keep(blocks, anchorHtml(address, address)) + rest : found;
  });
}

/** The sentence's own signs after an address don't belong to it, a bracket only when it was opened before it. */
function withoutTail(address: string): string {
  const count = (sign: string) => address.split(sign).length - 1;
  let extra = count(')') - count('(');
  let end = address.length;
  for (; end > 0; end -= 1) {
    const last = address[end - 1] as string;
    if (last === ')' && extra > 0) extra -= 1;
    else if (
      !/[.,:;!?'*~»”…\]]/.test(last) ||
      (last === ';' && ENDS_IN_ENTITY.test(address.slice(end - 5, end)))
    )
      break;
  }
  return address.slice(0, end);
}

const BRACKETS: Readonly<Record<string, string>> = { '(': '%28', ')': '%29' };
const FOOTNOTE_NOGLUE_RE = /[\s([{«"']/;

/** Footnotes [N] of a search answer become links to its N-th source. */
export function linkifyFootnotes(text: string, sources: readonly AnswerSource[]): string {
  return text.replace(/\[(\d{1,3})\](?!\()/g, (footnote, n: string, at: number) => {
    const url = sources[Number(n) - 1]?.url;
    if (typeof url !== 'string' || !url) return footnote;
    const gap = at > 0 && !FOOTNOTE_NOGLUE_RE.test(text[at - 1] as string) ? ' ' : '';
    const address = url.replace(/[\s()\uFFFF]/g, (sign) => BRACKETS[sign] ?? encodeURIComponent(sign));
    return `${gap}[${footnoteHost(url) || t('sources.footnoteFallback', { n })}](${address})`;
  });
}

function footnoteHost(url: string): string {
  try {
    return new URL(url).hostname.replace(/^www\./i, '');
  } catch {
    return '';
  }
}
