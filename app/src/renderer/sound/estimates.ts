// The prices on the go buttons. What is charged is the main process's quote.
import type { SongCatalogModel, SpeechPrice } from '../../shared/media/sound.ts';

const SOUND_COVER_PRICE = 0.15;
/** What a price by the minute assumes when the model decides the length. */
const USUAL_LENGTH = 180;

export function soundPrice(
  model: Pick<SongCatalogModel, 'price' | 'perMinute'> | undefined,
  length: number,
  { ref, variants }: { readonly ref: string; readonly variants: number },
): number {
  if (!model) return 0;
  if (ref) return SOUND_COVER_PRICE * variants;
  const { price = 0, perMinute } = model;
  return (perMinute ? Math.ceil((length || USUAL_LENGTH) / 60) * perMinute : price) * variants;
}

export const speechPrice = (model: SpeechPrice | undefined, text: string): number =>
  model ? Math.max(model.min, (text.length / 1000) * model.perK) : 0;

export const sfxPrice = (perSec: number, duration: number): number => Math.max(1, duration) * perSec;
