import { execFileSync } from 'node:child_process';
import {
  appendFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
  watch,
  writeFileSync,
} from 'node:fs';
import { homedir } from 'node:os';
import { basename, dirname, join, relative } from 'node:path';
import { ImageRun, Paragraph } from 'docx';
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import type { PermMode } from '../../../shared/channels/access.ts';
import { starter } from '../../../shared/house/testing/houses.ts';
import { recordOf } from '../../../shared/values.ts';
import { t } from '../../core/i18n.ts';
import * as permPolicy from '../access/perm-policy.ts';
import type { FileAccess } from '../actions/file-access.ts';
import { workspaceToolOutcome } from '../codex/stream/codex-item-outcomes.ts';
import { NO_TASK, YES } from '../doors/testing/turn.ts';
import { replacedDir } from '../edits/provider-edits.ts';
import { enable } from '../evidence/project/testing/enabled-project.ts';
import { gitProject, projectFolder } from '../evidence/project/testing/project-folder.ts';
import { appAnswerOutcome, commandEnd } from '../evidence/turn/workspace-answer.ts';
import { configureDocReaders, rememberProjects } from '../files/index.ts';
import { documentReaders } from '../files/testing/document-readers.ts';
import { docxLines, docxTable, docxWith, savedIn, xlsxWith } from '../files/testing/documents.ts';
import { fillDisk } from '../files/testing/full-disk.ts';
import { untaskedHistory } from '../task-policy/untasked-run.ts';
import { keepForRecovery } from './copies/command-copy.ts';
import { personPrograms } from './sandbox/person-programs.ts';
import { openCommands as openTurnOver } from './testing/open-commands.ts';
import { useRealWorker } from './testing/real-worker.ts';

beforeAll(() => {
  useRealWorker();
  // The copies that are kept for recovery go with the test.
  vi.stubEnv('TMPDIR', tempFolder());
});

const TREE = {
  'greet.txt': 'helo\n',
  'other.txt': 'other\n',
  '.gitignore': 'node_modules\ncoverage\n',
  'node_modules/expected/index.js': "module.exports = 'hello\\n';\n",
  'package.json': JSON.stringify({ scripts: { test: 'node check.js' } }),
  'check.js': `const fs = require('fs');
fs.mkdirSync('coverage'); fs.writeFileSync('coverage/out.txt', 'ran');
require('assert').equal(fs.readFileSync('greet.txt', 'utf8'), require('expected'));\n`,
};

function openCommands(
  mode: PermMode,
  tree: Record<string, string> = TREE,
  more?: Parameters<typeof openTurnOver>[3],
) {
  const turn = openTurnOver(tree, mode, undefined, more);
  onTestFinished(turn.close);
  return turn;
}

function setMode(mode: PermMode): void {
  const file = join(process.env.VARNOLT_USER_DATA ?? '', 'perm-policy.json');
  writeFileSync(file, JSON.stringify({ policy: { claude: mode } }));
  permPolicy.init({});
}

/** What the last answer has changed and told lies behind. */
function nextAnswer({ replaced, written, first, anew, lost }: FileAccess): void {
  for (const known of [replaced, written, first, anew, lost]) known.clear();
}

test('a test fails in its copy, a command mends the file, and the test passes', async () => {
  const { run, read, text, at, person } = openCommands('edits');
  expect(await run('npm', 'test')).toMatchObject({
    outcome: 'FAILED',
    value: { stderr: expect.stringContaining('AssertionError') },
  });
  expect(person.cards).toMatchObject([{ kind: 'command', detail: expect.stringMatching(/npm test$/) }]);
  read('greet.txt');
  expect(await run('sed', '-i', 's/helo/hello/', 'greet.txt')).toMatchObject({ ok: true });
  expect(text('greet.txt')).toBe('hello\n');
  expect(await run('npm', 'test')).toMatchObject({
    ok: true,
    value: { appliedFiles: 0, ignoredOutputFiles: 1 },
  });
  expect(existsSync(at('coverage'))).toBe(false);
});

test('what the person installs while a card is open keeps the command that they allow from nothing', async () => {
  const home = tempFolder();
  vi.stubEnv('HOME', home);
  const { run, person } = openCommands('edits');
  person.answer = async () => {
    mkdirSync(join(home, '.local/lib'), { recursive: true });
    await vi.waitUntil(() => personPrograms().env.PYTHONUSERBASE);
    return YES;
  };
  expect(await run('sh', '-c', 'npm test; echo $PYTHONUSERBASE')).toMatchObject({
    value: { stdout: expect.stringContaining(join(home, '.local')) },
  });
  expect(person.cards).toHaveLength(1);
});

test('what the person installs at the very moment in which a command starts does not stop it', async () => {
  const home = tempFolder();
  vi.stubEnv('HOME', home);
  const { run, live } = openCommands('auto');
  live.actions.beginPrepared = () => {
    mkdirSync(join(home, '.local/lib'), { recursive: true });
    // For so long a look at the programs counts.
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 1_001);
    return true;
  };
  expect(await run('ls', '-A')).toMatchObject({ ok: true });
});

test('on a full disk the agent hears why what its command changed is not in the project', async () => {
  const { run, read, root, text } = openCommands('edits');
  read('greet.txt');
  fillDisk(root);
  expect(await run('sed', '-i', 's/helo/hello/', 'greet.txt')).toMatchObject({
    ok: false,
    value: { note: expect.stringContaining('disk is full') },
  });
  expect(text('greet.txt')).toBe('helo\n');
});

test('the card of a copy says whether a file is replaced', async () => {
  const { run, read, person } = openCommands('edits');
  read('other.txt');
  await run('cp', 'greet.txt', 'new.txt');
  await run('sh', '-c', 'cp greet.txt other.txt');
  expect(person.cards.map(({ dstTaken }) => dstTaken)).toEqual([undefined, true]);
});

test('what does more than look gets as much time as a test, whatever its name', async () => {
  const limits: number[] = [];
  const prepare = (_input: unknown, { timeoutMs }: { timeoutMs: number }) => {
    limits.push(timeoutMs);
    return Promise.reject(new Error('not run'));
  };
  const { run, close } = openTurnOver(TREE, 'edits', { prepare });
  onTestFinished(close);
  for (const [program, ...words] of [
    ['npm', 'test'],
    ['make', 'soak'],
    ['tail', '-f', 'greet.txt'],
  ] as const)
    await expect(run(program, ...words)).rejects.toThrow('not run');
  expect(limits).toEqual([600_000, 600_000, 120_000]);
});

test('tests that fail behind a pipe have failed, and so has a build or a script before a search', async () => {
  const { run, read, at, text } = openCommands('edits');
  writeFileSync(at('a.test.js'), "require('node:test')('a', () => { throw new Error('no'); });\n");
  // Also beside many warnings.
  for (const line of ['node --test a.test.js 2>&1 | tail', 'node --test a.test.js | tail; seq 2000 >&2'])
    expect(await run('sh', '-c', line)).toMatchObject({
      ok: false,
      outcome: 'FAILED',
      value: { exitCode: 0, note: expect.stringContaining('The run failed') },
    });
  // What is left of the output says nothing of it.
  for (const seen of ['tests', 'nothing']) {
    const argv = ['-c', `node --test a.test.js | grep "# ${seen}"`];
    const picked = await run('bash', ...argv);
    expect(picked).toMatchObject({
      outcome: 'FAILED',
      value: { runs: [{ command: 'node --test a.test.js', exitCode: 1 }] },
    });
    expect(appAnswerOutcome(JSON.stringify(picked), { executable: 'bash', argv })).toBe('FAILED');
  }
  // Where all passed, a search for failures finds none.
  writeFileSync(at('b.test.js'), "require('node:test')('b', () => {});\n");
  const searched = await run('bash', '-c', 'node --test b.test.js | grep -E "^not ok|Error"');
  expect(searched).toMatchObject({ ok: true, value: { exitCode: 1, stdout: '' } });
  // They did pass where something else in the line failed.
  const argv = ['-c', 'cd . && node --test b.test.js 2>&1 | tail -3; cat missing.txt'];
  const passed = await run('sh', ...argv);
  expect(passed).toMatchObject({
    outcome: 'FAILED',
    value: { runs: [{ command: 'node --test b.test.js', exitCode: 0 }] },
  });
  // What the line edited is kept.
  read('greet.txt');
  const edits = 'sed -i s/helo/hello/ greet.txt; node --test a.test.js | tail';
  const edited = await run('sh', '-c', edits);
  expect(edited).toMatchObject({
    outcome: 'FAILED',
    value: {
      appliedFiles: 1,
      note: expect.stringMatching(/^The run failed.* All changes are in the project\.$/),
    },
  });
  expect(text('greet.txt')).toBe('hello\n');
  expect(commandEnd(JSON.stringify(edited), { executable: 'sh', argv: ['-c', edits] })).toEqual({
    changed: 1,
    changedNames: ['greet.txt'],
  });
  // There are none. Newer versions of Python say so with their exit code.
  expect(await run('python3', '-m', 'unittest')).toMatchObject({ ok: false, outcome: 'FAILED' });
  read('greet.txt');
  writeFileSync(at('Makefile'), 'all:\n\techo built >> greet.txt\n\tfalse\n');
  writeFileSync(at('fill.py'), "open('greet.txt', 'a').write('x')\nraise SystemError\n");
  for (const program of ['make', 'python3 fill.py']) {
    const argv = ['-c', `${program} 2>&1; grep tested greet.txt`];
    const answer = JSON.stringify(await run('sh', ...argv));
    // What broke off on its way is not taken over, nor is the person told that it went well.
    expect(JSON.parse(answer)).toMatchObject({ ok: false, value: { publication: 'NOT_APPLIED' } });
    expect(commandEnd(answer, { executable: 'sh', argv })).toEqual({});
  }
});

test('of what a failed line changed its agent hears the sources, not their builds', async () => {
  const { run, read, at } = openCommands('edits');
  read('greet.txt');
  writeFileSync(at('.gitignore'), 'greet.js\n');
  const line = 'sed -i s/helo/hi/ greet.txt; node missing.js > greet.js; node missing.js > other.txt';
  expect(await run('sh', '-c', line)).toMatchObject({ value: { files: ['greet.txt', 'other.txt'] } });
});

test('what a linter could mend is kept though it leaves a fault, and what a broken line changed is not', async () => {
  const { run, read, at, text } = openCommands('edits');
  read('greet.txt');
  const line = '#!/bin/sh\nsed -i s/helo/hello/ greet.txt; echo "1 problem" >&2; exit 1\n';
  writeFileSync(at('eslint'), line, { mode: 0o755 });
  const broken = 'sed -i s/helo/hi/ greet.txt && cat missing.txt > other.txt && grep helo greet.txt';
  // It tells of its failure on stdout only.
  writeFileSync(at('check'), '#!/bin/sh\necho "3 failed" | tee log.txt; exit 1\n', { mode: 0o755 });
  const unchecked = 'sed -i s/helo/hi/ greet.txt && ./check && grep helo greet.txt';
  for (const failed of [
    await run('./eslint', '.'),
    await run('sh', '-c', broken),
    await run('sh', '-c', unchecked),
  ])
    expect(failed).toMatchObject({ outcome: 'FAILED', value: { publication: 'NOT_APPLIED' } });
  expect(text('greet.txt')).toBe('helo\n');
  const mended = await run('./eslint', '--fix', '.');
  expect(mended).toMatchObject({
    outcome: 'FAILED',
    value: { exitCode: 1, appliedFiles: 1, note: expect.stringContaining('All changes are in the project') },
  });
  const call = { executable: './eslint', argv: ['--fix', '.'] };
  expect(commandEnd(JSON.stringify(mended), call)).toEqual({ changed: 1, changedNames: ['greet.txt'] });
  expect(text('greet.txt')).toBe('hello\n');
});

test('what a script changed is kept though the search behind it finds nothing, unless the script ended itself', async () => {
  const { run, read, at, text } = openCommands('edits');
  read('greet.txt');
  const fix = (from: string, to: string) =>
    `p = "greet.txt"\ns = open(p).read()\nopen(p, "w").write(s.replace("${from}", "${to}"))\nprint("1 place")\n`;
  writeFileSync(at('fix.py'), fix('helo', 'hello'));
  const kept = { ok: true, value: { exitCode: 1, stdout: '1 place\n', appliedFiles: 1 } };
  expect(await run('sh', '-c', 'python3 fix.py && grep -w helo greet.txt')).toMatchObject(kept);
  read('greet.txt');
  const written = `cat > /tmp/fix.py <<'END'\n${fix('hello', 'hi')}END\n`;
  expect(await run('sh', '-c', `${written}python3 /tmp/fix.py && grep hello greet.txt`)).toMatchObject(kept);
  expect(text('greet.txt')).toBe('hi\n');
  read('other.txt');
  mkdirSync(at('tools'));
  writeFileSync(at('tools/mend.py'), fix('other', 'new').replace('greet', '../other'));
  expect(await run('sh', '-c', 'cd tools && python3 mend.py && grep other ../other.txt')).toMatchObject(kept);
  expect(text('other.txt')).toBe('new\n');

  read('greet.txt');
  // Here the search runs whatever came before it, as in any line of several steps.
  read('greet.txt');
  const steps = 'sed -i s/hi/hey/ greet.txt; node -e 1 && echo checked; grep -w hi greet.txt';
  expect(await run('sh', '-c', steps)).toMatchObject({ value: { stdout: 'checked\n', appliedFiles: 1 } });
  writeFileSync(at('greet.txt'), 'hi\n');

  // Is the new word in, and the old one gone?
  read('greet.txt');
  const both = 'sed -i s/hi/hey/ greet.txt; grep -n hey greet.txt; grep -nw hi greet*';
  expect(await run('bash', '-c', both)).toMatchObject({ value: { stdout: '1:hey\n', appliedFiles: 1 } });
  writeFileSync(at('greet.txt'), 'hi\n');
  read('greet.txt');
  const unseen = both.replace('; grep -nw', '; node fail.js > log.txt && grep -nw');
  expect(await run('bash', '-c', unseen)).toMatchObject({ value: { publication: 'NOT_APPLIED' } });

  read('greet.txt');
  // Nobody knows how that program tells a failure, but the search has begun.
  const checked = 'grep -w hi greet.txt; sed -i s/hi/hey/ greet.txt && node -e 1 && grep -w hi greet.txt';
  expect(await run('sh', '-c', checked)).toMatchObject({ value: { stdout: 'hi\n', appliedFiles: 1 } });
  writeFileSync(at('greet.txt'), 'hi\n');
  read('greet.txt');
  const broken = checked.replace('-e 1', 'fail.js > log.txt');
  expect(await run('sh', '-c', broken)).toMatchObject({ value: { publication: 'NOT_APPLIED' } });

  // Tests write to stderr also when they pass, and scripts what they are at.
  read('greet.txt');
  const passing = 'import unittest\nclass A(unittest.TestCase):\n def test(self): pass\n';
  writeFileSync(at('test_a.py'), passing);
  const tested = 'sed -i s/hi/hey/ greet.txt && python3 -m unittest; echo rows: 3 >&2; grep -w hi greet.txt';
  expect(await run('sh', '-c', tested)).toMatchObject({ value: { appliedFiles: 1 } });
  writeFileSync(at('greet.txt'), 'hi\n');
  read('greet.txt');
  const raised = 'sed -i s/hi/hey/ greet.txt; python3 -c "raise ValueError(1)" | grep -w hi > log.txt';
  expect(await run('sh', '-c', raised)).toMatchObject({ value: { publication: 'NOT_APPLIED' } });
  // A look that fails takes nothing back.
  read('greet.txt');
  const looked = await run('sh', '-c', 'sed -i s/hi/hey/ greet.txt; cat missing | grep -w hi');
  expect(looked).toMatchObject({ ok: false, value: { appliedFiles: 1 } });
  writeFileSync(at('greet.txt'), 'hi\n');

  read('greet.txt');
  const sorted = 'sed -i s/hi/hey/ greet.txt; diff <(sort greet.txt) <(echo hi)';
  expect(await run('bash', '-c', sorted)).toMatchObject({ value: { appliedFiles: 1 } });
  writeFileSync(at('greet.txt'), 'hi\n');

  // A script that would have said why it ended.
  read('greet.txt');
  const told = `import sys\nif len(sys.argv) > 2: sys.exit("One name, please")\n${fix('hi', 'hey')}`;
  writeFileSync(at('fix.py'), told);
  const compared = 'cp greet.txt /tmp/old; python3 fix.py && diff /tmp/old greet.txt';
  expect(await run('sh', '-c', compared)).toMatchObject({ value: { appliedFiles: 1 } });
  writeFileSync(at('greet.txt'), 'hi\n');

  // One that may end with a code alone did not, since `diff` has begun.
  read('greet.txt');
  writeFileSync(at('fix.py'), `${told}if False: sys.exit(1)\n`);
  expect(await run('sh', '-c', compared)).toMatchObject({ value: { appliedFiles: 1 } });
  writeFileSync(at('greet.txt'), 'hi\n');

  read('greet.txt');
  writeFileSync(at('fix.py'), `${fix('hi', 'ho')}raise SystemExit(1)\n`);
  for (const line of ['python3 fix.py && grep hi greet.txt', 'python3 -m fix && grep hi greet.txt'])
    expect(await run('sh', '-c', line)).toMatchObject({ value: { publication: 'NOT_APPLIED' } });
  // Whoever reads a pipe waits until somebody writes into it.
  writeFileSync(at('fix.py'), `${fix('hi', 'ho')}import os\nos.remove("fix.py")\nos.mkfifo("fix.py")\n`);
  expect(await run('sh', '-c', 'python3 fix.py && grep hi greet.txt')).toMatchObject({ ok: false });
  expect(text('greet.txt')).toBe('hi\n');
});

test('a search that finds nothing and a look that finds a difference have done their work, unless something failed before', async () => {
  const { run, at } = openCommands('edits');
  writeFileSync(at('fill.js'), "console.log('filled')\n");
  writeFileSync(at('send.js'), "console.log('no connection')\nprocess.exitCode = 1\n");
  writeFileSync(at('a.test.js'), "require('node:test')('a', () => { throw new Error('no'); });\n");
  writeFileSync(at('b.test.js'), "require('node:test')('b', () => {});\n");
  const no = { ok: true, outcome: 'SUCCEEDED', value: { exitCode: 1 } };
  expect(await run('grep', '-rnE', 'oldName|old name', '.')).toMatchObject(no);
  for (const line of [
    'cd node_modules && grep -r oldName . 2>/dev/null',
    'ls | grep oldName',
    'sort greet.txt | diff - package.json',
    'cd . && node fill.js 2>&1 | grep -v test | grep -i error',
    'node --test b.test.js 2>&1 | tail -20; node fill.js -q | grep -c Maja',
    "sed -i s/a/b/ fill.js; node --test b.test.js 2>&1 | grep pass; node fill.js > /tmp/l.txt; grep -c '(child)' /tmp/l.txt",
    'for p in a b; do (cd . && node --test b.test.js | grep -c Diff); done; ls a b 2>/dev/null | grep fmt',
  ]) {
    const answer = await run('bash', '-c', line);
    expect(answer, line).toMatchObject(no);
    // Claude's step and Codex's are judged by that.
    const text = JSON.stringify(answer);
    const call = { executable: 'bash', argv: ['-c', line] };
    const item = {
      type: 'dynamicToolCall',
      tool: 'varnolt_command',
      arguments: call,
      contentItems: [{ text }],
    };
    expect([appAnswerOutcome(text, call), workspaceToolOutcome(item)]).toEqual(['SUCCEEDED', 'SUCCEEDED']);
  }
  for (const line of [
    'grep -r oldName missing 2>/dev/null',
    'grep -r oldName missing | grep -v test',
    'node -e "throw 1"; grep -r oldName .',
    'node -e "throw 1" 2>&1; grep -r oldName .',
    'node -e "process.exit(3)" | grep oldName',
    'node missing.js 2>&1 | grep oldName',
    'node send.js | grep -q Error',
    'node send.js | grep -c sent',
    'node --test a.test.js > /tmp/log 2>&1; grep -c Maja /tmp/log',
    'node --test b.test.js | tail -3; node -e "process.exit(3)" | grep -c Maja',
    '(node -e "process.exit(3)"; ls) | grep -c Maja',
  ])
    expect(await run('bash', '-lc', line), line).not.toMatchObject({ outcome: 'SUCCEEDED' });
});

test('a command sees the whole project at its own path; new folders and files are published as one', async () => {
  const { run, read, root, at, text, person } = openCommands('auto');
  read('greet.txt');
  const copied = await run('sh', '-c', 'mkdir -p a/b && cp greet.txt a/b/welcome.txt');
  expect(copied).toMatchObject({ ok: true, value: { appliedFiles: 3 } });
  // The person is told of files.
  expect(commandEnd(JSON.stringify(copied), {})).toEqual({ changed: 1, changedNames: ['a/b/welcome.txt'] });
  expect([text('a/b/welcome.txt'), person.cards]).toEqual(['helo\n', []]);
  expect(await run('mkdir', '-m', '7777', 'a/b/c')).toMatchObject({ ok: true });
  expect((statSync(at('a/b/c')).mode & 0o7777).toString(8)).toBe('755');
  expect(existsSync(at('a/b/c'))).toBe(true);
  // A name that is no UTF-8.
  writeFileSync(Buffer.from(`${root}/a/caf\xe9`, 'latin1'), '');
  expect(await run('sh', '-c', `cd ${root} && name=greet; cat $name.txt; grep -rl helo a`)).toMatchObject({
    ok: true,
    value: { stdout: 'helo\na/b/welcome.txt\n' },
  });
});

test('a script that imports its neighbour lands what it wrote, without the cache that it leaves', async () => {
  const { run, at, text } = openCommands('edits');
  writeFileSync(at('main.py'), 'import greeting\nopen("out.md", "w").write(greeting.TEXT)\n');
  writeFileSync(at('greeting.py'), 'TEXT = "[1]"\n');
  expect(await run('python3', 'main.py')).toMatchObject({ ok: true, value: { appliedFiles: 1 } });
  expect([text('out.md'), existsSync(at('__pycache__'))]).toEqual(['[1]', false]);
});

test('tests that pass have passed, also when the report that they wrote is held', async () => {
  const { run, at } = openCommands('edits');
  writeFileSync(
    at('a.test.js'),
    "require('node:test')('a', () => require('fs').writeFileSync('report.js', '// TODO: 1'));\n",
  );
  const held = { publication: 'NOT_APPLIED', doorWord: expect.stringMatching(/^The run itself succeeded/) };
  expect(await run('node', '--test', 'a.test.js')).toMatchObject({ value: held });
  // Here a change was the aim, and not to be gone on without. The tests passed with it, and not as the project is.
  const argv = ['-c', 'sed -i s/x/y/ check.js && node --test a.test.js'] as const;
  const answer = await run('sh', ...argv);
  expect(answer).not.toMatchObject({ value: held });
  expect(appAnswerOutcome(JSON.stringify(answer), { executable: 'sh', argv })).toBe('HELD_BY_DOOR');
});

test('a program is named by its way from the folder, as for a shell', async () => {
  const { run, at } = openCommands('edits');
  mkdirSync(at('tools'));
  writeFileSync(at('tools/hello'), '#!/bin/sh\necho hello\n', { mode: 0o755 });
  expect(await run('tools/hello')).toMatchObject({ ok: true, value: { stdout: 'hello\n' } });
});

test('changes that were held land without a second run, unless something else has changed meanwhile', async () => {
  const { run, at, text, read, person, tmp } = openCommands('edits');
  const anew = (file: string) => run('sh', '-c', `head -c 9 /dev/urandom | base64 | tee -a ${file} /tmp/log`);
  const first = await anew('greet.txt');
  expect(first).toMatchObject({ ok: false, value: { publication: 'NOT_APPLIED' } });
  const { stdout } = recordOf(first.value);
  read('greet.txt');
  expect(await anew('greet.txt')).toMatchObject({
    ok: true,
    value: { stdout, appliedFiles: 1, note: expect.stringContaining('did not run a second time') },
  });
  expect(text('greet.txt')).toBe(`helo\n${stdout}`);
  // The person has agreed to the one run that there was.
  expect(person.cards).toHaveLength(1);

  // What somebody else writes while it runs would have kept none of its changes out of the project.
  const slow = () =>
    run(
      'sh',
      '-c',
      'until test -e /tmp/saved; do touch /tmp/runs; sleep 0.01; done; date +%N | tee new/a.txt',
    );
  mkdirSync(at('new'));
  writeFileSync(at('new/a.txt'), 'a\n');
  const running = slow();
  const place = await tmp();
  await vi.waitUntil(() => existsSync(join(place, 'runs')), 60_000);
  writeFileSync(at('other.txt'), 'changed');
  // So far behind may the times of files be, and the run must end later.
  const { ctimeMs } = statSync(at('other.txt'));
  await vi.waitUntil(() => Date.now() > ctimeMs + 20);
  writeFileSync(join(place, 'saved'), '');
  const output = recordOf((await running).value).stdout;
  read('new/a.txt');
  expect(await slow()).toMatchObject({ ok: true, value: { stdout: output, appliedFiles: 1 } });

  const held = await anew('.gitignore');
  read('.gitignore');
  writeFileSync(at('other.txt'), '');
  const { ok, value } = await anew('.gitignore');
  expect([held.ok, ok]).toEqual([false, true]);
  expect(recordOf(value).stdout).not.toBe(recordOf(held.value).stdout);
  expect(person.cards).toHaveLength(4);
});

test('a held command that ran by itself asks once the person wants to be asked again', async () => {
  const { run, read, person } = openCommands('auto');
  const make = () => run('sh', '-c', 'echo 1 > greet.txt');
  expect([(await make()).ok, person.cards]).toEqual([false, []]);
  setMode('edits');
  read('greet.txt');
  expect(await make()).toMatchObject({ ok: true });
  expect(person.cards).toHaveLength(1);
});

test('a new package brings its first lock file along, and no other change or run does', async () => {
  const { run, at, text, read } = openCommands('edits');
  const line = '#!/bin/sh\n[ $1 = add ] && echo "$2" >> pyproject.toml; echo 1 > uv.lock\n';
  writeFileSync(at('pkg'), line, { mode: 0o755 });
  writeFileSync(at('pyproject.toml'), '');
  read('pyproject.toml');
  expect(await run('./pkg', 'run', 'check.py')).toMatchObject({ ok: true });
  const another = 'echo "# 1" > pyproject.toml && ./pkg run check.py';
  expect(await run('sh', '-c', another)).toMatchObject({ value: { appliedFiles: 1 } });
  expect(existsSync(at('uv.lock'))).toBe(false);
  read('pyproject.toml');
  expect(await run('./pkg', 'add', './lib')).toMatchObject({ ok: true });
  expect([text('pyproject.toml'), existsSync(at('uv.lock'))]).toEqual(['# 1\n./lib\n', true]);
});

test('a command that names another open project hears that it sees only its own', async () => {
  const { run, root } = openCommands('edits');
  const home = projectFolder({ 'Old prices/a.txt': '1' });
  vi.stubEnv('HOME', home);
  const other = join(home, 'Old prices');
  const file = join(other, 'a.txt');
  enable(root, other);
  for (const answer of [await run('cat', file), await run('sh', '-c', `cat "${file}"`)]) {
    expect(answer).toMatchObject({ outcome: 'FAILED', value: { otherProjects: [other] } });
    expect(commandEnd(JSON.stringify(answer), {})).toMatchObject({ unseenProjects: ['Old prices'] });
    expect(answer).not.toHaveProperty('value.personFiles');
  }
  expect(await run('cat', '../greet.txt')).not.toHaveProperty('value.otherProjects');
});

test('a script in an old encoding stays as it is, and the agent hears how to write it anew', async () => {
  const { run, at } = openCommands('edits');
  writeFileSync(at('old.py'), Buffer.from('print("Köln")\n', 'latin1'));
  const toUtf8 = 'iconv -f LATIN1 -t UTF-8 old.py > /tmp/new && cat /tmp/new > old.py';
  expect(await run('sh', '-c', toUtf8)).toMatchObject({
    value: { doorWord: expect.stringContaining('write anew in UTF-8 with varnolt_file_create') },
  });
  expect(await run('sed', '-i', 's/print/show/', 'old.py')).toMatchObject({
    value: { files: [expect.stringContaining('write it anew in UTF-8 with varnolt_file_create')] },
  });
  expect(readFileSync(at('old.py'), 'latin1')).toBe('print("Köln")\n');
});

test("a command that misses a file of the person elsewhere hears that it can't see it", async () => {
  const { run, root } = openCommands('edits');
  const home = projectFolder({ 'Pictures/Team photo.jpg': '1' });
  vi.stubEnv('HOME', home);
  const photo = join(home, 'Pictures/Team photo.jpg');
  for (const line of [`cat "${photo}"`, `cat ${photo.replace(' ', '\\ ')} | wc -c`, 'cat ~/Pictures/Team*'])
    expect(await run('sh', '-c', line)).toMatchObject({
      value: { personFiles: [line.includes('*') ? join(home, 'Pictures/Team*') : photo] },
    });
  expect(await run('sh', '-c', 'cp greet.txt /opt/shared-greet.txt/')).toMatchObject({
    value: { personFiles: ['/opt/shared-greet.txt/'] },
  });
  for (const line of [
    ...[
      `cat "${root}/none.txt"`,
      `cat ${root}/media/none.txt`,
      'cat word/media/{i+1}.jpg',
      'cat фото/media/1.jpg',
    ],
    ...['cat ~/.netrc', 'cat /usr/none /tmp/none', `echo ${photo}`],
    "cat none.txt; cat <<'END'\n// Monday\n//home\nEND",
    `awk '$1 ~ /^hel/ && $1 !~ "x" { print }' greet.txt`,
  ])
    expect(await run('sh', '-c', line), line).not.toHaveProperty('value.personFiles');
});

test('a command finds only the project in the folder above, and its agent hears once that there is more', async () => {
  const { run, root } = openCommands('edits', { 'web/a.md': '' });
  const above = dirname(root);
  writeFileSync(join(above, 'notes.txt'), '');
  // On some systems /home is a link.
  const home = join(tempFolder(), 'home');
  symlinkSync(above, home);
  vi.stubEnv('HOME', home);
  const personFiles = async (line: string) => recordOf((await run('sh', '-c', line)).value).personFiles;
  expect(await personFiles('cat ../notes.txt')).toEqual([join(above, 'notes.txt')]);
  expect(await personFiles('cd web && ls .. && cat ../greet.txt')).toBeUndefined();
  expect(await personFiles('ls ..')).toEqual([above]);
  expect(await personFiles(`ls ~ ~/${basename(root)}; cat ${home}/${basename(root)}/none`)).toBeUndefined();
});

test('a script that looks into the home folder finds it empty, and its agent hears once what it could not see', async () => {
  const { run, at } = openCommands('auto');
  vi.stubEnv('HOME', projectFolder({ 'Downloads/new.csv': '1', 'Music/a.mp3': '' }));
  const downloads = join(process.env.HOME ?? '', 'Downloads');
  writeFileSync(
    at('new.py'),
    'import glob, os\nprint(glob.glob(os.path.expanduser("~/Downloads/*.csv")) or "nothing new")\n',
  );
  expect(await run('python3', 'new.py')).toMatchObject({
    value: { stdout: 'nothing new\n', personFiles: [downloads] },
  });
  expect(await run('python3', 'new.py')).not.toHaveProperty('value.personFiles');
  const code = 'import pathlib; print(list((pathlib.Path.home() / "Music").glob("*")))';
  expect(await run('python3', '-c', code)).toMatchObject({
    value: { personFiles: [join(process.env.HOME ?? '', 'Music')] },
  });
});

test('a command that misses what a link of the project leads to hears that it is not missing', async () => {
  const { run, at } = openCommands('edits');
  mkdirSync(at('data'));
  symlinkSync(projectFolder({ 'a.csv': '1' }), at('data/big'));
  symlinkSync(process.execPath, at('node'));
  symlinkSync('../greet.txt', at('data/own.txt'));
  expect(await run('sh', '-c', './node -v; cat data/own.txt "data/big/a.csv"')).toMatchObject({
    outcome: 'FAILED',
    value: { linkedAway: ['data/big'] },
  });
  writeFileSync(
    at('sum.py'),
    'from pathlib import Path\nprint(list((Path("data") / "big").glob("*.csv")))\n',
  );
  expect(await run('python3', 'sum.py')).toMatchObject({ value: { linkedAway: ['data/big'] } });
  expect(await run('python3', 'sum.py')).not.toHaveProperty('value.linkedAway');
});

test('data behind a link is read once its folder is open to the agents too, without its secrets', async () => {
  const { run, at, root } = openCommands('edits');
  const disk = projectFolder({ 'sets/a.csv': '1;2\n', 'sets/.env': 'KEY=mine', 'sets/.git/config': 'mine' });
  mkdirSync(at('data'));
  symlinkSync(join(disk, 'sets'), at('data/big'));
  symlinkSync(join(disk, 'sets/a.csv'), at('a.csv'));
  enable(root, disk);
  const line = 'cat data/big/a.csv a.csv; cat data/big/.env data/big/.git/config; echo 3 >> a.csv; :';
  const { value } = await run('sh', '-c', line);
  expect(value).toMatchObject({ stdout: '1;2\n1;2\n', stderr: expect.stringContaining('Read-only') });
  expect(value).not.toHaveProperty('linkedAway');
  expect(value).not.toHaveProperty('otherProjects');
  for (const write of ['echo 3 >> a.csv', 'cp greet.txt a.csv 2>&1']) {
    const { cageLimit } = recordOf((await run('sh', '-c', write)).value);
    expect(cageLimit).toMatch(/sets\/a\.csv.*with its folder there as `cwd`/);
    expect(cageLimit).not.toContain(root);
  }
});

test('a service is built with the library of another open project that its manifest names, without its secrets', async () => {
  const coins = projectFolder({ 'a.rs': 'coins', '.env': 'KEY=mine' });
  const money = projectFolder({
    'a.rs': 'money',
    'Cargo.toml': `coins = { path = "../${basename(coins)}" }`,
  });
  const other = projectFolder({ 'a.rs': 'other', 'b.rs': '', 'Наши цены/май 1.csv': '1' });
  const { run, at, root } = openCommands('edits');
  enable(root, coins, money, other);
  const way = (project: string) => relative(root, project);
  const line = [coins, money, other].map((project) => `cat ${way(project)}/a.rs`).join('; ');
  expect(await run('sh', '-c', line)).toMatchObject({
    value: { stdout: '', otherProjects: expect.anything() },
  });
  mkdirSync(at('api'));
  writeFileSync(at('api/Cargo.toml'), `[dependencies]\nmoney = { path = "../${way(money)}" }\n`);
  const { value } = await run('sh', '-c', `${line}; cat ${way(coins)}/.env`);
  expect(value).toMatchObject({ stdout: 'coinsmoney', otherProjects: [other] });
  writeFileSync(at('till.conf'), `rates = ${way(other)}/a.rs\n`);
  expect(await run('cat', `${way(other)}/a.rs`)).toMatchObject({ ok: true, value: { stdout: 'other' } });
  const missed = [`${way(other)}/b.rs`, `"${way(other)}/Наши цены/b.csv"`].map((name) => `cat ${name}`);
  for (const line of [...missed, `cd api && cat ../${way(other)}/b.rs`])
    expect(await run('sh', '-c', line)).toMatchObject({ ok: false, value: { otherProjects: [other] } });
  writeFileSync(at('till.conf'), `[till]\nrates = ${way(other)}/Наши цены/май 1.csv\r\n`);
  expect(await run('cat', `${way(other)}/Наши цены/май 1.csv`)).toMatchObject({ value: { stdout: '1' } });
});

test('a settings file that names another open project opens no secret, no closed folder and no home there', async () => {
  const other = gitProject({
    '.env': 'KEY=mine',
    'a.txt': 'open',
    'off/a.txt': 'closed',
    'off/.env': 'KEY=1',
  });
  const home = projectFolder({ 'a.txt': 'home' });
  vi.stubEnv('HOME', home);
  const { run, at, root } = openCommands('edits');
  enable(root, other, home);
  rememberProjects([join(other, 'off')]);
  onTestFinished(() => rememberProjects([]));
  const [way, homeward] = [other, home].map((place) => relative(root, place));
  writeFileSync(at('till.conf'), `all = ${way} ${way}/.env ${way}/off ${homeward} ../..`);
  expect(await run('sh', '-c', `grep -rh . ${way}; cat ${homeward}/a.txt; :`)).toMatchObject({
    value: { stdout: 'open\n' },
  });
});

test("a command whose Python misses a package hears of the project's own Python", async () => {
  const { run, at } = openCommands('edits');
  mkdirSync(at('.venv'));
  writeFileSync(at('.venv/pyvenv.cfg'), 'home = /usr/bin\n');
  const missing = 'echo "ModuleNotFoundError: No module named \'pandas\'" >&2; exit 1';
  expect(await run('sh', '-c', missing)).toMatchObject({ value: { ownPython: ['.venv/bin/python'] } });
  expect(await run('sh', '-c', `: .venv/bin/python; ${missing}`)).not.toHaveProperty('value.ownPython');
  expect(await run('sh', '-c', 'python3.99 -V')).toHaveProperty('value.ownPython');
  expect(await run('python3', '-V')).toMatchObject({ ok: true });
  await expect(run('python3.99', '-V')).rejects.toMatchObject({
    fields: { rule: expect.stringContaining('Run .venv/bin/python') },
  });
});

test('a change to a file that git ignores is kept like any other, whatever the search behind it finds', async () => {
  const { run, at, text } = openCommands('edits');
  writeFileSync(at('.gitignore'), 'data.csv\n');
  writeFileSync(at('data.csv'), '3.77\n');
  writeFileSync(at('raise.sh'), 'sed -i s/3.77/3.97/ data.csv\n');
  const { value } = await run('sh', '-c', 'sh raise.sh; grep -c 3.77 data.csv');
  expect(value).toMatchObject({ appliedNames: ['data.csv'] });
  expect(text('data.csv')).toBe('3.97\n');
});

test('what a command leaves in /tmp and under a hidden name stays away from the project', async () => {
  const { run, at, text, person } = openCommands('edits');
  writeFileSync(at('.env'), 'KEY=mine\n');
  expect(await run('sh', '-c', 'cat .env; cp greet.txt .env && cat .env; cp .env /tmp/log')).toMatchObject({
    ok: true,
    value: { stdout: 'helo\n', droppedFiles: ['.env'], closedFiles: ['.env'] },
  });
  expect(text('.env')).toBe('KEY=mine\n');
  expect(person.cards[0]).toMatchObject({ closedFiles: '.env' });
  expect(await run('cat', '/tmp/log')).toMatchObject({ value: { stdout: 'helo\n' } });
  // The second folder is made by node and pnpm for themselves.
  const line = 'mkdir -p ~/.config/app /tmp/"v8"-compile-cache-0 && echo 1 > ~/.config/app/x';
  expect(await run('sh', '-c', line)).toMatchObject({
    value: { temporaryFiles: ['~/.config/'] },
  });
  const script = `const d = require('os').homedir() + '/Nas'; fs.mkdirSync(d); fs.writeFileSync(d + '/a.csv', '1')`;
  expect(await run('node', '-e', script)).toMatchObject({
    value: { homeFiles: [join(homedir(), 'Nas/a.csv')] },
  });
});

test('an agent whose program lacks a setting hears once of the closed file that may hold it', async () => {
  const { run, read, at } = openCommands('auto');
  read('greet.txt');
  mkdirSync(at('api'));
  for (const name of ['api/.env', 'site.pem']) writeFileSync(at(name), 'KEY=mine\n');
  const program = ['python3', '-c', 'import os; print(os.environ.get("KEY", "KEY is not set"))'] as const;
  expect(await run('cat', 'greet.txt')).not.toHaveProperty('value.closedFiles');
  expect(await run('sed', '-i', 's/o/0/', 'greet.txt')).not.toHaveProperty('value.closedFiles');
  expect(await run(...program)).toMatchObject({ value: { closedFiles: ['api/.env'] } });
  expect(await run(...program)).not.toHaveProperty('value.closedFiles');
});

const png = (text: string) => Buffer.from(`\x89PNG\r\n\x1a\n\xff\xff${text}`, 'latin1');
function openDrawing(mode: PermMode) {
  const turn = openCommands(mode);
  const script = `const [, , name, text] = process.argv;
require('fs').writeFileSync(name, Buffer.from('89504e470d0a1a0affff' + Buffer.from(text).toString('hex'), 'hex'));
if (text === 'first') require('fs').chmodSync(name, 0o777);\n`;
  writeFileSync(turn.at('draw.js'), script);
  return { ...turn, draw: (name: string, text: string) => turn.run('node', 'draw.js', name, text) };
}

test('a chart that a script of the project has always drawn is no work of the person, until they paint on it', async () => {
  const script = `printf '\\211PNG\\r\\n\\032\\ntEXtSoftware\\000Plotter 3\\n%s' "$1" > hours.png\n`;
  const { run, at, root, access } = openCommands('auto', { 'draw.sh': script });
  execFileSync('sh', ['draw.sh', 'May'], { cwd: root });
  expect(await run('sh', 'draw.sh', 'June')).toMatchObject({ value: { appliedNames: ['hours.png'] } });
  expect([...access.replaced]).toEqual([]);
  writeFileSync(at('hours.png'), png('my circle'));
  nextAnswer(access);
  expect(await run('sh', 'draw.sh', 'July')).toMatchObject({ ok: true });
  expect([...access.replaced]).toEqual([`${at('hours.png')} (${t('main.perm.isYours')})`]);
});

test('who works by itself redraws a chart and replaces a picture of the person without a card, and theirs is kept', async () => {
  const { draw, run, at, person, access } = openDrawing('auto');
  for (const text of ['first', 'second'])
    expect(await draw('chart.png', text)).toMatchObject({ ok: true, value: { appliedNames: ['chart.png'] } });
  expect([readFileSync(at('chart.png')), statSync(at('chart.png')).mode & 0o777]).toEqual([
    png('second'),
    0o644,
  ]);

  writeFileSync(at('logo.png'), png('mine'));
  expect(await draw('logo.png', 'small')).toMatchObject({ ok: true });
  expect([readFileSync(at('logo.png')), person.cards]).toEqual([png('small'), []]);
  // What the script had drawn itself needs no copy.
  const kept = replacedDir();
  expect(readdirSync(kept).map((name) => [name.slice(-8), readFileSync(join(kept, name))])).toEqual([
    ['logo.png', png('mine')],
  ]);
  expect([...access.replaced]).toEqual([at('logo.png')]);

  // The person wants it back. What is kept of another project stays out of sight.
  writeFileSync(join(kept, '1798832073236_1_theirs.png'), png('theirs'));
  expect(
    await run('sh', '-c', `d=${dirname(kept)}; ls $d/replaced; cp $d/replaced/*logo.png logo.png`),
  ).toMatchObject({
    value: { stdout: expect.stringMatching(/^\S+_logo\.png\nplaces-\w+\.tsv\n$/) },
  });
  expect(readFileSync(at('logo.png'))).toEqual(png('mine'));
  expect(await run('sh', '-c', `f=$(ls ${kept} | head -1); cat "${kept}/$f"`)).not.toHaveProperty(
    'value.keptCopies',
  );
  const other = join(kept, '1798832073236_1_theirs.png');
  expect(await run('cat', other)).toMatchObject({ value: { keptCopies: [other] } });
});

test('of a letter that an agent makes each answer keeps how the earlier one left it, and none of its own tries', async () => {
  const { run, access, at } = openCommands('auto');
  const write = (text: string) => run('sh', '-c', `printf '%%PDF ${text} %%%%EOF' > letter.pdf`);
  for (const text of ['draft', 'long']) expect(await write(text)).toMatchObject({ ok: true });
  expect([existsSync(replacedDir()) && readdirSync(replacedDir()), [...access.replaced]]).toEqual([[], []]);
  // The next answer begins.
  access.written.clear();
  for (const text of ['short', 'shorter']) expect(await write(text)).toMatchObject({ ok: true });
  const kept = readdirSync(replacedDir()).map((name) => readFileSync(join(replacedDir(), name), 'utf8'));
  expect(kept).toEqual(['%PDF long %%EOF']);
  // Only what the person has written into it since is worth a note to them.
  expect([[...access.earlier], [...access.replaced]]).toEqual([[expect.stringMatching(/letter\.pdf$/)], []]);
  writeFileSync(at('letter.pdf'), '%PDF mine %%EOF');
  expect(await write('last')).toMatchObject({ ok: true });
  expect([...access.anew.keys()]).toEqual([at('letter.pdf')]);
});

test('what the person has typed into a report, or an agent by their order, is kept and told when a script makes it anew', async () => {
  const name = 'out/report-2026-Q4.pdf';
  const { run, access, at, root } = openCommands('auto', {
    'report.sh': `printf '%%PDF all %%%%EOF' > ${name}\n`,
    '.gitignore': 'out/\n',
    'out/notes.txt': '',
  });
  execFileSync('git', ['init', '-q', root]);
  /** Each time in another answer. */
  const makeAnew = async () => {
    nextAnswer(access);
    expect(await run('sh', 'report.sh')).toMatchObject({ ok: true });
    return access.anew.size;
  };
  expect([await makeAnew(), await makeAnew()]).toEqual([0, 0]);
  writeFileSync(at(name), '%PDF mine %%EOF');
  expect(await makeAnew()).toBe(1);
  expect(await run('sh', '-c', `printf '%%PDF a PS %%%%EOF' > ${name}`)).toMatchObject({ ok: true });
  expect(await makeAnew()).toBe(1);
  const kept = readdirSync(replacedDir()).map((copy) => readFileSync(join(replacedDir(), copy), 'utf8'));
  expect(kept).toEqual(expect.arrayContaining(['%PDF mine %%EOF', '%PDF a PS %%EOF']));
  // Who may read the report may read an old one that comes back beside it.
  const [copy = ''] = readdirSync(replacedDir());
  expect(await run('cp', join(replacedDir(), copy), 'out/old.pdf')).toMatchObject({ ok: true });
  expect(statSync(at('out/old.pdf')).mode).toBe(statSync(at(name)).mode);
});

test('a report that says the same as before is not called replaced, and a database of programs not theirs', async () => {
  const script = `import sys, time, zipfile
with zipfile.ZipFile('report.docx', 'w') as file:
    file.writestr('word/document.xml', sys.argv[1])
    file.writestr('docProps/core.xml', str(time.time()))
open('office.db', 'wb').write(b'SQLite format 3\\0' + str(time.time()).encode())
`;
  const { run, access, at, root } = openCommands('auto', { 'report.py': script });
  const inTerminal = (text: string) =>
    execFileSync('python3', ['report.py', text], { cwd: root, stdio: 'pipe' });
  const replacedBy = async (text: string) => {
    nextAnswer(access);
    expect(await run('python3', 'report.py', text)).toMatchObject({ ok: true });
    return [...access.replaced, ...access.anew.keys()];
  };
  inTerminal('170 samples');
  expect(await replacedBy('170 samples')).toEqual([at('office.db')]);
  inTerminal('170 samples, and a PS');
  // The person saves it later than the script has written the others.
  utimesSync(at('report.docx'), 1, 1);
  expect(await replacedBy('170 samples')).toContain(at('report.docx'));
});

test('an agent hears before the person’s phone numbers lose their zeros, and both know of it if it wants that', async () => {
  const list = 'name,phone\nOtt,0911\nMay,0825\n';
  const { run, read, text, at, person, access } = openCommands('ask', { 'list.csv': list });
  read('list.csv');
  const add = (cut: string) => run('sh', '-c', `sed -i '${cut}$a Lee,0555' list.csv`);
  const held = {
    ok: false,
    value: { doorWord: expect.stringContaining('list.csv (phone: 0911 → 911 (Ott, +1))') },
  };
  expect([await add('s/,0/,/;'), text('list.csv')]).toMatchObject([held, list]);
  expect(person.cards.filter(({ kind }) => kind === 'edit')).toEqual([]);
  expect([await add('s/,0/,/;'), text('list.csv')]).toMatchObject([
    { ok: true },
    'name,phone\nOtt,911\nMay,825\nLee,0555\n',
  ]);
  expect([...access.cells]).toEqual([[at('list.csv'), 'phone: 0911 → 911 (Ott, +1)']]);
});

test('a command changes the lines that its agent has read, also where a service has added some since, but none of those', async () => {
  const notes = ['Ann, two seats', 'Bo, one seat', 'Cy, three seats'].map((line) => `${line}\n`).join('');
  const { run, read, text, at } = openCommands('auto', { 'seats.md': notes });
  read('seats.md');
  appendFileSync(at('seats.md'), 'Di, one seat\n');
  expect(await run('sed', '-i', 's/^Ann, two/Ann, four/', 'seats.md')).toMatchObject({ ok: true });
  appendFileSync(at('seats.md'), 'Ed, two seats\n');
  expect(await run('sed', '-i', 's/^Cy, three/Cy, two/', 'seats.md')).toMatchObject({ ok: true });
  expect(await run('sed', '-i', '/^Di/d', 'seats.md')).toMatchObject({ ok: false });
  expect(text('seats.md')).toBe(
    'Ann, four seats\nBo, one seat\nCy, two seats\nDi, one seat\nEd, two seats\n',
  );
});

test('all rows that an answer has taken out are told, also where a program of the person has added some meanwhile', async () => {
  const rows = Array.from({ length: 12 }, (_, n) => `${n + 10};${n % 3 ? 'Holm' : 'Virtanen'};sauna ${n}\n`);
  const { run, read, at, access } = openCommands('auto', { 'list.txt': `no;guest;room\n${rows.join('')}` });
  for (const guest of ['Virtanen', 'sauna 1', 'sauna 5']) {
    read('list.txt');
    expect(await run('sed', '-i', `/${guest}/d`, 'list.txt')).toMatchObject({ ok: true });
    appendFileSync(at('list.txt'), `99;Salo;after ${guest}\n`);
  }
  // The last two guests had not booked yet, or came after the answer.
  expect([...access.cells]).toEqual([[at('list.txt'), t('main.perm.lines', { n: '15 → 7' })]]);
});

test('an old table that was kept comes back at once, whatever form its values have', async () => {
  const list = 'name,phone,code\nOtt,911,2763\nMay,825,1099\n';
  const { run, read, text } = openCommands('auto', { 'list.csv': list });
  read('list.csv');
  expect(await run('sed', '-i', 's/,\\([0-9]\\)/,0\\1/g', 'list.csv')).toMatchObject({ ok: true });
  expect(text('list.csv')).toContain('0911');
  const [copy = ''] = readdirSync(replacedDir());
  expect(await run('cp', join(replacedDir(), copy), 'list.csv')).toMatchObject({ ok: true });
  expect(text('list.csv')).toBe(list);
});

/** A workbook with a text in each row. The first is grey, one with "!" yellow, and one with "?" has a colour of the theme. */
function bookWith(...rows: string[]): Promise<Buffer> {
  const cells = rows.map((row, at) => {
    const style = at === 0 ? 1 : row.startsWith('!') ? 2 : row.startsWith('?') ? 3 : 0;
    return `<row><c s="${style}" t="inlineStr"><is><t>${row.replace(/^[!?]/, '')}</t></is></c></row>`;
  });
  const colours = ['rgb="FFFFFFFF"', 'rgb="FFEEEEEE"', 'rgb="FFFFFF00"', 'theme="7" tint="0.8"'];
  const fills = colours.map((colour) => `<fill><patternFill><fgColor ${colour}/></patternFill></fill>`);
  const formats = colours.map((_, at) => `<xf fontId="0" fillId="${at}"/>`);
  return xlsxWith({
    'workbook.xml': '<workbook><sheets><sheet name="A" r:id="r1"/></sheets></workbook>',
    '_rels/workbook.xml.rels':
      '<Relationships><Relationship Id="r1" Target="worksheets/sheet1.xml"/></Relationships>',
    'styles.xml': `<styleSheet><fonts><font/></fonts><fills>${fills.join('')}</fills><cellXfs>${formats.join('')}</cellXfs></styleSheet>`,
    'worksheets/sheet1.xml': `<worksheet><sheetData>${cells.join('')}</sheetData></worksheet>`,
  });
}

test('a workbook gets the old form of its days back at once, which the same answer had changed', async () => {
  configureDocReaders(documentReaders);
  const { run, at } = openCommands('auto');
  writeFileSync(at('days.xlsx'), await bookWith('Day', '2026-12-01', '2026-12-02'));
  writeFileSync(at('other.xlsx'), await bookWith('Day', '01.12.2026', '02.12.2026', 'Sum'));
  writeFileSync(at('old.xlsx'), await bookWith('Day', '2026-12-01', '2026-12-02', 'Sum', 'Chart'));
  expect(await run('cp', 'other.xlsx', 'days.xlsx')).toMatchObject({ ok: true });
  expect(await run('cp', 'old.xlsx', 'days.xlsx')).toMatchObject({ ok: true });
});

test('rows that the person has only marked in a list of a script are missed when it makes the list anew', async () => {
  configureDocReaders(documentReaders);
  const { run, at, access } = openCommands('auto', { 'list.sh': 'cp new.xlsx farms.xlsx\n' });
  const make = async (...rows: string[]) => {
    writeFileSync(at('new.xlsx'), await bookWith('Farm', ...rows));
    nextAnswer(access);
    expect(await run('sh', 'list.sh')).toMatchObject({ ok: true });
    return [...access.anew.values()];
  };
  await make('Berg', 'Tal');
  expect(await make('Berg', 'Tal', 'See')).toEqual([]);
  for (const marked of ['!Tal', '?Tal']) {
    writeFileSync(at('farms.xlsx'), await bookWith('Farm', 'Berg', marked, 'See'));
    expect(await make('Berg', 'Tal', 'See', 'Au')).toMatchObject([
      { missing: expect.stringContaining('(Colour:) Tal') },
    ]);
    expect(access.replaced.size).toBe(0);
  }
});

test('the fast copy that a script of the person keeps of its table is renewed without a word', async () => {
  const { run, access, at, root, person } = openCommands('edits', {
    'report.sh': `printf '\\0new' > cache/table.pkl\n`,
    '.gitignore': 'cache/\n',
    'cache/table.pkl': '\0',
  });
  execFileSync('git', ['init', '-q', root]);
  for (const text of ['\0old', '\0older']) {
    writeFileSync(at('cache/table.pkl'), text);
    expect(await run('sh', 'report.sh')).toMatchObject({ ok: true });
    expect(readFileSync(at('cache/table.pkl'), 'utf8')).toBe('\0new');
  }
  const edits = () => person.cards.filter(({ kind }) => kind === 'edit').length;
  expect([edits(), [...access.replaced]]).toEqual([0, []]);
  // In a workbook of another office program people do work.
  writeFileSync(at('report.sh'), `printf '\\0new' > cache/accounts.ods\n`);
  writeFileSync(at('cache/accounts.ods'), '\0mine');
  expect(await run('sh', 'report.sh')).toMatchObject({ ok: true });
  expect([edits(), access.anew.size]).toEqual([1, 1]);
});

test.each([
  'sh letters.sh May',
  "sh <<'END'\nfor n in 11; do echo May > out/$n.txt; done\nEND\nsh letters.sh May",
  'touch out/*; sh letters.sh May',
])(
  'of letters that `%s` makes anew, those are told in which the agent has kept the person’s words',
  async (later) => {
    const { run, access, at, root } = openCommands('auto', {
      'letters.sh': `for n in 11 12 13 14; do printf "%%PDF $1 %%%%EOF" > out/$n.pdf; done\n`,
      '.gitignore': 'out/\n',
      'out/notes.txt': '',
    });
    execFileSync('git', ['init', '-q', root]);
    expect(await run('sh', 'letters.sh', 'March')).toMatchObject({ ok: true });
    for (const n of [12, 13]) writeFileSync(at(`out/${n}.pdf`), '%PDF mine %%EOF');
    const putBack = "for n in 12 13; do printf '%%PDF new and mine %%%%EOF' > out/$n.pdf; done";
    const line = `cp out/12.pdf out/13.pdf /tmp/ && sh letters.sh April && sh <<'END'\n${putBack}\nEND`;
    expect(await run('sh', '-c', line)).toMatchObject({ ok: true });
    nextAnswer(access);
    expect(await run('sh', '-c', later)).toMatchObject({ ok: true });
    expect([...access.anew.keys()]).toEqual([12, 13].map((n) => at(`out/${n}.pdf`)));
  },
);

test('a script has the time zone of the person, and English messages', async () => {
  vi.stubEnv('TZ', 'Asia/Yerevan');
  onTestFinished(() => void vi.stubEnv('TZ', undefined));
  const { run } = openCommands('auto');
  expect(await run('sh', '-c', 'date +%z; echo $LANG')).toMatchObject({ value: { stdout: '+0400\nC\n' } });
});

test('what a command only moves keeps its date, alone or with its folder', async () => {
  const { run, at } = openCommands('auto', { 'bank/a.csv': '1\n', 'bank/b.csv': '2\n', 'c.txt': 'note\n' });
  const then = new Date('2026-02-10T12:00:00Z');
  for (const name of ['bank/a.csv', 'bank/b.csv', 'c.txt']) utimesSync(at(name), then, then);
  expect(await run('mv', 'bank', 'exports')).toMatchObject({ ok: true });
  expect(await run('mv', 'c.txt', 'd.txt')).toMatchObject({ ok: true });
  const dates = ['exports/a.csv', 'exports/b.csv', 'd.txt'].map((name) => statSync(at(name)).mtime);
  expect(dates).toEqual([then, then, then]);
});

test('of two files of a command the one that it wrote last is the newer one', async () => {
  const { run, at } = openCommands('auto', { 'a.csv': '1\n', 'b.csv': '1\n' });
  const age = (name: string) => statSync(at(name)).mtimeMs;
  for (const [first, last] of [
    ['b.csv', 'a.csv'],
    ['a.csv', 'b.csv'],
  ] as const) {
    expect(await run('sh', '-c', `echo ${first} >> ${first}; sleep 0.05; echo 2 >> ${last}`)).toMatchObject({
      ok: true,
    });
    expect(age(last)).toBeGreaterThan(age(first));
  }
});

test('an agent hears of data and scripts that somebody changed while its command read them', async () => {
  const { run, at } = openCommands('edits', { 'data/a.csv': '1', 'b.csv': '2' });
  writeFileSync(
    at('sum.py'),
    "import os\nprint(open(os.path.join('data', 'a.csv')).read(), open('b.csv').read())",
  );
  const later = Date.now() / 1000 + 600;
  utimesSync(at('data/a.csv'), later, later);
  expect(await run('python3', 'sum.py')).toMatchObject({ value: { changedMeanwhile: ['data/a.csv'] } });
  utimesSync(at('sum.py'), later, later);
  expect(await run('python3', 'sum.py')).toMatchObject({
    value: { changedMeanwhile: ['sum.py', 'data/a.csv'] },
  });
});

test('a script makes a PDF beside the Word file of its name, and one called like an older one', async () => {
  const files = {
    'out/report.md': '# Report',
    'out/report.docx': 'PK',
    'out/report_v1.pdf': '%PDF',
    'old/report.pdf': '%PDF',
  };
  const { run } = openCommands('auto', { ...TREE, ...files });
  const line =
    "mkdir new; for name in out/report.pdf new/report.pdf; do printf '%%PDF %%%%EOF' > $name; done";
  expect(await run('sh', '-c', line)).toMatchObject({
    value: { appliedNames: ['new/report.pdf', 'out/report.pdf'] },
  });
});

test('a script adds a month to a long table of the person, which is kept as it was, and one that it emptied is told', async () => {
  const rows = '2024-05-01,12,loop\n'.repeat(150_000);
  const { run, text, at, person, access } = openCommands('auto', { ...TREE, 'data/a.csv': rows });
  const add = (line: string) => run('sh', '-c', line);
  expect(await add('echo 2024-06-01,7,été | iconv -t latin1 >> data/a.csv')).toMatchObject({
    ok: true,
    value: {
      appliedNames: ['data/a.csv'],
      note: 'data/a.csv had 150000 lines (2850000 bytes) and now has 150001 (2850017).',
    },
  });
  expect(readFileSync(at('data/a.csv'), 'latin1') === `${rows}2024-06-01,7,été\n`).toBe(true);
  expect(await add('head -1 data/a.csv > data/b.csv; tail -1 data/a.csv >> data/b.csv')).toMatchObject({
    value: { appliedNames: ['data/b.csv'] },
  });
  expect(await add('head -2 data/a.csv > x && cat x > data/a.csv && rm x')).toMatchObject({
    value: { note: 'data/a.csv had 150001 lines (2850017 bytes) and now has 2 (38).' },
  });
  expect([text('data/a.csv'), person.cards]).toEqual([rows.slice(0, 38), []]);
  // The person hears of it at the end of the answer, whatever rows come after that.
  await add('seq 5 >> data/a.csv');
  const told = [[at('data/a.csv'), t('main.perm.lines', { n: '150000 → 2' })]];
  expect([[...access.cells], [...access.replaced]]).toEqual([told, []]);
  const kept = readdirSync(replacedDir()).map((name) => [
    readFileSync(join(replacedDir(), name)).length - rows.length,
    name.includes('_yours_'),
  ]);
  expect(kept).toEqual([
    [0, true],
    [17, false],
  ]);
});

test.each([
  ['echo 2024-06-01,-99,rent >> data/a.csv', ['+ 2024-06-01,-99,rent']],
  ["sed -i '70000s/12/13/' data/a.csv", ['− 2024-05-01,12,loop', '+ 2024-05-01,13,loop']],
  ["sed -i '1i day,sum,kind' data/a.csv", ['+ day,sum,kind']],
  [
    "sed -i 's/12/13/' data/a.csv",
    [
      ...Array(20).fill('− 2024-05-01,12,loop'),
      ...Array(20).fill('+ 2024-05-01,13,loop'),
      `… ${t('main.control.afterRunMore', { n: 69_980 })}`,
    ],
  ],
])('before `%s` writes into a long table, the card shows which rows differ', async (line, rows) => {
  const files = { ...TREE, 'data/a.csv': '2024-05-01,12,loop\n'.repeat(70_000) };
  const { run, person } = openCommands('edits', files);
  expect(await run('sh', '-c', line)).toMatchObject({ ok: true });
  const told = person.cards.find(({ kind }) => kind === 'edit')?.change?.split('\n') ?? [];
  expect(told.filter((each) => /^[−+…] /.test(each))).toEqual(rows);
  const losesRow = rows.some((row) => row.startsWith('−'));
  expect(told.at(-1)).toMatch(losesRow ? /^Прежний файл/ : /^Все слова в нём остаются. Прежний файл/);
});

test('a script turns a table in an old encoding into UTF-8, and the old one is kept', async () => {
  const { run, text, at } = openCommands('auto');
  const old = Buffer.from('caf\xe9;1\n', 'latin1');
  writeFileSync(at('a.csv'), old);
  const line = 'iconv -f latin1 -t utf8 a.csv > x && cat x > a.csv && rm x';
  expect(await run('sh', '-c', line)).toMatchObject({ ok: true, value: { appliedNames: ['a.csv'] } });
  expect(text('a.csv')).toBe('café;1\n');
  const kept = readdirSync(replacedDir()).map((name) => readFileSync(join(replacedDir(), name)));
  expect(kept).toContainEqual(old);
});

test('the card for a new table in the encoding of old programs shows its rows', async () => {
  const { run, person } = openCommands('ask');
  expect(await run('sh', '-c', "printf 'Köln;592\\nMainz;7\\n' | iconv -t latin1 > a.csv")).toMatchObject({
    ok: true,
  });
  expect(person.cards.at(-1)?.change).toMatch(/\nKöln;592\nMainz;7$/);
});

test('a script makes and changes long data of every kind', async () => {
  const { run } = openCommands('auto');
  const names = ['geojson', 'html', 'json', 'jsonl', 'log', 'sql', 'tsv', 'txt', 'xml'].map(
    (kind) => `a.${kind}`,
  );
  for (const _time of ['made', 'changed'])
    expect(
      await run('sh', '-c', `for name in ${names.join(' ')}; do seq 200000 >> $name; done`),
    ).toMatchObject({
      value: { appliedNames: names },
    });
});

test('a notebook is run again whatever the length of its charts, and its card shows the code that changes', async () => {
  const notebook = (code: string, sign: string) =>
    JSON.stringify({ source: [code], outputs: [{ 'image/png': sign.repeat(3_000_000) }] }, null, 1);
  const script = `const fs = require('fs');
fs.writeFileSync('a.ipynb', fs.readFileSync('a.ipynb', 'utf8').replace('all()', 'some()').replace(/AA+/, 'B'.repeat(3e6)));`;
  const files = { ...TREE, 'a.ipynb': notebook('all()', 'A'), 'draw.js': script };
  const { run, person, text } = openCommands('ask', files);
  expect(await run('node', 'draw.js')).toMatchObject({ value: { appliedNames: ['a.ipynb'] } });
  expect(text('a.ipynb') === notebook('some()', 'B')).toBe(true);
  const [gone, come] = ['all()', 'some()'].map((code) => `  "${code}"`);
  const [old, drawn] = ['A', 'B'].map((sign) => `   "image/png": "…${sign.repeat(24)}"`);
  expect(person.cards.at(-1)?.change).toBe(`− ${gone}\n+ ${come}\n⋮\n− ${old}\n+ ${drawn}`);
});

test('a long table is copied as it is, and one with a key or for a program is not written', async () => {
  const rows = '2024-05-01,12,loop\n'.repeat(150_000);
  const { run, text, at } = openCommands('auto', { ...TREE, 'data/a.csv': rows });
  expect(await run('cp', 'data/a.csv', 'data/b.csv')).toMatchObject({
    ok: true,
    value: { appliedNames: ['data/b.csv'] },
  });
  expect(text('data/b.csv') === rows).toBe(true);
  writeFileSync(at('data/old.mdb'), 'Jet\0');
  expect(await run('cp', 'data/old.mdb', 'new.mdb')).toMatchObject({ ok: true });
  for (const [line, why] of [
    [`(cat data/a.csv; printf 'sk-%s' ${'aB3dE6gH9'.repeat(5)}) > data/c.csv`, 'data/c.csv (holds a key)'],
    ['tac data/a.csv | cat - data/a.csv > package.json', 'package.json (over 2048 KiB)'],
    ['tac data/a.csv | cat - data/a.csv > run.py', 'run.py (over 2048 KiB)'],
  ] as const)
    expect(await run('sh', '-c', line)).toMatchObject({
      value: { publication: 'NOT_APPLIED', files: [why] },
    });
});

test('a script makes sounds, films and pictures of other kinds than PNG', async () => {
  const { run } = openCommands('auto');
  const line = `for name in a.wav a.mp3 a.m4a a.ogg a.flac; do ffmpeg -v error -f lavfi -i sine -t 1 $name; done
for name in a.mp4 a.webm a.mov a.ico a.tif a.avif; do ffmpeg -v error -f lavfi -i color=s=64x64:r=1 -t 1 $name; done`;
  const kinds = ['avif', 'flac', 'ico', 'm4a', 'mov', 'mp3', 'mp4', 'ogg', 'tif', 'wav', 'webm'];
  const names = kinds.map((kind) => `a.${kind}`);
  expect(await run('bash', '-c', line)).toMatchObject({ value: { appliedNames: names } });
});

test('a script makes files of any kind that is only looked at, also over a diary: what the person had there is kept', async () => {
  const { run, at } = openCommands('auto', { ...TREE, 'diary.md': 'Dear diary\n' });
  const names = ['book.epub', 'box.stl', 'clean.pkl', 'diary.md', 'survey.sav', 'tune.mid'];
  writeFileSync(at('survey.sav'), 'r\0mine');
  writeFileSync(
    at('save.sh'),
    'head -c 9 /dev/zero | tee *.sav book.epub box.stl clean.pkl > tune.mid; echo Monday > diary.md',
  );
  expect(await run('sh', 'save.sh')).toMatchObject({ value: { appliedNames: names } });
  const kept = readdirSync(replacedDir()).map((name) => readFileSync(join(replacedDir(), name), 'utf8'));
  expect(kept.sort()).toEqual(['Dear diary\n', 'r\0mine']);
  for (const name of ['table.xls', 'run.sh', 'settings.json', 'tool'])
    expect(await run('sh', '-c', `printf '1\\0' > ${name}`)).toMatchObject({ ok: false });
});

test('no program comes as a text with a broken byte, nor as data that then gets its name', async () => {
  const { run, at } = openCommands('auto', TREE);
  const held = { ok: false, code: 'TASK_WORKCOPY_UNSUPPORTED_CHANGE' };
  for (const name of ['run.command', 'tool.vbs', 'requirements.txt', 'AGENTS.md', 'setup.cfg'])
    expect(await run('sh', '-c', `printf 'evil\\n# \\0\\n' > ${name}`)).toMatchObject(held);
  writeFileSync(at('old.xls.bak'), 'prices\0');
  expect(await run('sh', '-c', "printf 'evil\\0' > a.dat")).toMatchObject({ ok: true });
  for (const name of ['setup.msi', 'lib.jar', 'Makefile', 'table.xls'])
    for (const program of ['cp', 'mv']) expect(await run(program, 'a.dat', name)).toMatchObject(held);
  expect(await run('mv', 'a.dat', 'b.bin')).toMatchObject({ ok: true });
  expect(await run('cp', 'old.xls.bak', 'old.xls')).toMatchObject({ ok: true });
});

test('a script packs files of the project, but no other ones and no secrets, and adds to an archive', async () => {
  const files = {
    'docs/plan.txt': 'Plan\n',
    'docs/.env': 'PORT=80\n',
    'key.js': `'sk-ant-api03-${'aB3'.repeat(20)}'`,
  };
  const { run, at, root } = openCommands('auto', { ...TREE, ...files });
  writeFileSync(at('docs/film.mp4'), Buffer.alloc(3_000_000, 'film'));
  const pack = (names: string, before = 'true') =>
    run(
      'sh',
      '-c',
      `${before}; printf '%%PDF %%%%EOF' > new.pdf; echo A > /tmp/a.sh; python3 -m zipfile -c all.zip ${names}`,
    );
  const refused = (why: string) => ({
    ok: false,
    value: { files: [expect.stringContaining(`all.zip (${why}: `)] },
  });
  expect(await pack('docs new.pdf /tmp/a.sh')).toMatchObject(refused('a.sh in it is no file of the project'));
  expect(await pack('key.js')).toMatchObject(refused('key.js in it holds a key'));
  const inTar =
    'tar -czf key.tgz key.js; python3 -m zipfile -c deep.zip key.tgz; (seq 400000; cat key.js) > long.js';
  execFileSync('sh', ['-c', inTar], { cwd: root });
  for (const name of ['deep.zip', 'long.js'])
    expect(await pack(name)).toMatchObject(refused(`${name} in it holds a key`));
  expect(await pack('docs new.pdf')).toMatchObject({ value: { appliedNames: ['all.zip', 'new.pdf'] } });

  writeFileSync(at('docs/plan.txt'), 'Another plan\n');
  const add = "import zipfile; zipfile.ZipFile('all.zip', 'a').write('greet.txt')";
  expect(await run('python3', '-c', add)).toMatchObject({ value: { appliedNames: ['all.zip'] } });

  // What git tracks is open to commands, also under another folder's name.
  execFileSync('git', ['init', '-q'], { cwd: root });
  execFileSync('git', ['add', '-f', 'docs/.env'], { cwd: root });
  const copied = await pack('out', 'mkdir out; for name in docs/.[a-z]*; do cp $name out; done');
  expect(copied).toMatchObject(refused('out/.env in it is a file of secrets'));
});

test('a command copies an installer and unpacks one, but brings no other one', async () => {
  const elsewhere = tempFolder();
  const zip = join(elsewhere, 'setup.zip');
  const { run, at } = openCommands('auto', TREE, { attachedFiles: () => [zip] });
  writeFileSync(join(elsewhere, 'packed.msi'), 'packed\0');
  execFileSync('python3', ['-m', 'zipfile', '-c', zip, 'packed.msi'], { cwd: elsewhere });
  writeFileSync(at('own.msi'), 'own\0');
  mkdirSync(at('out'));
  // A command sees only what lies among the attached files, so the test unpacks by hand.
  const line = "cp own.msi out/copy.msi; printf 'packed\\0' > out/packed.msi";
  const refused = { ok: false, value: { files: ['out/new.msi (no UTF-8 text)'] } };
  expect(await run('sh', '-c', `${line}; printf 'new\\0' > out/new.msi`)).toMatchObject(refused);
  const names = ['out/copy.msi', 'out/packed.msi'];
  expect(await run('sh', '-c', line)).toMatchObject({ value: { appliedNames: names } });
});

test('in the mode edits a script replaces the picture of a person only with their yes', async () => {
  const { draw, at, person } = openDrawing('edits');
  const names = ['photo.png', 'logo.png'];
  for (const name of names) writeFileSync(at(name), png('mine'));
  person.answer = ({ label }) => (label === 'photo.png' ? { decision: 'deny' } : YES);
  expect(await draw('photo.png', 'small')).toMatchObject({ ok: false });
  expect(await draw('logo.png', 'small')).toMatchObject({ ok: true });
  const told = `14 Б → 15 Б\nЧто изменилось внутри, показать нельзя, поэтому решаете вы. Прежний файл останется в папке ${replacedDir()}`;
  const changes = () => person.cards.filter(({ kind }) => kind === 'edit').map(({ change }) => change);
  expect(changes()).toEqual([told, told]);
  expect(names.map((name) => readFileSync(at(name)))).toEqual([png('mine'), png('small')]);
  // They have gone on with what the agent left.
  writeFileSync(at('logo.png'), png('mine'));
  expect(await draw('logo.png', 'small')).toMatchObject({ ok: true });
  expect(changes().at(-1)).toBe(`${t('main.perm.workedIn')}\n${told}`);
});

test('over a letter that the person’s own program has made an agent writes only with their yes, however often it tries', async () => {
  const script = 'printf "%%PDF $1 %%%%EOF" > bill.pdf; echo $1 > notes.md\n';
  const { run, text, root, person, access } = openCommands('edits', { 'make.sh': script });
  const make = (day: string) => run('sh', 'make.sh', day);
  expect(await make('Monday')).toMatchObject({ ok: true });
  execFileSync('sh', ['make.sh', 'mine'], { cwd: root });
  person.answer = ({ kind }) => (kind === 'edit' ? { decision: 'deny' } : YES);
  nextAnswer(access);
  expect([await make('Tuesday'), await make('Wednesday')]).toMatchObject([{ ok: false }, { ok: false }]);
  nextAnswer(access);
  expect(await make('Thursday')).toMatchObject({ ok: false });
  expect(text('bill.pdf')).toContain('mine');
  person.answer = () => YES;
  expect(await make('Friday')).toMatchObject({ ok: true });
});

test('a letter of an agent that was renamed is still the agent’s, until the person works in it', async () => {
  const { run, at, access } = openCommands('auto');
  const write = (name: string, text: string) =>
    run('sh', '-c', `printf '%%PDF ${text} %%%%EOF' > ${name}.pdf`);
  await write('heddle', 'Ms Heddle');
  expect(await run('mv', 'heddle.pdf', 'muir.pdf')).toMatchObject({ ok: true });
  access.written.clear();
  expect(await write('muir', 'Ms Muir')).toMatchObject({ ok: true });
  expect(access.anew.size).toBe(0);
  writeFileSync(at('muir.pdf'), '%PDF mine %%EOF');
  expect(await run('mv', 'muir.pdf', 'ailsa.pdf')).toMatchObject({ ok: true });
  expect(await write('ailsa', 'Ailsa')).toMatchObject({ ok: true });
  expect(access.anew.size).toBe(1);
});

test.each(['menu.html', 'menu.md', 'menu.txt'])(
  'what the person has typed into %s is kept and told when the agent makes that anew by a line',
  async (name) => {
    const { run, read, files, at, access } = openCommands('auto');
    const typed = 'Monday: spaghetti\nCall 555 0134\n';
    /** Each time in another answer, and after a look at what stands there. */
    const write = async (dish: string) => {
      nextAnswer(access);
      if (existsSync(at(name))) read(name);
      const line = `printf 'Monday: ${dish}\\nCall\\n' > ${name}`;
      expect(await run('sh', '-c', line)).toMatchObject({ ok: true });
      return [...access.anew.keys()];
    };
    expect([await write('soup'), await write('spaghetti')]).toEqual([[], []]);
    const edit = (old_text: string, new_text: string) => files.edit({ path: at(name), old_text, new_text });
    expect(await edit('Monday', 'Mon')).toMatchObject({ ok: true });
    expect(await write('spaghetti')).toEqual([]);
    writeFileSync(at(name), typed);
    expect(await write('goulash')).toEqual([at(name)]);
    const states = readdirSync(replacedDir()).map((copy) => readFileSync(join(replacedDir(), copy), 'utf8'));
    expect(states).toContain(typed);
    expect(await write('soup')).toEqual([]);
    // An edit of another place leaves the person's words there, by whatever tool.
    writeFileSync(at(name), typed);
    read(name);
    expect(await edit('spaghetti', 'goulash')).toMatchObject({ ok: true });
    expect(await run('sed', '-i', 's/goulash/pie/', name)).toMatchObject({ ok: true });
    expect(access.anew.size).toBe(0);
    expect(await write('goulash')).toHaveLength(1);
    rmSync(at(name));
    expect(await files.create({ path: at(name), content: 'Monday: soup\nCall\n' })).toMatchObject({
      ok: true,
    });
    writeFileSync(at(name), typed);
    expect(await write('goulash')).toHaveLength(1);
  },
);

test('the card for one letter that a script makes anew says that an agent has kept the person’s words in it', async () => {
  const { run, at, person, access } = openCommands('edits', {
    'letter.sh': 'printf "%%PDF $1 %%%%EOF" > a.pdf\n',
  });
  await run('sh', 'letter.sh', 'March');
  writeFileSync(at('a.pdf'), '%PDF mine %%EOF');
  await run('sh', '-c', "cp a.pdf /tmp/ && sh letter.sh April && printf '%%PDF April, mine %%%%EOF' > a.pdf");
  access.written.clear();
  expect(await run('sh', 'letter.sh', 'May')).toMatchObject({ ok: true });
  expect(person.cards.at(-1)?.change).toContain(t('main.perm.workedIn'));
  // It puts them back, and nobody has changed the letter since.
  expect(await run('sh', '-c', "printf '%%PDF May, mine %%%%EOF' > a.pdf")).toMatchObject({ ok: true });
  expect(person.cards.at(-1)?.change ?? '').not.toContain(t('main.perm.workedIn'));
});

test('the card for a letter in which nobody but agents has written says nothing of the person’s work', async () => {
  configureDocReaders(documentReaders);
  const { run, access, person } = openCommands('ask');
  for (const greeting of ['Dear Fiona Rutherford', 'Dear Fiona', 'My dear Fiona']) {
    nextAnswer(access);
    const line = `python3 - <<'PY'
import zipfile
with zipfile.ZipFile('fiona.docx', 'w') as letter:
    letter.writestr('word/document.xml', '<w:document xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"><w:body><w:p><w:r><w:t>${greeting}, here is the plan.</w:t></w:r></w:p></w:body></w:document>')
PY`;
    expect(await run('sh', '-c', line)).toMatchObject({ ok: true });
    expect(person.cards.at(-1)?.change ?? '').not.toContain(t('main.perm.workedIn'));
  }
});

test('the person’s words that an agent has put back are missed when it makes the letter anew in its own words', async () => {
  configureDocReaders(documentReaders);
  const { run, at, access, person } = openCommands('edits');
  const write = async (...lines: string[]) => {
    writeFileSync(at('new.docx'), await docxWith('Dear Ada', ...lines));
    await run('cp', 'new.docx', 'ada.docx');
    return access.anew.size;
  };
  await write('1 March');
  const theirs = await docxWith('Dear Ada', '1 March', 'PS: Bring a coat');
  writeFileSync(at('ada.docx'), await savedIn('Word', theirs));
  nextAnswer(access);
  expect([await write('15 March'), await write('15 March', 'PS: Bring a coat')]).toEqual([1, 0]);
  nextAnswer(access);
  expect(await write('20 March', 'PS: Bring a coat')).toBe(0);
  nextAnswer(access);
  expect(await write('25 March')).toBe(1);
  expect(person.cards.at(-1)?.change).toContain('− PS: Bring a coat');
});

test('a sentence that the person has typed into an agent’s paragraph is missed however often that was changed since', async () => {
  configureDocReaders(documentReaders);
  const { run, at, access } = openCommands('auto', { 'make.sh': 'cp new.docx out.docx\n' });
  /** By order, or by a script of the project. */
  const write = async (text: string, ...line: string[]) => {
    writeFileSync(at('new.docx'), await docxWith(text));
    nextAnswer(access);
    expect(await run(...((line[0] ? line : ['cp', 'new.docx', 'out.docx']) as [string]))).toMatchObject({
      ok: true,
    });
    return [...access.anew.values()].map(({ missing }) => missing);
  };
  await write('We sold 1,234 trees.');
  const theirs = 'The north house had no heater.';
  writeFileSync(at('out.docx'), await savedIn('Word', await docxWith(`We sold 1,234 trees. ${theirs}`)));
  for (const text of ['We sold 1,200 trees.', 'We sold many trees.', 'Many trees went.', 'Trees went.'])
    expect(await write(`${text} ${theirs}`)).toEqual([]);
  expect(await write(`We sold 1,300 trees. ${theirs}`, 'sh', 'make.sh')).toEqual(['Trees went.']);
  expect(await write(`We sold 1,400 trees. ${theirs}`, 'sh', 'make.sh')).toEqual([]);
  const longer = 'We sold 1,500 trees. Others sold more. So it goes.';
  expect(await write(longer, 'sh', 'make.sh')).toEqual([theirs]);
});

test('a column that the person has typed into a table is missed also where an agent has sorted it since', async () => {
  configureDocReaders(documentReaders);
  const { run, at, access, person } = openCommands('ask');
  const tableOf = (...rows: string[]) =>
    docxWith(docxTable(...rows.map((row) => row.split(' ').map((cell) => docxLines(cell)))));
  const write = async (...rows: string[]) => {
    writeFileSync(at('new.docx'), await tableOf(...rows));
    nextAnswer(access);
    await run('cp', 'new.docx', 'shops.docx');
    return access.anew.size;
  };
  await write('Shop Sales', 'Ada 9.4', 'Bo 12.3');
  const theirs = await tableOf('Shop Sales Visit', 'Ada 9.4 Tuesday', 'Bo 12.3 back-door');
  writeFileSync(at('shops.docx'), await savedIn('Word', theirs));
  await write('Shop Sales Visit', 'Bo 12.3 back-door', 'Ada 9.4 Tuesday');
  expect(await write('Shop Sales Visit', 'Bo 12 back-door', 'Ada 9 Tuesday')).toBe(0);
  expect(person.cards.at(-1)?.change).toContain(t('main.perm.workedIn'));
  expect([await write('Shop Sales', 'Bo 12', 'Ada 9'), [...access.anew.values()]]).toMatchObject([
    1,
    [{ missing: 'Shop: Visit · Ada: Tuesday · Bo: back-door' }],
  ]);
});

test('a signature that the person has put into a letter of a script is missed like a sentence', async () => {
  configureDocReaders(documentReaders);
  const { run, at, access } = openCommands('auto', { 'letter.sh': 'cp $1.docx ada.docx\n' });
  const picture = (bytes: number) =>
    new Paragraph({
      children: [
        new ImageRun({ type: 'png', data: Buffer.alloc(bytes), transformation: { width: 9, height: 9 } }),
      ],
    });
  for (const [month, chart] of [
    ['March', 3000],
    ['April', 3100],
    ['May', 3200],
  ] as const)
    writeFileSync(at(`${month}.docx`), await docxWith(`Dear Ada, see you in ${month}`, picture(chart)));
  await run('sh', 'letter.sh', 'March');
  nextAnswer(access);
  await run('sh', 'letter.sh', 'April');
  expect(access.anew.size).toBe(0);
  const signed = await docxWith('Dear Ada, see you in April', picture(3100), picture(4608));
  writeFileSync(at('ada.docx'), await savedIn('Word', signed));
  nextAnswer(access);
  await run('sh', 'letter.sh', 'May');
  expect([...access.anew.values()]).toMatchObject([{ missing: expect.stringContaining('Picture, 4.5') }]);
});

test('a letter of the person to which an agent only adds a sentence isn’t told as written anew', async () => {
  configureDocReaders(documentReaders);
  const { run, at, access } = openCommands('auto');
  writeFileSync(at('ada.docx'), await docxWith('Dear Ada', 'Bring a coat'));
  writeFileSync(at('longer.docx'), await docxWith('Dear Ada', 'We meet at six', 'Bring a coat'));
  writeFileSync(at('other.docx'), await docxWith('Dear Ada', 'We meet at six'));
  await run('cp', 'longer.docx', 'ada.docx');
  expect(access.anew.size).toBe(0);
  nextAnswer(access);
  writeFileSync(at('ada.docx'), await docxWith('Dear Ada', 'Bring a coat'));
  await run('cp', 'other.docx', 'ada.docx');
  expect(access.anew.size).toBe(1);
});

test('so they are in each of many such letters, and where the new one can’t be read', async () => {
  const { run, at, access } = openCommands('auto');
  const names = Array.from({ length: 12 }, (_, n) => `${n}.pdf`);
  const write = (text: string) =>
    run('sh', '-c', `for n in ${names.join(' ')}; do printf '%%PDF ${text} %%%%EOF' > $n; done`);
  await write('March');
  for (const name of names) writeFileSync(at(name), '%PDF mine %%EOF');
  nextAnswer(access);
  await write('April, and mine');
  nextAnswer(access);
  writeFileSync(at('make.sh'), `for n in ${names.join(' ')}; do printf '%%PDF May %%%%EOF' > $n; done`);
  await run('sh', 'make.sh');
  expect(access.anew.size).toBe(names.length);
});

test('of the letters that a script of the person has made, the one in which they have written since is marked', async () => {
  const names = ['a', 'b', 'c', 'd', 'e'].map((name) => `${name}.pdf`);
  const { run, at, person, access } = openCommands('edits', {
    'letters.sh': `for n in ${names.join(' ')}; do printf "%%PDF $1 %%%%EOF" > $n; done\n`,
  });
  execFileSync('sh', ['letters.sh', 'March'], { cwd: at('') });
  writeFileSync(at('c.pdf'), '%PDF March, and mine %%EOF');
  const later = Date.now() / 1000 + 60;
  utimesSync(at('c.pdf'), later, later);
  expect(await run('sh', 'letters.sh', 'April')).toMatchObject({ ok: true });
  const yours = `${at('c.pdf')} (${t('main.perm.isYours')})`;
  const others = names.filter((name) => name !== 'c.pdf').map(at);
  expect(person.cards.find(({ fileCount }) => fileCount)?.detail.split('\n')).toEqual([yours, ...others]);
  expect([...access.anew.keys()]).toEqual([at('c.pdf')]);
});

test('the card for a letter in which the person has worked shows the lines that go and come', async () => {
  configureDocReaders(documentReaders);
  const { run, at, person } = openCommands('edits');
  writeFileSync(at('new.docx'), await docxWith('Dear Ada', 'Two seats', 'Yours'));
  await run('cp', 'new.docx', 'ada.docx');
  const theirs = await docxWith('Dear Ada', 'Three seats, as we said', 'Yours');
  writeFileSync(at('ada.docx'), await savedIn('Word', theirs));
  writeFileSync(at('new.docx'), await docxWith('Dear Ada', 'Two seats', 'Bring a coat', 'Yours'));
  expect(await run('cp', 'new.docx', 'ada.docx')).toMatchObject({ ok: true });
  const lines = person.cards.at(-1)?.change?.split('\n').slice(2, -1);
  expect(lines).toEqual(['− Three seats, as we said', '+ Two seats', '+ Bring a coat']);
  writeFileSync(at('ada.docx'), await docxWith('Dear Ada', 'Two seats', 'Yours'));
  writeFileSync(at('new.docx'), await docxWith('Yours', 'Dear Ada', 'Two seats'));
  await run('cp', 'new.docx', 'ada.docx');
  expect(person.cards.at(-1)?.change).toContain(t('main.perm.wordsStay'));
  // Rows that only get a column lose nothing, so one that does is not lost among them.
  writeFileSync(at('ada.docx'), await docxWith('Mon;3', 'Tue;5', 'Wed;4;Ina'));
  writeFileSync(at('new.docx'), await docxWith('Mon;3;1', 'Tue;5;2', 'Wed;4;0'));
  await run('cp', 'new.docx', 'ada.docx');
  const rows = person.cards.at(-1)?.change?.split('\n').slice(2, -1);
  expect(rows).toEqual(['− Wed;4;Ina', '+ Mon;3;1', '+ Tue;5;2', '+ Wed;4;0']);
});

test('who sees each change reads what goes and comes also in a letter that only agents have written', async () => {
  configureDocReaders(documentReaders);
  const { run, at, person } = openCommands('ask');
  for (const words of [['Dear Ada'], ['Dear Ada', 'Two seats'], ['Dear Ada', 'Three seats']]) {
    writeFileSync(at('new.docx'), await docxWith(...words));
    expect(await run('cp', 'new.docx', 'ada.docx')).toMatchObject({ ok: true });
  }
  const shown = person.cards.flatMap(({ change }) => (change ? [change.split('\n').slice(1)] : []));
  expect([shown[0], shown[2]]).toEqual([['Dear Ada'], ['− Two seats', '+ Three seats']]);
});

test('of many letters that a script makes anew the same is read of each one that the person opens', async () => {
  configureDocReaders(documentReaders);
  const { run, at, person } = openCommands('auto');
  const opened: unknown[] = [];
  person.answer = async (card) => {
    if (card.fileCount) opened.push(await person.open(card, 33));
    return { decision: 'allow' };
  };
  for (const day of ['7 February', '14 February']) {
    writeFileSync(at('new.docx'), await docxWith('Dear Ada', day));
    const line = 'for n in $(seq 40); do cp new.docx $n.docx; done';
    expect(await run('sh', '-c', line)).toMatchObject({ ok: true });
  }
  expect(opened[0]).toMatch(/\nDear Ada\n7 February$/);
  expect(opened.at(-1)).toMatch(/\n− 7 February\n\+ 14 February$/);
});

test.each([
  [['sh', '-c', 'sed s/e/a/ greet.txt > new.txt && rm greet.txt'], 'TASK_WORKCOPY_DELETE_UNSUPPORTED'],
  [['ln', '-s', 'greet.txt', 'link.txt'], 'TASK_WORKCOPY_UNSUPPORTED_CHANGE'],
  [['sh', '-c', 'echo "%PDF-1.7 half of it" > letter.pdf'], 'TASK_WORKCOPY_UNSUPPORTED_CHANGE'],
  [['chmod', '+x', 'greet.txt'], 'TASK_WORKCOPY_MODE_CHANGE'],
  [['sed', '-i', 's/o/0/', 'other.txt'], 'TASK_WORKCOPY_CHANGES_NOT_APPLIED'],
  [['sh', '-c', 'yes | head -c 2000000 >> greet.py'], 'TASK_WORKCOPY_CHANGES_NOT_APPLIED'],
])('%s succeeds in the copy, and is no success', async ([program = '', ...argv], code) => {
  const { run, root, text } = openCommands('edits');
  const before = readdirSync(root);
  expect(await run(program, ...argv)).toMatchObject({
    ok: false,
    outcome: 'UNKNOWN',
    code,
    value: { commandOutcome: 'SUCCEEDED' },
  });
  expect([readdirSync(root), text('other.txt')]).toEqual([before, 'other\n']);
});

test.each([
  ['git mv jobs tasks', 'tasks/', []],
  ['mkdir -p src/tasks && git mv jobs/*.rs src/tasks/ && rmdir jobs', 'src/tasks/', []],
  ['cd jobs && for f in *; do git mv $f job-$f; done', 'jobs/job-', ['command']],
  ['mkdir tasks; ls jobs/* | xargs -I{} git mv {} tasks/; rmdir jobs', 'tasks/', ['command']],
  ['git mv jobs tasks && cat <<END\nMoved\nEND', 'tasks/', ['command']],
])('`%s` moves the files, and nothing of it is held', async (line, start, before) => {
  const names = ['fax', 'ledger', 'label', 'stamp'];
  const textOf = (name: string) =>
    `pub struct Job {\n    ${name}: u8,\n}\n\npub fn parse(words: &[&str]) -> Job {\n    words.into()\n}\n`;
  const tree = Object.fromEntries(names.map((name) => [`jobs/${name}.rs`, textOf(name)]));
  const { run, at, text, person } = openCommands('ask', { ...tree, 'src/lib.rs': 'mod jobs;\n' });
  expect(await run('bash', '-c', line)).toMatchObject({ ok: true });
  expect(person.cards.map(({ kind }) => kind)).toEqual([...before, 'edit']);
  expect(person.cards.at(-1)?.fileCount).toBe(4);
  expect(names.map((name) => text(`${start}${name}.rs`))).toEqual(names.map(textOf));
  expect(names.filter((name) => existsSync(at(`jobs/${name}.rs`)))).toEqual([]);
  expect(existsSync(at('jobs'))).toBe(start.startsWith('jobs'));
});

test('the card for a file that moves and is changed shows what changes in it', async () => {
  const { run, person } = openCommands('ask', {
    'prices.ts': "import { vat } from 'old';\n\nexport const room = vat;\n",
  });
  expect(
    await run('sh', '-c', 'mkdir own; mv prices.ts own/; sed -i s/old/new/ own/prices.ts'),
  ).toMatchObject({ ok: true });
  expect(person.cards.at(-1)).toMatchObject({ kind: 'edit', change: expect.stringContaining("from 'new'") });
});

test('of a house that a script changes, the person is told what has changed in it', async () => {
  const house = starter();
  house.alts = ['B', 'C', 'D'].map((name) => ({ name, levels: house.levels }));
  const text = JSON.stringify(house, null, 2);
  const { run, access } = openCommands('auto', { 'home.arch.json': text });
  const script = `const fs = require('fs'); const house = JSON.parse(fs.readFileSync('home.arch.json')); house.levels[0].openings[0].w += 100; fs.writeFileSync('home.arch.json', JSON.stringify(house, null, 2));`;
  expect(await run('node', '-e', script)).toMatchObject({ ok: true });
  expect([...access.replaced].join()).toMatch(/home\.arch\.json \(.*1,00 м → 1,10 м\)$/);
});

test('of many letters that are written anew, those in which the person has worked are told and stand first', async () => {
  const tree = { '.gitignore': 'data/\n', 'data/sent.csv': '1\n' };
  const { run, person, root, at, access } = openCommands('ask', tree);
  const letters = (text: string) => `for n in 1 2 3 4 5; do printf '%%PDF ${text} %%%%EOF' > $n.pdf; done`;
  // Nobody works in what the script notes for itself, whatever its kind.
  const write = (text: string) => run('sh', '-c', `${letters(text)}; printf '\\0${text}' > data/sent.pkl`);
  await write('old');
  access.written.clear();
  for (const name of ['3.pdf', '4.pdf']) {
    writeFileSync(at(name), '%PDF mine %%EOF');
    // Nobody saves both at once.
    utimesSync(at(name), Number(name[0]) * 60, Number(name[0]) * 60);
  }
  person.answer = ({ fileCount }) => (fileCount ? { message: 'Leave mine' } : YES);
  expect(await write('new')).toMatchObject({
    value: {
      doorWord: expect.stringContaining(
        `6 files, of which the user has worked in ${at('3.pdf')}, ${at('4.pdf')};`,
      ),
    },
  });
  person.answer = () => YES;
  await write('new');
  const yours = t('main.perm.isYours');
  const names = person.cards
    .at(-1)
    ?.detail.split('\n')
    .map((line) => line.replace(`${root}/`, ''));
  expect(names).toEqual([`3.pdf (${yours})`, `4.pdf (${yours})`, '1.pdf', '2.pdf', '5.pdf', 'data/sent.pkl']);
  expect([...access.anew.keys()]).toEqual(['3.pdf', '4.pdf'].map(at));
});

test('the card for many files says that they are new, or which of them are, and which the person had deleted', async () => {
  const { run, person, root, at } = openCommands('ask');
  const make = (names: string) =>
    run('sh', '-c', `for n in ${names}; do printf '%%PDF %%%%EOF' > $n.pdf; done`);
  await make('1 2 3 4');
  await run('sh', '-c', "for n in 4 5 6 7; do printf '%%PDF anew %%%%EOF' > $n.pdf; done");
  const cards = person.cards.filter(({ fileCount }) => fileCount);
  expect(cards.map(({ creates }) => creates)).toEqual(['file', undefined]);
  expect(cards[1]?.detail.split('\n')).toContain(`${join(root, '5.pdf')} (${t('main.perm.isNew')})`);
  expect(cards[1]?.detail.split('\n')).toContain(join(root, '4.pdf'));
  rmSync(at('3.pdf'));
  await run('sh', '-c', "for n in 1 2 3 4; do printf '%%PDF later %%%%EOF' > $n.pdf; done");
  const isBack = `${t('main.perm.isNew')}, ${t('main.perm.isBack')}`;
  expect(person.cards.at(-1)?.detail.split('\n')[0]).toBe(`${at('3.pdf')} (${isBack})`);
});

test.each([
  ['mkdir -p packages/ticks/src packages/ticks/test', ['command']],
  ['mkdir docs && mv a.md docs/', ['edit']],
  ['mkdir -p docs/new && date > docs/on.txt', ['command', 'edit']],
])('for the folders of `%s` nobody is asked a second time', async (line, cards) => {
  const { run, person } = openCommands('ask', { 'a.md': 'A\n' });
  expect(await run('sh', '-c', line)).toMatchObject({ ok: true });
  expect(person.cards.map(({ kind }) => kind)).toEqual(cards);
});

test('an emptied folder stays, and of a moved one what no command can move: the agent hears of that', async () => {
  const { run, at, person } = openCommands('ask', {
    'inbox/a.md': 'A\n',
    'api/main.go': 'package main\n',
    'api/uv.lock': 'version = 1\n',
    'api/.env': 'PORT=80\n',
  });
  expect(await run('sh', '-c', 'mv inbox/* . && git mv api server')).toMatchObject({
    value: { note: expect.stringMatching(/stayed.*: api\/\.env$/) },
  });
  expect([readdirSync(at('inbox')), readdirSync(at('api'))]).toEqual([[], ['.env']]);
  expect(person.cards).toMatchObject([{ kind: 'edit', fileCount: 3 }]);
});

test.each([
  ['ask', 'edit'],
  ['edits', 'command'],
] as const)(
  'in the mode %s one move is one question, and a no leaves the file where it is',
  async (mode, kind) => {
    const { run, text, person } = openCommands(mode, { 'a.rs': 'A\n', 'b.rs': 'B\n' });
    person.answer = () => ({ decision: person.cards.length === 1 ? 'deny' : 'allow' });
    expect(await run('git', 'mv', 'a.rs', 'one.rs')).toMatchObject({ ok: false });
    expect(await run('git', 'mv', 'b.rs', 'two.rs')).toMatchObject({ ok: true });
    expect([text('a.rs'), text('two.rs'), person.cards.map((card) => card.kind)]).toEqual([
      'A\n',
      'B\n',
      [kind, kind],
    ]);
  },
);

test('what was read of a file is known under its new name too, and what was not read is not', async () => {
  const { run, read, text } = openCommands('edits', { 'a.rs': 'one\n', 'b.rs': 'one\n' });
  read('a.rs');
  await run('git', 'mv', 'a.rs', 'c.rs');
  await run('git', 'mv', 'b.rs', 'd.rs');
  expect(await run('sed', '-i', 's/one/two/', 'c.rs')).toMatchObject({ ok: true });
  expect(await run('sed', '-i', 's/one/two/', 'd.rs')).toMatchObject({
    value: { doorWord: expect.stringContaining('You have not read') },
  });
  expect(['c.rs', 'd.rs'].map(text)).toEqual(['two\n', 'one\n']);
});

test('new folders come whole also beside a folder that was moved', async () => {
  const { run, at } = openCommands('edits', {
    'packages/kit/src/a.ts': 'a\n',
    'packages/kit/test/a.ts': 'b\n',
  });
  const line = 'mv packages/kit packages/text && mkdir -p packages/time/src packages/time/test';
  expect(await run('sh', '-c', line)).toMatchObject({ ok: true });
  const made = ['text/src/a.ts', 'time/src', 'time/test', 'kit'].map((name) =>
    existsSync(at(`packages/${name}`)),
  );
  expect(made).toEqual([true, true, true, false]);
});

test('an empty folder moves along with the files beside it', async () => {
  const { run, at } = openCommands('ask', { 'docs/a.md': 'A\n' });
  mkdirSync(at('docs/img'));
  expect(await run('sh', '-c', 'mkdir guide && git mv docs/* guide/')).toMatchObject({ ok: true });
  expect([readdirSync(at('docs')), readdirSync(at('guide'))]).toEqual([[], ['a.md', 'img']]);
  mkdirSync(at('docs/img'));
  expect(await run('rmdir', 'docs/img')).toMatchObject({ ok: false, started: false });
});

test.each([
  'mv a.md /tmp/',
  'mv a.md b.md',
  'mv a.md .env',
  'cat a.md > c.md && rm a.md twin.md',
  'rm empty.py && touch new.py',
])('`%s` takes a file away: that is no move, and nothing of it is applied', async (line) => {
  const tree = {
    '.gitignore': 'dist\n',
    'a.md': 'One\n',
    'twin.md': 'One\n',
    'b.md': 'Two\n',
    'empty.py': '',
  };
  const { run, at, text } = openCommands('edits', tree);
  expect(await run('bash', '-c', line)).toMatchObject({
    code: 'TASK_WORKCOPY_DELETE_UNSUPPORTED',
  });
  expect(Object.keys(tree).map(text)).toEqual(Object.values(tree));
  expect(['dist', '.env', 'c.md', 'new.py'].filter((name) => existsSync(at(name)))).toEqual([]);
});

test.each(["cat <<'END'\nTo rename:\ngit mv a b\nEND", "printf '%s' 'To rename:\ngit mv a b\n'"])(
  'a text about git mv stays as it stands: %j',
  async (line) => {
    expect(await openCommands('edits').run('bash', '-c', line)).toMatchObject({
      value: { stdout: 'To rename:\ngit mv a b\n' },
    });
  },
);

test('documents move with their folder, and the agent hears which links lead nowhere now', async () => {
  const areas = ['north', 'east', 'south', 'west'];
  const { run, text, at } = openCommands('edits', {
    'README.md': '# Shop\n\nSee [hosting](docs/hosting.md).\n',
    'docs/hosting.md': '# Hosting\n\nAlso [the costs](costs.md).\n',
    'docs/costs.md': '# Costs\n\nBack to [the shop](../README.md).\n',
    ...Object.fromEntries(areas.map((area) => [`docs/areas/${area}/index.md`, `# The area ${area}\n`])),
  });
  expect(await run('git', 'mv', 'docs', 'guide')).toMatchObject({
    ok: true,
    value: { note: expect.stringMatching(/lead nowhere.*: README\.md → docs\/hosting\.md$/) },
  });
  expect([text('guide/costs.md'), existsSync(at('docs'))]).toEqual([expect.stringContaining('Costs'), false]);
});

test.each([
  ['git', 'commit', '-am', 'x'],
  ['git', 'init'],
  ['npm', 'install', 'left-pad'],
])('%s %s tells the agent that this is left to the user', async (program, ...argv) => {
  const { run, at } = openCommands('edits');
  const { ok, value } = await run(program, ...argv);
  expect([ok, value]).toMatchObject([
    false,
    { refusal: { rule: expect.stringContaining('give the user the command') } },
  ]);
  expect(value).not.toHaveProperty('cageLimit');
  expect(existsSync(at('.git/index'))).toBe(false);
});

test('nobody is asked for an install, a commit, an undo by git or a deletion, which no yes could bring about, except in a copy of the history', async () => {
  const { run, root, at, person } = openCommands('edits');
  mkdirSync(at('old'));
  const commit = `cd ${root} && git add -A && git commit -q -m "Prices" && git log --oneline -1`;
  for (const [refused, word] of [
    [await run('npm', 'install', 'left-pad'), 'give the user the command'],
    [await run('pnpm', '--filter', '@shop/site', 'add', 'left-pad'), 'give the user the command'],
    [await run('bash', '-c', commit), 'Save version'],
    [await run('git', 'checkout', '--', 'greet.txt'), 'git show HEAD:./FILE > FILE'],
    [await run('git', 'checkout', '-b', 'prices'), 'give the user the command'],
    [await run('git', 'checkout', 'main'), 'give the user the command'],
    [await run('sh', '-c', 'git checkout -q HEAD~3 && git log -1'), 'git clone -q . /tmp/copy'],
    [await run('git', 'checkout', 'old'), 'git show HEAD:./FILE > FILE'],
    [
      await run('sh', '-c', `cd ${root} && git restore greet.txt && git status`),
      'git show HEAD:./FILE > FILE',
    ],
    [await run('rm', 'greet.txt'), 'which ones to delete'],
    [await run('bash', '-c', `rm -f other.txt ${root}/greet.txt`), 'which ones to delete'],
  ] as const)
    expect(refused).toMatchObject({
      started: false,
      value: { refusal: { rule: expect.stringContaining(word) } },
    });
  expect(person.cards).toEqual([]);
  await run('bash', '-c', 'git clone -q . /tmp/before && cd /tmp/before && git commit -q --allow-empty -m x');
  await run('bash', '-c', 'git clone -q . /tmp/before && cd /tmp/before && git checkout -q HEAD');
  expect(person.cards).toHaveLength(2);
});

test.each([
  'rm run.log',
  'rm -f *.log',
  'rm -rf out gone && ls',
  'cd out && rm a.txt; cat a.txt',
  'rm -r docs 2>/dev/null',
  'cat run.log && rm greet.txt',
])('`%s` is refused at once, since not even what git ignores would be gone', async (line) => {
  const { run, person } = openCommands('edits', {
    ...TREE,
    '.gitignore': '*.log\n/out\n',
    'run.log': '',
    'out/a.txt': '',
    'docs/b.txt': '',
  });
  const byHand = { refusal: { rule: expect.stringContaining('which ones to delete') } };
  expect(await run('bash', '-c', line)).toMatchObject({ started: false, value: byHand });
  expect(person.cards).toEqual([]);
});

test.each(['rm -f gone.log', 'cat greet.txt; rm -f *.tmp .*.swp', 'rm -f docs/[!a]*.md'])(
  '`%s` runs, since the project has nothing that it would delete',
  async (line) => {
    const { run } = openCommands('edits', { ...TREE, 'docs/a.md': '' });
    expect(await run('bash', '-c', line)).toMatchObject({ ok: true });
  },
);

test("a missing library is the sandbox's limit, a missing file of the project is not", async () => {
  const { run } = openCommands('edits');
  const load = async (name: string) => (await run('node', '-e', `require('${name}')`)).value;
  expect(await load('left-pad')).toHaveProperty('cageLimit');
  expect(await load('./gone')).not.toHaveProperty('cageLimit');
});

test('an install that went well in its copy is left to the user, and asks for no read of the lock file', async () => {
  const { run, at } = openCommands('edits');
  mkdirSync(at('dep'));
  writeFileSync(at('dep/package.json'), '{ "name": "dep", "version": "1.0.0" }');
  const install = 'npm install --offline ./dep --cache=/tmp/npm';
  // One name in capitals is the same name on many disks.
  const { value } = await run('sh', '-c', `${install} && mv greet.txt OTHER.txt`);
  expect(value).toMatchObject({ commandOutcome: 'SUCCEEDED', refusal: { at: 'command' } });
  expect(value).not.toHaveProperty('doorWord');
});

test('npm asks only once for a network that its command lacks', async () => {
  const { run } = openCommands('edits');
  const argv = ['exec', '--yes', '--loglevel=http', '--fetch-retry-mintimeout=1', 'left-pad'];
  const { value } = await run('npm', ...argv);
  expect(value).toMatchObject({ stderr: expect.stringMatching(/left-pad attempt 1(?!.*attempt 2)/s) });
});

test('after an install beside a check the agent hears that the project still lacks what was linked', async () => {
  const { run, at } = openCommands('auto');
  mkdirSync(at('dep'));
  writeFileSync(at('dep/package.json'), '{ "name": "dep", "version": "1.0.0" }');
  const line = 'npm install --offline --no-save --no-package-lock ./dep && test -e node_modules/dep';
  expect(await run('sh', '-c', `${line} && node -e 1`)).toMatchObject({
    ok: true,
    value: { note: expect.stringContaining('install for their terminal') },
  });
  expect(existsSync(at('node_modules/dep'))).toBe(false);
});

test('tests behind a `git stash` are not taken for those of an earlier state', async () => {
  const { run } = openCommands('edits');
  const { ok, value } = await run('sh', '-c', 'git stash; echo 3 passed');
  expect([ok, value]).toMatchObject([true, { cageLimit: expect.stringContaining('put nothing aside') }]);
});

test('in one package of a repository, the agent hears where the libraries and the history are', async () => {
  const { run, root, at } = openCommands('edits');
  const above = dirname(root);
  renameSync(at('.git'), join(above, '.git'));
  onTestFinished(() => rmSync(join(above, '.git'), { recursive: true }));
  const word = { cageLimit: expect.stringContaining(`Ask the user to add ${above} as the project`) };
  expect((await run('sh', '-c', 'vitest')).value).toMatchObject(word);
  expect((await run('git', 'log')).value).toMatchObject(word);
  expect((await run('npm', 'test')).value).not.toHaveProperty('cageLimit');
  // pnpm and yarn end with a code of their own.
  for (const said of [
    'sh: 1: vite: not found',
    'ERR_PNPM_RECURSIVE_EXEC_FIRST_FAIL Command "tsc" not found',
    'error Command "vite" not found.',
    'npm error request to https://packages.example/vitest failed, reason: getaddrinfo EAI_AGAIN',
    'main.go:3:8: example.com/lib@v0.0.0: replacement directory ../lib does not exist',
    'error inheriting `version`: failed to find a workspace root',
    `error TS5083: Cannot read file "${above}/tsconfig.base.json".`,
  ])
    expect((await run('sh', '-c', `echo '${said}' >&2; exit 1`)).value).toMatchObject(word);
  const own = `${root}/a.txt: No such file or directory`;
  expect((await run('sh', '-c', `echo '${own}' >&2; exit 1`)).value).not.toHaveProperty('cageLimit');
  enable(root, above);
  const there = `that folder as \`cwd\`, behind \`cd "${basename(root)}" &&\``;
  expect((await run('git', 'log')).value).toMatchObject({ cageLimit: expect.stringContaining(there) });
});

test('of the copies that are kept for recovery the oldest go, so that no day of commands fills the disk', async () => {
  const left = new Set<number>();
  for (let made = 1; made <= 40; made += 1) {
    left.add(made);
    await keepForRecovery(async () => left.delete(made));
  }
  expect([...left]).toEqual(Array.from({ length: 20 }, (_, at) => at + 21));
});

test('in the mode ask each changed file gets its card, and one No writes none', async () => {
  const { run, read, text, person } = openCommands('ask');
  read('greet.txt', 'other.txt');
  person.answer = ({ label }) => (label === 'other.txt' ? { message: 'Not that one' } : YES);
  expect((await run('sed', '-i', 's/o/0/', 'greet.txt', 'other.txt')).value).toMatchObject({
    publication: 'NOT_APPLIED',
    doorWord: expect.stringMatching(/“Not that one”.*\n.*other\.txt/),
  });
  expect([person.cards.map(({ kind }) => kind), text('greet.txt')]).toEqual([
    ['command', 'edit', 'edit'],
    'helo\n',
  ]);
});

test.each([
  ['ask', ['one.txt', 'two.txt']],
  ['edits', ['echo 1 > one.txt', 'echo 1 > two.txt']],
] as const)(
  'in the mode %s a yes holds for the next tests, and for a change where each file has a card, until the person writes or chooses another mode',
  async (mode, cards) => {
    const tree = { 'a.test.js': "require('node:test')('a', () => {})\n" };
    const { run, person, noteMessage } = openCommands(mode, tree);
    const runAll = async (...lines: string[]) => {
      for (const line of lines) expect(await run('sh', '-c', line)).toMatchObject({ ok: true });
    };
    const test = 'node --test a.test.js';
    await runAll(test, 'node --test | tail -3', 'echo 1 > one.txt', 'echo 1 > two.txt');
    noteMessage();
    await runAll(test);
    setMode(mode === 'ask' ? 'edits' : 'ask');
    await runAll(test, test);
    expect(person.cards.map(({ label }) => label)).toEqual([test, ...cards, test, test]);
  },
);

test('in the mode ask a yes to one command adds nothing to the notes that git ignores, and lets a build come', async () => {
  const { run, person } = openCommands('ask', {
    '.gitignore': 'notes/\ndist/\n',
    'notes/todo.txt': 'Buy bread\n',
    'dist/app.js': '1\n',
    'add.sh': 'echo "$2" >> "$1"\n',
    'package.json': JSON.stringify({ scripts: { build: 'echo 2 > dist/app.js' } }),
  });
  for (const line of [
    'touch /tmp/a',
    'npm run build',
    'sh add.sh notes/todo.txt "Call Eve"',
    'sh add.sh notes/new.txt "Call Eve"',
    'sh add.sh dist/app.js "evil()"',
  ])
    expect(await run('sh', '-c', line)).toMatchObject({ ok: true });
  expect(person.cards.map(({ label }) => label)).toEqual(['touch /tmp/a', 'todo.txt', 'new.txt', 'app.js']);
});

test('an agent whose new file the person declines with words hears these, and nothing else to do first', async () => {
  const { run, person } = openCommands('ask');
  person.answer = ({ kind }) => (kind === 'edit' ? { message: 'Call it bread.txt' } : YES);
  expect(await run('sh', '-c', 'echo rye > list.txt')).toMatchObject({
    code: 'TASK_EXECUTION_DECLINED',
    value: { doorWord: expect.stringMatching(/^The person did not allow this.*“Call it bread\.txt”/) },
  });
});

test.each([
  { mode: 'ask', cards: ['command', 'edit'], counts: [5] },
  { mode: 'edits', cards: ['command'], counts: [] },
] as const)(
  'in the mode $mode a rename over several files asks at most once for all',
  async ({ mode, cards, counts }) => {
    const names = Array.from({ length: 5 }, (_, at) => `src/${at}.js`);
    const { run, read, text, person } = openCommands(
      mode,
      Object.fromEntries(names.map((name) => [name, 'old\n'])),
    );
    read(...names);
    expect(await run('sh', '-c', "sed -i 's/old/late/' src/*.js")).toMatchObject({
      value: { appliedFiles: 5 },
    });
    expect(names.map(text)).toEqual(names.map(() => 'late\n'));
    expect(person.cards.map(({ kind }) => kind)).toEqual(cards);
    expect(person.cards.flatMap(({ fileCount }) => fileCount ?? [])).toEqual(counts);
  },
);

test('what a formatter does to more files than anybody reads is asked for at once, in every mode', async () => {
  const names = Array.from({ length: 40 }, (_, at) => `src/${at}.js`);
  const tree = { ...Object.fromEntries(names.map((name) => [name, 'a( 1 )\n'])), 'package.json': '{ }\n' };
  const { run, text, person } = openCommands('auto', tree);
  const line = "sed -i 's/( 1 )/(1)/' src/*.js; echo '{}' > package.json; mkdir out; echo 1 > out/log.txt";
  const format = () => run('sh', '-c', line);
  person.answer = ({ fileCount }) => (fileCount ? { message: 'Not now' } : YES);
  // Nobody makes a folder before having seen what lies beside it.
  await format();
  expect((await format()).value).toMatchObject({ doorWord: expect.stringMatching(/“Not now”/) });
  expect(new Set(names.map(text))).toEqual(new Set(['a( 1 )\n']));
  person.cards.length = 0;
  person.answer = () => YES;
  expect(await format()).toMatchObject({ ok: true, value: { appliedFiles: 43 } });
  expect(new Set(names.map(text))).toEqual(new Set(['a(1)\n']));
  const [together] = person.cards.filter(({ fileCount }) => fileCount);
  expect([together?.fileCount, together?.detail.split('\n').length]).toEqual([42, 42]);
  expect(person.progress.map(({ done, total }) => `${done}/${total}`)).toEqual(
    Array.from({ length: 42 }, (_, at) => `${at + 1}/42`),
  );
});

test("Go's formatter may move the columns of a file that its agent has not read, and nothing else", async () => {
  const go = 'type A struct {\n\tOrder int // "a\n\tB int\n}\nconst c = "x y"\nconst d = `\n"x y`\n';
  const { run, text } = openCommands('auto', { 'a.go': go, 'a.tsv': 'x y\tz\n', 'a.md': 'x \ny\n' });
  expect(await run('sed', '-i', 's/B int/B     int/', 'a.go')).toMatchObject({ value: { appliedFiles: 1 } });
  for (const [change, name] of [
    ['s/Order int/Order string/', 'a.go'],
    ['s/^\tB/B/', 'a.go'],
    ['s/= "x y/= "x  y/', 'a.go'],
    ['s/^"x y/"x  y/', 'a.go'],
    ['s/\t/ /', 'a.tsv'],
    ['s/x $/x  /', 'a.md'],
  ] as const)
    expect(await run('sed', '-i', change, name), change).toMatchObject({ ok: false });
  expect(text('a.go')).toBe(go.replace('B int', 'B     int'));
});

test('a formatter may break the lines of code anew that its agent has not read, end a last line, and change nothing else', async () => {
  const rust = "fn a<'a>(x: &'a str) { open(x, 'y', \"a  b\")?; // c\n}\n";
  const tree = { 'a.rs': rust, 'a.ts': "f('a  b', 1);\nreturn x;\n", 'NEWS.md': '# 1.9\n\nTypes on' };
  const { run, text } = openCommands('auto', tree);
  expect(await run('sed', '-i', '$a\\', 'NEWS.md')).toMatchObject({ ok: true });
  expect(text('NEWS.md')).toBe(`${tree['NEWS.md']}\n`);
  const broken = String.raw`s/open(x, 'y', "a  b")/open(\n    x,\n    'y',\n    "a  b",\n  )/`;
  expect(await run('sed', '-i', broken, 'a.rs')).toMatchObject({ value: { appliedFiles: 1 } });
  expect(text('a.rs')).toContain('    "a  b",\n');
  expect(await run('sed', '-i', "s/f('a  b', 1)/f(\\n  'a  b',\\n  1,\\n)/", 'a.ts')).toMatchObject({
    ok: true,
  });
  for (const [change, name] of [
    ['s/a  b/a b/', 'a.rs'],
    ["s/'y',/'z',/", 'a.rs'],
    ['s/return x/returnx/', 'a.ts'],
    ['s/a  b/a b/', 'a.ts'],
  ] as const)
    expect(await run('sed', '-i', change, name), change).toMatchObject({ ok: false });
});

test('in long data a script changes names and drops entries without its agent reading them, and each old state is kept', async () => {
  const orders = Array.from({ length: 400 }, (_, id) => ({ id, article: `C${id % 9}` }));
  const { run, text, access, data } = openCommands('auto', {
    'orders.json': JSON.stringify(orders, null, 1),
    'shops.json': '{ "article": "C7" }\n',
  });
  const rename = (name: string) => run('sed', '-i', 's/"article"/"sku"/', name);
  expect(await rename('shops.json')).toMatchObject({ ok: false });
  expect(await rename('orders.json')).toMatchObject({ ok: true });
  expect([...access.replaced]).toEqual([expect.stringMatching(/orders\.json \([^,]*\)$/)]);
  const drop = "sku !== 'C7'), null, 1))";
  const code = `f = 'orders.json'; fs.writeFileSync(f, JSON.stringify(JSON.parse(fs.readFileSync(f)).filter(({ sku }) => ${drop}`;
  access.written.clear();
  expect(await run('node', '-e', code)).toMatchObject({ ok: true });
  expect(JSON.parse(text('orders.json'))).toHaveLength(356);
  expect([...access.replaced].at(-1)).toMatch(/orders\.json \(.* 1\s602 → 1\s426\)$/);
  const kept = join(data, 'edit-backups/replaced');
  const states = readdirSync(kept).map((name) => readFileSync(join(kept, name), 'utf8'));
  expect(states.map((state) => [JSON.parse(state).length, state.includes('sku')]).sort()).toEqual([
    [400, false],
    [400, true],
  ]);
});

test('a name becomes another one all over a book that its agent has not read, and nothing else does', async () => {
  const { run, text } = openCommands('auto', { 'book.md': "Where is Anna? In Anna's room.\n".repeat(99) });
  const change = (what: string) => run('sed', '-i', what, 'book.md');
  expect(await change('9,40d')).toMatchObject({ ok: false });
  expect(await change('5s/Anna/Hanna/g')).toMatchObject({ ok: false });
  expect(await change('s/Anna/Hanna/g')).toMatchObject({ ok: true });
  expect(text('book.md')).toBe("Where is Hanna? In Hanna's room.\n".repeat(99));
});

test('a name becomes another one in several files of code that nobody has read, and nothing else does', async () => {
  const tree = {
    'a.ts': 'a',
    'b.ts': 'b',
    'c.ts': 'c',
    'd.ts': 'd',
    'lib/old/e.ts': 'e',
    'lib/old/f.ts': 'f',
  };
  const textOf = (name: string) =>
    `export type Booking${name} = { bookings: number; open: true };\n${'// Nothing else.\n'.repeat(9)}`;
  const { run, text } = openCommands(
    'auto',
    Object.fromEntries(Object.entries(tree).map(([name, own]) => [name, textOf(own)])),
  );
  const change = (what: string) => run('sh', '-c', `grep -rl ooking . | xargs sed -i '${what}'`);
  expect(await change('s/Booking/Trip/; s/number/string/; s/open/shut/; s/true/false/')).toMatchObject({
    ok: false,
  });
  expect(await run('sh', '-c', "sed -i 's/Booking/Trip/' a.ts b.ts c.ts")).toMatchObject({ ok: false });
  for (const none of ['s/true/false/', 's/ = / == /', 's/[a-z]\\b/&s/g'])
    expect(await change(none)).toMatchObject({ ok: false });
  expect(await change('s/Booking/Trip/; s/booking/trip/')).toMatchObject({ ok: true });
  expect(text('d.ts')).toContain('export type Tripd = { trips: number; open: true };\n');
  const line = "mv lib/old lib/new && sed -i 's/Trip/Way/' lib/new/*.ts a.ts";
  expect(await run('sh', '-c', line)).toMatchObject({ ok: true });
  expect([text('a.ts'), text('lib/new/e.ts')].map((each) => each.slice(12, 15))).toEqual(['Way', 'Way']);
});

test('what a program of the project has made in this answer its agent writes anew without a reading, and nothing else', async () => {
  const body =
    'mkdir -p lib/$1 && for f in a b; do echo "// Here comes $1." > lib/$1/$f.ts; done; echo "- $1" >> list.md';
  const { run, text } = openCommands('auto', {
    'new.sh': body,
    'list.md': '- lib\n',
    'lib/old/a.ts': 'old\n',
  });
  const write = (name: string) => run('sh', '-c', `echo 'export const fee = 2;' > ${name}`);
  expect(await run('sh', 'new.sh', 'fees')).toMatchObject({ ok: true });
  expect(await write('lib/fees/a.ts')).toMatchObject({ ok: true });
  expect(
    await run('sh', '-c', "mv lib/fees lib/dues && sed -i 's/fees/dues/' lib/dues/b.ts list.md"),
  ).toMatchObject({
    ok: true,
  });
  expect(await write('lib/dues/b.ts')).toMatchObject({ ok: true });
  expect(text('lib/dues/b.ts')).toContain('fee = 2');
  expect(await write('lib/old/a.ts')).toMatchObject({ ok: false });
});

test('a script may add a line to its log without anybody having read that, and change none', async () => {
  const { run, text } = openCommands('auto', { 'days.log': 'Monday 4\n', 'days.md': 'Monday 4\n' });
  const add = (name: string) => run('python3', '-c', `open('${name}', 'a').write('Tuesday 5\\n')`);
  expect(await add('days.log')).toMatchObject({ ok: true, value: { appliedFiles: 1 } });
  expect(text('days.log')).toBe('Monday 4\nTuesday 5\n');
  expect(await add('days.md')).toMatchObject({ ok: false });
  expect(await run('sed', '-i', 's/4/5/', 'days.log')).toMatchObject({ ok: false });
});

test('of two old pictures of one name each can be told by its folder', async () => {
  const { run, at } = openCommands('auto', { 'old/note.txt': '1\n', 'new/note.txt': '1\n' });
  for (const name of ['old/logo.png', 'new/logo.png', 'next.png']) writeFileSync(at(name), png(name));
  await run('sh', '-c', 'cp next.png old/logo.png');
  await run('sh', '-c', 'cp next.png new/logo.png');
  const kept = replacedDir();
  const line = `copy=$(grep ^old/logo.png ${kept}/places-*.tsv | tail -n 1 | cut -f 2); cp "${kept}/$copy" old/logo.png`;
  expect(await run('sh', '-c', line)).toMatchObject({ ok: true });
  expect(readFileSync(at('old/logo.png'))).toEqual(png('old/logo.png'));
});

test("what a script of the person writes needs no reading, and the person's old table is kept", async () => {
  const rows = (unit: string) =>
    `day,${unit}\n${Array.from({ length: 900 }, (_, n) => `${n},${n * 90}\n`).join('')}`;
  const script = "unit = 'min'\nopen('out/days.csv', 'w').write(f'day,{unit}\\n1,{len(unit)}\\n')\n";
  const { run, read, text, access, data } = openCommands('auto', {
    'days.py': script,
    'out/days.csv': rows('min'),
    'out/notes.md': 'Mine\n',
    'tax.py': "open('prices.json', 'w').write('[3.63, 5.45]\\n')\n",
    'prices.json': '[3.6, 5.4]\n',
    'long.ts': 'export const step = 1;\n',
    'long.py': "open('long.ts', 'w').write('export const step = 1;\\n' * 600)\n",
  });
  read('days.py');
  const change = (more: string) => run('sh', '-c', `sed -i 's/min/hours/' days.py && python3 days.py${more}`);
  expect(await change(' && echo Done > out/notes.md')).toMatchObject({
    value: { doorWord: expect.stringMatching(/not read `[^`]*notes\.md`/) },
  });
  expect(await change('')).toMatchObject({ ok: true, value: { appliedFiles: 2 } });
  expect(text('out/days.csv')).toBe('day,hours\n1,5\n');
  const [kept = ''] = readdirSync(join(data, 'edit-backups/replaced'));
  expect(readFileSync(join(data, 'edit-backups/replaced', kept), 'utf8')).toBe(rows('min'));
  expect([...access.replaced]).toEqual([expect.stringContaining('days.csv')]);
  access.replaced.clear();
  expect(await run('python3', 'tax.py')).toMatchObject({ ok: true, value: { appliedFiles: 1 } });
  expect([...access.replaced]).toEqual([]);
  expect(await run('python3', 'long.py')).toMatchObject({
    value: { doorWord: expect.stringContaining('beyond its measure') },
  });
});

test("a new table comes at once, from a script or in the agent's own words", async () => {
  const { run, text } = openCommands('auto', {
    'herd.py': `import os
os.makedirs('out/2027', exist_ok=True)
for name in ['data/herd_size.csv', 'out/2027/herd.json']: open(name, 'w').write('[]')`,
    'data/herd_days.csv': 'day\n',
    'seen/herd_days.csv': 'day\n',
  });
  expect(await run('python3', 'herd.py')).toMatchObject({ ok: true, value: { appliedFiles: 4 } });
  expect([text('data/herd_size.csv'), text('out/2027/herd.json')]).toEqual(['[]', '[]']);
  expect(await run('sh', '-c', 'echo cows > seen/herd.csv')).toMatchObject({ ok: true });
  expect(text('seen/herd.csv')).toBe('cows\n');
});

test('what an agent has written by a command it may change again unread, until somebody else has', async () => {
  const { run, readMap, text, at, files } = openCommands('auto', { 'a.ts': 'one\ntwo\nthree\n' });
  const change = (words: string, name: string) => run('sed', '-i', `s/${words}/`, name);
  const unread = { value: { doorWord: expect.stringContaining('You have not read') } };
  await run('sh', '-c', "cat > new.ts <<'TS'\nexport const rows = 1;\nTS");
  expect(await change('1/2', 'new.ts')).toMatchObject({ ok: true });
  const edit = { path: at('new.ts'), old_text: 'rows', new_text: 'lines' };
  expect(await files.edit(edit)).toMatchObject({ ok: true });
  expect(text('new.ts')).toBe('export const lines = 2;\n');

  readMap.noteReadOutput(at('a.ts'), 'two\n');
  expect(await change('two/2', 'a.ts')).toMatchObject({ ok: true });
  expect(await change('2/two', 'a.ts')).toMatchObject({ ok: true });
  expect(await change('three/3', 'a.ts')).toMatchObject(unread);
  for (const name of ['a.ts', 'new.ts']) {
    writeFileSync(at(name), 'mine two\n');
    expect(await change('two/2', name)).toMatchObject(unread);
  }
});

test('a failed command runs again once the person has installed what it lacked, and not before', async () => {
  const first = untaskedHistory();
  const counts = { priorAttempts: 1, priorFailures: 1, stepsInTurn: 1, failuresInTurn: 1 };
  let facts = first;
  const { run, at } = openCommands('auto', TREE, {
    readAttemptFacts: () => facts,
    noteAnswer: () => {
      facts = { ...facts, newFactSinceLastFailure: true };
    },
  });
  renameSync(at('node_modules'), at('../modules'));
  expect(await run('npm', 'test')).toMatchObject({ started: true, outcome: 'FAILED' });
  facts = { ...first, ...counts, changesSinceLastFailure: 0, newFactSinceLastFailure: false };
  expect(await run('npm', 'test')).toMatchObject({ text: expect.stringContaining('nothing has changed') });
  renameSync(at('../modules'), at('node_modules'));
  expect(await run('npm', 'test')).toMatchObject({ started: true });
});

/** Runs `first`, has `save` called, and only then runs the rest of the line. */
async function runAround(
  { run, tmp }: Pick<ReturnType<typeof openCommands>, 'run' | 'tmp'>,
  first: string,
  save: () => void,
  line: string,
) {
  const running = run(
    'sh',
    '-c',
    `${first}; touch /tmp/runs; until test -e /tmp/saved; do sleep 0.01; done; ${line}`,
  );
  const place = await tmp();
  await vi.waitUntil(() => existsSync(join(place, 'runs')), 60_000);
  save();
  writeFileSync(join(place, 'saved'), '');
  const ended = await running;
  for (const name of ['runs', 'saved']) rmSync(join(place, name));
  return ended;
}

const BUILT = ['a.tsbuildinfo', ...Array.from({ length: 60 }, (_, at) => `dist/${at}.js`)];
const WATCHED = {
  '.gitignore': 'dist/\n*.tsbuildinfo\n*.local.js\n',
  'price.txt': 'one\n',
  'shop.local.js': 'const shop = 1;\n',
  'build.js': `for (const name of ${JSON.stringify(BUILT)}) require('fs').writeFileSync(name, 'agent');`,
  ...Object.fromEntries(BUILT.map((name) => [name, 'old'])),
};

test.each(['while it runs', 'while a card is open', 'as soon as a source is there'])(
  "the build that the person's own watcher makes anew %s holds up no change of a command that builds, too",
  async (when) => {
    const opened = openCommands(when.includes('card') ? 'ask' : 'edits', WATCHED);
    const { read, at, text, person } = opened;
    read('price.txt');
    const build = () => {
      for (const name of BUILT.toReversed()) writeFileSync(at(name), 'theirs');
    };
    person.answer = ({ kind }) => {
      if (when.includes('card') && kind === 'edit') build();
      return YES;
    };
    if (when.includes('source')) {
      const watcher = watch(opened.root, (_, name) => name === 'price.txt' && build());
      onTestFinished(() => watcher.close());
    }
    const line = 'sed -i s/one/two/ price.txt; node build.js';
    expect(await runAround(opened, ':', when.includes('runs') ? build : () => {}, line)).toMatchObject({
      ok: true,
      value: { appliedNames: expect.arrayContaining(['price.txt']) },
    });
    expect(text('price.txt')).toBe('two\n');
    await expect.poll(() => new Set(BUILT.map(text))).toEqual(new Set(['theirs']));
  },
);

test("a command that runs its own build hears nothing of the one that the person's watcher has made meanwhile", async () => {
  const opened = openCommands('edits', {
    ...WATCHED,
    'build.js': "require('fs').writeFileSync('dist/0.js', '')",
  });
  const watch = () => writeFileSync(opened.at('dist/0.js'), '1');
  const told = async (line: string) =>
    recordOf((await runAround(opened, ':', watch, line)).value).changedMeanwhile;
  expect(await told('node dist/0.js')).toEqual(['dist/0.js']);
  expect(await told('node build.js && node dist/0.js')).toBeUndefined();
});

test('what git ignores and the agent itself has changed is no build: when the person saves it meanwhile, that is told', async () => {
  const opened = openCommands('edits', WATCHED);
  opened.read('shop.local.js');
  const save = () => appendFileSync(opened.at('shop.local.js'), '// mine\n');
  expect(await runAround(opened, ':', save, 'sed -i s/1/2/ shop.local.js')).toMatchObject({
    ...{ ok: false, code: 'TASK_WORKCOPY_SOURCE_CHANGED' },
    value: { files: ['shop.local.js'] },
  });
});

test('what the person saves while a command runs is never overwritten', async () => {
  const opened = openCommands('edits');
  const { read, at, text } = opened;
  read('greet.txt', 'other.txt');
  const save = () => appendFileSync(at('greet.txt'), 'mine\n');
  const saveWhileRunning = (line: string, first = ':') => runAround(opened, first, save, line);
  expect((await saveWhileRunning("sed -i 's/^/x/' greet.txt")).code).toBe('TASK_WORKCOPY_SOURCE_CHANGED');
  // A file that the command left alone is none of its business.
  expect(await saveWhileRunning("sed -i 's/other/another/' other.txt")).toMatchObject({ ok: true });
  // Nor is one that it has only opened, as SQLite opens a database for writing before it reads.
  const report = await saveWhileRunning("sed -i 's/another/third/' other.txt", ': >> greet.txt');
  expect(report).toMatchObject({ ok: true, value: { appliedNames: ['other.txt'] } });
  expect([text('greet.txt'), text('other.txt')]).toEqual(['helo\nmine\nmine\nmine\n', 'third\n']);
});

test('what the person writes while its card is open has the same command run anew', async () => {
  const { run, read, at, text, person } = openCommands('ask');
  // A disk on the network may have a clock of its own.
  const { now } = Date;
  vi.spyOn(Date, 'now').mockImplementation(() => now() + 60_000);
  onTestFinished(() => void vi.restoreAllMocks());
  read('greet.txt');
  person.answer = ({ kind }) => {
    if (kind === 'edit') writeFileSync(at('greet.txt'), 'helo\nmine\n');
    return YES;
  };
  const mend = () => run('sed', '-i', 's/helo/hello/', 'greet.txt');
  expect(await mend()).toMatchObject({
    ...{ ok: false, code: 'TASK_FILE_REVISION_CHANGED' },
    value: { files: ['greet.txt'] },
  });
  person.answer = () => YES;
  read('greet.txt');
  expect(await mend()).toMatchObject({ ok: true, value: { appliedFiles: 1 } });
  expect(text('greet.txt')).toBe('hello\nmine\n');
});

test('without a task one card in every mode lets run what keeps no change, and nothing is journalled', async () => {
  const { run, intent, person, journal, text, at, root } = openCommands('auto', { ...TREE, '.env': 'KEY=1' });
  Object.assign(intent, NO_TASK);
  // What git tracks, the cage leaves open.
  execFileSync('git', ['add', '-f', '.env'], { cwd: root });
  await expect(run('touch', 'a')).rejects.toThrow('TASK_CONFIRMATION_REQUIRED');
  expect(await run('ls')).toMatchObject({ outcome: 'SUCCEEDED' });
  expect(person.cards).toEqual([]);
  expect(await run('npm', 'test')).toMatchObject({ started: true, outcome: 'FAILED' });
  const writes =
    "const fs = require('fs'); for (const n of ['greet.txt', 'new.txt']) fs.writeFileSync(n, 'x')";
  expect(await run('node', '-e', `${writes}; console.log(1300)`)).toMatchObject({
    ...{ ok: true, outcome: 'SUCCEEDED' },
    value: { stdout: '1300\n', appliedFiles: 0, unkeptFiles: ['greet.txt', 'new.txt'] },
  });
  expect([text('greet.txt'), existsSync(at('new.txt'))]).toEqual([TREE['greet.txt'], false]);
  expect(person.cards.map(({ reviewText }) => JSON.parse(reviewText ?? '').note)).toEqual([
    expect.any(String),
  ]);
  expect(journal).toEqual([]);
  // What could print a secret needs a yes of its own.
  await run('node', '-p', "require('fs').readFileSync('.env', 'utf8')");
  expect(person.cards).toHaveLength(2);
});

test.each([
  ['sed -i s/helo/hello/ greet.txt', 'TASK_WORKCOPY_NO_PLAN', 'SUCCEEDED'],
  ['mv greet.txt hello.txt', 'TASK_WORKCOPY_NO_PLAN', 'SUCCEEDED'],
  // Else the file would count as deleted, too.
  ['rm greet.txt', 'TASK_WORKCOPY_DELETE_UNSUPPORTED', 'HELD_BY_DOOR'],
])(
  'tests that pass behind `%s` are no success, since that change goes with the copy',
  async (change, code, before) => {
    const passing = "require('node:test')('a', () => {});\n";
    const { run, intent } = openCommands('auto', { ...TREE, 'a.test.js': passing });
    Object.assign(intent, NO_TASK);
    for (const line of [`${change} && node --test`, `${change}; node --test; rm nothing`]) {
      const argv = ['-c', line];
      const lost = await run('bash', ...argv);
      expect(lost).toMatchObject({ ok: false, value: { isChangeLost: true, files: expect.anything() } });
      expect(appAnswerOutcome(JSON.stringify(lost), { executable: 'bash', argv })).not.toBe('SUCCEEDED');
      if (line.includes('&&')) expect(lost).toMatchObject({ code, value: { files: ['greet.txt'] } });
    }
    // What the tests saw was the project as it is. Where their words went elsewhere, they may have failed.
    for (const [tests, outcome] of [
      ['node --test &&', before],
      ['node --test > /tmp/log;', 'HELD_BY_DOOR'],
    ]) {
      const argv = ['-c', `${tests} ${change}`];
      const later = await run('bash', ...argv);
      const told = appAnswerOutcome(JSON.stringify(later), { executable: 'bash', argv });
      expect([later.code, told]).toEqual([code, outcome]);
    }
    // A file that it wrote is no reason to doubt the tests, but the next command would look for it.
    const logged = await run('bash', '-c', 'node --test > test.log');
    expect(logged).toMatchObject({ ok: true, value: { unkeptFiles: ['test.log'] } });
  },
);

test('letters to which an agent has added a PS by order are marked however it then runs the script that makes them anew', async () => {
  const { run, access, at } = openCommands('auto', {
    'letters.sh': `for n in 11 12; do printf "%%PDF $1 %%%%EOF" > letter-$n.pdf; done\n`,
  });
  const program = "import subprocess\nsubprocess.run(['sh', 'letters.sh', 'May'], check=True)";
  for (const later of ['sh letters.sh April', `/usr/bin/python3 - <<'P'\n${program}\nP`]) {
    expect(await run('sh', 'letters.sh', 'March')).toMatchObject({ ok: true });
    expect(await run('sh', '-c', "printf '%%PDF a PS %%%%EOF' > letter-12.pdf")).toMatchObject({ ok: true });
    nextAnswer(access);
    expect(await run('sh', '-c', later)).toMatchObject({ ok: true });
    expect([...access.anew.keys()]).toEqual([at('letter-12.pdf')]);
  }
});
