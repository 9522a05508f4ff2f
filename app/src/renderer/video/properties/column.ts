// The Properties of one clip or sound piece: which it is, and which rows it gets.

import { FADE_STEPS } from '../../../shared/montage/keyframes.ts';
import { cutFind } from '../../../shared/montage/lanes.ts';
import { cutLayout, fileNamed } from '../../../shared/montage/layout.ts';
import {
  type AudioPiece,
  type Clip,
  type CutItem,
  isAudio,
  isCaption,
  isClip,
  type OverClip,
  type Selection,
} from '../../../shared/montage/record.ts';
import { vtlUnderHead } from '../../../shared/montage/selection.ts';
import { VIDEO_MOTION_AMTS } from '../../../shared/video/video-motion.ts';
import { button } from '../../base/buttons.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { focusKey } from '../../media-kit/keep-focus.ts';
import {
  vtlAudioName,
  vtlClipActList,
  vtlPictureName,
  vtlSilenceBtn,
  withKey,
} from '../../timeline/index.ts';
import { newEdit, videoShowSource } from '../source-clip.ts';
import type { VideoHost, VideoState } from '../video-state.ts';
import { binFixActs, vtlCleanBtn } from './fixes.ts';
import { binGrade, binGradeBlend } from './grade-rows.ts';
import { binColorFx, binKfSlider, binPosFx, fxSlider } from './picture-rows.ts';
import {
  binActs,
  binButton,
  binHint,
  binLine,
  binSec,
  binTitle,
  binVol,
  changeOf,
  percent,
  shownLane,
} from './rows.ts';
import { binTimeFx } from './time-fx.ts';
import { binFade, binLength, binSpeed, binStart } from './time-rows.ts';

/**
 * Steps for both fades of a V1 clip. Sound pieces build their own list from FADE_STEPS in
 * soundRows.
 */
const BIN_FADES = [0, 0.3, 0.5, 1, 1.5, 2, 3];
/** The groups that start unfolded. */
const FIRST_OPEN = ['mvideo.fx.gPos', 'mvideo.fx.gMove', 'mvideo.fx.gTime'];

/** The V1 clip under the playhead. Over black, as at the end of the film, it is the one that was seen before. */
export function clipInSight(film: VideoState): Selection | null {
  const { clips } = cutLayout(film);
  // The last clip that starts at or before the playhead, which relies on the layout listing clips
  // by start. With starts 0, 4 and 9, a playhead at 6 gives the clip at 4. A playhead ahead of
  // them all takes the first clip, and an empty track leaves this undefined.
  const before = clips.findLast(({ start }) => start <= film.prog.T) ?? clips[0];
  return vtlUnderHead(film) ?? (before ? { track: 'v', id: before.c.id } : null);
}

export const clipTitle = (host: VideoHost, clip: Clip): HTMLElement =>
  binTitle(t('mvideo.fx.clip', { name: vtlPictureName(host, clip) }));

function binClipActs(host: VideoHost, sel: Selection, item: CutItem): HTMLElement {
  const row = binActs();
  // The row is still empty here, so its last button is handed over as a function. Called after the
  // loop has filled the row, it gives the final button.
  const entries = vtlClipActList(host, sel, item, () => row.lastElementChild as HTMLElement);
  for (const [at, { label, sub, more, pick }] of entries.entries()) {
    // The key is the button's place in the list, so a rebuilt row gives the same keys as long as
    // the entries keep their order.
    const made = focusKey(
      button('btn small', () => pick(), label),
      `act-${at}`,
    );
    if (more) made.ariaHasPopup = 'menu';
    row.append(Object.assign(made, { title: withKey(label, sub) }));
  }
  return row;
}

const binVolume = (host: VideoHost, clip: Clip | OverClip) =>
  binKfSlider(host, clip, 'vol', percent, { step: 5 }, false);

function aiButtons(host: VideoHost, clip: Clip): HTMLElement[] {
  // False for a still picture and empty when the film's items have no file of that name. Either
  // way the clip gets no buttons.
  const video = !clip.image && fileNamed(host.film.items, clip.name);
  if (!video) return [];
  return [
    binActs(
      binButton('mvideo.fx.subs', () => videoShowSource(host, video, newEdit('subs')), 'mvideo.fx.subsHint'),
      binButton('mvideo.fx.openAi', () => videoShowSource(host, video), 'mvideo.fx.openAiHint'),
    ),
  ];
}

function clipRows(host: VideoHost, sel: Selection, clip: Clip): HTMLElement[] {
  const { fx } = clip;
  // A function, so that the slider is built only for a clip whose fx.move is set. ofVideo waits in
  // the same way for a clip that is not a still.
  const motion = () => [
    binSec('mvideo.fx.gMove'),
    fxSlider(host, 'mvideo.move.amt', { list: VIDEO_MOTION_AMTS }, fx, 'moveAmt', percent),
  ];
  const ofVideo = () => [
    binSec('mvideo.fx.gSpeed'),
    ...binSpeed(host, clip),
    // An unlinked sound has its own volume on its own track.
    ...(clip.alink ? [] : [binVolume(host, clip)]),
    ...binFixActs(host, sel, clip),
  ];
  // The list is flat and grouped() cuts it at its headings, so a row's place here decides which
  // group it folds into. For a clip without rotation, binPosFx gets 10 at zoom 80 and 100 at zoom
  // 120.
  return [
    clipTitle(host, clip),
    // A picture that was turned on its side is whole in the frame only when it is smaller.
    ...binPosFx(host, clip, fx.rot || fx.kf.rot || fx.zoom < 100 ? 10 : 100),
    ...(fx.move ? motion() : []),
    ...binColorFx(host, clip),
    ...binGrade(host, sel, clip),
    ...(clip.image ? [] : ofVideo()),
    binSec('mvideo.fx.gTime'),
    binLength(host, clip),
    ...binTimeFx(host, clip, changeOf(host)),
    binFade(host, 'fadeIn', BIN_FADES, fx, 'fadeIn'),
    binFade(host, 'fadeOut', BIN_FADES, fx, 'fadeOut'),
    ...aiButtons(host, clip),
  ];
}

/**
 * The start of a V1 clip comes out of cutLayout, so only overlay clips and sounds have a start
 * row.
 */
const binOverFx = (host: VideoHost, sel: Selection, clip: OverClip): HTMLElement[] => [
  binTitle(t('mvideo.v2.clip', { key: sel.track.toUpperCase(), name: vtlPictureName(host, clip) })),
  binStart(host, clip),
  binLength(host, clip),
  ...binPosFx(host, clip, 10),
  ...binColorFx(host, clip),
  binGradeBlend(host, clip),
  ...binGrade(host, sel, clip),
  ...(clip.image ? [] : [...binFixActs(host, sel, clip), binSec('mvideo.fx.gSpeed'), binVolume(host, clip)]),
];

function soundRows(host: VideoHost, sel: Selection, piece: AudioPiece): HTMLElement[] {
  // Tracks a1 and a2 have titles of their own; a sound on another track takes the general one.
  const title = { a1: 'mvideo.fx.voice', a2: 'mvideo.fx.music' }[sel.track] ?? 'mvideo.tk.clip';
  // The piece's present value joins the steps, so a length that is not a standard step is still in
  // the list. The Set drops it when it is one already, and the compare function sorts by number,
  // where the default would sort as text.
  const steps = (value: number) => [...new Set([...FADE_STEPS, value])].sort((a, b) => a - b);
  return [
    binTitle(t(title, { name: vtlAudioName(host, piece) })),
    binStart(host, piece),
    binLength(host, piece),
    binLine(
      'mvideo.fx.vol',
      binVol(host, piece.vol, (vol) => changeOf(host)(() => Object.assign(piece, { vol }))),
    ),
    binFade(host, 'fadeIn', steps(piece.fi), piece, 'fi'),
    binFade(host, 'fadeOut', steps(piece.fo), piece, 'fo'),
    binActs(vtlSilenceBtn(host, sel), ...vtlCleanBtn(host, sel, piece)),
  ];
}

/** A closed group says what is set inside. */
function group({ open }: VideoState, key: string, rows: readonly HTMLElement[]): HTMLElement {
  // Rows without data-set add nothing: values "80 %", none and "15" read "80 %, 15".
  const note = el('span', 'side-note', rows.flatMap(({ dataset }) => dataset.set ?? []).join(', '));
  const head = focusKey(el('summary', '', el('span', 'cut', t(key)), note), `group-${key}`);
  const made = el('details', 'props', head, ...rows);
  // A remembered choice wins even when it is false, hence ?? and not ||. FIRST_OPEN counts only
  // for a group that was never clicked.
  made.open = open[key] ?? FIRST_OPEN.includes(key);
  // The click arrives before the browser toggles the details element, so the state to remember is
  // the opposite of the present one. It is kept on the film under the heading's key, so it
  // outlives a rebuild and holds for other clips too.
  head.addEventListener('click', () => Object.assign(open, { [key]: !made.open }));
  return made;
}

function grouped(film: VideoState, rows: readonly HTMLElement[]): HTMLElement[] {
  const starts = rows.flatMap((row, at) => (row.matches('.list-title') ? [at] : []));
  // The heading row itself is left out and only gives its data-group as the key. With seven rows
  // and headings at 2 and 5, the groups hold rows 3 to 4 and row 6. The last slice has no end and
  // runs to the end of the list.
  const groups = starts.map((at, n) =>
    group(film, rows[at]?.dataset.group ?? '', rows.slice(at + 1, starts[n + 1])),
  );
  // Rows ahead of the first heading stay unfolded on top. Without a heading, starts[0] is
  // undefined and the whole list comes back as it was.
  return [...rows.slice(0, starts[0]), ...groups];
}

/** A selected caption or transition stays selected while the column shows a clip. */
export function binFx(host: VideoHost): HTMLElement[] {
  const { film } = host;
  // The selection counts only on a picture or sound track and while its item can still be found;
  // otherwise the clip in sight takes its place.
  const sel =
    /^(v[2-4]?|a\d)$/.test(film.sel?.track ?? '') && cutFind(film, film.sel) ? film.sel : clipInSight(film);
  const item = cutFind(film, sel);
  if (!sel || !item || isCaption(item)) return [binHint(t('mvideo.fx.pick'))];
  // This can differ from the track of film.sel, as the clip in sight may have stepped in.
  shownLane.set(film, sel.track);
  // Captions were turned away above, so what is neither sound nor V1 clip is an overlay clip.
  const rows = isAudio(item)
    ? soundRows(host, sel, item)
    : isClip(item)
      ? clipRows(host, sel, item)
      : binOverFx(host, sel, item);
  // The action buttons stay outside the groups and remain in view when all of them are folded.
  return [binClipActs(host, sel, item), ...grouped(film, rows)];
}
