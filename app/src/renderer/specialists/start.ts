/*
 * Registers the showcase tab and the owner's pane; each loader imports its module when called.
 */
import { addAdminPane, addSettingsTab } from '../state/settings.ts';

export function startSpecialists(): void {
  addSettingsTab('specialists', async () => (await import('./showcase.ts')).buildSpecialistsShowcase());
  addAdminPane('specialists', async () => (await import('./owner-pane.ts')).buildOwnerPane());
}
