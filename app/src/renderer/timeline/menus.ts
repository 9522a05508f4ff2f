// The menus that offer the studio's files, and the menu of a block.
import { pictureName } from '../../shared/media/photo.ts';
import { cutFind } from '../../shared/montage/lanes.ts';
import { cutLayout, NEAR } from '../../shared/montage/layout.ts';
import type { BinItem } from '../../shared/montage/put.ts';
import {
  type CutItem,
  isCaption,
  isClip,
  type PhotoFile,
  type Selection,
  type VideoFile,
} from '../../shared/montage/record.ts';
import { cutSelect, cutSelPress, selectedItems, vtlIsSel } from '../../shared/montage/selection.ts';
import { cutReplace } from '../../shared/montage/tracks.ts';
import { videoVoiceKind } from '../../shared/montage/used-files.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { mediaMenu, mediaMenuClose, mediaMenuItem, mediaMenuSep } from '../media-kit/menu.ts';
import { lengthTime } from '../media-kit/sound-wav.ts';
import { speakerOf } from '../media-kit/speaker.ts';
import {
  vtlGroup,
  vtlLinkSel,
  vtlOffSel,
  vtlPut,
  vtlPutAll,
  vtlRemoveSel,
  vtlSoundImport,
} from './actions.ts';
import { photoAddress } from './frames.ts';
import type { TimelineHost } from './host.ts';
import { dotted } from './names.ts';
import { zoomOf } from './pointer.ts';
import { keyOf } from './shortcuts.ts';
import { picked, vtlEdit } from './view.ts';

/**
 * Builds menus as lists of plain row values that one function draws. Rows come from the studio's
 * videos, photos and sounds, or from the actions for one item, and a row may be `false`, so a
 * condition can stand right in the list. Choosing a file hands a `{ kind, name }` source to a
 * `pick` callback, which puts it on a lane or swaps it into a clip. The block menu first makes
 * sure that the pressed item belongs to the selection, because its actions receive only the host
 * and find their target there.
 */
interface Entry {
  label: string;
  sub?: string;
  on?: boolean;
  /** It leads to another menu. */
  more?: boolean;
  photo?: PhotoFile;
  pick(): unknown;
}

/** A heading starts a section; a hint stands in for a list that is empty. */
type Row = Entry | { heading: string } | { hint: string } | false;

/**
 * The image element is returned at once and gets its source later, so the menu opens without
 * waiting for an address. A failed address is swallowed and leaves the picture without a source.
 */
function smallPhoto(host: TimelineHost, photo: PhotoFile): HTMLElement {
  const picture = Object.assign(el('img', 'tl-menu-photo'), { alt: '' });
  const show = (src = '') => Object.assign(picture, { src });
  photoAddress(host, photo).then(show, () => undefined);
  return picture;
}

export function openMenu(host: TimelineHost, anchor: HTMLElement, rows: readonly Row[]): void {
  mediaMenu(host.studio, anchor, (menu, close) => {
    for (const row of rows) {
      if (!row) continue;
      // `in` asks whether the key is there, not what it holds, so a heading without words still
      // starts a section.
      if ('heading' in row) mediaMenuSep(menu, row.heading);
      else if ('hint' in row) menu.append(el('p', 'side-note tl-menu-hint', row.hint));
      else {
        const item = mediaMenuItem(row.label, row.sub, !!row.on, () => {
          // The menu closes before the choice runs, since a choice may open the next menu, as
          // "replace" does.
          close();
          row.pick();
        });
        if (row.photo) item.prepend(smallPhoto(host, row.photo));
        menu.append(item);
      }
    }
  });
}

type Pick = (src: BinItem) => unknown;
/**
 * An unknown length and a length of 0 both give no text, so the row shows nothing instead of a
 * zero time.
 */
const lengthOf = (seconds = 0) => (seconds ? lengthTime(seconds) : '');

/** As in the bin the newest come first. Films that were built here stand behind the clips of which they are made. */
function videoRows(host: TimelineHost, pick: Pick, but?: string): Entry[] {
  // Sorting is stable, so it only moves the built films behind the rest and keeps the reversed
  // order otherwise. With M built, [a, M, b] is turned to [b, M, a] and ends as [b, a, M].
  const isBuilt = (item: VideoFile) => item.meta?.kind === 'montage';
  return host.film.items
    .filter(({ name }) => name !== but)
    .toReversed()
    .sort((one, other) => Number(isBuilt(one)) - Number(isBuilt(other)))
    .map((item) => ({
      label: host.videoLabel(item),
      sub: lengthOf(item.meta?.duration),
      pick: () => pick({ kind: 'video', name: item.name }),
    }));
}

/** The studio's videos and photos, but for the file `but`. */
export const pictureRows = (host: TimelineHost, pick: Pick, but?: string): Row[] => [
  ...videoRows(host, pick, but),
  ...host.film.photos
    .filter(({ name }) => name !== but)
    .toReversed()
    .map((photo) => ({
      label: dotted(t('mvideo.bin.photo'), pictureName(photo)),
      photo,
      pick: () => pick({ kind: 'image', name: photo.name }),
    })),
  host.film.items.length + host.film.photos.length === 0 && { hint: t('mvideo.v2.none') },
];

/**
 * Turns a copy around, so the film's own list keeps its order and its last sound stands first
 * here.
 */
const soundRows = (sounds: TimelineHost['film']['music'], pick: Pick): Entry[] =>
  sounds.toReversed().map((sound) => ({
    label: sound.title || sound.name,
    sub: dotted(speakerOf(sound), lengthOf(sound.duration)),
    pick: () => pick({ kind: 'audio', name: sound.name }),
  }));

const fileRows = (pick: () => unknown): Row[] => [{ heading: '' }, { label: t('mvideo.tl.addFile'), pick }];

/** What to put on a sound lane: on A1 and A2 behind the last piece, on an own track at the playhead. */
export function vtlAddMenu(host: TimelineHost, anchor: HTMLElement, lane: string): void {
  const { music, items } = host.film;
  const none = { hint: t('mvideo.bin.noSound') };
  const ownFiles = fileRows(() => vtlSoundImport(host, null, lane));
  if (lane === 'a1' || lane === 'a2') {
    // A1 takes the kinds that count as voices, A2 the others. This only decides the order; no
    // sound is left out.
    const fits = ({ kind }: (typeof music)[number]) => videoVoiceKind(kind) === (lane === 'a1');
    const others = music.filter((sound) => !fits(sound));
    // The fitting sounds go last because `soundRows` reverses the list. For A1, music [v1, m1, v2]
    // is joined as [m1, v1, v2] and shown as v2, v1, m1.
    const rows = soundRows([...others, ...music.filter(fits)], (src) => vtlPut(host, src, lane));
    openMenu(host, anchor, [...rows, rows.length === 0 && none, ...ownFiles]);
    return;
  }
  // Lanes other than A1 and A2 offer the videos too, so here the hint needs both lists to be
  // empty.
  const put: Pick = (src) => vtlPut(host, src, lane);
  openMenu(host, anchor, [
    music.length > 0 && { heading: t('mvideo.tk.sounds') },
    ...soundRows(music, put),
    items.length > 0 && { heading: t('mvideo.tk.clips') },
    ...videoRows(host, put),
    music.length + items.length === 0 && none,
    ...ownFiles,
  ]);
}

/**
 * `place` is asked when a choice is made, not when the menu opens, and for new files only after
 * the import has ended, so the playhead of that moment counts. In a film of 10 seconds a playhead
 * at 4 gives `lane`, and one at 10 gives 'v-end'.
 */
export function vtlOverMenu(host: TimelineHost, anchor: HTMLElement, lane = 'v2'): void {
  const { film } = host;
  // The film ends with its last scene, so behind that a picture is the next one.
  const place = () => (film.prog.T < cutLayout(film).total - NEAR ? lane : 'v-end');
  openMenu(host, anchor, [
    ...pictureRows(host, (src) => vtlPut(host, src, place())),
    ...fileRows(async () => vtlPutAll(host, await host.videoImport(null, false), place())),
  ]);
}

/** Puts another video or photo into a V1 clip, and selects that. */
export const vtlReplace = (host: TimelineHost, sel: Selection, { kind, name }: BinItem): boolean =>
  vtlEdit(host, () => {
    // Looked up inside the edit, since the item may have gone while the menu was open. Then, or
    // when the item is no clip, the edit returns false.
    const c = cutFind(host.film, sel);
    host.film.sel = sel;
    return !!c && isClip(c) && cutReplace(host.film, c, { name, image: kind === 'image' });
  });

/** What can be done to one item; `sub` is the action's key. The Properties show the same list. */
export function vtlClipActList(
  host: TimelineHost,
  sel: Selection,
  item: CutItem,
  anchor: () => HTMLElement,
): Entry[] {
  // A caption has none of these actions; the block menu still adds grouping and removal to the
  // empty list.
  if (isCaption(item)) return [];
  // Points the selection at `sel` before the action runs, because the action is given only the
  // host. Without this it would work on whatever is selected at that moment.
  const alone = (action: (host: TimelineHost) => unknown) => () => {
    cutSelect(host.film, sel);
    action(host);
  };
  const off = {
    label: t(item.off ? 'mvideo.tk.on' : 'mvideo.tk.off'),
    sub: keyOf('off'),
    pick: alone(vtlOffSel),
  };
  if (!isClip(item)) return [off];
  const link = {
    label: t(item.alink ? 'mvideo.tk.relink' : 'mvideo.tk.unlink'),
    sub: keyOf('link'),
    pick: alone(vtlLinkSel),
  };
  const replace = {
    label: t('mvideo.tk.replace'),
    more: true,
    // The anchor is fetched when this is picked, not when the list is built. The clip's own file
    // is left out of the offer, as it would replace itself.
    pick: () =>
      openMenu(host, anchor(), [
        { heading: t('mvideo.tk.replaceWith') },
        ...pictureRows(host, (src) => vtlReplace(host, sel, src), item.name),
      ]),
  };
  // A photo gets no link entry; that one is for clips made from a video.
  return item.image ? [off, replace] : [link, off, replace];
}

/** A point of the sheet at the pointer, for a menu to hang on. */
function anchorAt(host: TimelineHost, { clientX, clientY }: MouseEvent): HTMLElement {
  const { sheet } = host.studio;
  // One anchor element is kept in the sheet and moved for each menu, so repeated presses don't
  // pile up elements.
  const anchor = sheet.querySelector<HTMLElement>('.tl-anchor') ?? sheet.appendChild(el('i', 'tl-anchor'));
  const { left, top } = sheet.getBoundingClientRect();
  const zoom = zoomOf(host);
  // Pointer and sheet are measured in zoomed pixels, while the style counts before the zoom. With
  // the sheet at 100, the pointer at 400 and a zoom of 1.5, left becomes 200px.
  anchor.style.cssText = `left: ${(clientX - left) / zoom}px; top: ${(clientY - top) / zoom}px`;
  return anchor;
}

export function vtlCtxMenu(host: TimelineHost, event: MouseEvent, sel: Selection): void {
  const item = cutFind(host.film, sel);
  // Leaving before `preventDefault` lets the browser show its own menu when the item is gone.
  if (!item) return;
  event.preventDefault();
  // A press on an item that is already selected keeps a selection of several, so grouping and
  // removal can work on all of it.
  if (!vtlIsSel(host.film, sel)) {
    cutSelPress(host.film, sel);
    picked(host);
  }
  const anchor = anchorAt(host, event);
  const selected = selectedItems(host.film);
  // Grouping needs at least two items that don't already share the pressed item's group. If the
  // pressed item has no group, `every` fails and grouping is offered.
  const groupable =
    selected.length > 1 && !selected.every((other) => item.grp && other.item.grp === item.grp);
  mediaMenuClose(host.studio);
  openMenu(host, anchor, [
    ...vtlClipActList(host, sel, item, () => anchor),
    groupable && { label: t('mvideo.grp.make'), sub: keyOf('group'), pick: () => vtlGroup(host, true) },
    !!item.grp && {
      label: t('mvideo.grp.split'),
      sub: keyOf('ungroup'),
      pick: () => vtlGroup(host, false),
    },
    sel.track === 'v' && {
      label: t('mvideo.tl.removeClose'),
      sub: keyOf('removeAndClose'),
      pick: () => vtlRemoveSel(host, true),
    },
    { label: t('mvideo.tl.remove'), sub: keyOf('remove'), pick: () => vtlRemoveSel(host) },
  ]);
}
