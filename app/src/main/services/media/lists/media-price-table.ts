// Every purchase price at both providers, for the owner. The rows come from the tables that price the jobs.
import type { Quality } from '../../../../shared/media/photo.ts';
import type { PriceTableRow } from '../../../../shared/media/price-lists.ts';
import type { BySection } from '../../../../shared/media/runs.ts';
import type { VideoCatalogModel } from '../../../../shared/video/video-jobs.ts';
import { photoPrice, videoPrice } from '../apimart.ts';
import { on } from '../media-route.ts';
import { perSec, videoCatalog } from '../media-video-models.ts';
import { photoCatalog } from '../photo/photo-models.ts';
import { voiceCatalog } from '../sound/media-voice.ts';
import { catalog, soundExtras } from '../sound/song-jobs.ts';

type Who = Pick<PriceTableRow, 'group' | 'model' | 'name' | 'act'>;
type Price = number | undefined;

/**
 * Picks the three fields by name, so that nothing else from a catalogue entry gets into the table.
 */
const ofModel = (group: Who['group'], { id, vendor, label }: NonNullable<Who['model']>): Who => ({
  group,
  model: { id, vendor, label },
  name: label,
});
const ofAction = (act: string): Who => ({ group: 'edits', act });
/**
 * Keeps four decimals, enough for a price such as 0.0072. No price becomes null, which the table
 * can tell from a price of zero.
 */
const rounded = (price: Price): number | null =>
  price === undefined ? null : Math.round(price * 10_000) / 10_000;

function row(
  who: Who,
  cond: PriceTableRow['cond'],
  unit: PriceTableRow['unit'],
  ws: Price,
  am?: Price,
): PriceTableRow {
  // A provider that is switched off counts as infinitely dear, just like one without a price, so
  // it can't win the comparison.
  const offered = (provider: string, price: Price) => (on(provider) ? (price ?? Infinity) : Infinity);
  const [atWs, atAm] = [offered('wavespeed', ws), offered('apimart', am)];
  // The cheaper one serves: 0.0672 beats 0.084. At the same price it is wavespeed, because the
  // comparison is strict. When neither offers it the name stays empty. The choice uses the exact
  // prices, and the row still shows the price of a provider that is off.
  const via = atAm < atWs ? 'apimart' : atWs < Infinity ? 'wavespeed' : '';
  return { ...who, cond, unit, ws: rounded(ws), am: rounded(am), via };
}

function photo(): PriceTableRow[] {
  const { models, tools } = photoCatalog();
  return [
    ...models.flatMap((model) =>
      Object.entries(model.res).map(([res, price]) =>
        row(ofModel('models', model), { res }, 'img', price, photoPrice(model.id, res as Quality)),
      ),
    ),
    ...Object.entries(tools).map(([kind, price]) => row(ofAction(`mstudio.act.${kind}`), {}, 'img', price)),
  ];
}

function clipRows(model: VideoCatalogModel): PriceTableRow[] {
  const who = ofModel('models', model);
  // These models are priced by the whole clip and its length, so they leave before the prices per
  // second. Object keys are text, hence the conversion.
  if (model.flat)
    return Object.entries(model.flat.t2v).map(([len, price]) =>
      row(who, { len: Number(len) }, 'clip', price),
    );
  return Object.keys(model.res).flatMap((res) => {
    const ws = (sound: boolean) => perSec(model, res, sound);
    const am = (sound: boolean) => videoPrice(model.id, res, sound);
    if (model.audio === 'none') return row(who, { res }, 'sec', ws(false), am(false));
    // Two rows are worth showing only if sound changes the price at one of the providers. A
    // missing price with sound at apimart is taken as equal to the silent one, so that it alone
    // doesn't split the row.
    const soundCosts =
      model.audio === 'toggle' && (ws(true) !== ws(false) || (am(true) ?? am(false)) !== am(false));
    if (soundCosts)
      return [false, true].map((sound) => row(who, { res, sound }, 'sec', ws(sound), am(sound)));
    // Here `null` says that sound can be switched but costs nothing extra, while `true` says that
    // the model always has it.
    return row(who, { res, sound: model.audio === 'always' || null }, 'sec', ws(true), am(true));
  });
}

function video(): PriceTableRow[] {
  const { models, edits, talk } = videoCatalog();
  // Talk is brought into the shape of the edits, with its `std` prices alone, so that one loop
  // serves both.
  const actions = [...Object.entries(edits), ['talk', { perSec: talk.perSec.std }] as const];
  return [
    ...models.flatMap(clipRows),
    ...actions.flatMap(([kind, { perSec: prices }]) => {
      const who = ofAction(`mvideo.act.${kind}`);
      // A single number holds for every resolution; otherwise there is a price, and a row, for
      // each.
      if (typeof prices === 'number') return row(who, {}, 'sec', prices);
      return Object.entries(prices).map(([res, price]) => row(who, { res }, 'sec', price));
    }),
  ];
}

/**
 * Songs by suno have their price in the apimart column only, so they have no provider at all while
 * that one is off. Other songs are priced by the minute where the catalogue has such a price, or
 * else by the song.
 */
function sound(): PriceTableRow[] {
  const { speech, sfx } = voiceCatalog();
  return [
    ...catalog().map((song) =>
      song.vendor === 'suno'
        ? row(ofModel('songs', song), {}, 'song', undefined, song.price)
        : row(ofModel('songs', song), {}, song.perMinute ? 'min' : 'song', song.perMinute ?? song.price),
    ),
    ...speech.map((model) => row(ofModel('speech', model), {}, 'k', model.perK)),
    ...sfx.map((model) => row(ofModel('sfx', model), {}, 'sec', model.perSec)),
    ...Object.entries(soundExtras()).map(([word, price]) =>
      row(ofAction(`mprices.sound.${word}`), {}, 'song', price),
    ),
  ];
}

/**
 * Built anew at each call, so a switched provider shows in the next table.
 */
export const priceTable = (): BySection<PriceTableRow[]> => ({
  photo: photo(),
  video: video(),
  sound: sound(),
});
