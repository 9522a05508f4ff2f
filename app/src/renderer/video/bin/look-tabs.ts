// The Motion and Colour tabs. Both act on one V1 clip, and select it.
import { kfSpan } from '../../../shared/montage/keyframes.ts';
import { CUT_LOOKS } from '../../../shared/montage/limits.ts';
import type { Clip } from '../../../shared/montage/record.ts';
import { cutSelect } from '../../../shared/montage/selection.ts';
import { VIDEO_MOTION_AMTS, VIDEO_MOTIONS } from '../../../shared/video/video-motion.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { soundPick } from '../../media-kit/widgets.ts';
import { videoPaintTimeline } from '../../timeline/index.ts';
import { progEls } from '../monitor/elements.ts';
import { progMove } from '../monitor/layer.ts';
import { clipInSight, clipTitle } from '../properties/column.ts';
import { setFx } from '../properties/grade-rows.ts';
import { binActs, binButton, binHint, binLevel, binLine, percent } from '../properties/rows.ts';
import type { VideoHost } from '../video-state.ts';
import { choiceCard } from './choice-card.ts';

const VIDEO_MOVE_LIST = ['', ...Object.keys(VIDEO_MOTIONS)];
const LOOP_MS = 2500;
const NO_COLOUR = { look: '', bright: 0, contrast: 0, sat: 0, warm: 0 };

function lookClip(H: VideoHost): Clip | undefined {
  const { V } = H;
  const selected = () => V.cut.clips.find(({ id }) => V.sel?.track === 'v' && id === V.sel.id);
  const sel = !selected() && clipInSight(V);
  if (sel) {
    cutSelect(V, sel);
    videoPaintTimeline(H);
  }
  return selected();
}

const ofClip =
  (rows: (H: VideoHost, clip: Clip) => (Node | string)[]) =>
  (H: VideoHost): (Node | string)[] => {
    const clip = lookClip(H);
    return clip ? [clipTitle(H, clip), ...rows(H, clip)] : [binHint(t('mvideo.fx.pick'))];
  };

/** Loops a motion on the Program's frame until the pointer leaves its card, or the card the page. */
function lookHover(H: VideoHost, card: HTMLElement, clip: Clip, move: string): void {
  const [{ V }, view, span] = [H, card.ownerDocument.defaultView, kfSpan(H.V, clip)];
  if (!progEls(H) || V.prog.playing || !view || !span) return;
  const [before, began, tried] = [V.prog.T, performance.now(), { ...clip, fx: { ...clip.fx, move } }];
  if (before < span.start || before >= span.start + span.len) H.progSeek(span.start + span.len / 2);
  const borrowed = V.prog.T;
  let frame = 0;
  const stop = () => {
    view.cancelAnimationFrame(frame);
    card.removeEventListener('pointerleave', stop);
    card.removeEventListener('click', stop, true);
    if (!V.prog.playing) H.progSeek(V.prog.T === borrowed ? before : V.prog.T);
  };
  const draw = () => {
    const main = progEls(H)?.main;
    if (!main || !card.isConnected || V.prog.playing) return stop();
    const share = ((performance.now() - began) % LOOP_MS) / LOOP_MS;
    if (main.id === clip.id) progMove(H, main, tried, share * span.len, span.len, 0);
    frame = view.requestAnimationFrame(draw);
  };
  card.addEventListener('pointerleave', stop);
  // Before the press rebuilds the tab: the next card must find the playhead where the person left it.
  card.addEventListener('click', stop, true);
  draw();
}

export const binMotion = ofClip((H, clip) => {
  const cards = VIDEO_MOVE_LIST.map((move) => {
    const name = move || 'none';
    const words = [
      t(`mvideo.move.${name}`),
      t(`mvideo.moveDesc.${name}`),
      move && t(`mvideo.moveDur.${move}`),
    ] as const;
    const card = choiceCard(`move-${name}`, words, clip.fx.move === move, () => setFx(H, clip, { move }));
    card.addEventListener('pointerenter', () => lookHover(H, card, clip, move));
    return card;
  });
  const strength = soundPick(H.S, VIDEO_MOTION_AMTS, clip.fx.moveAmt, percent, (moveAmt) =>
    setFx(H, clip, { moveAmt }),
  );
  return [
    binHint(t('mvideo.move.hint')),
    el('div', 'bin-cards', ...cards),
    clip.fx.move ? binLine('mvideo.move.amt', strength, 'mvideo.move.amtHint') : '',
  ];
});

export const binColor = ofClip((H, clip) => {
  const { fx } = clip;
  const levels = ['bright', 'contrast', 'sat', 'warm'] as const;
  const label = (look: string) => t(`mvideo.look.${look || 'none'}`);
  const isSet = fx.look || levels.some((k) => fx[k]);
  return [
    binLine(
      'mvideo.fx.look',
      soundPick<string>(H.S, CUT_LOOKS, fx.look, label, (look) => setFx(H, clip, { look })),
    ),
    ...levels.map((k) =>
      binLine(
        `mvideo.fx.${k}`,
        binLevel(H, fx[k], (level) => setFx(H, clip, { [k]: level })),
      ),
    ),
    isSet ? binActs(binButton('mvideo.color.reset', () => setFx(H, clip, NO_COLOUR))) : '',
  ];
});
