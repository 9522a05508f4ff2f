// A generation or an AI edit. The main process prices it, and says whether the person must be asked.
import { messageOf } from '../../../shared/errors.ts';
import type { RunOptions } from '../../../shared/media/runs.ts';
import { fileNamed } from '../../../shared/montage/layout.ts';
import type { VideoRunResult, WorkFailure } from '../../../shared/video/video-library.ts';
import { t } from '../../base/i18n.ts';
import { pressOver } from '../../base/press-over.ts';
import { docOf } from '../../base/size-watch.ts';
import { sundrel } from '../../base/sundrel.ts';
import { mediaState } from '../../media/media-state.ts';
import { reloadOthers } from '../../media/media-view.ts';
import { mediaAwaitCard } from '../../media-kit/job-intake.ts';
import { mediaJobNote } from '../../media-kit/job-notes.ts';
import { mediaMenuClose } from '../../media-kit/menu.ts';
import { mediaNoteSpend } from '../../media-kit/money.ts';
import { mediaListenProgress, mediaRunId } from '../../media-kit/progress.ts';
import { overReload } from '../../media-kit/runs-over-reload.ts';
import { mediaFailed, mediaTriesAgain, mediaWarn } from '../../media-kit/warn.ts';
import { vtlPaintTools } from '../../timeline/index.ts';
import { typedWords } from '../source-clip.ts';
import { openHost, type VideoHost, type VideoOrder, windowOn } from '../video-state.ts';
import { vtlNobgToCut } from './results.ts';
import { videoJobLine, videoRunText } from './run-views.ts';

function paintRuns(host: VideoHost): void {
  host.videoPaintMain();
  host.videoPaintPanel();
  vtlPaintTools(host);
}

/** Shows `call` as a run, with its progress and its Stop, until it answers. */
export async function whileRunning<Answer>(
  host: VideoHost,
  job: VideoOrder,
  stage: string,
  call: (id: string) => Promise<Answer>,
  options?: RunOptions,
  id = mediaRunId('v'),
): Promise<Answer | { ok: false; error: string }> {
  const { studio, film } = host;
  mediaTriesAgain(studio, videoJobLine(job));
  film.running.set(id, { job, stage, sec: 0 });
  paintRuns(host);
  reloadOthers(studio);
  const unlisten = mediaListenProgress(
    sundrel().onVideoProgress,
    new Map([[id, studio]]),
    () => film,
    videoRunText,
  );
  try {
    return await overReload({ id, section: 'video', studio: film.studio, job, options }, () => call(id));
  } catch (error) {
    return { ok: false, error: messageOf(error) };
  } finally {
    unlisten();
    // The repaint would take the button from under the hand, and with it the press.
    await pressOver(docOf(studio.sheet));
    film.running.delete(id);
    if (host.live()) paintRuns(host);
    reloadOthers(studio);
  }
}

/** A Stop needs no words. */
export function sayFailure(host: VideoHost, job: VideoOrder, { stopped, error }: WorkFailure): void {
  if (!stopped) mediaFailed(host.studio, videoJobLine(job), error);
}

/** A new clip lies among the others, while the middle may go on showing the film: who isn't told orders it again. */
function sayMade(
  host: VideoHost,
  job: VideoOrder,
  { isForFilm }: RunOptions,
  { subs }: VideoRunResult & { ok: true },
) {
  const { film, studio } = host;
  const isShown = host.live() && !film.edit && (film.source || film.cut.clips.length === 0);
  // What was ordered for a film that is closed by now stays outside it, but for subtitles, which wait for it.
  const goesThere = isForFilm || ((job.clip || subs) && openHost(host));
  if (!isShown && !goesThere) mediaWarn(studio, t(subs ? 'mvideo.subsWait' : 'mvideo.made'));
}

/** What was ordered for the film itself goes into it. */
async function toFilm(asked: VideoHost, job: VideoOrder, answer: VideoRunResult & { ok: true }) {
  const host = openHost(asked);
  if (!host) return;
  if (host !== asked) await host.videoReload();
  if (job.kind === 'nobg' && job.clip) vtlNobgToCut(host, job.clip, job.video, answer.file);
}

/** Gives nothing when the film was closed meanwhile. Up to the price `agreed`, the person isn't asked again. */
export async function videoRun(
  asked: VideoHost,
  job: VideoOrder,
  opts: RunOptions = {},
  agreed = 0,
  id?: string,
): Promise<VideoRunResult | undefined> {
  mediaMenuClose(asked.studio);
  // An agent's job that starts by itself takes nothing from the person's hands.
  const { cur, edit } = !opts.jobPath || opts.permit ? asked.film : { cur: null, edit: null };
  if (!opts.jobPath || opts.permit) Object.assign(asked.film, { confirm: null, edit: null });
  const source = fileNamed(asked.film.items, job.video ?? '')?.path;
  const words = !opts.jobPath && source ? `${source} ${job.kind}` : '';
  typedWords.delete(words);
  const order = (id: string) => sundrel().videoRun(id, asked.film.studio, job, opts);
  const answer: VideoRunResult = await whileRunning(asked, job, 'make', order, opts, id);
  const host = windowOn(asked) ?? asked;
  const { studio, film } = host;
  const media = mediaState(studio);
  mediaJobNote(studio, opts, answer);
  if (answer.ok) sayMade(host, job, opts, answer);
  else mediaAwaitCard(film, opts, answer);
  // They are wanted again, unless newer ones were typed.
  if (!answer.ok && words && job.prompt && !typedWords.get(words)) typedWords.set(words, job.prompt);
  if (!host.live()) {
    if (answer.ok) await toFilm(host, job, answer);
    else if (!answer.needConfirm && !answer.taken) sayFailure(host, job, answer);
    return undefined;
  }
  if (!answer.ok && edit && !film.edit && film.cur === cur) {
    film.edit = edit;
    host.videoPaintMain();
  }
  media.spend = mediaNoteSpend(answer.spend) ?? media.spend;
  if (!answer.ok && answer.needConfirm && answer.quote && answer.quote.total <= agreed)
    return videoRun(host, job, { ...opts, permit: answer.permit });
  // An edit form that was opened meanwhile keeps the video that it is for.
  if (answer.ok) film.cur = film.edit ? film.cur : answer.file;
  else if (answer.needConfirm) {
    const again = () => videoRun(host, job, { ...opts, permit: answer.permit });
    film.confirm = { job, quote: answer.quote, run: again };
    host.videoPaintMain();
  } else if (!answer.taken) sayFailure(host, job, answer);
  await host.videoReload();
  if (answer.ok) await toFilm(host, job, answer);
  return host.live() ? answer : undefined;
}
