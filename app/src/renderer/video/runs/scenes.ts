// A film longer than the model makes at once: one price, one scene after the other, one undo.
import type { Quote, RunFailure } from '../../../shared/media/runs.ts';
import { cutAddClip } from '../../../shared/montage/edits.ts';
import { scenePrompts, videoDraftJob, videoScenePlan } from '../../../shared/video/video-orders.ts';
import { ask } from '../../base/ask.ts';
import { t } from '../../base/i18n.ts';
import { sundrel } from '../../base/sundrel.ts';
import { projectBaseName } from '../../state/projects.ts';
import { settle } from '../../timeline/index.ts';
import { say } from '../properties/rows.ts';
import type { VideoHost } from '../video-state.ts';
import { videoRun } from './run.ts';

interface Series {
  readonly job: ReturnType<typeof videoDraftJob>;
  readonly n: number;
  readonly each: number;
  /** What is still to be made, once the idea is split. */
  prompts?: string[];
  /** The undo step that the scenes share. */
  step?: string | undefined;
}

async function splitIdea({ job, n, each }: Series): Promise<string[]> {
  const question = `${t('mvideo.scenesAsk', { n, sec: each })}\n${job.prompt}`;
  const split = await ask(() => sundrel().cleanText(question, 'scenes'));
  return scenePrompts(split.ok ? split.text : '', job.prompt, n);
}

/** The card orders what it has priced, whatever is typed into the form while it waits. */
function showCard(H: VideoHost, series: Series, quote: Quote, permit: string | undefined): void {
  const prompt = series.prompts?.[0] ?? series.job.prompt;
  H.V.confirm = { job: { kind: 'scenes', prompt }, quote, run: () => startScenes(H, series, permit) };
  H.videoPaintMain();
}

const priceOf = ({ total }: Quote, count: number): Quote => ({ each: total, total: total * count, count });

/** A permit lasts half an hour, and for twenty scenes. The card that follows it goes on with all that is left. */
async function askForRest(H: VideoHost, series: Series, scene: Series['job'], { quote, permit }: RunFailure) {
  const { V } = H;
  const [asking, left] = [V.confirm, series.prompts?.length ?? 0];
  if (!quote || asking?.job !== scene) return;
  const rest = left > 1 ? await ask(() => sundrel().videoQuote(V.studio, scene, left)) : undefined;
  if (H.live() && V.confirm === asking)
    showCard(H, series, priceOf(quote, left), rest?.ok ? rest.permit : permit);
}

async function makeScenes(H: VideoHost, series: Series, permit?: string): Promise<void> {
  const [{ V }, { job, n }] = [H, series];
  series.prompts ??= await splitIdea(series);
  const { prompts } = series;
  for (let prompt = prompts[0]; prompt !== undefined && H.live(); prompt = prompts[0]) {
    const scene = { ...job, prompt, image: prompts.length === n ? job.image : '' };
    const answer = await videoRun(H, scene, { permit });
    if (!answer?.ok) return answer && askForRest(H, series, scene, answer);
    prompts.shift();
    V.endDrag?.();
    // The scenes share one undo step, unless the person has edited between them.
    const joins = series.step !== undefined && V.hist.at(-1) === series.step;
    const clip = cutAddClip(V, { name: projectBaseName(answer.file) }, 'video');
    if (clip && joins) V.hist.pop();
    else if (clip) series.step = V.hist.at(-1);
    Object.assign(V, { tab: 'media', source: false });
    settle(H, clip);
  }
}

async function startScenes(H: VideoHost, series: Series, permit?: string): Promise<void> {
  if (H.V.scenesBusy) return;
  Object.assign(H.V, { confirm: null, scenesBusy: true });
  H.videoPaintMain();
  H.videoPaintPanel();
  await makeScenes(H, series, permit).finally(() => {
    H.V.scenesBusy = false;
  });
  H.videoPaintPanel();
}

export async function videoScenes(H: VideoHost): Promise<void> {
  const { V } = H;
  const [plan, job] = [videoScenePlan(V), videoDraftJob(V)];
  if (!plan || V.scenesBusy) return;
  const quote = await ask(() => sundrel().videoQuote(V.studio, job, plan.n), 'improve.failed');
  if (!H.live()) return;
  if (!quote.ok) return say(H, quote.error);
  const series = { job, ...plan };
  if (!quote.needConfirm) return startScenes(H, series);
  showCard(H, series, priceOf(quote, plan.n), quote.permit);
}
