// A film longer than the model makes at once: one price, one scene after the other, one undo.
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

interface Order {
  readonly job: ReturnType<typeof videoDraftJob>;
  readonly n: number;
  readonly each: number;
}

async function makeScenes(H: VideoHost, { job, n, each }: Order, permit?: string): Promise<void> {
  const { V } = H;
  const question = `${t('mvideo.scenesAsk', { n, sec: each })}\n${job.prompt}`;
  const split = await ask(() => sundrel().cleanText(question, 'scenes'));
  let step: string | undefined;
  for (const [at, prompt] of scenePrompts(split.ok ? split.text : '', job.prompt, n).entries()) {
    const scene = { ...job, prompt, image: at === 0 ? job.image : '' };
    const answer = H.live() ? await videoRun(H, scene, { permit }) : undefined;
    if (!answer?.ok) return;
    V.endDrag?.();
    // The scenes share one undo step, unless the person has edited between them.
    const joins = step !== undefined && V.hist.at(-1) === step;
    const clip = cutAddClip(V, { name: projectBaseName(answer.file) }, 'video');
    if (clip && joins) V.hist.pop();
    else if (clip) step = V.hist.at(-1);
    Object.assign(V, { tab: 'media', source: false });
    settle(H, clip);
  }
}

async function startScenes(H: VideoHost, order: Order, permit?: string): Promise<void> {
  if (H.V.scenesBusy) return;
  Object.assign(H.V, { confirm: null, scenesBusy: true });
  H.videoPaintMain();
  H.videoPaintPanel();
  await makeScenes(H, order, permit).finally(() => {
    H.V.scenesBusy = false;
  });
  H.videoPaintPanel();
}

/** The card orders what it has priced, whatever is typed into the form while it waits. */
export async function videoScenes(H: VideoHost): Promise<void> {
  const { V } = H;
  const [plan, job] = [videoScenePlan(V), videoDraftJob(V)];
  if (!plan || V.scenesBusy) return;
  const quote = await ask(() => sundrel().videoQuote(V.studio, job, plan.n), 'improve.failed');
  if (!H.live()) return;
  if (!quote.ok) return say(H, quote.error);
  if (!quote.needConfirm) return startScenes(H, { job, ...plan });
  V.confirm = {
    job: { kind: 'scenes', prompt: job.prompt },
    quote: { each: quote.total, total: quote.total * plan.n, count: plan.n },
    run: () => startScenes(H, { job, ...plan }, quote.permit),
  };
  H.videoPaintMain();
}
