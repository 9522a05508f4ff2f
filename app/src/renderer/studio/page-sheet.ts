// A page in its sandbox, and the comment on one place of it.
import { browserButton, needsBrowser } from '../base/browser-button.ts';
import { isBegun } from '../base/comment-field.ts';
import { el } from '../base/el.ts';
import { appZoom } from '../base/elements.ts';
import { t } from '../base/i18n.ts';
import { printAsWritten } from '../base/open-text.ts';
import { pageFrame } from '../base/page-sandbox.ts';
import { studioCommentField } from './own-chat.ts';
import { mergePage, parsePage, wordsOf } from './page-parts.ts';
import { editedFrame } from './page-twin.ts';
import { studioDraw } from './studio-head.ts';
import { studioPartsWire } from './studio-parts.ts';
import type { StudioFile, StudioState } from './studio-state.ts';
import type { StudioSheet } from './studio-table.ts';
import { studioRender } from './studio-window.ts';
import { undoKeysInPage } from './undo-keys.ts';

const MARKER = 'data-vnt-pick';
const FIELD_ROOM = { w: 320, h: 72 };
const EDGE = 8;

function studioPage(studio: StudioState, f: StudioFile): HTMLElement {
  const file = parsePage(f.text);
  // A comment quotes the frame's own markup, which must then hold nothing of the rail's.
  const isPlain = studio.partsOff || studio.pick;
  const frame = isPlain ? pageFrame(f.text, f.name, { isEdited: true }) : editedFrame(file, f.name);
  const view = el('div', `studio-page${studio.phone ? ' is-phone' : ''}`, frame);
  // The old drawing is still in the sheet here, because draw calls this before studioDraw gets the
  // result. Its scroll position carries over only when its title is this file's name; otherwise
  // the page starts at 0.
  const before = studio.sheet.querySelector<HTMLIFrameElement>('.studio-page iframe');
  const isSame = before?.title === f.name;
  let top = isSame ? (before.contentWindow?.scrollY ?? 0) : 0;
  let isMoved = false;
  frame.addEventListener('load', () => {
    const page = frame.contentWindow;
    // On a second load this still runs before the return below, so the reloaded frame is back at
    // the last noted place when the next drawing reads its scrollY.
    page?.scrollTo({ top, behavior: 'instant' });
    // In another window a frame begins anew, with the text that it was made with.
    if (isMoved) return studioRender(studio);
    isMoved = true;
    page?.addEventListener('scroll', () => {
      top = page.scrollY;
    });
    if (studio.pick) studioPickWire(studio, f, view, frame);
    printAsWritten(frame, () => {
      // The last letters are still on their way from the frame into the text.
      void f.flush?.();
      // The text is read at printing, not at load. The flush isn't awaited, but the one set in
      // parts-frame.ts calls its save before its first await, so this line comes after that.
      return pageFrame(f.text, f.name);
    });
    if (frame.contentDocument) undoKeysInPage(studio, frame.contentDocument);
  });
  studioPartsWire(studio, f, view, frame, file);
  // A comment that isn't sent yet goes over to the new drawing.
  const begun = studio.sheet.querySelector<HTMLTextAreaElement>('.studio-pick');
  // append moves the element itself, so its words and position stay. A draft for another file is
  // left behind.
  if (isSame && isBegun(begun)) view.append(begun);
  return view;
}

function studioPickWire(
  studio: StudioState,
  f: StudioFile,
  view: HTMLElement,
  frame: HTMLIFrameElement,
): void {
  const page = frame.contentDocument;
  if (!page?.body) return;
  // A custom property of the window doesn't reach into the frame's document, so the rule gets the
  // colour as a value.
  const accent = getComputedStyle(view).getPropertyValue('--accent');
  const rule = `[${MARKER}]{outline:2px solid ${accent}!important;outline-offset:2px!important;cursor:crosshair!important}`;
  page.head.append(el('style', '', rule));
  const mark = ({ target }: Event) => {
    page.querySelector(`[${MARKER}]`)?.removeAttribute(MARKER);
    // The page's body and root can't be picked: over them the mark goes away, and a click opens no
    // field.
    const element = target === page.body || target === page.documentElement ? undefined : (target as Element);
    element?.setAttribute(MARKER, '');
    return element;
  };
  page.addEventListener('mouseover', mark);
  const pick = (event: Event) => {
    event.preventDefault();
    event.stopPropagation();
    const element = mark(event);
    if (element) studioPickInput(studio, f, view, frame, element);
  };
  // Capturing runs this before the click reaches the elements of the page, so a link is picked
  // instead of followed.
  page.addEventListener('click', pick, true);
}

function studioPickInput(
  studio: StudioState,
  f: StudioFile,
  view: HTMLElement,
  frame: HTMLElement,
  element: Element,
): void {
  const begun = view.querySelector<HTMLTextAreaElement>('.studio-pick');
  // A view holds one field. The old one's value can still be read once it is detached, and moves
  // into the new field, which quotes the new element.
  begun?.remove();
  const copy = element.cloneNode(true) as Element;
  for (const each of [copy, ...copy.querySelectorAll('[data-vnt-part]')])
    for (const marker of [MARKER, 'data-vnt-part']) each.removeAttribute(marker);
  const text = wordsOf(element, 160) || (element.getAttribute('alt') ?? '');
  const place = t('studio.pickQuote', { doc: f.name, tag: element.localName, text });
  const field = studioCommentField(
    studio,
    'studio-pick',
    t('studio.pickPh'),
    `${place}\n${copy.outerHTML.slice(0, 600)}`,
  );
  field.rows = 2;
  field.value = begun?.value ?? '';
  const zoom = appZoom(view.ownerDocument);
  const [outer, inner] = [view.getBoundingClientRect(), frame.getBoundingClientRect()];
  const { left, bottom } = element.getBoundingClientRect();
  // The frame's offset is divided by the zoom, while the element's rectangle already counts in the
  // frame's own pixels. An offset of 25 at zoom 1.25 and a left of 300 give 320, but a view 600
  // wide allows only 600 - 320 = 280. In a view 300 wide the limit is -20, and EDGE then makes it
  // 8.
  const x = Math.min((inner.left - outer.left) / zoom + left, view.clientWidth - FIELD_ROOM.w);
  const y = Math.min((inner.top - outer.top) / zoom + bottom + 6, view.clientHeight - FIELD_ROOM.h);
  Object.assign(field.style, { left: `${Math.max(EDGE, x)}px`, top: `${Math.max(EDGE, y)}px` });
  view.append(field);
  field.focus();
}

export const pageSheet: StudioSheet = {
  draw(studio, f) {
    studioDraw(studio, f, studioPage(studio, f));
    if (!needsBrowser(f.text)) return;
    const way = browserButton(studio.folder, f.path, studio.sheet);
    studio.sheet
      .querySelector('.studio-scroll')
      ?.before(el('div', 'studio-page-note', el('span', '', t('files.viewerPagePart')), way));
  },
  merge: mergePage,
};
