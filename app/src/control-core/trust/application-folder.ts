import { readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

/** The folder that holds `data` and `src`: `app/` when run from source, else the copy beside the bundle. */
export function applicationFolder(): string {
  const file = fileURLToPath(import.meta.url);
  return join(dirname(file), file.endsWith('.ts') ? '../../..' : 'app');
}

export const readApplicationFile = (relativePath: string): Buffer =>
  readFileSync(join(applicationFolder(), relativePath));
