import { join } from 'node:path';
import { disk } from '../../../core/safe/index.ts';

export const LIBRARIES = /(?:^|\/)node_modules\/?$/;
/** What test runners and bundlers keep among the libraries. */
const CACHES = /^\.(?:cache|tmp|vite.*|package-lock\.json)$/;

/** Whether a command has set a link right there, or generated a client, by the folder that took its changes. */
export const changesLibrary = (changes: string, name: string): boolean =>
  LIBRARIES.test(name) &&
  disk()
    .list(join(changes, name))
    .some(([each]) => !CACHES.test(each));
