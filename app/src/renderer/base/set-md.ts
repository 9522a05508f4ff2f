import type { AnswerSource } from '../../shared/chat-records.ts';
import { stripCiteMarkers } from '../../shared/cite-marks.ts';
import { el } from './el.ts';
import { appZoom } from './elements.ts';
import { decorateCodeBlocks, decorateTables } from './md-copy.ts';
import { hydrateMdImages, picturesInPlace } from './md-images.ts';
import { renderMd, roomFor, settledLength, type TableRoom } from './render-md/index.ts';

type Sources = readonly AnswerSource[] | null | undefined;

/**
 * The one way in which markdown gets into the page. A fault in it never escapes: a running turn calls this.
 * `folder`: where a file lies, whose text this is. Its pictures are looked for there first.
 */
export function setMd(
  element: HTMLElement,
  raw: string | null | undefined,
  sources?: Sources,
  folder?: string,
): void {
  grown.delete(element);
  growMd(element, raw && picturesInPlace(raw), sources, folder);
}

interface Grown {
  /** The part that more text can't change; it is drawn once. */
  settled: string;
  last: ChildNode | null;
  /** How much of it stands in no part yet. */
  loose: number;
  readonly sources: Sources;
  readonly folder: string | undefined;
  readonly room: TableRoom;
}

const grown = new WeakMap<HTMLElement, Grown>();

/**
 * A long text stands in parts: the engine lays out only those that can be seen. The first is large, so that a usual
 * answer has none; the others are small enough to be laid out within a frame.
 */
const FIRST_PART = 8000;
const LATER_PART = 1500;
/** For a part that was never laid out. */
const PX_PER_CHAR = 0.3;

/** `setMd` for a text that grows: only its last block is drawn again. */
export function growMd(
  element: HTMLElement,
  raw: string | null | undefined,
  sources?: Sources,
  folder?: string,
): void {
  const text = stripCiteMarkers(raw) ?? '';
  try {
    const known = grown.get(element);
    const goesOn =
      known?.last?.parentNode === element && known.sources === sources && text.startsWith(known.settled);
    const state = goesOn ? known : { settled: '', last: null, loose: 0, sources, folder, room: roomFor('') };
    grown.set(element, state);
    while (element.lastChild && element.lastChild !== state.last) element.lastChild.remove();
    addSettled(element, text, state);
    const rest = text.slice(state.settled.length);
    element.append(drawn(rest, state, { cells: state.room.cells + rest.length }));
  } catch (error) {
    // biome-ignore lint/suspicious/noConsole: seen in the developer tools
    console.error('[setMd] ошибка рендера разметки — показываю обычным текстом:', error);
    grown.delete(element);
    element.textContent = text;
  }
}

function addSettled(element: HTMLElement, text: string, state: Grown): void {
  let isShown = state.loose > 0 && element.isConnected && !element.closest('.is-bg');
  for (;;) {
    const from = state.settled.length;
    const partSize = from === state.loose ? FIRST_PART : LATER_PART;
    const end = settledLength(text, from, partSize);
    if (end === from) return;
    state.room.cells += end - from;
    element.append(drawn(text.slice(from, end), state));
    state.settled = text.slice(0, end);
    state.loose += end - from;
    if (state.loose >= partSize) {
      gatherPart(element, isShown, state.loose * PX_PER_CHAR);
      isShown = false;
      state.loose = 0;
    }
    state.last = element.lastChild;
  }
}

/** What `isShown` keeps its height: a guessed one would move the text under the person's eyes. */
function gatherPart(element: HTMLElement, isShown: boolean, guess: number): void {
  const loose: ChildNode[] = [];
  const isPart = (node: ChildNode) => node instanceof Element && node.classList.contains('md-part');
  for (let node = element.lastChild; node && !isPart(node); node = node.previousSibling) loose.unshift(node);
  const first = loose.find((node) => node instanceof HTMLElement);
  const height =
    isShown && first
      ? (element.getBoundingClientRect().bottom - first.getBoundingClientRect().top) / appZoom()
      : 0;
  const part = element.appendChild(el('div', 'md-part', ...loose));
  part.style.containIntrinsicBlockSize = `auto ${height > 0 ? height : guess}px`;
}

/** Without buttons and pictures: for a preview. */
export function plainMd(
  text: string,
  sources?: Sources,
  room = roomFor(text),
  isOfFile = false,
): DocumentFragment {
  const template = document.createElement('template');
  template.innerHTML = renderMd(text, sources ?? undefined, room, isOfFile);
  return template.content;
}

function drawn(text: string, state: Grown, room = state.room): DocumentFragment {
  const content = plainMd(text, state.sources, room, state.folder !== undefined);
  decorateTables(content);
  decorateCodeBlocks(content);
  hydrateMdImages(content, state.folder);
  return content;
}
