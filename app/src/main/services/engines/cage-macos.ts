import { realpathSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { orElse } from '../../core/attempt.ts';
import { botSocketPath } from '../../core/bot-socket.ts';
import { isWithin } from '../../core/safe/index.ts';
import type { CageRules } from './cage-rules.ts';

export const SANDBOX_EXEC = '/usr/bin/sandbox-exec';

export const sandboxExecArgs = (rules: CageRules): string[] => ['-p', sandboxProfile(rules)];

function sandboxProfile({ writable, projects, deny, readable, blanks }: CageRules): string {
  const belt = [...writable.map(subpath), '(literal "/dev/null")', '(literal "/dev/tty")'];
  return [
    '(version 1)',
    '(allow default)',
    `(deny file-write* (require-not ${anyOf(belt)}))`,
    ...projects.map((project) => `(deny file-write* ${subpath(project)})`),
    ...[...deny, ...blanks.map(({ at }) => at)].map((denied) => readRule(denied, readable)),
    ...botSocketRules(),
  ].join('\n');
}

/** An agent could pose as the workspace there, or put a socket of its own in the bot's place. */
function botSocketRules(): string[] {
  const path = botSocketPath();
  // The system judges by the real path, and /tmp is a link.
  const socket = subpath(orElse(() => join(realpathSync(dirname(path)), basename(path)), path));
  return [`(deny network-outbound (remote unix-socket ${socket}))`, `(deny file-write* ${socket})`];
}

// Contents alone are denied: a reopened folder below a closed one must still be reached by its path.
function readRule(denied: string, readable: string[]): string {
  const reopened = readable.filter((folder) => isWithin(folder, denied)).map(subpath);
  const rule = reopened.length
    ? `(require-all ${subpath(denied)} (require-not ${anyOf(reopened)}))`
    : subpath(denied);
  return `(deny file-read-data ${rule})`;
}

const anyOf = (rules: string[]) => `(require-any ${rules.join(' ')})`;
const subpath = (path: string) => `(subpath "${path.replace(/["\\]/g, '\\$&')}")`;
