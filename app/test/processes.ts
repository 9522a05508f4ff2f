import { readdirSync, readFileSync } from 'node:fs';

/** The running processes whose command line holds one text and not the other. */
export function processesWith(text: string, without?: string): number[] {
  const ids = readdirSync('/proc').filter((name) => /^\d+$/.test(name));
  const found = ids.filter((id) => {
    const line = commandOf(id);
    return line.includes(text) && !(without && line.includes(without));
  });
  return found.map(Number);
}

/** The browser's own process, the parent of all its others. */
export const browserOn = (profile: string): number | undefined =>
  processesWith(`--user-data-dir=${profile}`, '--type=')[0];

function commandOf(id: string): string {
  try {
    return readFileSync(`/proc/${id}/cmdline`, 'utf8');
  } catch {
    return '';
  }
}
