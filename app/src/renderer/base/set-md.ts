import { stripCiteMarkers } from '../../shared/cite-marks.ts';
import { decorateCodeBlocks, decorateTables } from './md-copy.ts';
import { renderMd, roomFor, type Source, settledLength, type TableRoom } from './render-md/index.ts';

type Sources = readonly Source[] | null | undefined;

/** The one way in which markdown gets into the page. A fault in it never escapes: a running turn calls this. */
export function setMd(element: HTMLElement, raw: string | null | undefined, sources?: Sources): void {
  grown.delete(element);
  const text = stripCiteMarkers(raw) ?? '';
  safely(element, text, () => element.replaceChildren(drawn(text, sources, roomFor(text))));
}

interface Grown {
  /** The part that more text can't change; it is drawn once. */
  settled: string;
  last: ChildNode | null;
  readonly sources: Sources;
  readonly room: TableRoom;
}

const grown = new WeakMap<HTMLElement, Grown>();

/** `setMd` for a text that grows: only its last block is drawn again. */
export function growMd(element: HTMLElement, raw: string | null | undefined, sources?: Sources): void {
  const text = stripCiteMarkers(raw) ?? '';
  safely(element, text, () => {
    const known = grown.get(element);
    const goesOn =
      known?.last?.parentNode === element && known.sources === sources && text.startsWith(known.settled);
    const state: Grown = goesOn ? known : { settled: '', last: null, sources, room: roomFor('') };
    grown.set(element, state);

    const from = state.settled.length;
    const settled = settledLength(text, from);
    while (element.lastChild && element.lastChild !== state.last) element.lastChild.remove();
    if (settled > from) {
      state.room.cells += settled - from;
      element.append(drawn(text.slice(from, settled), sources, state.room));
      state.settled = text.slice(0, settled);
      state.last = element.lastChild;
    }
    const rest = text.slice(settled);
    element.append(drawn(rest, sources, { cells: state.room.cells + rest.length }));
  });
}

function drawn(text: string, sources: Sources, room: TableRoom): DocumentFragment {
  const template = document.createElement('template');
  template.innerHTML = renderMd(text, sources ?? undefined, room);
  decorateTables(template.content);
  decorateCodeBlocks(template.content);
  return template.content;
}

function safely(element: HTMLElement, text: string, draw: () => void): void {
  try {
    draw();
  } catch (error) {
    // biome-ignore lint/suspicious/noConsole: seen in the developer tools
    console.error('[setMd] ошибка рендера разметки — показываю обычным текстом:', error);
    grown.delete(element);
    element.textContent = text;
  }
}
