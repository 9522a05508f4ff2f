import { readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';

// The developer tools' caches under ~/Library must stay readable, so only its sensitive folders stand here.
const MAC_PLACES = [
  'Library/Keychains',
  'Library/Cookies',
  'Library/Application Support/Google/Chrome',
  'Library/Application Support/Microsoft Edge',
  'Library/Application Support/BraveSoftware',
  'Library/Application Support/Firefox',
  'Library/Safari',
  'Library/Messages',
  'Library/Mail',
];
const KEY_PLACES = [
  '.ssh',
  '.aws',
  '.gnupg',
  '.config',
  '.netrc',
  '.git-credentials',
  '.npmrc',
  '.docker',
  '.kube',
  '.pypirc',
  '.zsh_history',
  '.bash_history',
];
const PERSONAL_DIRS = ['Documents', 'Desktop', 'Downloads', 'Pictures', 'Movies', 'Music'];

export const KEYCHAINS = () => join(homedir(), 'Library/Keychains');

/** The person's key, password, history and browser places: closed to the agents at every access level. */
export function homeDenyPaths(): string[] {
  const own = process.platform === 'darwin' ? MAC_PLACES : ['.mozilla'];
  return [...KEY_PLACES, ...own].map((name) => join(homedir(), name));
}

/** Closed too, until a project, a card's Allow or the right to read anywhere opens them. */
export function personalDirs(): string[] {
  const named = PERSONAL_DIRS.map((name) => join(homedir(), name));
  return [...new Set([...named, ...(process.platform === 'darwin' ? [] : desktopDirs())])];
}

/** Linux desktops name these folders in the person's language ("~/Документы") and keep the list in a file. */
function desktopDirs(): string[] {
  let list: string;
  try {
    list = readFileSync(join(homedir(), '.config/user-dirs.dirs'), 'utf8');
  } catch {
    return [];
  }
  const lines = list.matchAll(
    /^XDG_(?:DESKTOP|DOWNLOAD|DOCUMENTS|MUSIC|PICTURES|VIDEOS)_DIR="\$HOME\/([^"/]+)"/gm,
  );
  return [...lines].map(([, name = '']) => join(homedir(), name));
}
