import { flashStatus } from '../base/toast.ts';
import type { StudioState } from '../studio/studio-state.ts';
import { loadMediaSection } from './section-table.ts';

/** Asked before a file goes to the trash: its clips would leave the film with it, and no undo brings them back. */
export async function neededByFilm(studio: StudioState, name: string): Promise<boolean> {
  const video = await loadMediaSection('video');
  const reason = await video?.whyKept?.(studio, name);
  if (reason) flashStatus(reason, studio.sheet);
  return !!reason;
}
