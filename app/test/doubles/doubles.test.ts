import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { expect, test } from 'vitest';
import { tempFolder } from '../temp-folder.ts';
import { installRealClaude, installSceneClaude, realClaudeMayRun } from './claude-program.ts';
import { startClaudeService } from './claude-service.ts';

const home = () => tempFolder();

test.skipIf(!realClaudeMayRun())('the real program answers from the double of its service', async () => {
  const service = await startClaudeService();
  const folder = home();
  const program = installRealClaude(folder, service.url);
  // This replaces the whole environment, so settings of the person who runs the tests do not reach
  // the program, and its home is the fresh folder.
  const env = { HOME: folder, PATH: process.env.PATH };
  const child = spawn(program, ['-p', 'say hello'], {
    cwd: folder,
    env,
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  expect(await text(child.stdout)).toContain('Hello from the double.');
  service.close();
});

test('a scene is played and what the program was given is noted', async () => {
  const folder = home();
  const scenes = [
    [{ until: 'user' }, { say: { type: 'result' } }],
    [{ stderr: 'no' }, { exit: 3 }],
  ] as const;
  const { seen } = installSceneClaude(folder, folder, scenes);
  const run = async () => {
    const env = { CLAUDE_CONFIG_DIR: folder };
    const child = spawn(join(folder, '.local/bin/claude'), ['--model', 'm'], { env });
    child.stdin.end('{"type":"user"}\n');
    return `${await text(child.stdout)}${await text(child.stderr)}`;
  };
  // The runs follow each other, and each plays the next scene: the first prints its result, the
  // second writes only to stderr.
  expect([await run(), await run()]).toEqual(['{"type":"result"}\n', 'no']);
  expect(seen().runs.map(({ args }) => args)).toEqual([
    ['--model', 'm'],
    ['--model', 'm'],
  ]);
  expect(seen().input[0]).toEqual({ type: 'user' });
});
