import { execFileSync } from 'node:child_process';
import { homedir } from 'node:os';
import { join } from 'node:path';

/** The person's own folders, as their desktop names them in their language. */
export function getPath(name: 'home' | 'documents'): string {
  if (name === 'home') return homedir();
  try {
    const named = execFileSync('xdg-user-dir', ['DOCUMENTS'], { encoding: 'utf8', stdio: 'pipe' }).trim();
    if (named) return named;
  } catch {
    // Without the desktop's tool there is the usual name.
  }
  return join(homedir(), 'Documents');
}
