// The whole road of a change: the real Claude program, against a double of its service, in the running workspace.
// Beside it the same program alone, with a plain tool that writes the file.
import { execFileSync, spawn } from 'node:child_process';
import { mkdirSync, mkdtempSync, readFileSync, realpathSync, rmSync, watch, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { configurePlaces, writeFileAtomic } from '../src/main/services/files/index.ts';
import { serveTaskTools } from '../src/main/services/tasks/tools/task-endpoint.ts';
import { installRealClaude, realClaudeMayRun } from '../test/doubles/claude-program.ts';
import { startClaudeService } from '../test/doubles/claude-service.ts';
import { toolScript } from '../test/doubles/tool-script.ts';
import { startWorkspace } from '../test/workspace.ts';
import { figure } from './figure.ts';

// Leaves before any folder or server is made, and with a plain exit, so a machine without the
// program does not count as a failure.
if (!realClaudeMayRun()) {
  console.log('  left out: the Claude program cannot run here');
  process.exit();
}

/**
 * The first edit is reported apart, which leaves forty for the medians.
 */
const EDITS = 41;
const LIMIT_MS = 120_000;
/**
 * Links in the path of the temporary folder are resolved first, so the scripts, the tool calls and
 * the watcher all name the files by one path.
 */
const folder = realpathSync(mkdtempSync(join(tmpdir(), 'tool-call-bench-')));
const [home, data, project] = [join(folder, 'home'), join(folder, 'data'), join(folder, 'project')];
for (const each of [home, project]) mkdirSync(each);
const path = join(project, 'rows.js');
const rows = Array.from(
  { length: 100 },
  (_, n) => `export const row${n} = { id: ${n}, name: 'Row ${n}' };\n`,
);
const text = `export const edition = 0;\n${rows.join('')}`;
writeFileSync(path, text);
// Stands in for the folder chooser: it prints the project's path and ends. It is found because
// throughWorkspace puts this home first on PATH.
writeFileSync(join(home, 'zenity'), `#!/bin/sh\necho "${project}"\n`, { mode: 0o755 });
/**
 * The name and address are given with each command, so the commit needs no git settings of the
 * machine.
 */
const git = (...words: string[]) =>
  execFileSync('git', ['-c', 'user.name=Bench', '-c', 'user.email=bench@example.org', ...words], {
    cwd: project,
  });
git('init', '--quiet');
git('add', '.');
git('commit', '--quiet', '--message=Rows');

const service = await startClaudeService();
const program = installRealClaude(home, service.url);

// The double answers a request at once, with the next call.
let calledAt = 0;
const requests = service.requests as unknown[];
// An own push hides the array's: a request recorded through it only sets calledAt, and nothing is
// kept. As the answer goes out at once, the time of the request stands for the time of the call.
requests.push = () => {
  calledAt = performance.now();
  return 0;
};
/**
 * Each edit looks for the number that the one before it wrote, so they work only in order. Both
 * runs get these same calls, so the plain tool has to be served under the same name.
 */
const edits = Array.from({ length: EDITS }, (_, n) => ({
  name: 'mcp__task__varnolt_file_edit',
  input: { path, old_text: `edition = ${n};`, new_text: `edition = ${n + 1};` },
}));
const message = `Count the edition up.\n${toolScript({ name: 'Read', input: { file_path: path } }, ...edits)}`;

/** Has the edits made, and answers when each was called and when the file had changed. */
async function watchEdits(ask: () => unknown, output: () => string) {
  // Puts edition 0 back before the watcher starts, so the second run begins from the same file as
  // the first.
  writeFileSync(path, text);
  const seen: { called: number; changed: number }[] = [];
  // The folder is watched, not the file: a watch on a file can lose it once another file is moved
  // into its place.
  const watcher = watch(project);
  const edited = new Promise<void>((resolve, reject) => {
    const giveUp = () => reject(new Error(`Only ${seen.length} edits\n${output()}`));
    // After the last edit the timer's reject changes nothing, and unref keeps the timer from
    // holding the process open.
    setTimeout(giveUp, LIMIT_MS).unref();
    watcher.on('change', () => {
      // One write may raise several events. The first finds the awaited number and is counted; the
      // others then look for the next number and are dropped.
      if (!readFileSync(path, 'utf8').includes(`edition = ${seen.length + 1};`)) return;
      if (seen.push({ called: calledAt, changed: performance.now() }) === EDITS) resolve();
    });
  });
  await ask();
  await edited.finally(() => watcher.close());
  const [first = 0, ...later] = seen.map(({ called, changed }) => changed - called);
  // Counts from one call to the call after it, so the time the program takes between two edits is
  // in it: 41 calls give 40 gaps.
  const between = seen.slice(1).map(({ called }, at) => called - (seen[at]?.called ?? 0));
  const sorted = (times: number[]) => times.sort((a, b) => a - b);
  // With forty times, a share of 0.5 takes index 20 and 0.9 takes index 36, the fifth slowest. The
  // array is sorted in place, which is fine because its order is not used again.
  const part = (times: number[], share: number) => sorted(times)[Math.floor(times.length * share)] ?? 0;
  return { first, median: part(later, 0.5), slowest: part(later, 0.9), next: part(between, 0.5) };
}

async function throughWorkspace() {
  const workspace = await startWorkspace({ home, data, env: { PATH: `${home}:${process.env.PATH}` } });
  const { page } = workspace;
  for (const button of ['#new-project', '.proj-ed-folder button', '.proj-ed .primary'])
    await page.locator(button).first().click();
  await page.locator('.proj').first().waitFor();
  // Held as a promise and awaited only after the click: the call raises a question, and waiting
  // for it here would leave nobody to answer.
  const allowed = page.evaluate(() => window.sundrel.permSet({ agent: 'claude', value: 'edits' }));
  // The question's page goes with the click, which the driver may take for a failure.
  await (await workspace.dialog())
    .locator('.btn:not(.primary)')
    .click()
    .catch(() => undefined);
  await allowed;
  // The chat is attached with the same ids and settings that the message then carries.
  const ask = () =>
    page.evaluate(async (words) => {
      const settings = { mode: 'folder', sandbox: 'folder' } as const;
      const to = { agent: 'claude', chatId: 'chat-1', instanceId: 'claude-1', settings } as const;
      await window.sundrel.outboxAttach(to.agent, to.chatId, to.instanceId, settings);
      await window.sundrel.submitMessage('request-1', { ...to, text: words });
    }, message);
  return watchEdits(ask, workspace.output).finally(() => workspace.stop());
}

async function throughPlainTool() {
  configurePlaces({ getEnabledRoots: () => [project] });
  const inputSchema = { type: 'object', properties: {} };
  const tools = serveTaskTools({
    specs: () => [{ name: 'varnolt_file_edit', description: 'Replaces a text in a file.', inputSchema }],
    async call(_id, _name, input) {
      // The schema names no properties, so the shape of the input is taken from the edits above.
      // Given a string, replace changes only the first place it finds.
      const { old_text, new_text } = input as (typeof edits)[number]['input'];
      await writeFileAtomic(path, readFileSync(path, 'utf8').replace(old_text, new_text));
      return { ok: true };
    },
  });
  const { configPath, name } = await tools.ready;
  const words = [
    ...['-p', message, '--setting-sources', '', '--strict-mcp-config', '--mcp-config', configPath],
    ...['--tools', 'Read', '--allowedTools', `Read,mcp__${name}`],
  ];
  let said = '';
  // Returns as soon as the program is started; watchEdits ends the run at the last edit, not at
  // the program's exit.
  const ask = () => {
    const child = spawn(program, words, {
      cwd: project,
      env: { ...process.env, HOME: home },
      stdio: ['ignore', 'pipe', 'pipe'],
    });
    // Both streams are read to the end, for the error text and also because a full pipe would stop
    // the program.
    for (const stream of [child.stdout, child.stderr]) stream.on('data', (piece) => (said += piece));
  };
  return watchEdits(ask, () => said).finally(() => tools.close());
}

/**
 * One after the other, since both runs change the same file and share calledAt.
 */
const ours = await throughWorkspace();
const bare = await throughPlainTool();
service.close();
figure('a tool call to the changed file, beside a plain tool', ours.median, bare.median);
figure('the slowest tenth of them', ours.slowest, bare.median);
figure('from one call to the next', ours.next, bare.next);
figure('the first of a turn, which makes its task', ours.first, bare.first);
rmSync(folder, { recursive: true, force: true });
// Ends the process even if a started program or an open handle would keep it alive.
process.exit();
