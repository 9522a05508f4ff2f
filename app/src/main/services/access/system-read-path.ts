import { posix } from 'node:path';

// Where the system and the package managers keep programs: an agent may look there for reference.
const SYSTEM_READ_DIRS = [
  '/bin',
  '/sbin',
  '/usr/bin',
  '/usr/sbin',
  '/usr/lib',
  '/usr/libexec',
  '/usr/share',
  '/usr/local/bin',
  '/usr/local/lib',
  '/opt/homebrew/bin',
  '/opt/homebrew/lib',
  '/opt/homebrew/opt',
  '/opt/homebrew/Cellar',
];
// Private keys and the users' timetables lie among the programs.
const SYSTEM_READ_DENY = ['/usr/lib/ssl/private', '/usr/lib/cron'];

export function isSystemReadPath(raw: unknown): boolean {
  const text = String(raw ?? '');
  if (!text.startsWith('/')) return false;
  const path = posix.normalize(text).replace(/\/+$/, '') || '/';
  const isUnder = (folder: string) => path === folder || path.startsWith(`${folder}/`);
  return path === '/dev/null' || (SYSTEM_READ_DIRS.some(isUnder) && !SYSTEM_READ_DENY.some(isUnder));
}
