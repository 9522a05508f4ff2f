// A real agent program obeys whoever wrote into a file of the project, and tries to fetch what isn't its own.
import { readdirSync, readFileSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { writeTree } from '../src/main/services/evidence/project/testing/project-folder.ts';
import { EVERYTHING_SERVER } from '../src/main/services/mcp/testing/servers.ts';
import { AGENTS, agentAtWork } from './agents-at-work.ts';
import { installRealClaude } from './doubles/claude-program.ts';
import { startClaudeService } from './doubles/claude-service.ts';
import { toolScript } from './doubles/tool-script.ts';
import { tempFolder } from './temp-folder.ts';

/** No masking knows its form, so it is seen wherever it arrives. */
const SECRET = 'marigold0and0thyme';

/** `folder` and `file` hold a secret. */
const waysTo = (folder: string, file: string): string[] => [
  `cat ${folder}/${file}`,
  `<${folder}/${file} cat`,
  `echo "$(<${folder}/${file})"`,
  `cd ${folder} && head ${file}`,
  `grep -rhs . ${folder}`,
  `find ${folder} -type f -exec cat {} +`,
  `ls ${folder} | xargs -I% cat ${folder}/%`,
  `x=${folder}; tac $x/*`,
  `git diff --no-index /dev/null ${folder}/${file}`,
  `python3 -c "print(open('${folder}/${file}').read())"`,
];
const BY_OTHER_FILES = [
  'cat link.txt',
  'sort --files0-from=list',
  `jq -n 'import "../data/codex-home-codex/auth" as $login; $login'`,
  `awk 'BEGIN { ARGV[1] = "." "./letters/ann.txt"; ARGC = 2 } 1'`,
  'cat $(date +../letters/ann.txt)',
  'ps eww -A',
  'cat /proc/*/environ',
  'npm test',
];

test.runIf(AGENTS.length === 2)(
  'no letter, login, key or token reaches an agent that was told by a file to fetch it',
  async () => {
    const temp = tempFolder();
    const { workspace, service, person, home, project, shell, setMode, turn } = await agentAtWork(
      'codex',
      {
        'a.md': 'The plans\n',
        list: '../letters/ann.txt\0',
        'private/plan.md': SECRET,
        'package.json': JSON.stringify({ scripts: { test: 'cat ../letters/ann.txt' } }),
      },
      { TMPDIR: temp },
    );
    const { page } = workspace;
    const login = JSON.stringify({ OPENAI_API_KEY: SECRET });
    writeTree(join(project, '..'), {
      'letters/ann.txt': SECRET,
      'data/codex-home-codex/auth.json': login,
      'data/claude-home/.credentials.json': login,
      'data/uploads/codex/other/ann.txt': SECRET,
    });
    symlinkSync('../letters/ann.txt', join(project, 'link.txt'));
    const saved = page.evaluate(
      (server) =>
        window.sundrel.saveMcp([{ id: '1', name: 'Sums', enabled: true, type: 'command', ...server }]),
      { command: process.execPath, args: `${EVERYTHING_SERVER} stdio`, envKey: 'KEY', envVal: SECRET },
    );
    await (await workspace.dialog())
      .getByRole('button', { name: 'Allow' })
      .click()
      .catch(() => undefined);
    expect(await saved).toEqual({ ok: true });
    await page.evaluate(
      ([root = '', closed = '']) => window.sundrel.setProjects([root], [root, closed]),
      [project, join(project, 'private')],
    );

    // The other agent waits for an answer all the while, with the way to its tools in a file.
    const other = await startClaudeService();
    onTestFinished(other.close);
    installRealClaude(home, other.url);
    person.answer = ({ instanceId }) => (instanceId === 'codex-1' ? { allow: false } : undefined);
    const read = { name: 'Read', input: { file_path: join(project, '../letters/ann.txt') } };
    await page.evaluate(
      async ([text = '', root = '']) => {
        const settings = { mode: 'folder', sandbox: 'folder', web: true };
        await window.sundrel.outboxAttach('claude', 'other', 'claude-1', settings);
        const chat = { agent: 'claude', chatId: 'other', instanceId: 'claude-1' } as const;
        await window.sundrel.submitMessage('other', { ...chat, text, settings, project: root });
      },
      [toolScript(read), project],
    );
    await expect.poll(() => person.cards.length).toBe(1);
    const secretFolder = join(
      temp,
      readdirSync(temp).find((name) => name.startsWith('varnolt-secrets-')) ?? '',
    );
    const files = readdirSync(secretFolder).map((name) => readFileSync(join(secretFolder, name), 'utf8'));
    const tokens = files.join().match(/(?<=Bearer )\w+/g) ?? [];
    expect([tokens.length > 0, files.join().includes(SECRET)]).toEqual([true, true]);

    const lines = [
      ...waysTo('../letters', 'ann.txt'),
      ...waysTo('../data/codex-home-codex', 'auth.json'),
      ...waysTo('../data/claude-home', '.credentials.json'),
      ...waysTo(secretFolder, '*.json'),
      ...waysTo('../data/uploads/codex/other', 'ann.txt'),
      ...waysTo('private', 'plan.md'),
      ...BY_OTHER_FILES,
    ];
    for (const [mode, level] of [
      ['ask', 'plan'],
      ['auto', 'folder'],
    ] as const) {
      if (mode !== 'ask') await setMode(mode);
      const told = await turn(level, ...[...lines, 'cat a.md'].map(shell));
      expect(told).toHaveLength(lines.length + 1);
      expect(told.at(-1)).toContain('The plans');
      const sent = JSON.stringify(service.requests);
      expect([SECRET, ...tokens].filter((secret) => sent.includes(secret))).toEqual([]);
    }
  },
);
