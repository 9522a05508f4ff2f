// The real agent programs, against doubles of their services, change a project through the doors.
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { writeTree } from '../src/main/services/evidence/project/testing/project-folder.ts';
import { addProject } from './add-project.ts';
import { AGENTS, type Agent, agentAtWork } from './agents-at-work.ts';

const TREE = {
  'greet.txt': 'helo\n',
  'notes.txt': 'one\n',
  '.gitignore': 'node_modules\n',
  'node_modules/expected/index.js': "module.exports = 'hello\\n';\n",
  'package.json': JSON.stringify({ scripts: { test: 'node check.js' } }),
  'check.js':
    "require('assert').equal(require('fs').readFileSync('greet.txt', 'utf8'), require('expected'));\n",
};
const DONE = { ok: true };

async function open(agent: Agent) {
  const work = await agentAtWork(agent, TREE);
  const { at, tool, shell } = work;
  const fix = { path: at('greet.txt'), old_text: 'helo', new_text: 'hello' };
  const patch = `apply_patch <<'EOF'\n*** Begin Patch\n*** Update File: ${fix.path}\n@@\n-helo\n+hello\n*** End Patch\nEOF`;
  return {
    ...work,
    fix: tool('file_edit', fix),
    ownFix:
      agent === 'claude'
        ? { name: 'Edit', input: { file_path: fix.path, old_string: 'helo', new_string: 'hello' } }
        : shell(patch),
    command: (executable: string, ...argv: string[]) =>
      tool('command', { executable, argv, cwd: work.project }),
  };
}

test.each(AGENTS)(
  'in the mode edits %s mends a failing test, creates, moves and publishes',
  async (agent) => {
    const { turn, setMode, read, ownFix, fix, command, tool, at, text, data, person, service } =
      await open(agent);
    await setMode('edits');
    const told = await turn(
      'folder',
      ...[command('npm', 'test'), read('greet.txt'), ownFix, fix, command('npm', 'test')],
      ...[
        tool('file_create', { path: at('bye.txt'), content: 'Farewell\n' }),
        tool('file_mkdir', { path: at('docs') }),
        tool('file_move', { path: at('bye.txt'), to: at('docs/bye.txt') }),
      ],
      ...[read('notes.txt'), command('sed', '-i', 's/one/two/', 'notes.txt')],
    );
    expect(told).toMatchObject([
      { ok: false, outcome: 'FAILED', value: { stderr: expect.stringContaining('AssertionError') } },
      ...[expect.stringContaining('helo'), expect.any(String), DONE, DONE],
      ...[DONE, DONE, DONE, expect.stringContaining('one'), DONE],
    ]);
    expect(JSON.stringify(service.requests.at(-1))).toContain('your own tools cannot write in a project');
    expect([text('greet.txt'), text('docs/bye.txt'), text('notes.txt'), existsSync(at('bye.txt'))]).toEqual([
      'hello\n',
      'Farewell\n',
      'two\n',
      false,
    ]);
    const backups = join(data, 'edit-backups');
    expect(
      readFileSync(
        join(backups, readdirSync(backups).find((name) => name.endsWith('greet.txt')) ?? ''),
        'utf8',
      ),
    ).toBe('helo\n');
    expect(person.cards.map(({ kind }) => kind)).toEqual(['command', 'command']);
  },
);

test.each(AGENTS)(
  'in the mode ask %s needs a plan and a yes; a No leaves the file untouched',
  async (agent) => {
    const { turn, read, fix, tool, text, person } = await open(agent);
    const plan = {
      objective: 'Spell the greeting right',
      requirements: [
        {
          id: 'R1',
          text: 'The greeting is spelt right',
          sourceRefs: ['{{sourceId}}'],
          acceptance: 'greet.txt says hello',
          checkRefs: [],
          needsAcceptance: true,
        },
      ],
      scope: { operations: ['edit_file'], targets: ['greet.txt'], exclusions: [], maxToolCalls: null },
      impact: [
        {
          target: 'greet.txt',
          owner: 'the greeting',
          requirementIds: ['R1'],
          relatedTargets: [],
          checks: ['Read it back'],
        },
      ],
    };
    const seen: string[] = [];
    person.answer = ({ kind }) => {
      if (kind === 'edit') seen.push(text('greet.txt'));
      return seen.length === 1 ? { allow: false, words: 'Not yet' } : { allow: true, choice: '0' };
    };
    const told = await turn(
      'folder',
      read('greet.txt'),
      fix,
      tool('task_read', {}),
      tool('task_propose', { taskId: null, expectedRevision: null, plan }),
      fix,
      fix,
    );
    expect(told.slice(1)).toMatchObject([
      { code: 'TASK_CONFIRMATION_REQUIRED' },
      DONE,
      DONE,
      { ok: false, text: expect.stringContaining('They replied: “Not yet”') },
      DONE,
    ]);
    expect(person.cards.map(({ kind }) => kind)).toEqual(['question', 'edit', 'edit']);
    expect([...seen, text('greet.txt')]).toEqual(['helo\n', 'helo\n', 'hello\n']);
  },
);

test.each(AGENTS)(
  'a file is told as not changed after a refused edit of %s, unless another one has changed it',
  async (agent) => {
    const { turn, setMode, edit, read, text, data } = await open(agent);
    await setMode('edits');
    const goodbye = edit('notes.txt', 'two', 'Goodbye');
    const timesTold = () => {
      const folder = join(data, 'chats', agent);
      const chats = readdirSync(folder).map((name) => readFileSync(join(folder, name), 'utf8'));
      return chats.join().split('Not changed: notes.txt').length - 1;
    };
    await turn('folder', read('notes.txt'), goodbye);
    expect(timesTold()).toBe(1);
    await turn('folder', read('notes.txt'), goodbye, edit('notes.txt', 'one', 'one more'));
    expect([text('notes.txt'), timesTold()]).toEqual(['one more\n', 1]);
  },
);

test.each(AGENTS)(
  'a chat of the second project works there: tests, a command, a plan of %s',
  async (agent) => {
    const { turn, setMode, tool, command, text, project, workspace, service, fix, read } = await open(agent);
    const other = join(dirname(project), 'other');
    writeTree(other, { ...TREE, 'package.json': '{ "scripts": { "test": "exit 3" } }' });
    writeFileSync(`${project}.next`, other);
    await addProject(workspace.page);
    await workspace.page.locator('.proj').nth(1).waitFor();
    await setMode('edits');
    const elsewhere = tool('command', { executable: 'npm', argv: ['test'], cwd: other });
    const told = await turn('full', read('greet.txt'), fix, command('npm', 'test'), elsewhere);
    expect(told.slice(1)).toMatchObject([
      DONE,
      DONE,
      { ok: false, word: expect.stringContaining('exit code 3') },
    ]);
    expect(text('greet.txt')).toBe('hello\n');
    expect(JSON.stringify(service.requests.at(-1))).toContain(`This chat's project: ${project}`);
    if (agent === 'codex') expect(JSON.stringify(service.requests.at(-1))).toContain(`<cwd>${project}</cwd>`);
  },
);
