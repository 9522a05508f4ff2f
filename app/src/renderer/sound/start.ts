/*
 * Registers the sound section with a loader that imports its module only when called.
 */
import { addMediaSection } from '../media/section-table.ts';

export function startSound(): void {
  addMediaSection('sound', async () => (await import('./sound-section.ts')).soundSection);
}
