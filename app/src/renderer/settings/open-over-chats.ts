import { calls } from '../state/calls/index.ts';
import { projectBaseName } from '../state/projects.ts';
import type { SettingsPlace } from '../state/settings.ts';

/** The settings close first, or the file would stand under them. */
export function openOverChats(place: SettingsPlace, path: string): void {
  place.close();
  void calls.openFileViewer({ name: projectBaseName(path), path, dir: false });
}
