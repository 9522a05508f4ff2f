// How a run shows while it lasts: a strip in the middle, and a tile in the bin.
import { shortened } from '../../../shared/utils-text.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { sundrel } from '../../base/sundrel.ts';
import { mediaStopBtn } from '../../media-kit/cards.ts';
import { followRun, waitText } from '../../media-kit/progress.ts';
import { soundTime } from '../../media-kit/sound-wav.ts';
import type { VideoOrder, VideoRun } from '../video-state.ts';

const LINE_MAX = 140;

/**
 * Failures are reported under this line, and whileRunning passes it to mediaTriesAgain when a job
 * starts, so it should depend on the job alone.
 */
export function videoJobLine({ kind, prompt = '', download }: VideoOrder): string {
  const words = prompt.replace(/\s+/g, ' ').trim();
  // A 'video' job gets no label: the false is filtered out below and the line starts with its
  // prompt. Even an empty download counts as an export.
  const work = download === undefined ? kind !== 'video' && t(`mvideo.act.${kind}`) : t('mexport.title');
  const line = [work, words, download].filter(Boolean).join(' · ');
  return shortened(line, LINE_MAX);
}

export function videoRunText(run: VideoRun): string {
  const { sec, pct = 0 } = run;
  const stage = run.job.download === undefined ? run.stage : 'save';
  // Below one percent the elapsed seconds stand in: 0.42 gives "42 %", 0.004 with sec 0 gives
  // nothing, and the stage stands alone.
  const howFar = pct >= 0.01 ? `${Math.round(pct * 100)} %` : sec > 0 && soundTime(sec);
  return waitText(run) || [t(`mvideo.run.${stage}`), howFar].filter(Boolean).join(' · ');
}

/**
 * The press only asks the main process to stop. The run stays in film.running until its call
 * answers.
 */
const stopButton = (run: VideoRun, id: string) =>
  mediaStopBtn(
    () => [run],
    () => void sundrel().videoStop(id),
  );

export function videoRunStrip(run: VideoRun, id: string): HTMLElement {
  const words = followRun(run, el('span', '', videoRunText(run)));
  const text = el('div', 'job-text', el('b', 'cut', videoJobLine(run.job)), words);
  return el('div', 'job vid-run', el('i', 'dot'), text, stopButton(run, id));
}

export function videoPendingTile(run: VideoRun, id: string): HTMLElement {
  const words = followRun(run, el('div', 'cut', videoRunText(run)));
  const tile = el('div', 'thumb', el('div', 'thumb-pic', el('i', 'dot'), stopButton(run, id)), words);
  // The tile itself shows just the progress, so the job's line goes into the tooltip.
  return Object.assign(tile, { ariaBusy: 'true', title: videoJobLine(run.job) });
}
