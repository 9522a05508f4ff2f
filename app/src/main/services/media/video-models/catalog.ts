/*
 * Turns the model, edit and talk tables into a structured catalogue for the picker and into plain
 * text for agents. The catalogue carries the table prices as they are, while the two guides
 * multiply each price by `mul` before it is formatted. Lookups for a single job go through
 * `modelOf`, so an unknown model id gets the answer of the default model.
 */
import type { ClipJob, VideoCatalog, VideoJob } from '../../../../shared/video/video-jobs.ts';
import { money } from '../media-util.ts';
import { DUB_LANGS, EDITS, modelOf, TALK, TALK_SEC, VIDEO_MODELS, VOCALS } from './tables.ts';

/** What the window's picker and the price tables need, in purchase prices. */
export function videoCatalog(): VideoCatalog {
  const { extend, upscale, restyle, sound, subs, nobg, dub } = EDITS;
  return {
    models: Object.entries(VIDEO_MODELS).map(([id, model]) => ({
      id,
      label: model.label,
      vendor: (model.t2v || model.i2v).replace(/\/.*/, ''),
      t2v: !!model.t2v,
      durations: model.durations,
      res: model.res,
      ratios: model.ratios,
      audio: model.audio,
      audioAdd: model.audioAdd ?? 0,
      audioMul: model.audioMul ?? 0,
      audioRes: model.audioRes ?? null,
      imageAdd: model.imageAdd ?? 0,
      negative: !!model.negative,
      flat: model.flat ?? null,
      longOnly1080: model.longOnly1080 ?? 0,
    })),
    edits: {
      extend: { perSec: extend.perSec, durations: extend.durations },
      upscale: { perSec: upscale.perSec },
      restyle: { perSec: restyle.perSec, max: restyle.max },
      sound: { perSec: sound.perSec },
      subs: { perSec: subs.perSec },
      nobg: { perSec: nobg.perSec, max: nobg.max },
      dub: { perSec: dub.perSec, langs: DUB_LANGS },
    },
    talk: { perSec: { std: TALK.std.perSec, fast: TALK.fast.perSec }, ...TALK_SEC },
  };
}

/** One line for each model, from which an agent chooses. `mul` is the markup. */
export function videoGuide(mul = 1): string[] {
  // The default of 0 covers a length that the flat table has no price for.
  const dollars = (price = 0) => `$${money(price * mul)}`;
  return Object.entries(VIDEO_MODELS).map(([id, model]) => {
    // The lengths must stand in ascending order in the table: the ends of the list are printed as
    // the range, such as 4–8 s.
    const [shortest, longest] = [model.durations[0], model.durations.at(-1)];
    // A flat model is priced by the clip, so only its shortest length is quoted, as in "$0.28 per
    // 5 s clip". Other models get one price per second for each resolution.
    const facts = model.flat
      ? [`${dollars(model.flat.t2v[`${shortest}`])} per ${shortest} s clip`]
      : Object.entries(model.res).map(([res, price]) => `${dollars(price)}/s ${res}`);
    if (model.audio === 'toggle') facts.push('sound optional');
    if (!model.t2v) facts.push('from a photo only');
    return `${id} (${model.label}) — ${facts.join(', ')}, ${shortest}–${longest} s — ${model.best}`;
  });
}

export function videoEditGuide(mul = 1): string {
  const each = (price: number) => `$${money(price * mul)}/s`;
  // A singing portrait pays for the voice isolation as well as the lip sync. `priceOf` adds the
  // same two rates, so the two must change together.
  const talk = (price: number) => each(price + VOCALS.perSec);
  const { extend, upscale, restyle, sound, subs, dub } = EDITS;
  return [
    `Clip edits ("kind" instead of a model): extend ${each(extend.perSec)} of the new part;`,
    `per second of the source clip: upscale 1080p ${each(upscale.perSec['1080p'])},`,
    `4k ${each(upscale.perSec['4k'])}, restyle ${each(restyle.perSec)} (up to ${restyle.max} s),`,
    `sound ${each(sound.perSec)}, subs ${each(subs.perSec)}, dub ${each(dub.perSec)}.`,
    `talk (sing or speak from a photo) 480p ${talk(TALK.std.perSec['480p'])},`,
    `720p ${talk(TALK.std.perSec['720p'])}, fast 480p ${talk(TALK.fast.perSec['480p'])}`,
    `— per second of the part, at least ${TALK_SEC.min} s. montage — free.`,
  ].join(' ');
}

/** The model's name that is written with a made clip. */
export function labelOf(job: VideoJob): string {
  // These kinds have no row in the tables. Leaving early also narrows `job.kind`, so that the last
  // line may index `EDITS` with it.
  if (job.kind === 'montage' || job.kind === 'timeline') return '';
  if (job.kind === 'video') return modelOf(job.model).label;
  return job.kind === 'talk' ? TALK[job.fast ? 'fast' : 'std'].label : EDITS[job.kind].label;
}

export const hasT2v = (job: Pick<ClipJob, 'model'>): boolean => !!modelOf(job.model).t2v;
