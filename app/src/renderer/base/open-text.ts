// What "Select all", "Copy" and "Print" take: the text that the person reads, not the window around it.
import './open-text.css';
import { el } from './el.ts';
import { comingPictures } from './md-images.ts';
import { ownWidth } from './own-width.ts';
import { isMac, isShortcut } from './shortcuts.ts';

const CHAT = '.agent-history';
/** Each is a text by itself. What may stand above the others comes first. */
const TEXTS = ['.file-viewer .viewer-body', '.modal-body', '.plan-sheet-page', CHAT];
/** The chat and the file beside it, once a studio has come forward. */
const BEHIND = '.is-behind, [data-behind]';
/** In an answer: a press opens it beside the chat, and the focus stays here. */
const FILE = '.file-card, .md-file';
const LEFT_OUT =
  'button, .field, svg.ic, .md-file-badge, .answer-foot, .works.collapsed, [hidden], .is-hidden, .is-closed';
/** A design system consists of them. */
const KEPT = '.ds-page';
/** These keep their lines, rows and points apart, also where only some of them are selected. */
const FRAMES = 'pre, .bubble-text, table, ul, ol';
const PARTS = 'td, th, li';
/** A screen draws a chart in fewer points than paper. */
const PICTURE_SCALE = 2;
/** What a letter has room for. */
const LETTER = { width: 640, height: 900 };
/** A4 with the margin that a browser adds: many a poster is made to fill it. */
const POSTER = { width: 810, height: 1139 };
const TITLE_MAX = 60;
/**
 * A foot of our own keeps the browser from printing the page's address. Left to itself, it also leaves out all grounds:
 * a poster would be pale letters on white, and a ticked item would have no tick.
 */
const PAPER =
  '@page { margin: 18mm; @bottom-right { content: counter(page); font: 9pt sans-serif; } } ' +
  ':root { print-color-adjust: exact; }';

const EDITOR = '.prints-as-read';
const drawings = new WeakMap<Element, () => HTMLElement>();
/** Frames that show a web page. The browser itself would print only their first sheet, or the chat beside them. */
const PAGES = '.studio-page iframe, .dev-browser iframe, .viewer-body iframe';
const newest = new WeakMap<Element, () => HTMLIFrameElement>();
/** From a dead disk a picture never comes. */
const PICTURES_WAIT_MS = 10_000;
let isWaiting = false;

/** Who prints from an editor gets its text as it reads: `draw` gives one of TEXTS, which stands beside it meanwhile. */
export function printAsRead(editor: HTMLElement, draw: () => HTMLElement): void {
  editor.classList.add(EDITOR.slice(1));
  drawings.set(editor, draw);
}

function showAsRead(editor: Element, text = drawings.get(editor)?.()): void {
  if (!text) return;
  const focused = editor.ownerDocument.activeElement as HTMLElement | null;
  text.tabIndex = -1;
  editor.after(text);
  text.focus({ preventScroll: true });
  const goOn = () => {
    text.remove();
    focused?.focus({ preventScroll: true });
  };
  editor.ownerDocument.defaultView?.addEventListener('afterprint', goOn, { once: true });
}

const elementAt = (node: Node | null | undefined): Element | null | undefined =>
  node && 'closest' in node ? (node as Element) : node?.parentElement;

/** The one that was pressed last. */
const touchedText = (page: Document): Element | null | undefined =>
  [page.activeElement, page.getSelection()?.anchorNode]
    .map((node) => elementAt(node)?.closest(TEXTS.join()))
    .find((text) => text?.checkVisibility());

/** What was pressed before the studio came forward isn't meant any more. Who pressed a file's name wants that file. */
function pressedText(page: Document): Element | null | undefined {
  const text = touchedText(page);
  return text?.closest(BEHIND) || page.activeElement?.closest(FILE) ? undefined : text;
}

/** It comes before the chat, and before what a studio lies over. */
const isInFront = (text: Element | undefined): boolean => text?.closest(`${CHAT}, ${BEHIND}`) === null;

function shownText(page: Document): Element | undefined {
  const texts = TEXTS.flatMap((selector) => [...page.querySelectorAll(selector)]);
  const shown = texts.filter((text) => text.checkVisibility());
  return shown.find(isInFront) ?? touchedText(page) ?? shown[0];
}

const isUncovered = (element: Element): boolean => !element.closest(BEHIND);

/** Each has its own way onto paper. Where nothing has been pressed, it comes before the chat. */
function editorOrPage(page: Document): Element | undefined {
  const pressed = page.activeElement?.closest(`${EDITOR}, ${PAGES}`);
  if (pressed && isUncovered(pressed)) return pressed;
  const text = shownText(page);
  const place = pressedText(page) ?? (isInFront(text) ? text : page);
  const found = [EDITOR, PAGES].flatMap((selector) => [...(place?.querySelectorAll(selector) ?? [])]);
  const shown = found.filter((each) => each.checkVisibility());
  return shown.find(isUncovered) ?? shown[0];
}

/** A PDF is named by the window's title. Gives the function that brings the old one back. */
function nameWindow(page: Document, name?: string | null): () => void {
  const { title } = page;
  page.title = name?.trim().slice(0, TITLE_MAX) || title;
  return () => {
    page.title = title;
  };
}

/** Its author says what stands around the text: letters to many people aren't numbered by their place in the pile. */
const paperOf = (page: Document): string =>
  page.documentElement.innerHTML.includes('@page') ? PAPER.replace('counter(page)', '""') : PAPER;

/** Such a page has measured its paper itself. */
const NAMES_PAPER = /@page[^{}]*\{[^{}]*\bsize\s*:/;

/**
 * Paper takes only what is in sight: of slides that scroll in their place that would be the first one, and of a poster
 * that is wider than the sheet its left side.
 */
function fitPage(frame: HTMLIFrameElement, page: Document): void {
  const root = page.documentElement;
  const layOut = ({ width, height }: typeof LETTER) =>
    Object.assign(frame.style, { width: `${width}px`, height: `${height}px` });
  layOut(LETTER);
  const hidesSides = [root, page.body].some((each) => /hidden|clip/.test(getComputedStyle(each).overflowX));
  const open: Element[] = [];
  // From the inside out: what is opened makes the elements around it overflow.
  for (const element of [...page.querySelectorAll<HTMLElement>('*')].reverse()) {
    if (element.scrollHeight <= element.clientHeight) continue;
    const { overflowY } = getComputedStyle(element);
    const isOpened = /auto|scroll/.test(overflowY) || open.some((inner) => element.contains(inner));
    if (overflowY === 'visible' || !isOpened) continue;
    element.style.setProperty('overflow', 'visible', 'important');
    open.push(element);
  }
  let zoom = root.clientWidth / root.scrollWidth;
  if (zoom === 1 && root.scrollHeight > LETTER.height) {
    // What fits on one sheet when it is made smaller isn't torn in two.
    layOut(POSTER);
    if (root.scrollHeight <= POSTER.height) zoom = LETTER.width / POSTER.width;
  }
  if (zoom < 1 && !hidesSides && !NAMES_PAPER.test(root.innerHTML)) root.style.zoom = String(zoom);
  frame.removeAttribute('style');
}

/** A frame prints itself sheet by sheet, if it may open a dialog. Its scripts stay forbidden. */
function printPage(shown: HTMLIFrameElement): void {
  const frame = newest.get(shown)?.() ?? (shown.cloneNode() as HTMLIFrameElement);
  frame.setAttribute('sandbox', 'allow-same-origin allow-modals');
  frame.className = 'printed-page';
  frame.addEventListener('load', () => {
    const win = frame.contentWindow;
    const page = frame.contentDocument;
    if (page) fitPage(frame, page);
    // Before the page's own styles, which may want other sheets.
    page?.head.prepend(el('style', '', paperOf(page)));
    const unname = nameWindow(shown.ownerDocument, page?.title || frame.title);
    win?.addEventListener('afterprint', () => {
      frame.remove();
      unname();
    });
    win?.print();
  });
  const { body } = shown.ownerDocument;
  body.querySelector('.printed-page')?.remove();
  body.append(frame);
}

const isPrintKey = (event: KeyboardEvent): boolean =>
  isShortcut(event, 'print') && (isMac() ? event.metaKey : event.ctrlKey);

/** For a page that is edited in its frame: `draw` gives it as it is by now. Its keys reach no window. */
export function printAsWritten(frame: HTMLIFrameElement, draw: () => HTMLIFrameElement): void {
  newest.set(frame, draw);
  frame.contentDocument?.addEventListener('keydown', (event) => {
    if (!isPrintKey(event)) return;
    event.preventDefault();
    printPage(frame);
  });
}

function without(extras: string, copy: HTMLElement): HTMLElement {
  for (const extra of copy.querySelectorAll(extras)) if (!extra.closest(KEPT)) extra.remove();
  return copy;
}

/** Text programs and mails show no SVG. */
function asPng(picture: HTMLImageElement, shownWidth: number): string {
  const width = shownWidth * PICTURE_SCALE;
  const height = (width * picture.naturalHeight) / picture.naturalWidth;
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  canvas.getContext('2d')?.drawImage(picture, 0, 0, width, height);
  return canvas.toDataURL();
}

function selectedPart(range: Range): HTMLElement {
  const part = el('div', '', range.cloneContents());
  const around = elementAt(range.commonAncestorContainer)?.closest(`${FRAMES}, ${PARTS}`);
  if (around?.matches(FRAMES)) {
    const frame = around.cloneNode() as Element;
    frame.append(...part.childNodes);
    part.append(frame);
  }
  for (const words of part.querySelectorAll<HTMLElement>('.bubble-text')) words.style.whiteSpace = 'pre-wrap';
  return part;
}

/** What is typed in a table's fields becomes text, such as the prices of an estimate. The answer is whether there is any. */
function fieldsToText(copy: HTMLElement): boolean {
  const fields = [...copy.querySelectorAll('td .field')];
  for (const field of fields) field.replaceWith(field.querySelector('input')?.value ?? '');
  return fields.length > 0;
}

/** Rows as a spreadsheet takes them, and the lines around the table. */
const inColumns = (copy: HTMLElement): string =>
  [...copy.querySelectorAll<HTMLTableRowElement | HTMLParagraphElement>('tr, p:not(tr p)')]
    .map((line) =>
      'cells' in line
        ? [...line.cells].map((cell) => cell.textContent + '\t'.repeat(cell.colSpan - 1)).join('\t')
        : line.textContent,
    )
    .join('\n');

/** The browser would add the window's own colours: light words, which nobody can read on a white page. */
function copyPlainly(event: ClipboardEvent, page: Document): void {
  const selection = page.getSelection();
  const isField = elementAt(event.target as Node)?.closest('input, textarea');
  if (event.defaultPrevented || isField || !selection || selection.isCollapsed) return;
  const part = selectedPart(selection.getRangeAt(0));
  const hadFields = fieldsToText(part);
  const copy = without(LEFT_OUT, part);
  for (const picture of copy.querySelectorAll<HTMLImageElement>('img[src^="data:image/svg"]')) {
    const shown = [...page.images].find(({ src, complete }) => complete && src === picture.src);
    if (!shown) continue;
    const tallest = (LETTER.height * shown.naturalWidth) / shown.naturalHeight;
    const width = Math.min(ownWidth(shown) ?? LETTER.width, LETTER.width, tallest);
    Object.assign(picture, { src: asPng(shown, width), width });
  }
  event.preventDefault();
  event.clipboardData?.setData('text/plain', hadFields ? inColumns(copy) : String(selection));
  event.clipboardData?.setData('text/html', copy.innerHTML);
}

/** The window lets a wide table scroll. On paper its last columns would be cut off, so all of it gets smaller. */
function fitTables(sheet: HTMLElement): void {
  const asPaper = { display: 'block', position: 'fixed', visibility: 'hidden', width: `${LETTER.width}px` };
  Object.assign(sheet.style, asPaper);
  const tables = [...sheet.querySelectorAll('table')].map((table) => {
    const room = table.parentElement?.clientWidth ?? 0;
    return { table, zoom: room / table.offsetWidth };
  });
  sheet.removeAttribute('style');
  for (const { table, zoom } of tables) if (zoom < 1) table.style.zoom = String(zoom);
}

/** A house brings sheets of its own. */
function putOnPaper(page: Document): void {
  const text = pressedText(page) ?? shownText(page);
  if (!text || page.querySelector('.on-paper')) return;
  const sheet = without(LEFT_OUT, el('div', 'on-paper paper', text.cloneNode(true)));
  sheet.append(el('style', '', PAPER));
  page.body.append(sheet);
  fitTables(sheet);
  const unname = nameWindow(page, sheet.querySelector('h1, .bubble')?.textContent);
  const takeAway = () => {
    sheet.remove();
    unname();
  };
  page.defaultView?.addEventListener('afterprint', takeAway, { once: true });
}

/** False when the browser may print by itself: it waits for no pictures, and knows no sheets of a page in its frame. */
function printOurWay(page: Document): boolean {
  const open = editorOrPage(page);
  if (open?.matches(PAGES)) {
    printPage(open as HTMLIFrameElement);
    return true;
  }
  const drawn = open && drawings.get(open)?.();
  const text = drawn ?? pressedText(page) ?? shownText(page);
  const pictures = text && comingPictures(text);
  if (!pictures) return false;
  if (isWaiting) return true;
  isWaiting = true;
  const waited = new Promise((resolve) => setTimeout(resolve, PICTURES_WAIT_MS));
  void Promise.race([pictures, waited]).then(() => {
    isWaiting = false;
    if (open) showAsRead(open, drawn);
    page.defaultView?.print();
  });
  return true;
}

/** As the keys do, for a button beside the text, the editor or the page in `place`. */
export function printIn(place: HTMLElement): void {
  const shown = place.querySelector<HTMLElement>([PAGES, EDITOR, ...TEXTS].join());
  if (shown?.matches([KEPT, ...TEXTS].join())) shown.tabIndex = -1;
  // Else the chat would be printed, if that was pressed before.
  shown?.focus({ preventScroll: true });
  if (!printOurWay(place.ownerDocument)) place.ownerDocument.defaultView?.print();
}

export function followOpenText(page: Document): void {
  page.addEventListener('selectstart', (event) => {
    // Only "Select all" begins at the page itself, where nothing can be selected by hand.
    const text = event.target === page.body && (pressedText(page) ?? shownText(page));
    if (!text) return;
    event.preventDefault();
    page.getSelection()?.selectAllChildren(text);
  });
  page.addEventListener('copy', (event) => copyPlainly(event, page));
  page.addEventListener('keydown', (event) => {
    // The keys of a separate window reach the main one, too.
    if (!isPrintKey(event) || event.defaultPrevented || event.view !== page.defaultView) return;
    if (printOurWay(page)) event.preventDefault();
  });
  // An editor first shows its text as it reads; the pictures in it come before the next listener is called.
  page.defaultView?.addEventListener('beforeprint', () => {
    const open = editorOrPage(page);
    if (open) showAsRead(open);
  });
  page.defaultView?.addEventListener('beforeprint', () => putOnPaper(page));
}
