// What an agent orders from the media services, as its card says it: what, how many, how long, and at what price.
import { t } from '../t.ts';
import { listOf, recordOf, textOf } from '../values.ts';
import { priceText } from './money.ts';
import type { Quote, Section } from './runs.ts';

interface MediaOrder {
  readonly section: Section;
  /** Checked, with every default filled in. */
  readonly job: Readonly<Record<string, unknown>>;
  /** Of the model. */
  readonly label: string;
  readonly quote: Quote | null;
  /** Why it can't be made. */
  readonly error: string;
  /** It starts without a card of its own. */
  readonly auto: boolean;
  readonly inCredits: boolean;
  /** What the person calls the library's files. */
  readonly titles: ReadonlyMap<unknown, string>;
}

function kindOf(section: Section, { kind, mode }: MediaOrder['job']): string {
  if (section === 'photo') return t(kind === 'create' ? 'media.order.photo' : `mstudio.act.${kind}`);
  if (section === 'video') return t(kind === 'montage' ? 'media.order.film' : `mvideo.act.${kind}`);
  if (kind === 'song') return t('media.order.song');
  if (kind === 'edit') return t(`msound.edit.${mode === 'intro' ? 'music' : mode}`);
  return t(kind === 'stems' ? 'msound.edit.stems' : `msound.kind.${kind}`);
}

/** Other kinds have the fields too, but nothing is made by them. */
function measuresOf({ kind, ...job }: MediaOrder['job']): unknown[] {
  const seconds = (n: unknown) => Number(n) > 0 && t('mvideo.sec', { n: Number(n) });
  if (kind === 'create') return [textOf(job.quality).toUpperCase(), job.ratio];
  if (kind === 'video') return [seconds(job.duration), job.resolution, job.ratio];
  if (kind === 'talk') return [seconds(Number(job.to) - Number(job.from)), job.resolution];
  if (kind === 'upscale') return [job.target];
  if (kind === 'song') return [seconds(job.length)];
  return kind === 'extend' || kind === 'sfx' ? [seconds(job.duration)] : [];
}

export function orderInWords(order: MediaOrder): string[] {
  const { section, job, label, quote, error, auto, inCredits, titles } = order;
  const [first = '', ...more] = [job.title, job.prompt, job.style, job.text, job.lyrics]
    .map((text) => textOf(text).trim())
    .filter(Boolean);
  const files = [job.source, job.image, job.video, job.audio, job.song, job.ref, ...listOf(job.garments)];
  const clips = listOf(recordOf(job.cut).clips).map((clip) => recordOf(clip).name);
  const names = [...files, ...clips].map((name) => titles.get(name) || name);
  const details = [label, ...measuresOf(job), ...names].filter((part) => textOf(part) !== '');
  const how = job.draft === true ? 'draft' : auto ? 'auto' : 'asks';
  const price = quote && quote.total > 0 && t(`media.order.${how}`, { price: priceText(quote, inCredits) });
  // A long text would push the price out of sight.
  return [
    error || price || '',
    first ? t('change.differs', { what: kindOf(section, job), how: first }) : kindOf(section, job),
    details.join(' · '),
    ...more,
  ].filter(Boolean);
}
