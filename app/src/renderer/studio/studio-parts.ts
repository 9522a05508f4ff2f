// The rail beside a page: its parts in order, each of which can be moved, repeated, removed or given to the agent.
import { button, firstPress } from '../base/buttons.ts';
import { isBegun } from '../base/comment-field.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { svgIcon } from '../base/icons.ts';
import { planButtonEl, planIconBtn } from '../plan/plan-elements.ts';
import { studioCommentField, studioSend } from './own-chat.ts';
import { pageText, parsePage, spelledAs, studioPartName, studioPartsOf, wordsOf } from './page-parts.ts';
import { studioPartsFrame } from './parts-frame.ts';
import { STUDIO_ICON } from './studio-icons.ts';
import { studioSave } from './studio-save.ts';
import type { StudioFile, StudioState } from './studio-state.ts';
import { studioRender, studioWide } from './studio-window.ts';

declare module './studio-state.ts' {
  interface StudioState {
    partsOff?: boolean;
    /** The page's texts are edited in place. */
    partText?: boolean;
    partSel?: number | null;
    /** The parts among which that number was counted. */
    partsCounted?: { readonly path: string; readonly names: readonly string[] };
  }
}

const PART_QUOTE_MAX = 1500;
const STUDIO_PART_ICON = {
  up: ['M12 19V5M6.5 10.5L12 5l5.5 5.5'],
  down: ['M12 5v14M6.5 13.5L12 19l5.5-5.5'],
  dup: ['M9 9h11v11H9z', 'M15 6V4H4v11h2'],
  del: ['M6.5 6.5l11 11M17.5 6.5l-11 11'],
  ai: ['M10 7l1.8 4.7 4.7 1.8-4.7 1.8L10 20l-1.8-4.7-4.7-1.8 4.7-1.8z', 'M18 3.5v5M15.5 6h5'],
};

/** Changes a part of the file's tree, and gives the number of the part to select. */
type Change = (part: Element, at: number, parts: readonly Element[]) => number | null;

const CHANGES = {
  up(part, at, parts) {
    parts[at - 1]?.before(part);
    return at - 1;
  },
  down(part, at, parts) {
    parts[at + 1]?.after(part);
    return at + 1;
  },
  dup(part, at) {
    part.after(part.cloneNode(true));
    return at + 1;
  },
  del(part) {
    part.remove();
    return null;
  },
} satisfies Record<string, Change>;

function countParts(studio: StudioState, f: StudioFile, file: Document): void {
  // Without its number, by which a part without words is called.
  const names = studioPartsOf(file).map((part) => studioPartName(part, 0));
  studio.partsCounted = { path: f.path, names };
}

/** The same part stays selected when an agent or an undo has moved it, or others around it. */
function followSelected(studio: StudioState, f: StudioFile, file: Document): void {
  const { partSel: at, partsCounted: before } = studio;
  countParts(studio, f, file);
  if (typeof at !== 'number' || !before) return;
  const now = studio.partsCounted?.names ?? [];
  const placesIn = (names: readonly string[]) =>
    names.flatMap((name, place) => (name === before.names[at] ? [place] : []));
  const place = placesIn(now)[placesIn(before.names).indexOf(at)];
  const isRenamed = now.length === before.names.length && !before.names.includes(now[at] ?? '');
  studio.partSel = before.path === f.path ? (place ?? (isRenamed ? at : null)) : null;
}

function studioPartsEdit(
  studio: StudioState,
  f: StudioFile,
  at: number,
  count: number,
  change: Change,
): void {
  const file = parsePage(f.text);
  const parts = studioPartsOf(file);
  const part = parts[at];
  // Typing or an earlier press has changed the list since it was drawn: the number may mean another part.
  if (!part || parts.length !== count) studioRender(studio);
  else {
    studio.partSel = change(part, at, parts);
    countParts(studio, f, file);
    void studioSave(studio, f, spelledAs(f.text, pageText(file)), true);
  }
}

function studioPartAsk(studio: StudioState, f: StudioFile, row: HTMLElement, at: number): void {
  const open = row.parentElement?.querySelector('.part-ask');
  const wasHere = open?.previousElementSibling === row;
  open?.remove();
  const part = studioPartsOf(parsePage(f.text))[at];
  if (wasHere || !part) return;
  const place = t('studio.pickQuote', { doc: f.name, tag: part.localName, text: wordsOf(part, 160) });
  const quote = `${place}\n${part.outerHTML.slice(0, PART_QUOTE_MAX)}`;
  const field = Object.assign(studioCommentField(studio, 'part-ask', t('studio.parts.aiPh'), quote), {
    rows: 2,
  });
  row.after(field);
  field.focus();
}

function studioPartRows(
  studio: StudioState,
  f: StudioFile,
  parts: readonly Element[],
  select: (at: number) => void,
) {
  return parts.map((part, at) => {
    const isNeighbour = (other?: Element) => other?.parentNode === part.parentNode;
    const may = {
      up: isNeighbour(parts[at - 1]),
      down: isNeighbour(parts[at + 1]),
      dup: true,
      del: parts.length > 1,
    };
    // The next part comes up under the pointer: the rest of a double click isn't meant for it.
    const tool = (name: keyof typeof STUDIO_PART_ICON, press: () => void) =>
      planIconBtn(
        `part-${name}`,
        svgIcon(STUDIO_PART_ICON[name]),
        t(`studio.parts.${name}`),
        firstPress(press),
      );
    const edits = (['up', 'down', 'dup', 'del'] as const).map((name) =>
      Object.assign(
        tool(name, () => studioPartsEdit(studio, f, at, parts.length, CHANGES[name])),
        { disabled: f.truncated || !may[name] },
      ),
    );
    const title = studioPartName(part, at);
    const name = button(
      'part-name',
      () => select(at),
      el('span', 'side-note', String(at + 1)),
      el('span', 'cut', title),
    );
    const tools = el(
      'div',
      'part-tools',
      ...edits,
      tool('ai', () => studioPartAsk(studio, f, row, at)),
    );
    const row: HTMLElement = el('div', 'part-row', Object.assign(name, { title }), tools);
    return row;
  });
}

function designSystems(studio: StudioState, f: StudioFile): HTMLElement[] {
  const buttons = studio.docs
    .filter(({ kind }) => kind === 'design')
    .map(({ name }) => {
      const text = t('studio.parts.dsAsk', { page: f.name, ds: name });
      const ask = () => {
        studioSend(studio, text);
        // The answer is all that shows that the agent has begun.
        if (studio.wide) studioWide(studio, false);
      };
      return Object.assign(button('menu-row', firstPress(ask), el('span', 'cut', name)), {
        title: t('studio.parts.dsHint'),
      });
    });
  return buttons.length > 0 ? [el('div', 'list-title', t('studio.parts.ds')), ...buttons] : [];
}

const flip = (studio: StudioState, mode: 'partsOff' | 'partText') => () => {
  studio[mode] = !studio[mode];
  // A press in the page either points at a place or puts the cursor there.
  if (studio.partText) studio.pick = false;
  studioRender(studio);
};

function studioPartsRail(
  studio: StudioState,
  f: StudioFile,
  rows: readonly HTMLElement[],
  startTyping: () => void,
): HTMLElement {
  const title = t('studio.parts.title') + (rows.length > 0 ? ` · ${rows.length}` : '');
  const hide = planIconBtn(
    'parts-toggle',
    svgIcon(STUDIO_ICON.prev),
    t('studio.parts.hide'),
    flip(studio, 'partsOff'),
  );
  const textMode = planButtonEl('btn small parts-text', '', t('studio.parts.textHint'), () => {
    if (studio.partText || studio.pick) return flip(studio, 'partText')();
    // A page with photos takes long to load anew, and the first letters would go nowhere.
    studio.partText = true;
    showMode();
    startTyping();
  });
  function showMode(): void {
    const isTyping = Boolean(studio.partText) && !f.truncated;
    textMode.textContent = t(isTyping ? 'studio.parts.textOn' : 'studio.parts.text');
    Object.assign(textMode, { disabled: f.truncated, ariaPressed: String(isTyping) });
  }
  showMode();
  const list = rows.length > 0 ? rows : [el('p', 'side-note', t('studio.parts.none'))];
  return el(
    'aside',
    'pane studio-parts',
    el('div', 'pane-head', el('h2', 'pane-title cut', title), hide),
    el('div', 'pane-body', textMode, el('div', 'parts-list', ...list), ...designSystems(studio, f)),
  );
}

/** A redraw replaces the rail: the new one takes over its place in the list, and the keyboard's focus. */
function keepPlace(studio: StudioState, view: HTMLElement): void {
  const top = studio.sheet.querySelector('.studio-parts .pane-body')?.scrollTop ?? 0;
  const focused = studio.sheet.querySelector('.studio-page :focus')?.className.match(/\bparts?-\w+/)?.[0];
  queueMicrotask(() => {
    view.querySelector('.pane-body')?.scrollTo({ top });
    if (!focused) return;
    const wanted = [
      `.is-selected .${focused}:enabled`,
      `.${focused}:not(.part-row *)`,
      '.is-selected .part-name',
      '.part-name',
    ];
    wanted.flatMap((selector) => view.querySelector<HTMLElement>(selector) ?? [])[0]?.focus();
  });
}

/** `file`: the tree of the page's text. */
export function studioPartsWire(
  studio: StudioState,
  f: StudioFile,
  view: HTMLElement,
  frame: HTMLIFrameElement,
  file: Document,
): void {
  if (studio.partsOff) {
    keepPlace(studio, view);
    view.prepend(
      planButtonEl('btn small parts-toggle', t('studio.parts.title'), '', flip(studio, 'partsOff')),
    );
    return;
  }
  let shown: ReturnType<typeof studioPartsFrame>;
  let rows: readonly HTMLElement[] = [];

  function markRow(): void {
    for (const [each, row] of rows.entries()) {
      row.classList.toggle('is-selected', each === studio.partSel);
      row.firstElementChild?.setAttribute('aria-pressed', String(each === studio.partSel));
    }
  }

  function select(at: number): void {
    studio.partSel = at;
    markRow();
    shown?.outline();
  }

  /** Again whenever another program has changed the page beside it. */
  function drawRail(): void {
    keepPlace(studio, view);
    const begun = studio.sheet.querySelector<HTMLTextAreaElement>('.part-ask');
    const titleOf = (row?: Element | null) => row?.querySelector<HTMLElement>('.part-name')?.title;
    const about = titleOf(begun?.previousElementSibling);
    followSelected(studio, f, file);
    rows = studioPartRows(studio, f, studioPartsOf(file), select);
    markRow();
    view.querySelector('.studio-parts')?.remove();
    view.prepend(studioPartsRail(studio, f, rows, () => shown?.startTyping()));
    // What isn't sent yet stays at its part.
    if (isBegun(begun) && studio.sheet.querySelector('iframe')?.title === f.name)
      (rows.find((row) => titleOf(row) === about) ?? rows[0])?.after(begun);
  }

  drawRail();
  const onPress = (at: number) => {
    select(at);
    rows[at]?.scrollIntoView({ block: 'nearest' });
  };
  frame.addEventListener('load', () => {
    shown = studioPartsFrame(studio, f, frame, file, onPress, drawRail);
    shown?.outline();
  });
}
