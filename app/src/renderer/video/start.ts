/*
 * Registers the video section by a loader, whose call imports the section's code.
 */
import { addMediaSection } from '../media/section-table.ts';

export function startVideo(): void {
  addMediaSection('video', async () => (await import('./video-section.ts')).videoSection);
}
