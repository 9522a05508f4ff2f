// A transition lays two scenes over each other, and the later ones come earlier by it.
import { cutStep } from './history.ts';
import type { Clip, CutState } from './record.ts';

/** Changes the transitions behind these clips. */
export const cutJoin = (film: CutState, clips: readonly Clip[], tr: Partial<Clip['tr']>): boolean =>
  cutStep(film, () => {
    for (const c of clips) Object.assign(c.tr, tr);
  });
