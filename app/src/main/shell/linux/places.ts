import { execFileSync } from 'node:child_process';
import { homedir } from 'node:os';
import { join } from 'node:path';

let documents: string | undefined;

/** The person's own folders, as their desktop names them in their language. */
export function getPath(name: 'home' | 'documents'): string {
  if (name === 'home') return homedir();
  documents ??= documentsOfDesktop() || join(homedir(), 'Documents');
  return documents;
}

function documentsOfDesktop(): string {
  try {
    return execFileSync('xdg-user-dir', ['DOCUMENTS'], { encoding: 'utf8', stdio: 'pipe' }).trim();
  } catch {
    // The desktop's tool isn't there.
    return '';
  }
}
