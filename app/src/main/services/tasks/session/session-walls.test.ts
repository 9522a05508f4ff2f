import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import { resolveSafe } from '../../../core/safe/index.ts';
import { useRealWorker } from '../../commands/testing/real-worker.ts';
import { configurePlaces } from '../../files/places.ts';
import { configurePaidCalls } from '../../task-policy/paid-call-facts.ts';
import { unconfirmedTaskWord } from '../../task-policy/task-intent-facts.ts';
import { openChat, PAGE } from '../testing/turn.ts';

const YES = { option: 0 };

beforeAll(() => {
  useRealWorker();
  configurePaidCalls(() => [{ apiUrl: 'https://api.paid.invalid' }]);
});

test('with an open network a command that calls a paid service is refused, and one that only names it runs', async () => {
  const { startTurn, root } = openChat('auto');
  const { call } = startTurn(undefined, { commandTools: true, commandNetwork: true });
  const run = (executable: string, ...argv: string[]) => call('command', { executable, argv, cwd: root });
  const refused = { code: 'TASK_COMMAND_PAID_FORBIDDEN', word: expect.stringContaining('paid service') };
  expect(await run('git', 'ls-remote', 'https://api.paid.invalid/v1')).toMatchObject(refused);
  expect(await run('sh', '-c', "ls; curl -d 'a b' https://api.paid.invalid/v1")).toMatchObject(refused);
  expect(await run('grep', '-L', 'api.paid.invalid', 'index.html')).toMatchObject({ started: true });
});

test.each([
  ['echo $(rm x)', 'hides what it runs'],
  ['cd "$(dirname "$0")" && echo $(date +%F) $(rm x)', '"at":"$(rm x)"'],
  ['source .venv/bin/activate && pytest', '.venv/bin/pytest'],
  ['chmod 777 index.html', 'opens a file to everyone'],
])('`%s` is held before any card', async (line, word) => {
  const { startTurn, root, person } = openChat('edits');
  const { call } = startTurn(undefined, { commandTools: true });
  const answer = await call('command', { executable: 'sh', argv: ['-c', line], cwd: root });
  expect(person.cards).toEqual([]);
  expect(JSON.stringify(answer)).toContain(word);
});

test('a project with brackets in its path hears why no command runs', async () => {
  const { startTurn, at } = openChat('edits');
  const cwd = at('shop [old]');
  mkdirSync(cwd);
  const { call } = startTurn(undefined, { commandTools: true, projectRef: cwd });
  expect(await call('command', { executable: 'ls', argv: [], cwd })).toMatchObject({
    fields: { rule: expect.stringContaining('No command can run in this project') },
  });
});

test("a command runs in another open project, and nowhere else; /tmp is the turn's", async () => {
  const { startTurn, root, page, person } = openChat('edits');
  const [other, closed] = [resolveSafe(tempFolder()), tempFolder()];
  configurePlaces({ getEnabledRoots: () => [root, other] });
  writeFileSync(join(other, 'index.html'), PAGE);
  const { call, readMap } = startTurn(undefined, { commandTools: true });
  readMap.noteReadOutput(join(other, 'index.html'), PAGE);
  person.reactions.push(YES, YES);
  const run = (line: string, cwd: string) => call('command', { executable: 'sh', argv: ['-c', line], cwd });
  await run('echo new > /tmp/title', root);
  const change = 'sed -i s/Old/$(cat /tmp/title)/ index.html && ls';
  expect(await run(change, other)).toMatchObject({ value: { appliedFiles: 1, stdout: 'index.html\n' } });
  expect([readFileSync(join(other, 'index.html'), 'utf8'), page()]).toEqual(['<title>new</title>\n', PAGE]);
  expect(await run('ls', closed)).toMatchObject({ code: 'TASK_COMMAND_POLICY' });
});

test('one yes in “Ask” lets the harmless commands of an answer run in every open project, until the person writes', async () => {
  const { startTurn, root, person, message } = openChat('ask');
  const other = resolveSafe(tempFolder());
  configurePlaces({ getEnabledRoots: () => [root, other] });
  const { call, tools } = startTurn('How long do the tests take in both?', { commandTools: true });
  const run = (cwd: string) => call('command', { executable: 'node', argv: ['-e', 'console.log(1)'], cwd });
  person.reactions.push(YES, YES);
  expect([await run(root), await run(other)]).toMatchObject([{ ok: true }, { ok: true }]);
  expect(person.cards).toHaveLength(1);
  tools.prepareSource('attempt', message('And the builds?'));
  tools.reconcileSources();
  expect(await run(other)).toMatchObject({ ok: true });
  expect(person.cards).toHaveLength(2);
});

test('a command reads what was attached in its own chat, and nothing of another chat', async () => {
  const { startTurn, root, data } = openChat('auto');
  const uploads = join(data, 'uploads');
  mkdirSync(join(uploads, 'outbox-spool'), { recursive: true });
  for (const name of ['chat.csv', 'other.csv', 'outbox-spool/q1-0.png'])
    writeFileSync(join(uploads, name), `${name}\n`);
  const { call } = startTurn(undefined, { commandTools: true });
  const line = `find ${data} -type f | xargs cat; cat ${uploads}/other.csv`;
  expect(await call('command', { executable: 'sh', argv: ['-c', line], cwd: root })).toMatchObject({
    value: { stdout: 'chat.csv\n', stderr: expect.stringContaining('No such file') },
  });
});

test('a document moves into the archive once its index names it, and the links left hanging are told', async () => {
  const { startTurn, at, page, person } = openChat('ask');
  const tree = { 'docs/plan.md': '# Plan\n', 'docs/a.md': '[plan](plan.md)\n', 'old/INDEX.md': '# Index\n' };
  for (const [name, text] of Object.entries(tree)) {
    mkdirSync(dirname(at(name)), { recursive: true });
    writeFileSync(at(name), text);
  }
  const { call, propose, readMap } = startTurn('Archive the plan.');
  const names = ['docs/plan.md', 'old/plan.md', 'old/new.md'];
  person.reactions.push(YES, YES);
  await propose((plan) => ({
    scope: { ...plan.scope, operations: ['move_file', 'create_file'], targets: names },
    impact: names.map((target) => ({ ...plan.impact[0], target })),
    searchReceipts: [
      { target: 'old/plan.md', searched: ['old'], found: ['docs/plan.md'], whyNotReuse: 'It is moved' },
    ],
    documentLaw: {
      version: 1,
      homes: [{ kind: '.md', folders: ['docs'], owner: plan.impact[0]?.owner }],
      archive: { folders: ['old'], index: 'old/INDEX.md' },
    },
  }));
  const move = () => call('file_move', { path: at('docs/plan.md'), to: at('old/plan.md') });
  expect(await move()).toMatchObject({ text: expect.stringContaining('`old/INDEX.md`, does not name') });
  writeFileSync(at('old/INDEX.md'), '# Index\nplan.md, new.md\n');
  readMap.noteReadOutput(at('old/INDEX.md'), page('old/INDEX.md'));
  expect(await call('file_create', { path: at('old/new.md'), content: '# New\n' })).toMatchObject({
    text: expect.stringContaining('outside the home'),
  });
  expect(await move()).toMatchObject({
    ok: true,
    value: { note: expect.stringContaining('docs/a.md → docs/plan.md') },
  });
  expect(existsSync(at('docs/plan.md'))).toBe(false);
});

test('under an impact profile a command may make a folder with its files, and what it wrote is proven', async () => {
  const { startTurn, at, root, page, person } = openChat('ask');
  for (const name of ['index.html', 'other.html']) rmSync(at(name));
  writeFileSync(at('a.js'), '// a\n');
  const { call, propose, read, readMap } = startTurn('Add the tools.', { commandTools: true });
  const { source } = await read();
  const files = ['a.js', 'tools/b.js'];
  person.reactions.push(YES, YES, YES, YES, YES);
  await propose((plan) => ({
    scope: {
      ...plan.scope,
      operations: ['command', 'edit_file', 'create_file', 'create_directory'],
      targets: ['a.js', 'tools'],
    },
    impact: ['tools', ...files].map((target) => ({
      ...{ ...plan.impact[0], target, relatedTargets: files.filter((name) => name !== target) },
      decisionLimit: { grows: 'The tools', limit: 'Ten of them', noRewrite: 'They are apart' },
    })),
    impactProfile: {
      ...{ version: 1, resolution: 'NODE_NEXT', sourceRefs: [source.sourceId], owners: ['start page'] },
      layers: [{ id: 'app', mayDependOn: ['app'] }],
      files: files.map((path) => ({ path, owner: 'start page', layer: 'app', format: 'JAVASCRIPT' })),
      ...{ externalModules: [], stateOwners: [] },
    },
  }));
  readMap.noteReadOutput(at('a.js'), page('a.js'));
  const argv = ['-c', "mkdir tools && echo '// b' > tools/b.js && echo '// c' >> a.js"];
  expect(await call('command', { executable: 'sh', argv, cwd: root })).toMatchObject({ ok: true });
  expect([page('a.js'), page('tools/b.js')]).toEqual(['// a\n// c\n', '// b\n']);
});

test('a command whose changes were all refused does not keep its task from being complete', async () => {
  const { startTurn, at, root, person } = openChat('ask');
  const { call, propose, tools } = startTurn(undefined, { commandTools: true });
  person.reactions.push(YES, YES, YES);
  await propose((plan) => ({ scope: { ...plan.scope, operations: ['command', 'create_file'] } }));
  const argv = ['-c', 'echo x > more.txt'];
  expect(await call('command', { executable: 'sh', argv, cwd: root })).toMatchObject({
    started: true,
    value: { doorWord: expect.stringMatching(/more\.txt: This target is outside the confirmed plan/) },
  });
  expect([existsSync(at('more.txt')), tools.completionState()?.actionState]).toEqual([false, 'SETTLED']);
  await call('task_accept', { resultText: 'Nothing was needed' });
  expect(await call('task_result', { claim: 'TASK_COMPLETE', requirementIds: [] })).toMatchObject({
    ok: true,
  });
});

test.each([
  ['git mv index.html kept/', 'kept/index.html'],
  ['git mv kept/a.md a.md', 'kept/a.md'],
  ['git mv other.html new.html', 'other.html'],
])('under a plan `%s` is held at %s, and nothing moves', async (line, held) => {
  const { startTurn, at, root, person } = openChat('ask');
  mkdirSync(at('kept'));
  writeFileSync(at('kept/a.md'), 'A\n');
  const { call, propose } = startTurn(undefined, { commandTools: true });
  person.reactions.push(YES, YES, YES);
  const bounds = { targets: ['index.html', 'new.html', 'a.md', 'kept'], exclusions: ['kept'] };
  const operations = ['command', 'create_file', 'edit_file', 'move_file'];
  const planned = await propose(({ scope }) => ({ scope: { ...scope, operations, ...bounds }, impact: [] }));
  expect(planned).toMatchObject({ ok: true });
  const before = readdirSync(root, { recursive: true });
  expect(await call('command', { executable: 'sh', argv: ['-c', line], cwd: root })).toMatchObject({
    value: { doorWord: expect.stringContaining(`${held}: `) },
  });
  expect(readdirSync(root, { recursive: true })).toEqual(before);
});

test('a plan that only moves files names their folders, also when both are there already', async () => {
  const { startTurn, at, root, person } = openChat('ask');
  const folders = ['jobs', 'archive'];
  for (const name of folders) mkdirSync(at(name));
  for (const name of ['a.md', 'b.md']) writeFileSync(at(`jobs/${name}`), `${name}\n`);
  const { call, propose } = startTurn(undefined, { commandTools: true });
  person.reactions.push(YES, YES, YES);
  await propose(({ scope, impact }) => ({
    scope: { ...scope, operations: ['command', 'create_file', 'move_file'], targets: folders },
    impact: folders.map((target) => ({ ...impact[0], target })),
  }));
  const argv = ['-c', 'git mv jobs/*.md archive/'];
  expect(await call('command', { executable: 'sh', argv, cwd: root })).toMatchObject({ ok: true });
  expect(readdirSync(at('archive'))).toEqual(['a.md', 'b.md']);
});

test('a plan that names a folder covers the tables and reports which a program of the project puts there, also the next time', async () => {
  const { startTurn, at, root, person, page } = openChat('ask');
  mkdirSync(at('reports'));
  writeFileSync(
    at('run.sh'),
    'echo "2027;4" >> reports/density.csv; echo "Four pairs, $(wc -l < reports/density.csv)" > reports/report.md\n',
  );
  person.reactions.push(...Array(9).fill(YES));
  for (const lines of [1, 2]) {
    const { call, propose, tools } = startTurn('Make the tables anew.', { commandTools: true });
    await propose(({ scope, impact }) => ({
      scope: { ...scope, operations: ['command', 'create_file', 'edit_file'], targets: ['reports'] },
      impact: [{ ...impact[0], target: 'reports' }],
    }));
    expect(await call('command', { executable: 'sh', argv: ['run.sh'], cwd: root })).toMatchObject({
      ok: true,
    });
    expect(page('reports/report.md')).toBe(`Four pairs, ${lines}\n`);
    tools.close();
  }
});

test.each(['ask', 'edits'] as const)(
  'in the mode %s a file from a Mac is planned, read and changed under the name that a model types',
  async (mode) => {
    const { startTurn, at, root, person, page } = openChat(mode);
    const [typed, onDisk] = ['Отчёт май.md', 'Отчёт май.md'.normalize('NFD')];
    writeFileSync(at(onDisk), 'old\n');
    const { call, propose } = startTurn('Write the new report.', { commandTools: true });
    person.reactions.push(...Array(9).fill(YES));
    if (mode === 'ask')
      await propose((plan) => ({
        scope: { ...plan.scope, operations: ['edit_file', 'command'], targets: [typed] },
        impact: [{ ...plan.impact[0], target: typed }],
      }));
    const run = (line: string) => call('command', { executable: 'sh', argv: ['-c', line], cwd: root });
    expect(await run(`cat "${typed}"`)).toMatchObject({ ok: true, value: { stdout: 'old\n' } });
    const edit = () => call('file_edit', { path: at(typed), old_text: 'old', new_text: 'new' });
    expect(await edit()).toMatchObject({ ok: true });
    expect(await run(`sed -i 's/new/newer/' "${typed}"`)).toMatchObject({ ok: true });
    expect(await call('file_create', { path: at(typed), content: 'x' })).toMatchObject({ ok: false });
    expect(page(onDisk)).toBe('newer\n');
    expect(readdirSync(root).filter((name) => name.endsWith('.md'))).toEqual([onDisk]);
  },
);

test('a turn that can never change a file is offered no plan, and no word of it names one', async () => {
  const { startTurn } = openChat('ask');
  const { call, tools } = startTurn('What is this page for?', { fileTools: false });
  const said = [JSON.stringify(tools.specs())];
  for (const { name } of tools.specs())
    for (const args of [{}, { checkRef: 'x' }, { claim: 'TASK_COMPLETE', requirementIds: [] }])
      said.push(JSON.stringify(await call(name.slice(8), args)));
  said.push(JSON.stringify(await call('task_propose')), unconfirmedTaskWord(tools.intentState()));
  expect(said.filter((text) => text.includes('varnolt_task_propose'))).toEqual([]);
  expect(JSON.stringify(startTurn('Change it.').tools.specs())).toContain('varnolt_task_propose');
});
