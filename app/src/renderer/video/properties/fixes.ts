// Repairs. The main process makes a processed copy of the whole file, and the clip then uses that.
import type { Repaired } from '../../../shared/channels/video.ts';
import { cutSwapFile } from '../../../shared/montage/ai-results.ts';
import { cutStep } from '../../../shared/montage/history.ts';
import { cutFind } from '../../../shared/montage/lanes.ts';
import { fileNamed } from '../../../shared/montage/layout.ts';
import { type AudioPiece, isCaption, type Selection, type Stretch } from '../../../shared/montage/record.ts';
import { FIX_MODES, type FixMode } from '../../../shared/video/video-library.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { sundrel } from '../../base/sundrel.ts';
import { mediaStopBtn } from '../../media-kit/cards.ts';
import { followRun, mediaListenProgress, mediaRunId, type RunRecord } from '../../media-kit/progress.ts';
import { settle, vtlSilenceBtn } from '../../timeline/index.ts';
import { newEdit, videoShowSource } from '../source-clip.ts';
import { openHost, type VideoHost } from '../video-state.ts';
import { binActs, binButton, binSec, refuseLocked, say } from './rows.ts';

declare module '../video-state.ts' {
  interface VideoState {
    /** The one fix that runs. */
    fixing?: { readonly id: string; readonly mode: FixMode; readonly run: RunRecord } | undefined;
  }
}

/**
 * A run without pct yet counts as 0, and 0.426 reads as 43 %.
 */
const howFar = ({ pct = 0 }: RunRecord): string => `${t('mvideo.fix.busy')} ${Math.round(pct * 100)} %`;

/** Edits made meanwhile stay: the item is looked up again, and left alone when it has another file by now. */
async function vtlFix(
  asked: VideoHost,
  sel: Selection,
  { name }: Stretch,
  mode: FixMode,
  isSoundFile: boolean,
) {
  const { film, studio } = asked;
  if (film.fixing || refuseLocked(asked, sel.track)) return;
  const id = mediaRunId('f');
  const run: RunRecord = { stage: '', sec: 0 };
  // Set before the first await, so a second call meanwhile stops at the check above.
  film.fixing = { id, mode, run };
  asked.videoPaintSide();
  // The same run object sits in film.fixing, so the buttons follow the record that the listener is
  // given.
  const running = new Map([[id, run]]);
  const unlisten = mediaListenProgress(
    sundrel().onVideoProgress,
    new Map([[id, studio]]),
    () => ({ running }),
    howFar,
  );
  const call = isSoundFile
    ? sundrel().videoCleanSound(film.studio, name, id)
    : sundrel().videoFix(film.studio, name, mode, id);
  // A call that throws becomes a plain failure, so the lines below run in every case: the listener
  // goes and film.fixing is cleared, which lets the next fix start.
  const copy = await call.catch((): Repaired => ({ ok: false })).finally(unlisten);
  film.fixing = undefined;
  // The wait can be long, so the host that asked may no longer be the open one. From here on the
  // work goes through the host that is open now, and ends if there is none.
  const host = openHost(asked);
  if (!host) return;
  host.videoPaintSide();
  // A run the user stopped ends without a message. Otherwise busy comes first, then the error's
  // own text, then the general one.
  if (!copy.ok) {
    if (copy.stopped) return;
    return say(host, copy.busy ? t('mvideo.fix.busy') : copy.error || t('mvideo.fix.fail'));
  }
  await host.videoReload();
  const item = cutFind(host.film, sel);
  // The reload is a second wait, so the host has to be checked again before the cut is touched.
  if (!host.live() || !item || isCaption(item) || item.name !== name) return;
  const swap = () => cutSwapFile(host.film.cut, item, copy.name);
  // A copy under the same name needs no swap and is reported at once. Otherwise the message waits
  // on settle accepting the step.
  if (copy.name === name || settle(host, cutStep(host.film, swap), true))
    say(host, t(`mvideo.fix.done.${mode}`));
}

/** While it runs every clip shows how far it is, and its Stop. */
function fixButton(
  host: VideoHost,
  sel: Selection,
  item: Stretch,
  mode: FixMode,
  hint: string,
  isSoundFile = false,
): HTMLElement[] {
  const { fixing } = host.film;
  // The mode that runs gives two elements, words and Stop, which is why the result is a list.
  // Buttons of the other modes are disabled with a hint to come back later, as one fix runs at a
  // time.
  if (fixing?.mode === mode) {
    const words = followRun(fixing.run, el('span', 'side-note', howFar(fixing.run)));
    const stop = mediaStopBtn(
      () => [],
      () => void sundrel().videoStop(fixing.id),
    );
    return [Object.assign(words, { title: t('mvideo.fix.busyHint') }), stop];
  }
  const fix = () => vtlFix(host, sel, item, mode, isSoundFile);
  const made = binButton(`mvideo.fix.${mode}`, fix, fixing ? 'mvideo.fix.later' : hint);
  return [Object.assign(made, { disabled: !!fixing })];
}

/**
 * The last argument picks the call in vtlFix: videoCleanSound for a piece whose src is 'sound',
 * videoFix for the others.
 */
export const vtlCleanBtn = (host: VideoHost, sel: Selection, piece: AudioPiece): HTMLElement[] =>
  fixButton(host, sel, piece, 'voice', 'mvideo.fix.soundHint', piece.src === 'sound');

function binNobg(host: VideoHost, sel: Selection, { name }: Stretch): void {
  const video = fileNamed(host.film.items, name);
  // No fix starts here. The source opens with a new 'nobg' edit that carries the selection,
  // provided the file is known and the track is not locked.
  if (video && !refuseLocked(host, sel.track)) videoShowSource(host, video, newEdit('nobg', sel));
}

/**
 * The silence button is offered on V1 only; other picture tracks pass an empty string in its
 * place.
 */
export const binFixActs = (host: VideoHost, sel: Selection, clip: Stretch): HTMLElement[] => [
  binSec('mvideo.fix.sec'),
  binActs(
    ...FIX_MODES.flatMap((mode) => fixButton(host, sel, clip, mode, `mvideo.fix.${mode}Hint`)),
    sel.track === 'v' ? vtlSilenceBtn(host, sel) : '',
    binButton('mvideo.fix.nobg', () => binNobg(host, sel, clip), 'mvideo.actHint.nobg'),
  ),
];
