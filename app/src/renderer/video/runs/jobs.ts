// The agents' job files: they fill the form, edit the film, run by themselves or wait on a card.
import type { MediaJobCard } from '../../../shared/media/runs.ts';
import { cutPush } from '../../../shared/montage/history.ts';
import { cutNormalize } from '../../../shared/montage/normalize.ts';
import { cutSelect } from '../../../shared/montage/selection.ts';
import { videoFit } from '../../../shared/video/video-draft.ts';
import type { ClipJob, TalkJob, VideoJob } from '../../../shared/video/video-jobs.ts';
import { draftOfJob } from '../../../shared/video/video-orders.ts';
import { ask } from '../../base/ask.ts';
import { t } from '../../base/i18n.ts';
import { sundrel } from '../../base/sundrel.ts';
import { mediaAiCard, mediaCard } from '../../media-kit/cards.ts';
import { mediaTakeJobs } from '../../media-kit/job-intake.ts';
import { videoAiApply } from '../../timeline/index.ts';
import { say } from '../properties/rows.ts';
import type { PriceCard, VideoHost } from '../video-state.ts';
import { videoRun } from './run.ts';
import { videoJobLine } from './run-views.ts';
import { restCard } from './scenes.ts';
import { takeFilm } from './unfinished.ts';

type Entry = MediaJobCard<VideoJob>;

const mark = ({ V }: VideoHost, { path }: Entry, status: 'applied' | 'failed' | 'canceled') =>
  ask(() => sundrel().videoJobMark(V.studio, path, status));

const fillsForm = (job: VideoJob): job is (ClipJob | TalkJob) & { draft: true } =>
  (job?.kind === 'video' || job?.kind === 'talk') && job.draft;
const editsFilm = ({ job }: Entry) => job?.kind === 'timeline' || job?.kind === 'montage';

function editFilm(H: VideoHost, entry: Entry): void {
  const [{ V }, { job }] = [H, entry];
  V.endDrag?.();
  if (job.kind === 'montage') {
    cutPush(V);
    cutSelect(V);
    Object.assign(V, { cut: cutNormalize(job.cut), source: false });
  }
  const changed = job.kind !== 'timeline' || videoAiApply(H, job);
  void mark(H, entry, changed ? 'applied' : 'failed');
  H.videoCutChanged();
  if (changed && V.ffmpeg && (job.kind !== 'timeline' || job.render)) H.videoMontage();
}

function takeUp(H: VideoHost, entry: Entry): void {
  const [{ V }, { job }] = [H, entry];
  if (fillsForm(job)) {
    Object.assign(V, { draft: draftOfJob(V.draft, job), tab: 'create', libOff: false });
    videoFit(V);
    H.videoSavePrefs();
    void mark(H, entry, 'applied');
    H.videoPaintPanel();
    say(H, t('mvideo.draftApplied'));
  } else if (editsFilm(entry)) editFilm(H, entry);
  else void videoRun(H, job, { jobPath: entry.path });
}

export function videoCheckJobs(H: VideoHost, listed: readonly Entry[]): void {
  const [{ V }, before] = [H, H.V.jobs];
  // An edit of a film that wasn't read yet would be written over it.
  const ready = listed.filter((entry) => V.cutRead || !editsFilm(entry));
  const isFree = (entry: Entry) => fillsForm(entry.job) || (editsFilm(entry) && !entry.error);
  for (const entry of mediaTakeJobs(V, ready, isFree)) takeUp(H, entry);
  if (V.jobs.length !== before.length || V.jobs.some((entry, at) => entry !== before[at])) H.videoPaintMain();
}

function jobCard(H: VideoHost, entry: Entry): HTMLElement {
  const drop = () => {
    H.V.jobs = H.V.jobs.filter(({ path }) => path !== entry.path);
  };
  const cancel = async () => {
    await mark(H, entry, 'canceled');
    drop();
    H.videoPaintMain();
  };
  const run = () => {
    drop();
    return videoRun(H, entry.job, { jobPath: entry.path, permit: entry.permit });
  };
  const title = t(entry.retry ? 'mstudio.retryTitle' : 'mvideo.aiJob');
  return mediaAiCard(title, entry, entry.job ? videoJobLine(entry.job) : '', cancel, run, H.videoPaintMain);
}

function priceCard(H: VideoHost, { job, quote, note, run }: PriceCard, drop: () => unknown): HTMLElement {
  const cancel = () => {
    drop();
    H.videoPaintMain();
  };
  return mediaCard(t('mstudio.confirm.title'), videoJobLine(job), quote, cancel, run, '', note);
}

/** The price card, the films that can go on, then the agents' jobs. */
export function videoCards(H: VideoHost): HTMLElement[] {
  const { V } = H;
  const drop = () => {
    V.confirm = null;
  };
  // Films of scenes are made one at a time.
  const films = V.scenesBusy ? [] : V.unfinished;
  return [
    ...(V.confirm ? [priceCard(H, V.confirm, drop)] : []),
    ...films.map((film) => priceCard(H, restCard(H, film), () => takeFilm(V, film))),
    ...V.jobs.map((entry) => jobCard(H, entry)),
  ];
}
