// A film longer than the model makes at once: one price, one scene after the other, one undo.
import type { RunFailure } from '../../../shared/media/runs.ts';
import { cutAddClip } from '../../../shared/montage/edits.ts';
import { scenePrompts, videoDraftJob, videoScenePlan } from '../../../shared/video/video-orders.ts';
import { ask } from '../../base/ask.ts';
import { t } from '../../base/i18n.ts';
import { sundrel } from '../../base/sundrel.ts';
import { mediaWarn } from '../../media-kit/warn.ts';
import { projectBaseName } from '../../state/projects.ts';
import { settle } from '../../timeline/index.ts';
import { say } from '../properties/rows.ts';
import { type PriceCard, type VideoHost, windowOn } from '../video-state.ts';
import { videoRun } from './run.ts';
import { keepFilm, type SceneSeries, takeFilm, withRestStored } from './unfinished.ts';

async function splitIdea({ job, n, each }: SceneSeries): Promise<string[]> {
  const question = `${t('mvideo.scenesAsk', { n, sec: each })}\n${job.prompt}`;
  const split = await ask(() => sundrel().cleanText(question, 'scenes'));
  return scenePrompts(split.ok ? split.text : '', job.prompt, n);
}

const nextScene = ({ job, n, prompts }: SceneSeries): SceneSeries['job'] =>
  prompts ? { ...job, prompt: prompts[0] ?? '', image: prompts.length === n ? job.image : '' } : job;

/** A card may wait longer than its permit lasts. The yes to its price holds while the price is no higher. */
async function renewPermit(host: VideoHost, series: SceneSeries): Promise<void> {
  const left = series.prompts?.length ?? series.n;
  const quote = await ask(() => sundrel().videoQuote(host.film.studio, nextScene(series), left));
  if (quote.ok && quote.total <= series.price) series.permit = quote.permit;
}

/** A card for the scenes that are still to be made. It orders those, whatever is typed into the form meanwhile. */
function cardFor(host: VideoHost, series: SceneSeries, note: string): PriceCard {
  const { price } = series;
  const { prompt } = nextScene(series);
  const count = series.prompts?.length ?? series.n;
  const quote = { each: price, total: price * count, count };
  const run = () => startScenes(host, Object.assign(series, { agreed: true }));
  return { job: { kind: 'scenes', prompt }, quote, note, run };
}

/** The card of a film that ended half-way. */
export function restCard(host: VideoHost, film: SceneSeries): PriceCard {
  const { n, prompts = [], cutOff } = film;
  const made = n - prompts.length;
  const card = cardFor(host, film, t(cutOff ? 'mvideo.scenesCutOff' : 'mvideo.scenesLeft', { made, n }));
  return { ...card, run: () => (takeFilm(host.film, film) ? card.run() : host.videoPaintMain()) };
}

/**
 * The day's limit, a permit or a provider may end sooner than the film. What is left then waits on a card,
 * so that nobody pays again for the scenes that are made.
 */
function leaveRest(
  host: VideoHost,
  series: SceneSeries,
  scene: SceneSeries['job'],
  failed: RunFailure,
): void {
  const { film } = host;
  const { n, prompts = [] } = series;
  const made = n - prompts.length;
  if (failed.stopped || !(made || failed.limit || failed.needConfirm)) return;
  if (failed.needConfirm) {
    // The card of this scene alone was answered already.
    if (film.confirm?.job !== scene) return;
    film.confirm = null;
    Object.assign(series, { price: failed.quote?.total ?? series.price, permit: failed.permit });
  }
  keepFilm(film, series);
}

/** Makes the next scene and puts it into the film, also once the window that ordered it is closed. */
async function makeScene(asked: VideoHost, series: SceneSeries, prompts: string[]): Promise<boolean> {
  const open = windowOn(asked);
  if (!open) return false;
  const scene = nextScene(series);
  const { agreed, permit, price } = series;
  // The quote of a single scene brings no permit, so the yes to its price stands in.
  const order = () => videoRun(open, scene, { permit, isForFilm: true }, agreed && !permit ? price : 0);
  const film = { film: open.film, live: () => !!windowOn(asked) };
  const answer = await withRestStored(film, series, order);
  const host = windowOn(asked);
  if (!answer || !host) return false;
  if (!answer.ok) {
    leaveRest(host, series, scene, answer);
    return false;
  }
  prompts.shift();
  // The scenes share one undo step, unless the person has edited between them.
  const { hist } = host.film;
  const joins = series.step !== undefined && hist.at(-1) === series.step;
  const clip = cutAddClip(host.film, { name: projectBaseName(answer.file) }, 'video');
  if (clip && joins) hist.pop();
  else if (clip) series.step = hist.at(-1);
  Object.assign(host.film, { tab: 'media', source: false });
  settle(host, clip);
  // The lane may be locked by now, or full.
  if (!clip) mediaWarn(host.studio, t('mvideo.made'));
  return true;
}

async function makeScenes(asked: VideoHost, series: SceneSeries): Promise<void> {
  if (series.agreed) await renewPermit(asked, series);
  series.prompts ??= await splitIdea(series);
  let isMade = true;
  while (isMade && series.prompts.length > 0) isMade = await makeScene(asked, series, series.prompts);
}

function paintWindows(host: VideoHost): void {
  for (const each of host.windows()) {
    each.videoPaintMain();
    each.videoPaintPanel();
  }
}

async function startScenes(host: VideoHost, series: SceneSeries): Promise<void> {
  if (host.film.scenesBusy) return;
  Object.assign(host.film, { confirm: null, scenesBusy: true });
  paintWindows(host);
  await makeScenes(host, series).finally(() => {
    host.film.scenesBusy = false;
  });
  paintWindows(host);
}

export async function videoScenes(host: VideoHost): Promise<void> {
  const { film } = host;
  const plan = videoScenePlan(film);
  const job = videoDraftJob(film);
  if (!plan || film.scenesBusy) return;
  const quote = await ask(() => sundrel().videoQuote(film.studio, job, plan.n), 'improve.failed');
  if (!host.live()) return;
  if (!quote.ok) return say(host, quote.error);
  const { needConfirm, permit, overLimit } = quote;
  const series = { job, ...plan, price: quote.total, permit };
  if (!needConfirm && !overLimit) return startScenes(host, series);
  film.confirm = cardFor(host, series, overLimit ? `${overLimit} ${t('mvideo.scenesWait')}` : '');
  host.videoPaintMain();
}
