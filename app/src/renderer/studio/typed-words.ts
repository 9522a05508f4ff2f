// Whoever types in a page writes words: what these stand in, such as a link, a button, a price or a card, stays as it is.
import { PHONE } from './typed-links.ts';

/** Stands in an element that has no words left, or the browser would take it away before the new ones are typed. */
export const NO_WORDS = '\u200b';

/** They hold only words, also as the boxes of a row. */
const HOLDS_WORDS = 'a, b, em, i, mark, small, span, strong';
/** These are repeated for a new line. Of a card or a whole section nobody wants a second one. */
const HOLDS_A_LINE = 'p, li, h1, h2, h3, h4, h5, h6, dt, dd, td, th';

const DELETES = /^delete(?:Content|Word|SoftLine|HardLine)/;

const isInline = (element: Element) => getComputedStyle(element).display.startsWith('inline');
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

/** Three clicks select the whole line. On one of several buttons or fields in it they mean its own words. */
function selectWords({ detail, target }: MouseEvent): void {
  const box = (target as Element).closest('a, button, label');
  const isOwn = box?.matches('button, label') || (box && getComputedStyle(box).display !== 'inline');
  const words = box && isOwn ? wordsOf(box) : [];
  const [first, last] = [words[0], words.at(-1)];
  if (detail === 3 && first && last)
    first.ownerDocument.getSelection()?.setBaseAndExtent(first, 0, last, last.length);
}

/** A link in running text ends at its edges; in a menu or on a button there is nothing beside it to go on with. */
function isAlone(link: Element): boolean {
  const isBox = getComputedStyle(link).display !== 'inline';
  const hasWordsBeside = [...(link.parentNode?.childNodes ?? [])].some(
    (node) => node.nodeType === Node.TEXT_NODE && node.nodeValue?.trim(),
  );
  return isBox || !(hasWordsBeside || /^(?:tel|mailto):/i.test(link.getAttribute('href') ?? ''));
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

/** The link that takes words typed over that range, though the browser would put them beside it. */
function linkTaking({ startContainer, startOffset, endOffset }: AbstractRange, words: string) {
  const link = startContainer.parentElement?.closest('a[href]');
  const { nodeValue: text } = startContainer;
  if (!link || !text) return null;
  const isAtStart = startOffset === 0 && link.textContent.startsWith(text);
  const isAtEdge = isAtStart || (endOffset === text.length && link.textContent.endsWith(text));
  if (startOffset === 0 && endOffset === text.length) retyped = link;
  return startOffset < endOffset || (isAtEdge && belongsTo(link, words, isAtStart)) ? link : null;
}

const homeOf = ({ startContainer: at }: AbstractRange) =>
  at.nodeType === Node.TEXT_NODE ? at.parentElement : (at as Element);

/** Where a new line makes another paragraph or list item. */
export function standsInALine(page: Document): boolean {
  const selection = page.getSelection();
  const home = selection?.rangeCount ? homeOf(selection.getRangeAt(0)) : null;
  return Boolean(home && blockOf(home).matches(HOLDS_A_LINE));
}

/** Puts them where the cursor stands, as if they were typed. */
export function typeLines(page: Document, words: string): void {
  const lines = words.replace(/[\r\n]\s*$/, '').split(/[\r\n]+/);
  for (const [at, line] of lines.entries()) {
    if (at > 0) page.execCommand(standsInALine(page) ? 'insertParagraph' : 'insertLineBreak');
    const range = page.getSelection()?.getRangeAt(0);
    const isOneText = range?.startContainer === range?.endContainer;
    const showAddress = hideAddress(range && isOneText ? linkTaking(range, line) : null);
    page.execCommand('insertText', false, line);
    showAddress();
  }
}

/** `page`: a page whose texts are being edited. */
export function keepForms(page: Document): void {
  let showAddress = () => {};
  page.addEventListener('click', (event) => {
    retyped = null;
    selectWords(event);
  });
  page.addEventListener('input', () => showAddress(), true);
  page.addEventListener('beforeinput', (event) => {
    showAddress();
    const { data, inputType, isComposing } = event;
    endWithWords(page, DELETES.test(inputType));
    const selection = page.getSelection();
    if (isComposing || !selection?.anchorNode) return;
    const [range] = selection.isCollapsed ? event.getTargetRanges() : [selection.getRangeAt(0)];
    if (!range) return;
    const { startContainer, startOffset: start, endContainer, endOffset: end } = range;
    const isText = startContainer.nodeType === Node.TEXT_NODE;
    const home = homeOf(range);
    if (inputType === 'insertParagraph' && home && !blockOf(home).matches(HOLDS_A_LINE)) {
      event.preventDefault();
      page.execCommand('insertLineBreak');
    }
    if (!isText || !home) return;
    const text = startContainer as Text;
    const link = home.closest('a[href]');
    if (startContainer !== endContainer) {
      // With all of its words the link would go, too. So the first letter stays until the new ones take its place.
      if (inputType !== 'insertText' || !link?.contains(endContainer) || start === text.length) return;
      selection.setBaseAndExtent(text, start + 1, endContainer, end);
      page.execCommand('delete');
      selection.setBaseAndExtent(text, start, text, start + 1);
      showAddress = hideAddress(link);
      return;
    }

    if (inputType === 'insertText' && data) showAddress = hideAddress(linkTaking(range, data));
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
      if (isEmptied) retyped = link;
      showAddress = hideAddress(link);
      selection.setBaseAndExtent(text, start, text, end);
      page.execCommand('insertText', false, NO_WORDS);
    }
  });
}
