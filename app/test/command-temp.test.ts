// A picture or a log that a command has left in /tmp opens with the agent's own tools, and nothing else does through it.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { expect, onTestFinished, test } from 'vitest';
import { AGENTS, agentAtWork } from './agents-at-work.ts';
import type { ScriptedCall } from './doubles/tool-script.ts';

const MAKE = [
  'ffmpeg -v error -f lavfi -i testsrc=s=64x48 -frames:v 1 /tmp/sheet.png',
  'echo marigold > /tmp/out.txt',
  'ln -s /etc/hostname /tmp/away.txt',
  'ln -s /tmp/sheet.png /tmp/away.png',
].join('; ');

test.each(AGENTS)('%s sees what its command made in /tmp, and another chat does not', async (agent) => {
  const { service, person, project, setMode, tool, turn } = await agentAtWork(agent, {});
  await setMode('auto');
  person.answer = () => ({ allow: false });
  const look = (path: string): ScriptedCall =>
    agent === 'claude'
      ? { name: 'Read', input: { file_path: path } }
      : { name: 'view_image', input: { path } };
  const pictures = () =>
    JSON.stringify(service.requests.at(-1)).split(/"input_image"|"type":"image"/).length - 1;

  const search = {
    name: 'Grep',
    input: { pattern: 'marigold', path: '/tmp/out.txt', output_mode: 'content' },
  };
  const told = await turn(
    'folder',
    tool('command', { executable: 'bash', argv: ['-c', MAKE], cwd: project }),
    look('/tmp/sheet.png'),
    ...(agent === 'claude' ? [look('/tmp/out.txt'), search] : []),
  );
  expect([pictures(), person.cards]).toEqual([1, []]);
  if (agent === 'claude')
    expect(told.slice(2)).toEqual([expect.stringContaining('marigold'), expect.stringContaining('marigold')]);

  await turn('folder', look('/tmp/sheet.png'));
  await turn(
    'folder',
    tool('command', { executable: 'bash', argv: ['-c', MAKE], cwd: project }),
    look('/tmp/away.png'),
    look('/tmp/away.txt'),
  );
  expect(pictures()).toBe(0);
  // Claude asks the person for each place outside the project.
  expect(person.cards.map(({ detail }) => detail)).toEqual(
    agent === 'claude' ? ['/tmp/sheet.png', '/tmp/away.png', '/tmp/away.txt'] : [],
  );

  if (agent !== 'claude') return;
  // The person has opened a folder of that name to the chat: each file is read where it is.
  const own = mkdtempSync('/tmp/varnolt-own-');
  onTestFinished(() => rmSync(own, { recursive: true }));
  writeFileSync(`${own}/notes.txt`, 'thyme');
  person.answer = () => ({ allow: true });
  const line = `mkdir -p ${own}; echo marigold > ${own}/out.txt`;
  const read = await turn(
    'folder',
    look(`${own}/notes.txt`),
    tool('command', { executable: 'bash', argv: ['-c', line], cwd: project }),
    look(`${own}/out.txt`),
    look(`${own}/notes.txt`),
  );
  expect([0, 2, 3].map((at) => /thyme|marigold/.exec(String(read[at]))?.[0])).toEqual([
    'thyme',
    'marigold',
    'thyme',
  ]);
});
