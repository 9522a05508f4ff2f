// Whoever types in a page writes words: what these stand in, such as a link, a button, a price or a card, stays as it is.
import { isShortcut } from '../base/shortcuts.ts';
import { PHONE } from './typed-links.ts';

/** Stands in an element that has no words left, or the browser would take it away before the new ones are typed. */
export const NO_WORDS = '\u200b';

/** They hold only words, also as the boxes of a row. */
const HOLDS_WORDS = 'a, b, em, i, mark, small, span, strong';
/** These are repeated for a new line. Of a card or a whole section nobody wants a second one. */
const HOLDS_A_LINE = 'p, li, h1, h2, h3, h4, h5, h6, dt, dd, td, th';

const DELETES = /^delete(?:Content|Word|SoftLine|HardLine)/;

const isInline = (element: Element) => getComputedStyle(element).display.startsWith('inline');
const isBox = (link: Element) => getComputedStyle(link).display !== 'inline';
function blockOf(element: Element): Element {
  const parent = isInline(element) ? element.parentElement : null;
  return parent ? blockOf(parent) : element;
}

const wordsOf = (home: Node): Text[] => {
  const texts = (home.ownerDocument ?? document).createTreeWalker(home, NodeFilter.SHOW_TEXT);
  const found: Text[] = [];
  while (texts.nextNode()) if (texts.currentNode.nodeValue?.trim()) found.push(texts.currentNode as Text);
  return found;
};

/** A button or a field's name, which is a text of its own among others in its line. */
function boxAround(element: Element): Element | null {
  const box = element.closest('a, button, label');
  return box && (box.matches('button, label') || isBox(box)) ? box : null;
}

function select(words: readonly Text[]): void {
  const [first, last] = [words[0], words.at(-1)];
  if (first && last)
    first.ownerDocument.getSelection()?.setBaseAndExtent(first, first.data.search(/\S/), last, last.length);
}

/** "Select all" means the text that is being edited: with the whole page a letter would type over forms and tables, too. */
function selectText(event: KeyboardEvent): void {
  const { target, view } = event;
  if (!isShortcut(event, 'selectText') || (target as Element).matches('input, textarea')) return;
  event.preventDefault();
  const home = view && homeIn(view.document);
  if (!home) return;
  const [box, block] = [boxAround(home), blockOf(home)];
  const isOwn = ({ parentElement }: Text) => parentElement && blockOf(parentElement) === block;
  select(box ? wordsOf(box) : wordsOf(block).filter(isOwn));
}

/** A link in running text ends at its edges; in a menu or on a button there is nothing beside it to go on with. */
function isAlone(link: Element): boolean {
  const hasWordsBeside = [...(link.parentNode?.childNodes ?? [])].some(
    (node) => node.nodeType === Node.TEXT_NODE && node.nodeValue?.trim(),
  );
  return isBox(link) || !(hasWordsBeside || /^(?:tel|mailto):/i.test(link.getAttribute('href') ?? ''));
}

/** The link whose words are being typed anew, until the cursor is put elsewhere. */
let retyped: Element | null = null;

function belongsTo(link: Element, words: string, isAtStart: boolean): boolean {
  const isPhone = /^tel:/i.test(link.getAttribute('href') ?? '');
  if (isAlone(link) || (link === retyped && !isPhone)) return true;
  return !isAtStart && (isPhone ? PHONE.test(`${words.replace('+', '')}0`) : words.trim() !== '');
}

const SHOWN = 'img, picture, svg, video, audio, canvas, input, button, select, textarea, hr';

/**
 * Three clicks on a paragraph also select the way into the next block, and typing would pull the picture that begins it
 * into the paragraph. So what is typed over ends with the selected words, unless something else was selected after them.
 */
export function endWithWords(page: Document, isDeleting = false): void {
  const selection = page.getSelection();
  if (!selection || selection.isCollapsed) return;
  const range = selection.getRangeAt(0);
  const { startContainer, startOffset, endContainer, endOffset } = range;
  const texts = page.createTreeWalker(range.commonAncestorContainer, NodeFilter.SHOW_TEXT);
  let last: [Text, number] | undefined;
  while (texts.nextNode()) {
    const text = texts.currentNode as Text;
    if (!range.intersectsNode(text)) continue;
    const end = text === endContainer ? endOffset : text.length;
    if (text.data.slice(text === startContainer ? startOffset : 0, end).trim()) last = [text, end];
  }
  if (!last) {
    // Two clicks beside a line select only the way into the next one.
    const isWay = startContainer !== endContainer && !range.cloneContents().querySelector(SHOWN);
    if (isWay && !isDeleting) selection.collapseToStart();
    return;
  }
  const rest = range.cloneRange();
  rest.setStart(...last);
  if (!rest.cloneContents().querySelector(SHOWN))
    selection.setBaseAndExtent(startContainer, startOffset, ...last);
}

/** At the edges of a link the browser types beside it. One without an address is to it an element like others. */
function hideAddress(link: Element | null): () => void {
  const href = link?.getAttribute('href');
  link?.removeAttribute('href');
  return () => href != null && link?.setAttribute('href', href);
}

const homeOf = ({ startContainer: at }: AbstractRange) =>
  at.nodeType === Node.TEXT_NODE ? at.parentElement : (at as Element);

export function homeIn(page: Document): Element | null {
  const selection = page.getSelection();
  return selection?.rangeCount ? homeOf(selection.getRangeAt(0)) : null;
}

/** Where a new line makes another paragraph or list item. */
export function standsInALine(page: Document): boolean {
  const home = homeIn(page);
  return Boolean(home && blockOf(home).matches(HOLDS_A_LINE));
}

/** The link that takes words typed over that range, though the browser would put them beside it. */
function linkTaking({ startContainer, startOffset, endContainer, endOffset }: AbstractRange, words: string) {
  const link = startContainer.parentElement?.closest('a[href]');
  const { nodeValue: text } = startContainer;
  if (!link || !text || startContainer !== endContainer) return null;
  // The spaces around a link's words may only be those of the file.
  const isFromStart = !text.slice(0, startOffset).trim();
  const isToEnd = !text.slice(endOffset).trim();
  const isAtStart = isFromStart && link.textContent.trimStart().startsWith(text.trimStart());
  const isAtEdge = isAtStart || (isToEnd && link.textContent.trimEnd().endsWith(text.trimEnd()));
  if (isFromStart && isToEnd) retyped = link;
  return startOffset < endOffset || (isAtEdge && belongsTo(link, words, isAtStart)) ? link : null;
}

/** Readies the link in which these words are about to be typed. The answer ends that. */
function openLink(page: Document, words: string): () => void {
  const selection = page.getSelection();
  if (!selection?.rangeCount) return () => {};
  const { startContainer: text, startOffset: start, endContainer, endOffset } = selection.getRangeAt(0);
  const isInLink = text.parentElement?.closest('a[href]')?.contains(endContainer);
  // With all of its words the link would go, too. So the first letter stays until the new ones take its place.
  if (text !== endContainer && isInLink && start < (text.nodeValue?.length ?? 0)) {
    selection.setBaseAndExtent(text, start + 1, endContainer, endOffset);
    page.execCommand('delete');
    selection.setBaseAndExtent(text, start, text, start + 1);
  }
  return hideAddress(linkTaking(selection.getRangeAt(0), words));
}

/** In a button the new line is one of its own, also behind its last word, where the browser would leave it. */
function breakLine(page: Document): void {
  const link = homeIn(page)?.closest('a[href]');
  const closeLink = hideAddress(link && isBox(link) ? link : null);
  if (link && isBox(link)) {
    page.execCommand('insertText', false, NO_WORDS);
    page.getSelection()?.modify('move', 'backward', 'character');
  }
  page.execCommand('insertLineBreak');
  closeLink();
}

/** Puts them where the cursor stands, as if they were typed. */
export function typeLines(page: Document, words: string): void {
  const lines = words.replace(/[\r\n]\s*$/, '').split(/[\r\n]+/);
  for (const [at, line] of lines.entries()) {
    if (at > 0 && standsInALine(page)) page.execCommand('insertParagraph');
    else if (at > 0) breakLine(page);
    const closeLink = openLink(page, line);
    // What holds the old words stays for a letter in their place, but not for several words.
    const first = page.getSelection()?.isCollapsed ? '' : ([...line][0] ?? '');
    if (first) page.execCommand('insertText', false, first);
    page.execCommand('insertText', false, line.slice(first.length));
    closeLink();
  }
}

/** `page`: a page whose texts are being edited. */
export function keepForms(page: Document): void {
  let closeLink = () => {};
  page.addEventListener('click', (event) => {
    retyped = null;
    // Three clicks select the whole line. On one of several buttons or fields in it they mean its own words.
    const box = event.detail === 3 && boxAround(event.target as Element);
    if (box) select(wordsOf(box));
  });
  page.addEventListener('keydown', selectText);
  // An input method writes its letters anew with each key, and the link stays open to them.
  page.addEventListener('compositionstart', () => {
    closeLink();
    endWithWords(page);
    if (!page.getSelection()?.isCollapsed && homeIn(page)?.closest('a')) typeLines(page, NO_WORDS);
    closeLink = openLink(page, 'a');
  });
  page.addEventListener('compositionend', () => closeLink());
  page.addEventListener('input', (event) => (event as InputEvent).isComposing || closeLink(), true);
  page.addEventListener('beforeinput', (event) => {
    const { data, inputType, isComposing } = event;
    if (isComposing) return;
    closeLink();
    endWithWords(page, DELETES.test(inputType));
    const selection = page.getSelection();
    if (!selection?.anchorNode) return;
    if (inputType === 'insertText' && data) {
      if ([...data].length === 1) closeLink = openLink(page, data);
      else {
        event.preventDefault();
        typeLines(page, data);
      }
      return;
    }
    const [range] = selection.isCollapsed ? event.getTargetRanges() : [selection.getRangeAt(0)];
    if (!range) return;
    const { startContainer, startOffset: start, endContainer, endOffset: end } = range;
    const home = homeOf(range);
    if (inputType === 'insertLineBreak' || (inputType === 'insertParagraph' && !standsInALine(page))) {
      event.preventDefault();
      breakLine(page);
    }
    if (startContainer.nodeType !== Node.TEXT_NODE || startContainer !== endContainer || !home) return;
    const text = startContainer as Text;
    if (!DELETES.test(inputType) || !(home.matches(HOLDS_WORDS) || isInline(home))) return;
    if (text.data.slice(start, end) === NO_WORDS) {
      event.preventDefault();
      page.execCommand('delete');
      page.execCommand(inputType.endsWith('Forward') ? 'forwardDelete' : 'delete');
      return;
    }
    const isEmptied = home.textContent === text.data && !text.data.slice(end).trim();
    // The cursor would leave a link or a button with its first letter.
    if (!text.data.slice(0, start).trim() && (isEmptied || home.matches('a, button'))) {
      event.preventDefault();
      const link = home.closest('a[href]');
      if (isEmptied) retyped = link;
      closeLink = hideAddress(link);
      selection.setBaseAndExtent(text, start, text, end);
      page.execCommand('insertText', false, NO_WORDS);
    }
  });
}
