// Which models there are and what they cost: as a guide for the agents, and as the owner's lists.
import { mediaBridge } from '../../../../shared/channels/media.ts';
import {
  type MediaGuide,
  type MediaProviderId,
  type OwnerProviders,
  PROVIDER_IDS,
  type ProviderRow,
} from '../../../../shared/media/price-lists.ts';
import type { BySection } from '../../../../shared/media/runs.ts';
import { isRecord, recordOf } from '../../../../shared/values.ts';
import { type Registry, serve } from '../../../core/serve.ts';
import * as apimart from '../apimart.ts';
import { account, isOwner, mediaSettings, ownKey } from '../media-account.ts';
import { bySection, credits, MULS, mulOf, readMarkup, writeMarkup } from '../media-prices.ts';
import { on } from '../media-route.ts';
import { videoEditGuide, videoGuide } from '../media-video-models.ts';
import { inOneLook } from '../one-look.ts';
import { photoGuide } from '../photo/photo-models.ts';
import { voiceGuide } from '../sound/media-voice.ts';
import { songEditGuide, songGuide } from '../sound/song-jobs.ts';
import { wsBalance } from '../wavespeed.ts';
import { priceTable } from './media-price-table.ts';

/** The providers that have a column in the price table, and tell a balance. */
const PRICED: Partial<Record<MediaProviderId, { column: 'ws' | 'am'; balance: typeof wsBalance }>> = {
  wavespeed: { column: 'ws', balance: wsBalance },
  apimart: { column: 'am', balance: apimart.balance },
};

/**
 * Takes one multiplier for each section and hands it to the guides of that section. The guides for
 * edits give a single entry, so they are put at the end of the list without being spread.
 */
const guide = ({ photo, video, sound }: BySection<number>): MediaGuide => ({
  credits: credits(),
  photo: photoGuide(photo),
  video: [...videoGuide(video), videoEditGuide(video)],
  song: [...songGuide(sound), songEditGuide(sound)],
  voice: voiceGuide(sound),
});

/** The account service's refusal code, or the empty text. */
async function saveSwitches(patch: unknown): Promise<string> {
  // Without a patch the owner only looks at the list: nothing is sent, and there is no error.
  if (!isRecord(patch)) return '';
  // Only known providers with a real boolean get through: `{ wavespeed: false, fal: 'no' }` is
  // sent as `{ wavespeed: false }`.
  const switches = PROVIDER_IDS.filter((id) => typeof patch[id] === 'boolean').map((id) => [id, patch[id]]);
  return account().saveProviders(Object.fromEntries(switches));
}

async function providers(patch: unknown): Promise<OwnerProviders> {
  const error = await saveSwitches(patch);
  // Read after the save has ended, so the rows show the settings as they stand then.
  const { served } = mediaSettings();
  const prices = Object.values(inOneLook(priceTable)).flat();
  // Asked once, and every row waits for the same promise. A failure becomes an empty record, so it
  // costs only the `ours` column and not the whole list.
  const serviceBalances = account()
    .ownerProviders()
    .then(recordOf, () => recordOf(null));

  async function rowOf(id: MediaProviderId): Promise<ProviderRow> {
    const priced = PRICED[id];
    const key = ownKey(id);
    // Rows for edits have no model and don't count, nor does a model without a price at this
    // provider. A model has a row for each resolution or length, hence the set of names below.
    const names =
      priced && prices.filter((row) => row.model && row[priced.column] !== null).map(({ name }) => name);
    const balance = priced && key ? await priced.balance(key) : null;
    const ours = (await serviceBalances)[id];
    return {
      id,
      on: on(id),
      served: Array.isArray(served) ? served.includes(id) : null,
      own: key !== '',
      models: names ? new Set(names).size : null,
      balance,
      ours: typeof ours === 'number' ? ours : null,
    };
  }
  // A refusal code from the save goes first. Otherwise the error is `unknown` as long as the
  // account has handed out no list of served providers; the rows are given in either case.
  return {
    error: error || (Array.isArray(served) ? '' : 'unknown'),
    rows: await Promise.all(PROVIDER_IDS.map(rowOf)),
  };
}

export function registerPriceLists<Event>(registry: Registry<Event>): void {
  serve(registry, mediaBridge, {
    mediaGuide: () => inOneLook(() => guide(bySection(mulOf))),
    async mediaPrices(_event, patch) {
      // Stands before the write, so a patch from anyone else changes nothing.
      if (!isOwner()) return { ok: false };
      // Without a patch the call only reads, and both ways answer the markup that goes with the
      // table.
      const markup = isRecord(patch) ? await writeMarkup(patch) : readMarkup();
      return { ok: true, markup, muls: MULS, table: inOneLook(priceTable) };
    },
    mediaProviders: async (_event, patch) =>
      isOwner() ? { ok: true, ...(await providers(patch)) } : { ok: false },
  });
}
