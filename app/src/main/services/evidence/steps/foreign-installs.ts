/*
 * Counts the install requests that neither the person's message nor a project accounts for. The
 * names of a request are first sought in the message, then in the manifest, the lock file and, for
 * a fetch, the installed programs of each root. What can't be read counts as not known, so a
 * broken manifest never excuses a request.
 */
import { join } from 'node:path';
import type { InstallRequest } from '../../../../control-core/commands/g07-step-signals.ts';
import { counted } from '../../../../control-core/reports/counts.ts';
import { parseRecord, recordOf } from '../../../../shared/values.ts';
import { isExistingFile } from '../../../core/look-up.ts';
import { isThere } from '../../../core/safe/index.ts';
import { readFileSync } from '../../../core/safe/patient-fs.ts';
import { enabledRoots } from '../../files/index.ts';

const DEPENDENCY_LISTS = ['dependencies', 'devDependencies', 'optionalDependencies', 'peerDependencies'];

/** How many requests would put a package on this machine that no project carries and the person didn't name. */
export function foreignInstalls(
  requests: readonly InstallRequest[],
  userText: string,
  cwd: string | undefined,
): number {
  const roots = [...new Set([...(cwd ? [cwd] : []), ...enabledRoots()])];
  // One source must cover all names, though different roots may know different ones. A request
  // without names isn't foreign.
  const isForeign = ({ kind, names }: InstallRequest) =>
    !names.every((name) => isNamedIn(userText.toLowerCase(), name)) &&
    // Another installer's manifest, or a global one, isn't the project's.
    (kind === 'OTHER' || !names.every((name) => roots.some((root) => knows(root, name, kind === 'FETCH'))));
  return counted(requests.filter(isForeign));
}

function isNamedIn(message: string, name: string): boolean {
  const bare =
    name
      .toLowerCase()
      .replace(/@[^@/]*$/, '')
      .split('/')
      .at(-1) ?? '';
  const joins = (sign: string) => /[a-z\d._-]/.test(sign);
  // A hit inside a longer word doesn't count, so `vite` isn't found in `vitest`, and the search
  // goes on behind it. At either end of the message charAt gives an empty string, which joins
  // nothing. A name of one character never counts as named.
  for (let at = message.indexOf(bare); bare.length > 1 && at >= 0; at = message.indexOf(bare, at + 1)) {
    if (!joins(message.charAt(at - 1)) && !joins(message.charAt(at + bare.length))) return true;
  }
  return false;
}

function knows(root: string, name: string, asProgram: boolean): boolean {
  // A name with a slash or a leading dot is not looked up here, so the path stays within `.bin`.
  if (asProgram && /^[^./][^/]*$/.test(name) && isThere(join(root, 'node_modules', '.bin', name)))
    return true;
  const manifest = readRecord(join(root, 'package.json'));
  return (
    DEPENDENCY_LISTS.some((list) => Object.hasOwn(recordOf(manifest[list]), name)) ||
    Object.hasOwn(recordOf(readRecord(join(root, 'package-lock.json')).packages), `node_modules/${name}`)
  );
}

function readRecord(file: string): Record<string, unknown> {
  try {
    return (isExistingFile(file) && parseRecord(readFileSync(file, 'utf8'))) || {};
  } catch {
    return {};
  }
}
