// A workspace that was started from the desktop lacks what the person's terminal sets. Their shell is asked for it once.
import { spawn } from 'node:child_process';
import { isAbsolute } from 'node:path';
import { orElse } from '../../../core/attempt.ts';
import { buildEnv } from '../../../core/safe/index.ts';
import { tieGroup } from '../../../core/tied-to-parent.ts';

/** A start file may wait for an answer that nobody gives. */
const ANSWER_MS = 5_000;
const FAREWELL_MS = 2_000;
const MARK = 'varnolt-variables';

let answer: Promise<void> | undefined;
let variables = new Map<string, string>();

/** To be awaited before the first command is prepared. It never fails: what the workspace itself has then stands. */
export const askPersonShell = (): Promise<void> => (answer ??= ask());

export const personVariable = (name: string): string | undefined => variables.get(name) ?? process.env[name];

/** A letter has its date and its sums as when the person runs the script. What programs report stays English. */
export function personCustoms(): Record<string, string> {
  const ofLanguage = (name: string) => ['LC_ALL', name, 'LANG'].map(personVariable).find(Boolean);
  const told = {
    LC_TIME: ofLanguage('LC_TIME'),
    LC_MONETARY: ofLanguage('LC_MONETARY'),
    TZ: personVariable('TZ'),
  };
  return Object.fromEntries(Object.entries(told).flatMap(([name, value]) => (value ? [[name, value]] : [])));
}

async function ask(): Promise<void> {
  const lines = (await whatShellSays()).split(`${MARK}\n`).at(-1) ?? '';
  variables = new Map(
    [...lines.matchAll(/^(\w+)=(.+)$/gm)].map(([, name = '', value = '']) => [name, value]),
  );
}

async function whatShellSays(): Promise<string> {
  const env = buildEnv();
  const { SHELL = '' } = env;
  if (!isAbsolute(SHELL)) return '';
  // In a group and session of its own, so that it can't take the terminal from which the workspace was started.
  const shell = spawn(SHELL, ['-ilc', `echo ${MARK}; env`], {
    env,
    detached: true,
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  tieGroup(shell);
  return new Promise((resolve) => {
    let said = '';
    function end(): void {
      clearTimeout(deadline);
      if (shell.pid) endGroup(shell.pid);
      resolve(said);
    }
    // Where the workspace itself was busy, the answer may have come in time. It is read between the two.
    const deadline = setTimeout(() => setImmediate(() => setImmediate(end)), ANSWER_MS);
    shell.stdout.on('data', (chunk) => {
      said += chunk;
    });
    shell.on('error', end);
    shell.on('close', end);
  });
}

/** First as when a terminal closes: killed outright, a start file would leave its lock behind, and slow every later shell. */
function endGroup(group: number): void {
  const send = (signal: NodeJS.Signals) => orElse(() => process.kill(-group, signal), false);
  if (send('SIGHUP')) setTimeout(send, FAREWELL_MS, 'SIGKILL').unref();
}
