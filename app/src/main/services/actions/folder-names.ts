import { basename, dirname, join } from 'node:path';
import { nameKind, nameStem } from '../../../control-core/words/names.ts';
import { orElse } from '../../core/attempt.ts';
import { isFolder } from '../../core/look-up.ts';
import { readdirSync } from '../../core/safe/patient-fs.ts';
import type { ThroatVerdict } from '../doors/control-action-throat.ts';
import type { ReadMap } from '../evidence/reads/agent-read-map.ts';
import { folderNames } from '../evidence/reads/disk-snapshots.ts';
import { isAllowedPath } from '../files/index.ts';

/** A folder of thousands of pictures would fill what a model can remember. */
const NAMES_MAX = 300;
const GONE =
  "The project's folder is not there: it was renamed or moved, or its disk is away. Ask the person about it.";
const FOLDER_UNLISTED = /^REASON-G10-.*FOLDER-NOT-LISTED$/;

/**
 * Something new needs its folder listed first, and an agent without a shell has no way to do that. So the hold brings
 * the names along; they count as the listing, and the next try passes.
 */
export function namesOfUnlistedFolder(readMap: ReadMap, target: string, { judged }: ThroatVerdict): string {
  const isUnlisted = judged.checkReasonCodes?.some((code) => FOLDER_UNLISTED.test(code));
  return isUnlisted ? `\n${seeFolder(readMap, target)}` : '';
}

/**
 * Lists the nearest folder above the target that there is. A file that moves brings nothing new, and neither does an
 * empty folder: the agent needn't look first, and a folder's maker gets the names with the answer.
 */
export function seeFolder(
  readMap: Pick<ReadMap, 'noteListingOutput'> | null | undefined,
  target: string,
): string {
  let folder = dirname(target);
  while (!isFolder(folder) && folder !== dirname(folder)) folder = dirname(folder);
  // The project itself is gone, and what lies around it is the person's own.
  if (!isAllowedPath(folder)) return GONE;
  return orElse(() => {
    const entries = readdirSync(folder, { withFileTypes: true });
    const names = entries.map((entry) => entry.name + (entry.isDirectory() ? '/' : ''));
    readMap?.noteListingOutput(folder, names.join('\n'));
    const more = names.length > NAMES_MAX ? `\nand ${names.length - NAMES_MAX} more` : '';
    const shown = names.slice(0, NAMES_MAX).join('\n') + more;
    return `The folder ${folder} ${shown ? `holds:\n${shown}` : 'is empty.'}`;
  }, '');
}

/** `prices.ts` and `price.ts`, but not `about.md` and `a.md`. */
function isAlike(one: string, other: string): boolean {
  const [short = '', long = ''] = [nameStem(one), nameStem(other)].sort((a, b) => a.length - b.length);
  return nameKind(one) === nameKind(other) && long.startsWith(short) && short.length * 2 >= long.length;
}

/** What is plainly like a new file beside it, unless the agent has read it or knows what the folder holds. */
export function unseenAlike(readMap: ReadMap, target: string): string[] {
  const { parentListed, readNames } = readMap.readStateOf(target);
  const names = parentListed ? [] : (folderNames(dirname(target)) ?? []);
  return names
    .filter((name) => !readNames.includes(name) && isAlike(name, basename(target)))
    .map((name) => join(dirname(target), name));
}
