// The parts of a page (header, first screen, blocks, footer), and the page's way between text and tree.
import { changedPieces, type Piece } from '../../shared/changed-pieces.ts';
import { mergeText } from '../../shared/merge-text.ts';
import { t } from '../base/i18n.ts';

const PART_SKIP = new Set(['style', 'script', 'link', 'meta', 'title', 'noscript', 'template', 'base']);
const NAMED = new Set(['header', 'footer', 'nav']);
/** The likeliest first. In a page of prose most parts are paragraphs and photos. */
const NAMED_BY = ['h1, h2, h3, h4', 'figcaption, caption', 'p, li, dt, th, td'];
const NAME_MAX = 48;

/** The parser would take a byte order mark for the body's first letter, and drop the doctype and the head behind it. */
const BOM = '\uFEFF';
const hadBom = new WeakSet<Document>();

/** The tree is never shown: nothing in it runs or loads. */
export function parsePage(text: string): Document {
  const page = new DOMParser().parseFromString(text.startsWith(BOM) ? text.slice(1) : text, 'text/html');
  if (text.startsWith(BOM)) hadBom.add(page);
  return page;
}

export const pageText = (page: Document): string =>
  (hadBom.has(page) ? BOM : '') + (page.doctype ? '<!doctype html>\n' : '') + page.documentElement.outerHTML;

/** While somebody types, the text that was saved last is asked for again. A page may hold megabytes of photos. */
let last = { text: '', written: '' };

/** As the page is written after a change in its tree. */
function asWritten(text: string): string {
  if (last.text !== text) last = { text, written: pageText(parsePage(text)) };
  return last.written;
}

/** Lines that are only spelled otherwise stand for each other one by one. */
const byLine = ({ at, go, come }: Piece): Piece[] =>
  go.length === come.length
    ? go.map((line, n) => ({ at: at + n, go: [line], come: come.slice(n, n + 1) }))
    : [{ at, go, come }];

/** Whether the change leaves these lines alone. Of lines that a spelling only puts in between, nobody can tell which come first. */
function areApart(spelling: Piece, change: Piece): boolean {
  const room = spelling.go.length > 0 ? 1 : 0;
  const isBefore = (one: Piece, next: Piece) => one.at + one.go.length < next.at + room;
  return isBefore(spelling, change) || isBefore(change, spelling);
}

/** What comes in before a line goes in last. */
const fromBehind = (one: Piece, other: Piece): number => other.at - one.at || other.go.length - one.go.length;

/**
 * The changed text of a page, where the lines that have stayed are spelled as in the file: an agent looks for those that it
 * wrote, and a saved version shows only what is new.
 */
export function spelledAs(file: string, text: string): string {
  // The tree knows no other ends of lines.
  if (/\r\n/.test(file) && !/(?<!\r)\n/.test(file))
    return spelledAs(file.replaceAll('\r\n', '\n'), text).replaceAll('\n', '\r\n');
  const lines = asWritten(file).split('\n');
  const changes = changedPieces(lines, text.split('\n'));
  const spellings = changedPieces(lines, file.split('\n')).flatMap(byLine);
  const kept = spellings.filter((piece) => changes.every((change) => areApart(piece, change)));
  // A part that only moves, or comes again, is spelled as it was.
  const known = new Map(
    spellings
      .filter(({ go, come }) => go.length === 1 && come.length === 1)
      .map(({ go, come }) => [go[0], come[0]]),
  );
  const moved = changes.map((change) => ({
    ...change,
    come: change.come.map((line) => known.get(line) ?? line),
  }));
  for (const { at, go, come } of [...moved, ...kept].toSorted(fromBehind))
    lines.splice(at, go.length, ...come);
  const spelled = lines.join('\n');
  return asWritten(spelled) === text ? spelled : text;
}

export function mergePage(before: string, own: string, other: string): string | undefined {
  const text = before === other ? own : mergeText(asWritten(before), asWritten(own), asWritten(other));
  return text === undefined ? undefined : spelledAs(other, text);
}

/** On the page they stand apart: two lines, two cells, a figure and what it counts. "<b>W</b>arm" is one word. */
function standApart(one: Element | null, other: Element | null, signs: string): boolean {
  if (one?.matches('sub, sup') || other?.matches('sub, sup')) return false;
  const inner = one === other ? null : other?.contains(one) ? one : one?.contains(other) ? other : null;
  return !inner || inner.textContent.trim().length > 1 || /\d/.test(signs);
}

/** The texts in it with their words, behind a blank where only the page's style parts them from those before. */
function textsIn(part: Element): [text: Text, words: string][] {
  const nodes = part.ownerDocument.createTreeWalker(part, NodeFilter.SHOW_TEXT);
  const found: [Text, string][] = [];
  let end = '';
  for (let last: Element | null = null; nodes.nextNode(); last = nodes.currentNode.parentElement) {
    const text = nodes.currentNode as Text;
    const signs = end + text.data.slice(0, 1);
    const isGlued = /^[\p{L}\p{N}]{2}$/u.test(signs) && standApart(last, text.parentElement, signs);
    found.push([text, (isGlued ? ' ' : '') + text.data]);
    end = text.data.slice(-1) || end;
  }
  return found;
}

export function wordsOf(part: Element | null, max: number): string {
  const texts = part ? textsIn(part) : [];
  const words = texts.map(([, each]) => each).join('');
  return words.replace(/\s+/g, ' ').trim().slice(0, max);
}

/** One break stands between two lines, also where both ask for it. */
const NEXT_LINE = '\v';
/** What parts the words on both sides of an element. */
const BREAKS = [
  ['td, th', ' '],
  ['div, li, tr, dt, dd, caption, figcaption, button, option', NEXT_LINE],
  [
    'p, h1, h2, h3, h4, h5, h6, section, article, header, footer, nav, ul, ol, dl, table, blockquote, pre',
    '\n\n',
  ],
] as const;

/** The words of a page for a letter or a voice-over, without its code and its pictures. */
export function plainPage(text: string): string {
  const page = parsePage(text);
  for (const part of page.querySelectorAll(`${[...PART_SKIP].join()}, svg, [hidden]`)) part.remove();
  for (const [text, each] of textsIn(page.body)) text.data = each.replace(/\s+/g, ' ');
  for (const line of page.querySelectorAll('br')) line.replaceWith('\n');
  for (const [elements, sign] of BREAKS)
    for (const element of page.querySelectorAll(elements)) {
      element.before(sign);
      element.after(sign);
    }
  const words = (page.body.textContent ?? '')
    .replace(/ {2,}/g, ' ')
    .replace(/ ?\v[ \v]*/g, '\n')
    .replace(/ ?\n ?/g, '\n');
  return words.replace(/\n{3,}/g, '\n\n').trim();
}

// By a selector, for in a form a field named "children" hides that property.
const childrenOf = (parent: Element) =>
  [...parent.querySelectorAll(':scope > *')].filter(({ localName }) => !PART_SKIP.has(localName));

/** A wrapper around the whole page is looked through, and the blocks of the main area are parts of their own. */
export function studioPartsOf(page: Document): Element[] {
  let parts = page.body ? childrenOf(page.body) : [];
  while (parts.length === 1 && parts.flatMap(childrenOf).length > 1) parts = parts.flatMap(childrenOf);
  return parts.flatMap((part) =>
    part.localName === 'main' && childrenOf(part).length > 1 ? childrenOf(part) : [part],
  );
}

export function studioPartName(part: Element, at: number): string {
  if (NAMED.has(part.localName)) return t(`studio.part.${part.localName}`);
  const name = NAMED_BY.map((texts) =>
    wordsOf(part.matches(texts) ? part : part.querySelector(texts), NAME_MAX),
  ).find(Boolean);
  const photo = part.matches('img') ? part : part.querySelector('img[alt]');
  const alt = photo?.getAttribute('alt')?.replace(/\s+/g, ' ').trim().slice(0, NAME_MAX);
  // A button has only its own words.
  return name || wordsOf(part, NAME_MAX) || alt || t('studio.part.n', { n: at + 1 });
}
