// The Motion and Colour tabs. Both act on one V1 clip: the selected one, else the one in sight.
import { kfSpan } from '../../../shared/montage/keyframes.ts';
import { cutFind } from '../../../shared/montage/lanes.ts';
import type { Clip, Selection } from '../../../shared/montage/record.ts';
import { CUT_LOOKS, colourFx } from '../../../shared/video/video-colour.ts';
import { VIDEO_MOTION_AMTS, VIDEO_MOTIONS } from '../../../shared/video/video-motion.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { soundPick } from '../../media-kit/widgets.ts';
import { progEls } from '../monitor/elements.ts';
import { progMove } from '../monitor/layer.ts';
import { clipInSight, clipTitle } from '../properties/column.ts';
import { setFx } from '../properties/grade-rows.ts';
import { binActs, binButton, binHint, binLevel, binLine, percent } from '../properties/rows.ts';
import type { VideoHost, VideoState } from '../video-state.ts';
import { choiceCard } from './choice-card.ts';

/**
 * Builds the rows that give one clip its motion and its colours. `ofClip` wraps both tabs: it
 * finds the clip through `lookClip` and hands it to the row builder, or shows a hint when there is
 * none. `lookClip` also notes the clip's id in `shownClip`, and `isLookBehind` later compares that
 * note with the clip that would be chosen now. Choices are written through `setFx`. `lookHover`
 * only plays a motion on the Program and changes nothing in the film.
 */
const VIDEO_MOVE_LIST = ['', ...Object.keys(VIDEO_MOTIONS)];
const LOOP_MS = 2500;

/** The clip that the open tab shows, by its id. */
const shownClip = new WeakMap<VideoState, string | undefined>();

const lookSel = (film: VideoState): Selection | null =>
  film.sel?.track === 'v' && cutFind(film, film.sel) ? film.sel : clipInSight(film);

/** Whether the open tab would change a clip that the playhead has left. */
export const isLookBehind = (film: VideoState): boolean =>
  !film.libOff &&
  (film.tab === 'motion' || film.tab === 'color') &&
  shownClip.get(film) !== lookSel(film)?.id;

/** Selects nothing: Delete must remove only what the person pressed on the timeline. */
function lookClip(host: VideoHost): Clip | undefined {
  const { film } = host;
  const sel = lookSel(film);
  // Noted also when there is no clip. Otherwise an older id would stay behind and `isLookBehind`
  // would compare with a clip that the tab no longer shows.
  shownClip.set(film, sel?.id);
  return film.cut.clips.find(({ id }) => id === sel?.id);
}

const ofClip =
  (rows: (host: VideoHost, clip: Clip) => (Node | string)[]) =>
  (host: VideoHost): (Node | string)[] => {
    // Looked up at each build of the tab, so the rows and their handlers belong to the clip that
    // was chosen for that build.
    const clip = lookClip(host);
    return clip ? [clipTitle(host, clip), ...rows(host, clip)] : [binHint(t('mvideo.fx.pick'))];
  };

/** Loops a motion on the Program's frame until the pointer leaves its card, or the card the page. */
function lookHover(host: VideoHost, card: HTMLElement, clip: Clip, move: string): void {
  const { film } = host;
  const view = card.ownerDocument.defaultView;
  const span = kfSpan(host.film, clip);
  if (!progEls(host) || film.prog.playing || !view || !span) return;
  const before = film.prog.T;
  const began = performance.now();
  // The motion is tried on a copy; the clip in the film keeps its own `fx`.
  const tried = { ...clip, fx: { ...clip.fx, move } };
  // The end of the span counts as outside. For a clip from 4 with a length of 2, a playhead at 6
  // is moved to 5, while one at 4.5 stays.
  if (before < span.start || before >= span.start + span.len) host.progSeek(span.start + span.len / 2);
  const borrowed = film.prog.T;
  let frame = 0;
  const stop = () => {
    view.cancelAnimationFrame(frame);
    card.removeEventListener('pointerleave', stop);
    // The capture flag must be given here too, or the click listener would not be removed.
    card.removeEventListener('click', stop, true);
    // Goes back only if nothing else has moved the playhead. Borrowed from 10 to 5 and still at 5,
    // it returns to 10; moved to 7 meanwhile, it stays at 7. While the film plays it is left
    // alone.
    if (!film.prog.playing) host.progSeek(film.prog.T === borrowed ? before : film.prog.T);
  };
  const draw = () => {
    const main = progEls(host)?.main;
    // Checked at each frame, since a rebuilt tab takes the card off the page without a
    // `pointerleave`.
    if (!main || !card.isConnected || film.prog.playing) return stop();
    // Runs from 0 to just under 1 and starts again. After 3000 ms it is 0.2, which on a clip with
    // a length of 10 is the moment 2, so long and short clips loop at the same pace.
    const share = ((performance.now() - began) % LOOP_MS) / LOOP_MS;
    // Draws only while the frame holds this very clip, so that the motion is not put on another
    // one.
    if (main.id === clip.id) progMove(host, main, tried, share * span.len, span.len, 0);
    frame = view.requestAnimationFrame(draw);
  };
  card.addEventListener('pointerleave', stop);
  // Before the press rebuilds the tab: the next card must find the playhead where the person left it.
  card.addEventListener('click', stop, true);
  draw();
}

export const binMotion = ofClip((host, clip) => {
  const cards = VIDEO_MOVE_LIST.map((move) => {
    const name = move || 'none';
    const words = [
      t(`mvideo.move.${name}`),
      t(`mvideo.moveDesc.${name}`),
      move && t(`mvideo.moveDur.${move}`),
    ] as const;
    const card = choiceCard(`move-${name}`, words, clip.fx.move === move, () => setFx(host, clip, { move }));
    card.addEventListener('pointerenter', () => lookHover(host, card, clip, move));
    return card;
  });
  const strength = soundPick(host.studio, VIDEO_MOTION_AMTS, clip.fx.moveAmt, percent, (moveAmt) =>
    setFx(host, clip, { moveAmt }),
  );
  return [
    binHint(t('mvideo.move.hint')),
    el('div', 'bin-cards', ...cards),
    clip.fx.move ? binLine('mvideo.move.amt', strength, 'mvideo.move.amtHint') : '',
  ];
});

export const binColor = ofClip((host, clip) => {
  const { fx } = clip;
  const levels = ['bright', 'contrast', 'sat', 'warm'] as const;
  const label = (look: string) => t(`mvideo.look.${look || 'none'}`);
  // A level of 0 counts as not set, one below 0 as set. The reset button appears only when there
  // is something to reset.
  const isSet = fx.look || levels.some((k) => fx[k]);
  return [
    binLine(
      'mvideo.fx.look',
      soundPick(host.studio, CUT_LOOKS, fx.look, label, (look) => setFx(host, clip, { look })),
    ),
    ...levels.map((k) =>
      binLine(
        `mvideo.fx.${k}`,
        binLevel(host, fx[k], (level) => setFx(host, clip, { [k]: level })),
      ),
    ),
    isSet ? binActs(binButton('mvideo.color.reset', () => setFx(host, clip, colourFx({})))) : '',
  ];
});
