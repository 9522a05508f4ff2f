// Paid runs of the photo section, the person's and the agents'. The main process prices and judges each.

import { messageOf } from '../../../shared/errors.ts';
import type { PhotoJob, PhotoRunResult } from '../../../shared/media/photo.ts';
import type { MediaJobCard, MediaProgressEvent, RunOptions } from '../../../shared/media/runs.ts';
import { shortened } from '../../../shared/utils-text.ts';
import { ask } from '../../base/ask.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { sundrel } from '../../base/sundrel.ts';
import { mediaAiCard, mediaCard, mediaStopBtn } from '../../media-kit/cards.ts';
import { mediaAwaitCard, mediaTakeJobs } from '../../media-kit/job-intake.ts';
import { mediaJobNote } from '../../media-kit/job-notes.ts';
import { mediaMenuClose } from '../../media-kit/menu.ts';
import { mediaNoteSpend, mediaPriceText } from '../../media-kit/money.ts';
import { followRun, mediaListenProgress, mediaRunId, waitText } from '../../media-kit/progress.ts';
import { leftRuns, overReload } from '../../media-kit/runs-over-reload.ts';
import { mediaFailed, mediaTriesAgain, mediaWarn } from '../../media-kit/warn.ts';
import { openStudios, type StudioState, studioLive } from '../../studio/studio-state.ts';
import { mediaShows, mediaState } from '../media-state.ts';
import { mediaPaint, mediaReload, reloadOthers } from '../media-view.ts';
import {
  type PhotoOrder,
  type PhotoRun,
  type PhotoState,
  photoState,
  setDraft,
  showNewPicture,
} from './photo-state.ts';

const LINE_MAX = 140;

/** Another section is left alone: the photo section reloads when it is shown again. */
export async function reloadPhoto(studio: StudioState): Promise<void> {
  if (mediaShows(studio, 'photo')) await mediaReload(studio);
}

/** Over all runs of the studio. */
function mediaRunText({ running }: PhotoState): string {
  const runs = [...running.values()];
  const waiting = runs.map(waitText).find(Boolean);
  if (waiting) return waiting;
  if (runs.at(-1)?.stage === 'upload') return t('mstudio.run.upload');
  const sum = (field: 'count' | 'done') => runs.reduce((total, run) => total + run[field], 0);
  const sec = Math.max(0, ...runs.map((run) => run.sec));
  const line = t('mstudio.run.draw', { n: Math.min(sum('done') + 1, sum('count')), m: sum('count') });
  return sec > 0 ? `${line} · ${t('mstudio.run.sec', { s: sec })}` : line;
}

export function mediaRunChip(photo: PhotoState): HTMLElement {
  const line = el('span', 'job-text', mediaRunText(photo));
  for (const run of photo.running.values()) followRun(run, line);
  const stopAll = () => {
    for (const id of photo.running.keys()) void sundrel().mediaStop(id);
  };
  const stop = mediaStopBtn(() => photo.running.values(), stopAll);
  return el('div', 'job photo-run', el('i', 'dot'), line, stop);
}

/** Each finished picture shows while the others are still drawn. */
function onFile(event: MediaProgressEvent, run: PhotoRun, studio: StudioState): void {
  if (event.type !== 'file') return;
  Object.assign(run, { done: event.done, stage: 'draw' });
  const photo = photoState(studio);
  if (!run.shown && !run.isAside) showNewPicture(photo, event.path);
  run.shown = true;
  void reloadPhoto(studio);
}

function showOutcome(
  studio: StudioState,
  job: PhotoOrder,
  options: RunOptions,
  answer: PhotoRunResult,
): void {
  const tell = (text: string) => mediaWarn(studio, text);
  if (answer.ok) {
    const { files, errors } = answer;
    const n = files.length;
    const m = job.count ?? 1;
    if (errors[0]) tell(n < m ? `${t('mstudio.partly', { n, m })} ${errors[0]}` : errors[0]);
  } else if (answer.needConfirm)
    photoState(studio).confirm = { job, quote: answer.quote, options: { ...options, permit: answer.permit } };
  else if (!answer.stopped && !answer.taken) mediaFailed(studio, mediaJobLine(job), answer.error);
}

/** Takes an order's words out of the field, where they would be ordered again. Those of one that failed take their place. */
function takeWords(studio: StudioState, words = ''): string {
  const photo = photoState(studio);
  const waiting = photo.unmade.indexOf(words);
  if (photo.draft.trim() === words) setDraft(studio, photo.unmade.pop() ?? '');
  else if (waiting >= 0) photo.unmade.splice(waiting, 1);
  else return '';
  return words;
}

/** The words of an order that failed are wanted again, also by whoever has closed the studio and opened it anew. */
function giveBack(studio: StudioState, words: string): void {
  const isOpen = (each: StudioState) => each.folder === studio.folder && studioLive(each);
  const open = [studio, ...openStudios()].find(isOpen) ?? studio;
  const photo = photoState(open);
  if (photo.draft) photo.unmade.push(words);
  else setDraft(open, words);
  // Else the next reload would put an older picture in the place of the field.
  if (!photo.cur) photo.composing = true;
}

export async function mediaRun(
  studio: StudioState,
  job: PhotoOrder,
  options: RunOptions = {},
  id = mediaRunId('m'),
): Promise<void> {
  const media = mediaState(studio);
  const photo = photoState(studio);
  if (!options.jobPath) mediaTriesAgain(studio, mediaJobLine(job));
  const { ask: change, brush } = photo;
  const words = options.jobPath ? '' : takeWords(studio, job.prompt);
  // What the person pays for has a permit.
  const isAside =
    Boolean(options.jobPath) && options.permit === undefined && (photo.composing || photo.ask !== null);
  const count = job.count || 1;
  const ratio = job.ratio || media.ratio;
  photo.running.set(id, { count, done: 0, sec: 0, ratio, stage: 'draw', isAside });
  photo.confirm = null;
  if (!isAside) {
    mediaMenuClose(studio);
    Object.assign(
      photo,
      { ask: null, brush: null },
      job.source ? {} : { cur: null, fresh: true, composing: false },
    );
  }
  mediaPaint(studio);
  reloadOthers(studio);
  const unlisten = mediaListenProgress(
    sundrel().onMediaProgress,
    new Map([[id, studio]]),
    photoState,
    () => mediaRunText(photo),
    onFile,
  );
  const answer = await overReload({ id, section: 'photo', studio: studio.folder, job, options }, () =>
    sundrel().mediaRun(id, studio.folder, job, options),
  ).catch((error): PhotoRunResult => ({ ok: false, error: messageOf(error) }));
  unlisten();
  photo.running.delete(id);
  if (words && !answer.ok) giveBack(studio, words);
  reloadOthers(studio);
  if (!studioLive(studio)) {
    if (!answer.ok && !answer.needConfirm) showOutcome(studio, job, options, answer);
    return;
  }
  // What was described and painted for a change is wanted again.
  if (!answer.ok && !isAside && !photo.ask) Object.assign(photo, { ask: change, brush });
  media.spend = mediaNoteSpend(answer.spend) ?? media.spend;
  showOutcome(studio, job, options, answer);
  mediaJobNote(studio, options, answer);
  if (!answer.ok) mediaAwaitCard(photo, options, answer);
  await reloadPhoto(studio);
}

function mediaJobLine({ kind = 'create', prompt = '', title }: PhotoOrder): string {
  if (kind !== 'create') return t(`mstudio.act.${kind}`);
  const line = (title || prompt).replace(/\s+/g, ' ');
  return shortened(line, LINE_MAX);
}

/** The person agrees to what is ordered, not to what an agent calls it. */
const agentJobLine = (job: PhotoOrder): string => mediaJobLine({ ...job, title: '' });

function jobCard(studio: StudioState, entry: MediaJobCard<PhotoJob>): HTMLElement {
  const photo = photoState(studio);
  const drop = () => {
    photo.jobs = photo.jobs.filter(({ path }) => path !== entry.path);
  };
  const cancel = async () => {
    await ask(() => sundrel().mediaJobCancel(studio.folder, entry.path));
    drop();
    mediaPaint(studio);
  };
  const run = () => {
    drop();
    return mediaRun(studio, entry.job, { jobPath: entry.path, permit: entry.permit });
  };
  const title = t(entry.retry ? 'mstudio.retryTitle' : 'mstudio.aiJob');
  return mediaAiCard(title, entry, agentJobLine(entry.job), cancel, run, () => mediaPaint(studio));
}

/** The price card, then the agents' jobs. */
export function mediaCards(studio: StudioState): HTMLElement[] {
  const photo = photoState(studio);
  const cards = photo.jobs.map((entry) => jobCard(studio, entry));
  if (!photo.confirm) return cards;
  const { job, quote, options } = photo.confirm;
  const cancel = () => {
    photo.confirm = null;
    mediaPaint(studio);
  };
  const line = options.jobPath ? agentJobLine(job) : mediaJobLine(job);
  return [
    mediaCard(t('mstudio.confirm.title'), line, quote, cancel, () => mediaRun(studio, job, options)),
    ...cards,
  ];
}

/** Runs or shows each job file once. */
export function mediaCheckJobs(studio: StudioState, listed: readonly MediaJobCard<PhotoJob>[]): void {
  for (const { id, job, options } of leftRuns('photo', studio.folder)) {
    const { prompt = '', source }: PhotoOrder = job;
    // Its words were in the field of the page before.
    if (!options?.jobPath && !source) photoState(studio).unmade.push(prompt);
    void mediaRun(studio, job, options, id);
  }
  for (const { job, path } of mediaTakeJobs(photoState(studio), listed))
    void mediaRun(studio, job, { jobPath: path });
}

/** Hands on the job's price as soon as it is known. */
function withPrice(studio: StudioState, job: PhotoOrder, show: (price: string) => void): void {
  // The price doesn't depend on the words, but the service quotes no job without any.
  void ask(() => sundrel().mediaQuote(studio.folder, { ...job, prompt: '.' })).then((quote) => {
    if (quote.ok) show(mediaPriceText(quote));
  });
}

export function mediaPrice(studio: StudioState, job: PhotoOrder): HTMLElement {
  const place = el('span', 'side-note photo-price');
  withPrice(studio, job, (price) => place.replaceChildren(price));
  return place;
}

/** A button that spends at once names its price in its tip. */
export function priceTip<Button extends HTMLElement>(
  studio: StudioState,
  job: PhotoOrder,
  made: Button,
): Button {
  withPrice(studio, job, (price) => Object.assign(made, { title: price }));
  return made;
}
