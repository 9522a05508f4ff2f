// Captions that show what a remark on the Voice lane says stay with the voice, whatever scenes both lie over.
import { cutAudioLen, isNear, type Layout } from './layout.ts';
import type { AudioPiece, Caption, Cut, CutState } from './record.ts';

/**
 * The remark whose words each caption shows, by the caption's id. Such captions fill most of the remark. Single titles under
 * a long narration belong to the pictures, and so do years that begin with their scenes.
 */
export function spokenCaptions(film: CutState, before: Cut, { clips }: Layout): Map<string, AudioPiece> {
  const beginsScene = ({ at }: Caption) => clips.some(({ start }) => isNear(start, at));
  const spoken = new Map<string, AudioPiece>();
  for (const remark of before.voice) {
    const len = cutAudioLen(film, remark);
    const over = before.texts.filter(({ at, dur }) => {
      const middle = at + dur / 2 - remark.at;
      return middle > 0 && middle < len;
    });
    const filled = over.reduce((sum, x) => sum + (beginsScene(x) ? 0 : x.dur), 0);
    const isThere = film.cut.voice.some(({ id }) => id === remark.id);
    if (filled > len / 2 && isThere) for (const { id } of over) spoken.set(id, remark);
  }
  return spoken;
}

/** Once the voice is where it belongs. */
export function followVoice(
  { cut }: CutState,
  texts: readonly Caption[],
  spoken: ReadonlyMap<string, AudioPiece>,
): void {
  for (const x of texts) {
    const old = spoken.get(x.id);
    const remark = cut.voice.find(({ id }) => id === old?.id);
    if (old && remark) x.at = Math.max(0, x.at + remark.at - old.at);
  }
}
