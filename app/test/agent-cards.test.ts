// What the real agent programs ask of their own tools reaches the person as cards, and the answers reach the models.
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { AGENTS, agentAtWork } from './agents-at-work.ts';
import { tempFolder } from './temp-folder.ts';

const TREE = { 'greet.txt': 'helo\n' };

function fileOutside() {
  const folder = tempFolder();
  writeFileSync(join(folder, 'notes.txt'), 'from outside\n');
  return { folder, path: join(folder, 'notes.txt') };
}

test.each(AGENTS)("%s hears the person's own words with a No, and a yes runs the command", async (agent) => {
  const { turn, shell, person, service } = await agentAtWork(agent, TREE);
  const line = `cat ${fileOutside().path}`;
  person.answer = () =>
    person.cards.length === 1 ? { allow: false, words: 'Ask me tomorrow' } : { allow: true };
  const [refused, ran] = await turn('full', shell(line), shell(line));
  expect(person.cards).toMatchObject([{ kind: 'command', detail: line }, { kind: 'command' }]);
  expect(JSON.stringify(service.requests.at(-1))).toContain('Ask me tomorrow');
  expect([refused, ran]).toEqual([
    expect.not.stringContaining('from outside'),
    expect.stringContaining('from outside'),
  ]);
});

test.runIf(AGENTS.includes('claude'))(
  'a yes opens an outside folder to the chat, and a sub-agent runs on the chosen model',
  async () => {
    const { turn, person, service, at } = await agentAtWork('claude', TREE);
    const { folder, path } = fileOutside();
    const read = (file_path: string, offset = 1) => ({ name: 'Read', input: { file_path, offset } });
    const helper = {
      name: 'Agent',
      input: { description: 'Look around', prompt: 'Say hello.', subagent_type: 'general-purpose' },
    };
    person.answer = () => ({ allow: true, choice: 'claude-haiku-4-5' });
    await turn('folder', read(at('greet.txt')), read(path), read(path, 2), helper);
    expect(person.cards).toMatchObject([
      { kind: 'tool', outsideGrantDir: folder },
      {
        kind: 'subagent',
        label: 'Look around',
        choices: expect.arrayContaining([{ id: 'claude-haiku-4-5' }]),
      },
    ]);
    const ofHelper = () =>
      service.requests.filter(
        (request) =>
          !JSON.stringify(request).includes('@@tools') && JSON.stringify(request).includes('Say hello.'),
      );
    await expect.poll(ofHelper).toMatchObject([{ model: expect.stringContaining('haiku') }]);
  },
);

test.runIf(AGENTS.includes('claude'))(
  'a reload closes the open card, and the agent hears that nobody answered',
  async () => {
    const { turn, shell, person, workspace, at } = await agentAtWork('claude', TREE);
    person.answer = () => undefined;
    const told = turn('full', shell(`cat ${at('greet.txt')}`));
    await expect.poll(() => person.cards).toHaveLength(1);
    await workspace.reload();
    expect(await told).toEqual([expect.stringContaining('did not answer')]);
  },
);
