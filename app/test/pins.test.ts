// The pins as a developer and a built workspace meet them. Everything happens in copies.
import { spawnSync } from 'node:child_process';
import { appendFileSync, cpSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { installRealClaude, realClaudeMayRun } from './doubles/claude-program.ts';
import { startClaudeService } from './doubles/claude-service.ts';
import { toolScript } from './doubles/tool-script.ts';
import { tempFolder } from './temp-folder.ts';
import { startWorkspace } from './workspace.ts';

/**
 * Each path keeps its place relative to the new folder, so commands find the files where they
 * expect them. The packages are only linked, not copied: nothing run here may change them.
 */
function copyOf(...paths: string[]) {
  const folder = tempFolder();
  for (const path of paths) cpSync(path, join(folder, path), { recursive: true });
  symlinkSync(resolve('node_modules'), join(folder, 'node_modules'));
  // Runs in the copy's folder and waits for the end. The encoding makes both outputs strings.
  const node = (...args: string[]) => spawnSync(process.execPath, args, { cwd: folder, encoding: 'utf8' });
  return { folder, node };
}

/**
 * Overwrites the last byte with a space and keeps the length, so a check of length alone would not
 * see it. For example `{}` and a line break become `{}` and a space. A file that already ends in a
 * space would stay unchanged.
 */
function changeLastByte(path: string): void {
  const bytes = readFileSync(path);
  writeFileSync(path, bytes.fill(' ', bytes.length - 1));
}

/**
 * Each call makes a fresh copy, so the damage of one case cannot reach the next.
 */
const builtCommand = () => copyOf('dist/app', 'dist/control-shadow.mjs');

test('the built command admits the rules and prints one line', () => {
  const { status, stdout } = builtCommand().node('dist/control-shadow.mjs');
  // One line with its line break splits into two parts, the line and what follows the break.
  expect([status, stdout.split('\n').length]).toEqual([0, 2]);
  expect(JSON.parse(stdout)).toMatchObject({
    publicationEpoch: 1,
    observedRouteCount: 52,
    diagnosticKindCounts: { SHADOW_OBSERVER_DIAGNOSTIC: 53 },
  });
});

// The damage decides the code. A changed byte keeps the length and fails on content, a file cut
// down to `{` fails on its length already, and a removed one cannot be read. Other files are
// covered by a different check and so have codes of their own.
test.each([
  ['data/control/guards.json', changeLastByte, 'TRUST_ROOT_DIGEST_MISMATCH'],
  ['data/control/schemas/decision-packet.schema.json', changeLastByte, 'TRUST_ROOT_DIGEST_MISMATCH'],
  ['data/brain/core.json', (path: string) => writeFileSync(path, '{'), 'TRUST_ROOT_LENGTH_MISMATCH'],
  ['data/control/semantic-block.json', rmSync, 'ENOENT'],
  ['data/control/order-words.json', changeLastByte, 'ADMISSION_CONTROL_TARGET_PROJECTION_MISMATCH'],
  ['src/control-adapters/checks/g07.ts', changeLastByte, 'ADMISSION_CONTROL_TARGET_PROJECTION_MISMATCH'],
  ['src/control-adapters/checks/g01.ts', rmSync, 'ADMISSION_CODE_CLOSURE_UNREADABLE'],
])('a damaged %s is refused by name', (file, damage, code) => {
  const { folder, node } = builtCommand();
  // The table's paths start at `dist/app`, and the error message must name them in the same form.
  damage(join(folder, 'dist/app', file));
  expect(node('dist/control-shadow.mjs')).toMatchObject({
    status: 1,
    stdout: '',
    stderr: expect.stringContaining(`${code} in ${file}`),
  });
});

test.skipIf(!realClaudeMayRun())(
  "with a changed rule the window opens, a turn's start logs the cause, and no step is taken",
  async () => {
    const { folder } = copyOf('dist');
    // Damaged before the workspace starts, so it never sees the rule file whole.
    changeLastByte(join(folder, 'dist/app/data/control/guards.json'));
    const home = join(folder, 'home');
    const service = await startClaudeService();
    // `void` drops the promise, so the end of the test does not wait for the service to close.
    onTestFinished(() => void service.close());
    const workspace = await startWorkspace({ home, data: join(folder, 'data'), dist: join(folder, 'dist') });
    onTestFinished(workspace.stop);
    // Searches everything printed so far, so the count can only grow: none once the window is
    // open, exactly one after the turn.
    const causes = () =>
      workspace.output().match(/TRUST_ROOT_DIGEST_MISMATCH in data\/control\/guards\.json/g) ?? [];
    expect(causes()).toEqual([]);

    installRealClaude(home, service.url);
    // A mere listing of files is enough here, for even such a call has to be judged before it
    // runs.
    const read = toolScript({ name: 'Glob', input: { pattern: '*' } });
    await workspace.page.evaluate(async (text) => {
      const settings = { model: 'claude-sonnet-4-5', mode: 'folder', web: true };
      const message = {
        agent: 'claude',
        chatId: 'chat-1',
        instanceId: 'claude-1',
        text,
        settings,
      };
      // The chat is attached before the message is submitted, under the same agent, chat and
      // instance and with the same mode and web setting.
      await window.sundrel.outboxAttach('claude', 'chat-1', 'claude-1', { mode: 'folder', web: true });
      await window.sundrel.submitMessage('request-0123456789', message as never);
    }, read);
    // The refusal goes back to the model as the result of its call, so it shows up in the next
    // request.
    await expect.poll(() => JSON.stringify(service.requests.at(-1))).toContain('could not judge this action');
    // The answer is shown and kept all the same, and the journal says that nobody could judge it.
    const saved = (name: string) => () => readFileSync(join(folder, 'data', name), 'utf8');
    // `saved` hands back a function, so each try of the poll reads the file anew. The journal
    // below is read once, by calling that function directly.
    await expect.poll(saved('chats/claude/chat-1.jsonl')).toContain('The tool said');
    expect(saved('control-delivery-journal.log')()).toMatch(/CONTROL_GRAPH_UNAVAILABLE.*TERMINAL_ANSWER/);
    expect(causes()).toHaveLength(1);
  },
);

test('pinning needs no earlier pins, and the check names each file that changed since', () => {
  const { folder, node } = copyOf('app/src', 'app/data', 'scripts', 'package.json');
  const generated = ['app/src/control-core/trust/pins.generated.ts', 'app/data/control/checks.json'];
  const textsIn = (root: string) => generated.map((file) => readFileSync(join(root, file), 'utf8'));
  // Without the generated files the script has nothing to start from and must work the pins out
  // from the sources alone.
  for (const file of generated) rmSync(join(folder, file));
  expect(node('scripts/pin.mjs').status).toBe(0);
  // The texts must equal those of the working folder. This also fails when the pins there were not
  // renewed after a change.
  expect(textsIn(folder)).toEqual(textsIn('.'));

  const changed = [
    'app/data/brain/core.json',
    'app/data/control/order-words.json',
    'app/src/control-adapters/checks/g07.ts',
  ];
  // An added line break leaves JSON and code valid, so the check must object to the changed bytes
  // and not to broken syntax.
  for (const file of changed) appendFileSync(join(folder, file), '\n');
  // The whole error output is compared: one line for each changed file, in this order, and nothing
  // besides.
  expect(node('scripts/pin.mjs', '--check')).toMatchObject({
    status: 1,
    stderr: changed.map((file) => `${file} does not match its pin: run npm run pin\n`).join(''),
  });
  // The check only reports. The generated files are still as they were.
  expect(textsIn(folder)).toEqual(textsIn('.'));
  // Pinning takes the changes in, the check then passes, and a second pinning finds nothing left
  // to do.
  expect(node('scripts/pin.mjs').status).toBe(0);
  expect(node('scripts/pin.mjs', '--check').status).toBe(0);
  expect(node('scripts/pin.mjs').stdout).toBe('The pins are up to date\n');

  writeFileSync(join(folder, 'app/data/brain/core.json'), '{');
  // Broken JSON must stop both ways of running the script, and the message has to name the file.
  for (const flags of [[], ['--check']])
    expect(node('scripts/pin.mjs', ...flags)).toMatchObject({
      status: 1,
      stderr: expect.stringContaining('app/data/brain/core.json'),
    });
});
