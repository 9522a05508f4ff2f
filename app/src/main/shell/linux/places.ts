import { execFileSync } from 'node:child_process';
import { homedir } from 'node:os';
import { join } from 'node:path';

const PLACES = {
  desktop: { desktopName: 'DESKTOP', usual: 'Desktop' },
  documents: { desktopName: 'DOCUMENTS', usual: 'Documents' },
  downloads: { desktopName: 'DOWNLOAD', usual: 'Downloads' },
};
const known: Partial<Record<keyof typeof PLACES, string>> = {};

/** The person's own folders, as their desktop names them in their language. */
export function getPath(name: 'home' | keyof typeof PLACES): string {
  if (name === 'home') return homedir();
  known[name] ??= askDesktop(PLACES[name].desktopName) || join(homedir(), PLACES[name].usual);
  return known[name];
}

function askDesktop(name: string): string {
  try {
    const folder = execFileSync('xdg-user-dir', [name], { encoding: 'utf8', stdio: 'pipe' }).trim();
    // For a folder that was never set up the tool answers the home folder itself.
    return join(folder, '/') === join(homedir(), '/') ? '' : folder;
  } catch {
    // The desktop's tool isn't there.
    return '';
  }
}
