import { dirname } from 'node:path';
import { orElse } from '../../core/attempt.ts';
import { readdirSync } from '../../core/safe/patient-fs.ts';
import type { ThroatVerdict } from '../doors/control-action-throat.ts';
import type { ReadMap } from '../evidence/reads/agent-read-map.ts';

const FOLDER_UNLISTED = /^REASON-G10-.*FOLDER-NOT-LISTED$/;

/**
 * Something new needs its folder listed first, and an agent without a shell has no way to do that. So the hold brings
 * the names along; they count as the listing, and the next try passes.
 */
export function namesOfUnlistedFolder(readMap: ReadMap, target: string, { judged }: ThroatVerdict): string {
  if (!judged.checkReasonCodes?.some((code) => FOLDER_UNLISTED.test(code))) return '';
  const folder = dirname(target);
  return orElse(() => {
    const entries = readdirSync(folder, { withFileTypes: true });
    const listing = entries.map((entry) => entry.name + (entry.isDirectory() ? '/' : '')).join('\n');
    readMap.noteListingOutput(folder, listing);
    return `\nThe folder ${folder} ${listing ? `holds:\n${listing}` : 'is empty.'}`;
  }, '');
}
