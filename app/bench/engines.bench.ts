/*
 * Measures starting a program in the engine's cage against starting it bare, and judging one shell
 * command against splitting it into words.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { alwaysAsk } from '../src/main/services/access/access-levels.ts';
import { commandBulkSafe } from '../src/main/services/access/bulk-safe.ts';
import { codexHomeDir } from '../src/main/services/engines/engine-homes.ts';
import { spawnEngine } from '../src/main/services/engines/engine-process-cage.ts';
import { cmdParse } from '../src/shared/cmd-parse.ts';
import { figure, median } from './figure.ts';

const home = mkdtempSync(join(tmpdir(), 'cage-bench-'));
// Both variables are set before the engine's home folder is looked up below, so the bench works in
// its temporary folder and not in the user's own home.
process.env.HOME = home;
process.env.VARNOLT_USER_DATA = join(home, 'data');
for (let folder = 0; folder < 100; folder += 1) mkdirSync(join(home, `folder-${folder}`));

const caged = await median(20, () =>
  once(spawnEngine('codex', '/bin/true', [], { env: { CODEX_HOME: codexHomeDir() } }), 'exit'),
);
const bare = await median(20, () => once(spawn('/bin/true'), 'exit'));
figure('a program starts in its cage, from a home of 100 folders', caged, bare);

/**
 * The command is only judged as text and not run, so the two files need not exist.
 */
const command = `cat ${join(home, 'a.md')} ${join(home, 'b.md')} | grep -n needle | head -40`;
/**
 * Calls each path safe and none secret, so no path can cut the judgement short by its location.
 */
const belt = { isSafePath: () => true, isSecretPath: () => false, parseCmd: cmdParse };
const judged = await median(500, () => {
  commandBulkSafe(command, belt);
  alwaysAsk('command', { command }, belt);
});
const split = await median(500, () => command.split(/\s+/));
figure('one shell command judged, beside cutting it into words', judged, split);

rmSync(home, { recursive: true });
