/*
 * Enters the memory tab in the settings, its code behind a dynamic import.
 */
import { addSettingsTab } from '../state/settings.ts';

export function startMemory(): void {
  addSettingsTab('memory', async () => (await import('./memory-tab.ts')).buildMemorySection());
}
