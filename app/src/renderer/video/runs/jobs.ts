// The agents' job files: they fill the form, edit the film, run by themselves or wait on a card.
import type { MontageResult } from '../../../shared/channels/video.ts';
import type { MediaJobCard } from '../../../shared/media/runs.ts';
import { cutBecome, cutLetGo, cutPush } from '../../../shared/montage/history.ts';
import { cutCloseEnds } from '../../../shared/montage/layout.ts';
import { cutNormalize } from '../../../shared/montage/normalize.ts';
import { cutSelect } from '../../../shared/montage/selection.ts';
import { cutPrune } from '../../../shared/montage/used-files.ts';
import { textSum } from '../../../shared/text-sum.ts';
import { videoFit } from '../../../shared/video/video-draft.ts';
import type { ClipJob, TalkJob, VideoJob } from '../../../shared/video/video-jobs.ts';
import { draftOfJob } from '../../../shared/video/video-orders.ts';
import { ask } from '../../base/ask.ts';
import { t } from '../../base/i18n.ts';
import { docOf } from '../../base/size-watch.ts';
import { sundrel } from '../../base/sundrel.ts';
import { flashDismiss } from '../../base/toast.ts';
import { mediaAiCard, mediaCard } from '../../media-kit/cards.ts';
import { mediaTakeJobs } from '../../media-kit/job-intake.ts';
import { mediaJobNote } from '../../media-kit/job-notes.ts';
import { projectBaseName } from '../../state/projects.ts';
import { endTyping, videoAiApply, videoAiWrite, vtlLenLabel } from '../../timeline/index.ts';
import { say } from '../properties/rows.ts';
import type { PriceCard, VideoHost } from '../video-state.ts';
import { cutOffCard, leftOutOf, videoAwaitLeft } from './render.ts';
import { videoRun } from './run.ts';
import { videoJobLine } from './run-views.ts';
import { restCard } from './scenes.ts';
import { takeFilm } from './unfinished.ts';

type Entry = MediaJobCard<VideoJob>;

const mark = ({ film }: VideoHost, { path }: Entry, status: 'applied' | 'failed' | 'canceled') =>
  ask(() => sundrel().videoJobMark(film.studio, path, status));

/** Names a job file together with what it asked for: an agent may write it anew. */
const tagOf = ({ path, job }: Entry) => `${projectBaseName(path)} ${textSum(JSON.stringify(job))}`;

/**
 * The film itself remembers the job until its file says "applied". On a full disk the file can't, and after the
 * next start the job would be applied again.
 */
async function markApplied(host: VideoHost, entry: Entry): Promise<void> {
  const { film } = host;
  const tag = tagOf(entry);
  film.cut.jobs = [...film.cut.jobs.filter((other) => other !== tag), tag];
  // Once the file says so, the agent may write its next edit, which must name the seconds of the film as it is now.
  await videoAiWrite(host);
  if (!(await mark(host, entry, 'applied')).ok) return;
  film.cut.jobs = film.cut.jobs.filter((other) => other !== tag);
  host.videoSavePrefs();
}

const fillsForm = (job: VideoJob): job is (ClipJob | TalkJob) & { draft: true } =>
  (job?.kind === 'video' || job?.kind === 'talk') && job.draft;
const editsFilm = ({ job }: Entry) => job?.kind === 'timeline' || job?.kind === 'montage';

/** An agent doesn't see the studio: it reads in the job's file what came of it, and hears of it with the next message. */
async function tellAgent(
  { studio, film }: VideoHost,
  { path }: Entry,
  marked: Promise<unknown>,
  outcome: MontageResult,
): Promise<void> {
  mediaJobNote(studio, { jobPath: path }, outcome);
  await marked;
  await ask(() => sundrel().videoJobFilm(film.studio, path, outcome));
}

async function buildFilm(host: VideoHost, orders: ReadonlyMap<Entry, Promise<unknown>>): Promise<void> {
  await Promise.all(orders.values());
  const paths = [...orders.keys()].map(({ path }) => path);
  const answer = await host.videoMontage(undefined, paths);
  const why = !answer.ok && (answer.stopped ? 'the user stopped it' : answer.error || t('improve.failed'));
  const error = `the edit is in the film, but no film was built: ${why}`;
  for (const [entry, marked] of orders)
    void tellAgent(host, entry, marked, why ? { ok: false, error } : answer);
  // The person follows the agent in the main window, also while the studio has one of its own.
  if (why && !answer.stopped && docOf(host.studio.sheet) !== document)
    flashDismiss(`${t('mvideo.act.montage')}: ${why}`, undefined, t('common.close'));
}

/** When the film is to be built with it, gives what ends once the job's file says "applied". */
function editFilm(host: VideoHost, entry: Entry): Promise<unknown> | undefined {
  const { film } = host;
  const { job } = entry;
  if (job.kind === 'montage') {
    for (const each of host.windows()) endTyping(each);
    cutLetGo(film);
    const before = structuredClone(film.cut);
    cutPush(film);
    cutSelect(film);
    cutBecome(film, { ...cutNormalize(job.cut), jobs: before.jobs });
    film.source = false;
    cutPrune(film, before);
    cutCloseEnds(film);
  }
  const isBuilt = job.kind !== 'timeline' || job.render;
  const leftOutBefore = leftOutOf(host);
  const { changed, failures, undone } =
    job.kind === 'timeline' ? videoAiApply(host, job) : { changed: true, failures: 0, undone: [] };
  const marked = changed ? markApplied(host, entry) : mark(host, entry, 'failed');
  const leftOut = leftOutOf(host).filter((name) => !leftOutBefore.includes(name));
  const faults = [
    failures &&
      `${failures} of its operations could not be done ${undone.map((o) => JSON.stringify(o)).join(' ')}`,
    leftOut.length > 0 &&
      `the film ends with its last clip, so nobody will see or hear what stands behind that: ${leftOut.join(', ')}. Move it forward, or add a photo there`,
    isBuilt && !changed && 'nothing in the film changed, so it is not built: the user does that with "Build"',
  ].filter(Boolean);
  if (faults.length > 0) void tellAgent(host, entry, marked, { ok: false, error: faults.join('; ') });
  host.videoCutChanged();
  return changed && isBuilt ? marked : undefined;
}

function takeUp(host: VideoHost, entry: Entry): void {
  const { film } = host;
  const { job } = entry;
  if (fillsForm(job)) {
    Object.assign(film, { draft: draftOfJob(film.draft, job), tab: 'create', libOff: false });
    videoFit(film);
    host.videoSavePrefs();
    void mark(host, entry, 'applied');
    host.videoPaintPanel();
    say(host, t('mvideo.draftApplied'));
  } else void videoRun(host, job, { jobPath: entry.path });
}

export function videoCheckJobs(host: VideoHost, listed: readonly Entry[]): void {
  const { film } = host;
  videoAwaitLeft(host);
  const before = film.jobs;
  const applied = listed.filter((entry) => film.cut.jobs.includes(tagOf(entry)));
  for (const entry of applied) void markApplied(host, entry);
  // An edit of a film that wasn't read yet would be written over it.
  const ready = listed.filter((entry) => !applied.includes(entry) && (film.cutRead || !editsFilm(entry)));
  const isFree = (entry: Entry) => fillsForm(entry.job) || (editsFilm(entry) && !entry.error);
  const taken = mediaTakeJobs(film, ready, isFree);
  // One film of all the edits that came together.
  const orders = new Map<Entry, Promise<unknown>>();
  for (const entry of taken.filter(editsFilm)) {
    const marked = editFilm(host, entry);
    if (marked) orders.set(entry, marked);
  }
  if (orders.size > 0) void buildFilm(host, orders);
  for (const entry of taken) if (!editsFilm(entry)) takeUp(host, entry);
  if (film.jobs.length !== before.length || film.jobs.some((entry, at) => entry !== before[at]))
    paintCards(host);
}

function paintCards(host: VideoHost): void {
  for (const each of host.windows()) each.videoPaintMain();
}

/** A model may make the length that the agent wrote only in another resolution, and the person pays for what is made. */
const sizeOf = (job: VideoJob): string =>
  job.kind === 'video' ? `${vtlLenLabel(job.duration)} · ${job.resolution} · ` : '';

function jobCard(host: VideoHost, entry: Entry): HTMLElement {
  const drop = () => {
    host.film.jobs = host.film.jobs.filter(({ path }) => path !== entry.path);
  };
  const cancel = async () => {
    await mark(host, entry, 'canceled');
    drop();
    paintCards(host);
  };
  const run = () => {
    drop();
    return videoRun(host, entry.job, { jobPath: entry.path, permit: entry.permit });
  };
  const title = t(entry.retry ? 'mstudio.retryTitle' : 'mvideo.aiJob');
  return mediaAiCard(
    title,
    entry,
    entry.job ? sizeOf(entry.job) + videoJobLine(entry.job) : '',
    cancel,
    run,
    host.videoPaintMain,
  );
}

function priceCard(host: VideoHost, { job, quote, note, run }: PriceCard, drop: () => unknown): HTMLElement {
  const cancel = () => {
    drop();
    host.videoPaintMain();
  };
  return mediaCard(t('mstudio.confirm.title'), videoJobLine(job), quote, cancel, run, '', note);
}

/** The price card, the films that can go on or be made again, then the agents' jobs. */
export function videoCards(host: VideoHost): HTMLElement[] {
  const { film } = host;
  const drop = () => {
    film.confirm = null;
  };
  // Films of scenes are made one at a time.
  const films = film.scenesBusy ? [] : film.unfinished;
  return [
    ...(film.confirm ? [priceCard(host, film.confirm, drop)] : []),
    ...films.map((rest) => priceCard(host, restCard(host, rest), () => takeFilm(film, rest))),
    ...(film.running.size > 0 ? [] : film.cutOff).map((each) => cutOffCard(host, each)),
    ...film.jobs.map((entry) => jobCard(host, entry)),
  ];
}
