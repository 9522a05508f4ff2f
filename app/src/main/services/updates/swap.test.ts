/*
 * Runs the real swap script in bash against two small bundles and kills it, or one of its tools,
 * at one step after another. Each run builds a new home, waits until the script's processes have
 * ended, and reports what is installed, what was opened and what lies beside it.
 */
import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { SWAP_SCRIPT } from './swap.ts';
import { installTools, makeBundle } from './testing/updates-fixture.ts';

let home: string;
beforeEach(() => {
  home = tempFolder();
});

/** Changes 0.1.0 for 0.2.0 with these tools; answers when every process of the script has ended. */
async function swap(tools: Record<string, string>) {
  rmSync(home, { recursive: true });
  for (const name of ['Applications', 'staging']) mkdirSync(join(home, name), { recursive: true });
  const installed = makeBundle(join(home, 'Applications'), '0.1.0');
  const fresh = makeBundle(join(home, 'staging'), '0.2.0');
  const script = join(home, 'script');
  writeFileSync(script, SWAP_SCRIPT);
  // The process with this number has ended, so the script's waiting loop stops at once.
  const ended = String(spawnSync('true').pid);
  // Detached, the script leads its own process group, so killing that group does not hit the test.
  const child = spawn('/bin/bash', [script, ended, fresh, installed, join(home, 'previous.app')], {
    detached: true,
    env: { HOME: home, PATH: `${installTools(home, tools)}:${process.env.PATH}` },
  });
  child.stdout.resume();
  child.stderr.resume();
  // `close` waits until the output pipes are shut, and a subshell that outlives the script still
  // holds them.
  const [status] = await once(child, 'close');
  const file = (name: string) => (existsSync(join(home, name)) ? readFileSync(join(home, name), 'utf8') : '');
  return {
    status,
    opened: file('opened'),
    steps: file('steps').split('\n').length - 1,
    starts: spawnSync(join(installed, 'Contents/MacOS/VARNOLT'), { encoding: 'utf8' }).stdout,
    beside: readdirSync(join(home, 'Applications')),
  };
}

const open = '"$1/Contents/MacOS/VARNOLT" > "$HOME/opened"';
const copy = 'cp -R "$1" "$2"';
/**
 * Field 5 of the stat file is the process group, whose number is the script's own process id. With
 * a minus before it, `kill` hits the whole group.
 */
const script = '$(cut -d " " -f 5 /proc/$$/stat)';

test.each([
  ['the tool at work', '$$', 0],
  ['the script itself', script, 0],
  // Between the two renames nobody is left to put one back: both stand beside the empty place.
  ['everything at once', `-- -${script}`, 4],
])('whenever a kill -9 hits %s, a whole workspace stays', async (_who, victim, gap) => {
  for (let at = 1, done = false; !done; at += 1) {
    // Counts the call first, then kills at the chosen one before the real work is done.
    const killed = (work: string, half = '') => `
echo >> "$HOME/steps"
[ $(wc -l < "$HOME/steps") = ${at} ] && { ${half} kill -9 ${victim}; }
${work}`;
    const { starts, beside, steps, status } = await swap({
      open: killed(open),
      ditto: killed(copy, 'mkdir "$2"; cp -R "$1/Contents/MacOS" "$2";'),
      mv: killed('/bin/mv "$@"'),
      rm: killed('/bin/rm "$@"'),
    });
    if (at === gap) expect(beside).toEqual(['VARNOLT-next.app', 'VARNOLT-old.app']);
    else expect(starts, `killed at step ${at}`).toMatch(/^0\.[12]\.0$/);
    // Fewer steps than `at` means that no kill took place. An undisturbed run makes seven calls:
    // rm, ditto, three times mv, rm and open. The loop therefore ends at 8 with the new version
    // installed.
    done = steps < at;
    if (done) expect([at, starts, status]).toEqual([8, '0.2.0', 0]);
  }
});

test.each([
  ['the old bundle cannot be moved', { mv: 'exit 1' }, 1],
  ['the new bundle cannot be copied', { ditto: 'mkdir "$2"; exit 1' }, 0],
])('%s: the installed workspace opens again', async (_what, broken, status) => {
  expect(await swap({ open, ditto: copy, ...broken })).toMatchObject({
    status,
    opened: '0.1.0',
    starts: '0.1.0',
    beside: ['VARNOLT.app'],
  });
});
