// The left column: the face's reference photos, and the project's pictures.
import { type PhotoItem, REFS_MAX } from '../../../shared/media/photo.ts';
import type { LibraryFile, MediaRefusal } from '../../../shared/media/runs.ts';
import { button, firstPress, iconButton } from '../../base/buttons.ts';
import { el, icon } from '../../base/el.ts';
import { keyActivate } from '../../base/elements.ts';
import { t } from '../../base/i18n.ts';
import { syncChildren } from '../../base/long-list.ts';
import { answerOf } from '../../base/setting-row.ts';
import { sundrel } from '../../base/sundrel.ts';
import { flashStatus } from '../../base/toast.ts';
import { focusKey, keepFocus } from '../../media-kit/keep-focus.ts';
import { libraryRuns } from '../../media-kit/progress.ts';
import { mediaWarn, warnNotTaken } from '../../media-kit/warn.ts';
import { planButtonEl } from '../../plan/plan-elements.ts';
import type { StudioState } from '../../studio/studio-state.ts';
import { mediaState } from '../media-state.ts';
import { mediaPaint, mediaSkeleton } from '../media-view.ts';
import { reloadPhoto } from './photo-runs.ts';
import { choosePicture, type PhotoRun, photoState, showNewPicture } from './photo-state.ts';
import { setPrefs } from './tool-bar.ts';

/** Each studio's tiles by file and version: a tile that is kept keeps its thumbnail. */
const keptTiles = new WeakMap<StudioState, Map<string, HTMLElement>>();

/** The thumbnail is asked for when the tile first comes near the view; it stays blank when there is none. */
function thumbOf(path: string, className: string): HTMLElement {
  // The inner box, not the tile, reports when it comes near the view. The tile can so be put on
  // the page at once, without an image.
  const picture = el('div', 'thumb-pic');
  const tile = el('div', `thumb ${className}`, picture);
  const load = async (event: Event) => {
    // The event comes both when the browser starts and when it stops skipping the content. Only
    // the latter means that the thumbnail will be seen.
    if ((event as ContentVisibilityAutoStateChangeEvent).skipped) return;
    // Taken off before the wait, so a tile that leaves the view and comes back doesn't ask twice.
    // It also means that a tile whose thumbnail failed doesn't try again.
    picture.removeEventListener('contentvisibilityautostatechange', load);
    const thumb = await answerOf(() => sundrel().mediaThumb(path));
    if (thumb) picture.prepend(Object.assign(el('img', ''), { src: thumb.url, alt: '', draggable: false }));
  };
  picture.addEventListener('contentvisibilityautostatechange', load);
  return tile;
}

/**
 * Removing takes the list of references from the answer rather than cutting the tile out here, so
 * the page shows what is really left. If it is refused, nothing changes.
 */
function mediaRefTile(studio: StudioState, { path }: LibraryFile): HTMLElement {
  const drop = async () => {
    const answer = await answerOf(() => sundrel().mediaDropRef(studio.folder, path));
    if (!answer?.ok) return;
    photoState(studio).refs = answer.refs;
    mediaPaint(studio);
  };
  const tile = thumbOf(path, 'photo-ref');
  tile.append(
    el('span', 'thumb-acts', iconButton('close', t('mstudio.refsDrop'), firstPress(drop), 'row-btn')),
  );
  return tile;
}

/**
 * The tile outlives many paints, so the press looks the state up anew and holds on to nothing but
 * the path.
 */
function mediaThumbTile(studio: StudioState, { path }: PhotoItem): HTMLElement {
  const choose = () => {
    choosePicture(photoState(studio), path);
    mediaPaint(studio);
  };
  const tile = thumbOf(path, 'photo-tile');
  tile.addEventListener('click', choose);
  keyActivate(tile, choose, 'option');
  return tile;
}

/**
 * Closing the file dialog is no failure and stays silent. Without any answer, or without a reason
 * in it, a general message is shown.
 */
function tellRefusal(studio: StudioState, answer: MediaRefusal | undefined): void {
  if (!answer?.canceled) mediaWarn(studio, answer?.error || t('improve.failed'));
}

/**
 * Of several files taken at once, the last is the one to be shown, or none if the list came back
 * empty. It is handed over before the library is loaded again.
 */
async function mediaImport(studio: StudioState): Promise<void> {
  const answer = await answerOf(() => sundrel().mediaImport(studio.folder));
  if (!answer?.ok) return tellRefusal(studio, answer);
  warnNotTaken(studio, answer);
  showNewPicture(photoState(studio), answer.files.at(-1) ?? null);
  await reloadPhoto(studio);
}

/**
 * Adding a reference also switches the use of the face on, even if it had been switched off
 * before.
 */
async function mediaAddRefs(studio: StudioState): Promise<void> {
  const answer = await answerOf(() => sundrel().mediaAddRefs(studio.folder));
  if (!answer?.ok) return tellRefusal(studio, answer);
  photoState(studio).refs = answer.refs;
  if (answer.skipped > 0) flashStatus(t('mstudio.refsSkipped', { n: answer.skipped }), studio.sheet);
  setPrefs(studio, { face: true });
}

/**
 * Without reference photos there is nothing to switch, so a plain note takes the button's place.
 */
function mediaFaceBadge(studio: StudioState): HTMLElement {
  if (photoState(studio).refs.length === 0) return el('p', 'side-note photo-face', t('mstudio.faceNoRefs'));
  const { face } = mediaState(studio);
  const words = el('span', 'cut', t(face ? 'mstudio.faceOn' : 'mstudio.faceOff'));
  const badge = button(
    'tool wide photo-face',
    () => setPrefs(studio, { face: !face }),
    face ? el('span', 'sign check', '✓') : '',
    words,
  );
  badge.title = t('mstudio.faceSub');
  badge.ariaPressed = String(face);
  return focusKey(badge, 'face');
}

/**
 * Starting anew clears the chosen picture and asks for the field to have the focus. Both are set
 * before the paint, which builds the page from them.
 */
function madeTitle(studio: StudioState): HTMLElement {
  const photo = photoState(studio);
  const begin = () => {
    choosePicture(photo, null);
    photo.composing = photo.wantsFocus = true;
    mediaPaint(studio);
  };
  const title = el(
    'span',
    'cut',
    photo.items.length > 0 ? `${t('mstudio.made')} · ${photo.items.length}` : t('mstudio.made'),
  );
  return el(
    'div',
    'list-title photo-made',
    title,
    planButtonEl('btn small', t('mstudio.new'), t('mstudio.newHint'), begin),
  );
}

/**
 * Brings the column in line with the state at each paint. The bar with the import button, the grid
 * and the tiles are used again, while the titles, the row of references and the face button are
 * made anew.
 */
export function mediaPaintLibrary(studio: StudioState): void {
  const photo = photoState(studio);
  const { lib } = mediaSkeleton(studio);
  if (!lib.firstChild) {
    const own = planButtonEl(
      'btn small',
      t('mstudio.own'),
      t('mstudio.ownHint'),
      () => void mediaImport(studio),
    );
    own.prepend(icon('plus'));
    lib.append(el('div', 'pane-body'), el('div', 'pane-head pane-acts', own));
  }
  const body = lib.firstElementChild as HTMLElement;
  // Each paint fills a new map and looks only in the previous one. Tiles of files that have gone
  // are therefore not carried on, and the map can't grow with every change.
  const before = keptTiles.get(studio);
  const kept = new Map<string, HTMLElement>();
  keptTiles.set(studio, kept);
  const tileOf = <File extends LibraryFile>(
    file: File,
    make: (studio: StudioState, file: File) => HTMLElement,
  ) => {
    // The time is part of the key, so a file rewritten under the same name gets a new tile and
    // asks for its thumbnail again.
    const key = `${file.path} ${file.mtimeMs}`;
    const tile = before?.get(key) ?? make(studio, file);
    // Null takes the attribute away altogether. It is written only when it differs, so a repaint
    // leaves the other kept tiles untouched.
    const isChosen = file.path === photo.cur ? 'true' : null;
    if (tile.ariaSelected !== isChosen) tile.ariaSelected = isChosen;
    kept.set(key, tile);
    return tile;
  };
  const add = iconButton('plus', t('mstudio.refsAdd'), () => void mediaAddRefs(studio), 'photo-add');
  const refs = el(
    'div',
    'thumbs photo-refs',
    ...photo.refs.map((ref) => tileOf(ref, mediaRefTile)),
    photo.refs.length < REFS_MAX ? add : '',
  );
  // One shimmering tile for each picture still expected: runs with 1 of 4 and 2 of 2 done give 3
  // and 0, so 3 tiles. `Math.max` keeps a run that reports more than its count from lowering the
  // sum.
  const toCome = libraryRuns<PhotoRun>('photo', studio.folder).reduce(
    (sum, [, { count, done }]) => sum + Math.max(0, count - done),
    0,
  );
  const pending = Array.from({ length: toCome }, () =>
    el('div', 'thumb photo-tile is-pending', el('div', 'thumb-pic photo-shimmer')),
  );
  const pictures = photo.items.map((item) => {
    const tile = tileOf(item, mediaThumbTile);
    // An own photo is there a moment before its name.
    const title = item.meta?.title || item.meta?.prompt?.slice(0, 160) || item.name;
    if (tile.title !== title) tile.title = title;
    return tile;
  });
  // What is still being made comes first, then the pictures in reverse order of the list. `map`
  // gave a new array, so reversing it in place doesn't touch `photo.items`.
  const tiles = [...pending, ...pictures.reverse()];
  const grid =
    body.querySelector<HTMLElement>('.photo-grid') ??
    Object.assign(el('div', 'thumbs photo-grid'), { ariaLabel: t('mstudio.sec.photo') });
  // A listbox must hold options, so the role is there only when there are pictures, not with the
  // empty note or waiting tiles alone.
  grid.role = photo.items.length > 0 ? 'listbox' : null;
  syncChildren(grid, tiles.length > 0 ? tiles : [el('p', 'side-note', t('mstudio.madeEmpty'))]);
  const refsTitle = el(
    'div',
    'list-title',
    photo.refs.length > 0 ? t('mstudio.refsN', { n: photo.refs.length }) : t('mstudio.refs'),
  );
  // The parts made anew would lose the focus when they replace the old ones. `keepFocus` finds the
  // place again by the focus keys, such as the one on the face button.
  keepFocus(body, () =>
    syncChildren(body, [refsTitle, refs, mediaFaceBadge(studio), madeTitle(studio), grid]),
  );
}
