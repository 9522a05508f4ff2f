// The whole road of a change: the real Claude program, against a double of its service, in the running workspace.
import { mkdirSync, mkdtempSync, readFileSync, realpathSync, rmSync, watch, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { configurePlaces, writeFileAtomic } from '../src/main/services/files/index.ts';
import { installRealClaude, realClaudeMayRun } from '../test/doubles/claude-program.ts';
import { startClaudeService } from '../test/doubles/claude-service.ts';
import { toolScript } from '../test/doubles/tool-script.ts';
import { startWorkspace } from '../test/workspace.ts';
import { figure, median } from './figure.ts';

if (!realClaudeMayRun()) {
  console.log('  left out: the Claude program cannot run here');
  process.exit();
}

const EDITS = 21;
const LIMIT_MS = 120_000;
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
writeFileSync(join(home, 'zenity'), `#!/bin/sh\necho "${project}"\n`, { mode: 0o755 });

const service = await startClaudeService();
installRealClaude(home, service.url);
const workspace = await startWorkspace({ home, data, env: { PATH: `${home}:${process.env.PATH}` } });
const { page } = workspace;
for (const button of ['#new-project', '.proj-ed-folder button', '.proj-ed .primary'])
  await page.locator(button).first().click();
await page.locator('.proj').first().waitFor();
const allowed = page.evaluate(() => window.sundrel.permSet({ agent: 'claude', value: 'edits' }));
// The question's page goes with the click, which the driver may take for a failure.
await (await workspace.dialog())
  .locator('.btn:not(.primary)')
  .click()
  .catch(() => undefined);
await allowed;

// The double answers a request at once, with the next call.
let calledAt = 0;
const requests = service.requests as unknown[];
requests.push = () => {
  calledAt = performance.now();
  return 0;
};
const times: number[] = [];
const watcher = watch(project);
const edited = new Promise<void>((resolve, reject) => {
  setTimeout(() => reject(new Error(`Only ${times.length} edits\n${workspace.output()}`)), LIMIT_MS).unref();
  watcher.on('change', () => {
    if (!readFileSync(path, 'utf8').includes(`edition = ${times.length + 1};`)) return;
    if (times.push(performance.now() - calledAt) === EDITS) resolve();
  });
});
const edits = Array.from({ length: EDITS }, (_, n) => ({
  name: 'mcp__task__varnolt_file_edit',
  input: { path, old_text: `edition = ${n};`, new_text: `edition = ${n + 1};` },
}));
await page.evaluate(
  async (script) => {
    const settings = { mode: 'folder', sandbox: 'folder' } as const;
    const message = { agent: 'claude', chatId: 'chat-1', instanceId: 'claude-1', settings } as const;
    await window.sundrel.outboxAttach(message.agent, message.chatId, message.instanceId, settings);
    await window.sundrel.submitMessage('request-1', { ...message, text: `Count the edition up.\n${script}` });
  },
  toolScript({ name: 'Read', input: { file_path: path } }, ...edits),
);
await edited.finally(() => workspace.stop());
watcher.close();
service.close();

configurePlaces({ getEnabledRoots: () => [project] });
const bare = await median(EDITS, () => writeFileAtomic(path, text));
const [first = 0, ...later] = times;
figure(
  'a tool call to the changed file, beside an atomic write',
  later.sort((a, b) => a - b)[EDITS >> 1] ?? 0,
  bare,
);
figure('the first of a turn, which makes its task', first, bare);
rmSync(folder, { recursive: true, force: true });
