// Documents, Design and Architecture: tiles of the studio's documents, and quick asks to the agent.
import type { StudioDoc } from '../../../shared/channels/studio.ts';
import { type StudioKind, studioDocTitle } from '../../../shared/studio-docs.ts';
import { button } from '../../base/buttons.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { svgIcon } from '../../base/icons.ts';
import { pressOver } from '../../base/press-over.ts';
import { docOf } from '../../base/size-watch.ts';
import { focusKey, keepFocus } from '../../media-kit/keep-focus.ts';
import { mediaNote } from '../../media-kit/menu.ts';
import { planButtonEl } from '../../plan/plan-elements.ts';
import { reopenStudio } from '../../studio/own-chat.ts';
import { STUDIO_KIND_ICON } from '../../studio/studio-icons.ts';
import type { StudioState } from '../../studio/studio-state.ts';
import { loadStudioSheet, studioKinds } from '../../studio/studio-table.ts';
import { mediaShows, mediaState } from '../media-state.ts';
import { mediaPaint, mediaShow, mediaSkeleton, SECTION_OF } from '../media-view.ts';
import type { MediaSection } from '../section-table.ts';
import { counted, listStudio, mediaDocsAsk, titleOf } from './section-parts.ts';

interface DocSection {
  /**
   * Decides which of the studio's documents get a tile in the section. The rest stay in the list
   * and are used by `emptyNote`.
   */
  readonly kinds: readonly StudioKind[];
  /**
   * Ends of text keys: `plan` gives the button `mdoc.ask.plan` and the request `mdoc.prompt.plan`,
   * so a new ask needs both texts.
   */
  readonly asks: readonly string[];
  /** The kind that its own button makes without the agent, and that button's text. */
  readonly makes?: readonly [kind: StudioKind, key: string];
}

/**
 * Keyed by the section's name, which also ends the keys `mdoc.title.` and `mdoc.empty.`. Design
 * holds two kinds, so pages have tiles there as well as their preview under Development.
 */
export const DOC_SECTIONS: Readonly<Record<string, DocSection>> = {
  docs: { kinds: ['doc'], asks: ['plan', 'text', 'list'] },
  design: { kinds: ['design', 'page'], asks: ['system', 'landing', 'page'], makes: ['design', 'mdoc.new'] },
  arch: { kinds: ['arch'], asks: ['house', 'estimate'], makes: ['arch', 'mdoc.newHouse'] },
};

/**
 * Gives the button and the label that leads over to the asks, or nothing at all when `studioKinds`
 * lacks the kind.
 */
function newButton(studio: StudioState, [kind, key]: NonNullable<DocSection['makes']>): HTMLElement[] {
  if (!studioKinds.has(kind)) return [];
  // Serves as the focus key and as the `data-focus` value by which `create` finds the button
  // again. The two must stay the same.
  const name = `new-${kind}`;
  async function create(): Promise<void> {
    const sheet = await loadStudioSheet(kind);
    // The list may have been painted anew meanwhile, with another button.
    const standing = studio.sheet.querySelector<HTMLElement>(`[data-focus="${name}"]`);
    // If the person has left the section during the load, no such button stands any more and
    // nothing is created. A sheet that failed to load or has no `create` is passed over as well.
    if (standing) await sheet?.create?.(studio, standing);
  }
  const made = planButtonEl('btn small primary', `+ ${t(key)}`, t(`${key}Hint`), create);
  return [focusKey(made, name), el('span', 'side-note', t('mdoc.askLabel'))];
}

/**
 * `own` holds the section's documents, among them `doc` itself; it is needed only to find others
 * with the same title.
 */
function tileOf(studio: StudioState, doc: StudioDoc, own: readonly StudioDoc[]): HTMLElement {
  const { kind, name, path } = doc;
  // A copy of a house has its name, too. Only their files tell them apart.
  const hasTwin = own.some((other) => other !== doc && titleOf(other) === titleOf(doc));
  const note = t(`mdoc.kind.${kind}`) + (hasTwin ? ` · ${studioDocTitle(name)}` : '');
  const words = [el('b', 'cut', titleOf(doc)), el('span', 'side-note cut', note)];
  // A click made with the keyboard has a `detail` of 0, one made with the mouse at least 1. Only
  // the former moves the focus, after the document has opened.
  const open = async ({ detail }: MouseEvent) => {
    await reopenStudio(studio, path);
    // The tile is gone: the keyboard goes on from the document's head.
    if (detail === 0) studio.stage.querySelector<HTMLElement>('[role="tab"][aria-selected="true"]')?.focus();
  };
  const tile = button('doc-tile', open, svgIcon(STUDIO_KIND_ICON[kind]), ...words);
  tile.title = path;
  // The path is the key because titles can repeat, and with two equal keys the focus could land on
  // the wrong tile.
  return focusKey(tile, path);
}

/** Whoever asks for a page under "Documents" looks for it there. */
function emptyNote(studio: StudioState): HTMLElement {
  const { section, docs = [], docsError } = mediaState(studio);
  const note = mediaNote(docsError || `${t(`mdoc.empty.${section}`)} ${t('mdoc.otherChats')}`);
  // The section has no documents of its own when this runs, so the last one in the list, if there
  // is one, is of a kind shown elsewhere. The button names it and leads to its section.
  const newest = docs.at(-1);
  if (newest) {
    const other = SECTION_OF[newest.kind];
    const words = { name: titleOf(newest), section: t(`mstudio.sec.${other}`) };
    const show = () => void mediaShow(studio, other);
    note.append(planButtonEl('btn small', t('mdoc.elsewhere', words), '', show));
  }
  return note;
}

/**
 * Builds everything from the state that `reload` has filled; before the first listing `docs` is
 * undefined and counts as empty.
 */
function mediaDocsPaint(studio: StudioState): void {
  const { section, docs = [] } = mediaState(studio);
  // A section without an entry gets no tiles and no asks instead of an exception.
  const { kinds = [], asks = [], makes } = DOC_SECTIONS[section] ?? {};
  const own = docs.filter(({ kind }) => kinds.includes(kind));
  // The plus sign marks the asks only where no button of the section's own makes a document;
  // beside that button, which has the plus itself, they go without.
  const askButton = (k: string) =>
    focusKey(
      planButtonEl('btn small', `${makes ? '' : '+ '}${t(`mdoc.ask.${k}`)}`, t('mdoc.askHint'), () =>
        mediaDocsAsk(studio, k),
      ),
      k,
    );
  const title = el('h2', 'pane-title', counted(t(`mdoc.title.${section}`), own.length));
  const head = el(
    'div',
    'pane-head docs-head',
    title,
    ...(makes ? newButton(studio, makes) : []),
    ...asks.map(askButton),
  );
  const tiles = el('div', 'pane-body', el('div', 'doc-tiles', ...own.map((doc) => tileOf(studio, doc, own))));
  const { main } = mediaSkeleton(studio);
  // The head is replaced along with the tiles, so the focus may be on an ask or on a tile; both
  // carry keys by which it is restored.
  keepFocus(main, () => main.replaceChildren(head, own.length > 0 ? tiles : emptyNote(studio)));
}

export const docsSection: MediaSection = {
  paint: mediaDocsPaint,
  folders: (studio) => [studio.folder],
  async reload(studio) {
    // Remembered before the waits: the answer is painted only if the same section still shows
    // after the listing and after the press.
    const { section } = mediaState(studio);
    if (!(await listStudio(studio))) return;
    // A tile that is being pressed would not get its click.
    await pressOver(docOf(studio.sheet));
    if (mediaShows(studio, section)) mediaPaint(studio);
  },
};
