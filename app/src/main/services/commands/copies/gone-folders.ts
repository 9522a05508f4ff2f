import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { orElse } from '../../../core/attempt.ts';
import { rmdirSync } from '../../../core/safe/patient-fs.ts';
import { NAMED_LIMIT } from '../../task-policy/guard-refusal.ts';

/**
 * Takes away the folders whose files a command has moved, as it did in its copy. What it couldn't see or carry, such as
 * secrets and libraries, is still in them; the word for the agent names that.
 */
export function clearFolders(root: string, gone: readonly string[]): string {
  const stayed = gone.flatMap((folder) => {
    const path = join(root, folder);
    if (orElse(() => rmdirSync(path) === undefined, false)) return [];
    const names = orElse(() => readdirSync(path), []).map((name) => join(folder, name));
    return names.filter((name) => !gone.includes(name));
  });
  const named = stayed.slice(0, NAMED_LIMIT).join(', ');
  return named && `These stayed where they were, since no command can move them; tell the user: ${named}`;
}
