// One picture of a run: at the planned provider, and at the next one only while nobody has taken the job.
import type { PhotoProvider } from '../../../../shared/media/photo.ts';
import { PROVIDERS } from '../../providers/contract.ts';
import * as apimart from '../apimart.ts';
import { downloadMedia, falImageOnce } from '../columns/fal.ts';
import { sniffImage, type TypedBytes } from '../file-types.ts';
import { ownKey } from '../media-account.ts';
import { failure, type Result } from '../media-net.ts';
import { amKey, movesOn, wsKey } from '../media-route.ts';
import type { Run } from '../paid-runs.ts';
import {
  followTask,
  OUTPUT_MAX_BYTES,
  type ProviderSubmitResult,
  type TakenTask,
  type TaskFailure,
} from '../provider-tasks.ts';
import { onlyFetches } from '../taken-tasks.ts';
import { wsPictureOutput, wsSubmit } from '../wavespeed.ts';
import { uploadPicture } from './photo-inputs.ts';
import { buildStep, quoteJob, upscaled } from './photo-models.ts';
import { FAL_PRICE, type PhotoPlan } from './photo-plan.ts';

const FAL_SIZE: Readonly<Record<string, string>> = {
  '9:16': 'portrait_16_9',
  '4:5': 'portrait_4_3',
  '3:4': 'portrait_4_3',
  '2:3': 'portrait_4_3',
  '1:1': 'square_hd',
  '16:9': 'landscape_16_9',
  '21:9': 'landscape_16_9',
  '3:2': 'landscape_4_3',
  '4:3': 'landscape_4_3',
};

/** What every variant of a run is drawn from. */
interface Order {
  readonly run: Run<PhotoPlan>;
  readonly prompt: string;
  readonly images: readonly string[];
}

/** Who draws, and the purchase price of one picture there. */
interface Maker {
  readonly provider: PhotoProvider;
  readonly cost: number;
}

/** `small`: it could not be enlarged to 4K. It is paid for, so it is kept as it was drawn. */
type Picture = TypedBytes & { readonly small?: true; readonly tasks?: readonly string[] };

type Drawing = TypedBytes & { readonly tasks: readonly string[] };

/** `accepted`: the provider charges for it, and a second one would charge again. */
type Drawn = Result<Picture> | (TaskFailure & { readonly accepted?: true });

async function pictureOf({ run: { ac, tell } }: Order, task: TakenTask): Promise<Result<Drawing>> {
  const onTick = (sec: number) => tell({ type: 'tick', sec });
  const ended = await followTask(task, { ac, onTick, maxBytes: OUTPUT_MAX_BYTES });
  if (!ended.ok) return ended;
  const picture = await wsPictureOutput(ended.outputs, ac);
  return picture.ok ? { ...picture, tasks: [ended.task] } : picture;
}

/** The price is spent the moment the task is taken, whatever happens after. */
async function onceTaken(
  order: Order,
  cost: number,
  taken: ProviderSubmitResult,
  follow: (task: TakenTask) => Promise<Result<Picture>> = (task) => pictureOf(order, task),
): Promise<Drawn> {
  if (taken.ok || taken.unsure) order.run.pay(cost);
  if (!taken.ok) return taken;
  const picture = await follow(taken.task);
  return picture.ok ? picture : { ...picture, accepted: true };
}

async function atWaveSpeed(order: Order, cost: number): Promise<Drawn> {
  const { run, prompt, images } = order;
  const { plan, ac } = run;
  const key = wsKey('photo');
  const taken = await wsSubmit(key, buildStep(plan.job, prompt, images), ac);
  return onceTaken(order, cost, taken, async (task) => {
    const drawn = await pictureOf(order, task);
    if (!drawn.ok || !upscaled(plan.job)) return drawn;
    // The enlarging is part of the price that was just paid.
    const sent = await uploadPicture(drawn.buf, ac);
    const enlarge = (url: string) => buildStep({ ...plan.job, kind: 'upscale' }, '', [url]);
    const enlarging = sent.ok ? await wsSubmit(key, { ...enlarge(sent.url), after: task.path }, ac) : sent;
    if (!enlarging.ok) return { ...drawn, small: true };
    const large = await pictureOf(order, enlarging.task);
    const tasks = [task.path, enlarging.task.path];
    return large.ok ? { ...large, tasks } : { ...drawn, tasks, small: true };
  });
}

async function atApimart(order: Order, cost: number): Promise<Drawn> {
  const { run, prompt, images } = order;
  const body = apimart.buildBody(run.plan.job, prompt, images);
  return onceTaken(order, cost, await apimart.submit(amKey('photo'), body, run.ac));
}

/** fal takes no task: it is counted when its picture is here, and there is none to be fetched later. */
async function atFal({ run: { plan, ac, hold }, prompt }: Order, cost: number): Promise<Drawn> {
  if (onlyFetches(ac)) return { ...failure('main.mstudio.otherPayer'), retry: true };
  const key = ownKey('fal');
  if (!key) return failure('main.media.noKeyFal');
  const made = await falImageOnce(
    key,
    PROVIDERS.fal.imageModel,
    prompt,
    { imageSize: FAL_SIZE[plan.job.ratio] },
    ac,
  );
  const got = made.ok ? await downloadMedia(made.url, 'image', ac) : made;
  if (!got.ok) return got;
  hold.pay(cost);
  const buf = Buffer.from(got.dataBase64, 'base64');
  return { ok: true, buf, ...(sniffImage(buf) ?? { mime: 'image/jpeg', ext: 'jpg' }) };
}

const DRAW = { wavespeed: atWaveSpeed, apimart: atApimart, fal: atFal };

/** Input pictures were prepared for the first provider, so only a job without them moves on. */
function fallbackOf({ run: { plan, ac }, images }: Order): Maker | undefined {
  const { provider, keys, job, cost } = plan;
  if (images.length > 0) return undefined;
  // Whoever comes first today, the other one may have taken it.
  if (onlyFetches(ac) && provider !== 'apimart')
    return keys.apimart ? { provider: 'apimart', cost: cost.each } : undefined;
  if (provider === 'apimart' && keys.wavespeed) return { provider: 'wavespeed', cost: quoteJob(job, 0).each };
  return provider === 'wavespeed' && keys.fal ? { provider: 'fal', cost: FAL_PRICE } : undefined;
}

export async function drawVariant(order: Order, first: Maker): Promise<Result<Picture & Maker>> {
  const drawAt = async (maker: Maker) => {
    const drawn = await DRAW[maker.provider](order, maker.cost);
    return drawn.ok ? { ...drawn, ...maker } : drawn;
  };
  const drawn = await drawAt(first);
  const next = !drawn.ok && !('accepted' in drawn) && movesOn(drawn) && fallbackOf(order);
  return next ? (order.run.hold.widen(next.cost - first.cost) ?? drawAt(next)) : drawn;
}
