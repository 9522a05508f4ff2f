import { isWithin } from '../../core/safe/index.ts';
import type { CageRules } from './cage-rules.ts';

export const SANDBOX_EXEC = '/usr/bin/sandbox-exec';

export const sandboxExecArgs = (rules: CageRules): string[] => ['-p', sandboxProfile(rules)];

function sandboxProfile({ writable, projects, deny, readable }: CageRules): string {
  const belt = [...writable.map(subpath), '(literal "/dev/null")', '(literal "/dev/tty")'];
  return [
    '(version 1)',
    '(allow default)',
    `(deny file-write* (require-not ${anyOf(belt)}))`,
    ...projects.map((project) => `(deny file-write* ${subpath(project)})`),
    ...deny.map((denied) => readRule(denied, readable)),
  ].join('\n');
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
