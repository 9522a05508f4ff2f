// What the real agent programs ask of their own tools reaches the person as cards, and the answers reach the models.
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { AGENTS, agentAtWork } from './agents-at-work.ts';
import { type ScriptedCall, toolScript } from './doubles/tool-script.ts';
import { tempFolder } from './temp-folder.ts';

const TREE = { 'greet.txt': 'helo\n' };

const PLAN = {
  objective: 'Greet politely',
  requirements: [
    {
      ...{ id: 'R1', text: 'Polite words', acceptance: 'They stand there' },
      ...{ sourceRefs: ['{{sourceId}}'], checkRefs: [], needsAcceptance: true },
    },
  ],
  scope: { operations: ['edit_file'], targets: ['greet.txt', 'bye.txt'], exclusions: [], maxToolCalls: null },
  impact: ['greet.txt', 'bye.txt'].map((target) => ({
    ...{ target, owner: 'greetings', requirementIds: ['R1'] },
    ...{ relatedTargets: [], checks: [] },
  })),
};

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
  // With the refusal itself, before the model chooses its next step.
  const told = service.requests.map((request) => JSON.stringify(request));
  expect(told.find((request) => /"(tool_result|function_call_output)"/.test(request))).toContain(
    'Ask me tomorrow',
  );
  expect([refused, ran]).toEqual([
    expect.not.stringContaining('from outside'),
    expect.stringContaining('from outside'),
  ]);
});

test.each(AGENTS)('%s hears what the person says beside a yes in the same turn', async (agent) => {
  const { turn, shell, person, service, workspace } = await agentAtWork(agent, TREE);
  person.answer = async ({ permId }) => {
    await workspace.page.evaluate((id) => window.sundrel.sayBeside(id, 'But only the first two'), permId);
    return { allow: true };
  };
  await turn('full', shell(`cat ${fileOutside().path}`));
  const told = service.requests.map((request) => JSON.stringify(request));
  expect(told.some((request) => request.includes('also said: But only the first two'))).toBe(true);
});

test.each(AGENTS)(
  'outside the projects the person is asked only about a change that %s could make, and it hears of the others',
  async (agent) => {
    const { turn, shell, person, service, setMode, data } = await agentAtWork(agent, TREE);
    const own = join(data, agent === 'claude' ? 'claude-work/a.md' : 'codex-home-codex/skills/a/SKILL.md');
    const create = (file_path: string) =>
      agent === 'claude'
        ? { name: 'Write', input: { file_path, content: 'hello' } }
        : shell(
            `apply_patch <<'EOF'\n*** Begin Patch\n*** Add File: ${file_path}\n+hello\n*** End Patch\nEOF`,
          );
    await setMode('edits');
    await turn('full', create(join(fileOutside().folder, 'new.txt')), create(own));
    expect(person.cards).toMatchObject([{ kind: 'edit', detail: own }]);
    expect(readFileSync(own, 'utf8').trim()).toBe('hello');
    expect(JSON.stringify(service.requests)).toContain("change files only in the user's open projects");
  },
);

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
    person.answer = () => ({ allow: true, choice: 'claude-fable-5-2' });
    await turn('folder', read(at('greet.txt')), read(path), read(path, 2), helper);
    expect(person.cards).toMatchObject([
      { kind: 'tool', outsideGrantDir: folder },
      {
        kind: 'subagent',
        label: 'Look around',
        choices: expect.arrayContaining([{ id: 'claude-fable-5-2', confirm: true }]),
      },
    ]);
    const ofHelper = () =>
      service.requests.filter(
        (request) =>
          !JSON.stringify(request).includes('@@tools') && JSON.stringify(request).includes('Say hello.'),
      );
    await expect.poll(ofHelper).toMatchObject([{ model: expect.stringContaining('fable') }]);
  },
);

test.runIf(AGENTS.includes('claude'))(
  'a folder that a yes opened for reading raises no card for a change, which would fail there',
  async () => {
    const { turn, person, setMode } = await agentAtWork('claude', TREE);
    const { path: file_path } = fileOutside();
    await setMode('edits');
    const change = { name: 'Edit', input: { file_path, old_string: 'from', new_string: 'to' } };
    const [, told] = await turn('full', { name: 'Read', input: { file_path } }, change);
    expect(person.cards).toMatchObject([{ kind: 'tool' }]);
    expect(told).toContain('change files only in');
  },
);

test.runIf(AGENTS.includes('claude'))(
  "a yes opens one of the person's own folders from the next message on, and the agent hears that",
  async () => {
    const { turn, person, home } = await agentAtWork('claude', TREE);
    mkdirSync(join(home, 'Documents'));
    const file_path = join(home, 'Documents', 'rules.md');
    writeFileSync(file_path, 'Ten or more\n');
    const read = { name: 'Read', input: { file_path } };
    const waits = expect.stringContaining('next message');
    expect(await turn('folder', read, read)).toEqual([waits, waits]);
    expect(person.cards).toHaveLength(1);
  },
);

test.runIf(AGENTS.includes('claude'))(
  'a reload closes the open card, and the agent hears that nobody answered',
  async () => {
    const { turn, shell, person, workspace } = await agentAtWork('claude', TREE);
    person.answer = () => undefined;
    const told = turn('full', shell(`cat ${fileOutside().path}`));
    await expect.poll(() => person.cards).toHaveLength(1);
    await workspace.reload();
    expect(await told).toEqual([expect.stringContaining('did not answer')]);
  },
);

test.runIf(AGENTS.includes('claude'))(
  'with the keyboard alone: such actions are allowed for one answer, a stop closes a card, the composer answers a question',
  async () => {
    const { read, edit, shell, tool, person, service, workspace, text } = await agentAtWork('claude', {
      ...TREE,
      'bye.txt': 'bye\n',
    });
    const { page } = workspace;
    person.answer = () => undefined;
    await page.evaluate(() => {
      localStorage.setItem('ui:lang', 'en');
      localStorage.setItem('claude:mode', 'full');
      addEventListener('beforeunload', () => sessionStorage.clear());
    });
    await workspace.reload();
    const [card, input] = [
      page.locator('.perm-card'),
      page.locator('.agent-col[data-agent="claude"] .input'),
    ];
    const headline = () => card.locator('.perm-what').allTextContents();
    const press = (name: string) => card.getByRole('button', { name, exact: true }).press('Enter');
    const isOver = () => page.locator('.agent-col.is-busy').waitFor({ state: 'detached' });
    const say = async (...calls: ScriptedCall[]) => {
      await input.fill(`Look around.\n${toolScript(...calls)}`);
      await input.press('Enter');
      await card.waitFor({ timeout: 240_000 });
    };

    await say(
      ...[read('greet.txt'), read('bye.txt'), tool('task_read', {})],
      tool('task_propose', { plan: PLAN, taskId: null, expectedRevision: null }),
      ...[edit('greet.txt', 'helo', 'hello'), edit('bye.txt', 'bye', 'see you')],
      shell(`cat ${fileOutside().path}`),
    );
    await press('Accept');
    await page.keyboard.press('Enter');
    await expect.poll(headline).toEqual(['Change the file “greet.txt”?']);
    await input.fill('And the');
    await press('Allow such actions in this answer');
    await page.keyboard.press('Enter');
    await expect.poll(headline).toEqual(['Read the file “notes.txt”?']);
    await press('Allow');
    await page.keyboard.press('Enter');
    await isOver();
    await page.keyboard.type('n');
    expect(await input.inputValue()).toBe('And then');
    expect([text('greet.txt'), text('bye.txt')]).toEqual(['hello\n', 'see you\n']);
    expect(JSON.stringify(service.requests.at(-1))).toContain('from outside');
    expect(await input.evaluate((field) => field.matches(':focus'))).toBe(true);

    await say(shell(`cat ${fileOutside().path}`));
    await page.locator('.send.is-stop').press('Enter');
    await card.waitFor({ state: 'detached' });
    await isOver();

    const question = { id: 'q1', question: 'Which greeting?', recommendation: 'Hello', options: [] };
    await say(tool('task_question', question), {
      ...tool('task_question', question),
      say: 'Waiting. '.repeat(999),
      pauseMs: 100,
    });
    await input.fill('Good morning');
    await input.press('Enter');
    // The steps of the answer that goes on may have folded it by now.
    await expect.poll(() => page.locator('.perm-asked button', { hasText: 'Answered' }).count()).toBe(2);
    service.hurry();
    await expect.poll(() => JSON.stringify(service.requests.at(-1))).toContain('Good morning');
    expect(await page.locator('.bubble-row.user', { hasText: 'Good morning' }).count()).toBe(0);
  },
);
