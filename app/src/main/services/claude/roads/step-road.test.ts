import { spawnSync } from 'node:child_process';
import { cpSync, mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { replacedDir } from '../../edits/provider-edits.ts';
import { createTurnSteps } from '../../evidence/turn/turn-steps.ts';
import { openChat } from '../../tasks/testing/turn.ts';
import type { ToolQuestion } from '../claude-core.ts';
import { judgeTool } from './claude-roads.ts';

/** Claude's own shell asks for one line, standing in the project, or another of its tools for its input. */
function openShell({ root, person, startTurn }: ReturnType<typeof openChat>) {
  const { readMap } = startTurn(undefined, { commandTools: true });
  const steps = createTurnSteps();
  return (command: string, tool = 'Bash', input: Record<string, unknown> = { command }) =>
    judgeTool({
      ...{ requestId: command, toolUseId: command, tool, input, cwd: root },
      ...{ callArgs: JSON.stringify(input), steps, readMap, userText: 'Look.', chatId: 'chat' },
      ...{ level: 'full', instanceId: 'claude-1', wc: person.wc, withdrawn: new AbortController().signal },
      ...{ isLive: () => true, handToAgent: () => true },
    } satisfies ToolQuestion);
}

test('in the mode ask a read of the project’s files needs no card, and one of secrets or of other places does', async () => {
  const chat = openChat('ask');
  const { at, person } = chat;
  writeFileSync(at('.env'), 'KEY=1');
  symlinkSync('.env', at('notes.md'));
  const verdict = openShell(chat);
  const lines = [
    'cat index.html | head -3',
    'git log -p',
    'cat .env',
    'cat notes.md',
    'cat ../a.html',
    'find "/" -name a',
  ];
  for (const line of lines) {
    person.reactions.push({ option: 1 });
    await verdict(line);
  }
  expect(person.cards.map(({ detail }) => detail)).toEqual(lines.slice(2));
});

test("Claude's own tools read what lies in .git only after the person's yes, also through a link", async () => {
  const chat = openChat('auto');
  const { at, person } = chat;
  const verdict = openShell(chat);
  mkdirSync(at('.git'));
  writeFileSync(at('.git/config'), 'url = https://ann:password@example.com/shop');
  symlinkSync('.git/config', at('notes.md'));
  symlinkSync('.git', at('notes'));
  const reads = [
    ['Read', { file_path: at('.git/config') }],
    ['Read', { file_path: at('notes.md') }],
    ['Grep', { pattern: 'url', path: at('notes') }],
  ] as const;
  for (const [index, [tool, input]] of reads.entries()) {
    person.reactions.push({ option: 1 });
    expect(await verdict(`${index}`, tool, input)).toMatchObject({ behavior: 'deny' });
  }
  expect(person.cards).toHaveLength(reads.length);
  expect(await verdict('page', 'Read', { file_path: at('index.html') })).toMatchObject({ behavior: 'allow' });
});

test('a look at the kept copies of replaced files raises no card, as no yes opens them', async () => {
  const chat = openChat('ask');
  const verdict = openShell(chat);
  const kept = replacedDir();
  const looks = [
    await verdict(`ls ${kept}`),
    await verdict('find', 'Glob', { pattern: '*.csv', path: kept }),
  ];
  const word = { behavior: 'deny', message: expect.stringContaining('varnolt_command sees') };
  expect([looks, chat.person.cards]).toMatchObject([[word, word], []]);
});

test('a read is free where the shell stands, unless the project makes more of it', async () => {
  const chat = openChat('auto');
  const { at, person } = chat;
  const git = (folder: string, ...args: string[]) => spawnSync('git', ['-C', at(folder), ...args]);
  const commit = ['-c', 'user.name=a', '-c', 'user.email=a@b', 'commit', '-qm', 'a'];
  for (const folder of ['.', 'docs/site', 'part']) {
    mkdirSync(at(folder), { recursive: true });
    git(folder, 'init', '-q');
    writeFileSync(at(`${folder}/a.txt`), 'a');
    git(folder, 'add', 'a.txt');
    git(folder, ...commit);
  }
  git('.', 'add', 'part');
  // What people set in a repository of their own.
  for (const [name, value] of [
    ['core.fsmonitor', 'true'],
    ['core.pager', 'less -R'],
    ['core.hooksPath', '.husky'],
    ['gpg.format', 'ssh'],
    ['filter.lfs.clean', 'git-lfs clean -- %f'],
  ] as const)
    git('.', 'config', name, value);

  const verdict = openShell(chat);
  const refused = async (lines: readonly string[]) => {
    const verdicts = await Promise.all(lines.map((line) => verdict(line)));
    return lines.filter((_, at) => verdicts[at]?.behavior !== 'allow');
  };

  const plain = [
    'git status && git diff | head',
    'cd docs/site && git log -3',
    'rg -n a *',
    'rg a --color=*',
  ];
  expect(await refused(plain)).toEqual([]);

  // A secret that git tracks lies open in the agent's cage.
  writeFileSync(at('docs/.env'), 'KEY=1');
  const secrets = ['cat docs/.e*', 'cd docs && cat .e*'];
  person.reactions.push(...secrets.map(() => ({ option: 1 })));
  expect(await refused(['cat .e*', 'ls docs/.e*', ...secrets])).toEqual(secrets);
  expect(person.cards.splice(0)).toHaveLength(secrets.length);

  writeFileSync(at('--pre=sh'), '');
  git('docs/site', 'config', 'core.fsmonitor', './x');
  const below = ['git -C docs -C site status', 'git -C docs -C site diff -C HEAD', 'cd do*/s* && git status'];
  const inside = [...below, 'rg a *', 'rg a --p*', 'rg a ""*'];
  expect(await refused([...inside, 'git status'])).toEqual(inside);

  git('part', 'config', 'core.fsmonitor', './x');
  const asksPart = ['git status', 'git describe --dirty', 'git show --submodule=diff', 'git diff -C HEAD'];
  expect(await refused(asksPart)).toEqual(asksPart);
  git('part', 'config', '--unset', 'core.fsmonitor');

  // The command's own view of git shows the address without it.
  const searches = [
    ...['cat .g*/config', 'grep -r url .git', 'grep -rn password .', 'rg --hidden password'],
    ...['find . -type f | xargs cat', 'find . -type f -exec cat {} +', 'cat $(find . -name config)'],
  ];
  const asksAddress = ['git remote -v', 'cat .git/config', 'cd .git && cat config', ...searches];
  symlinkSync('.git/config', at('notes.md'));
  symlinkSync('../../.git/config', at('docs/site/address.txt'));
  symlinkSync('../../.git', at('docs/site/git'));
  const asksOwnAddress = [
    ...['rg url .git', 'cd .git && rg url', 'cd .git && cat c*', 'cat notes.md', 'diff docs .git'],
    ...['git diff --no-index docs .git', 'grep -rn url docs .', 'grep -rn url -A 3'],
    ...['rg -L url', 'cat docs/site/a*', 'cat docs/site/git/../.git/config'],
  ];
  const others = [
    ...['git log -3', 'git diff -R', 'cat a.txt .gitignore', 'grep -n a a.txt', 'sort -r a.txt', 'rg a'],
    ...['ls -la .git', "find . -name 'a*' -not -path './.git/*'", 'head ./*.txt'],
    ...['grep -rn a docs', 'grep -rn a --include="*.txt" docs part/a.txt', 'cat .gitignore*'],
  ];
  git('.', 'remote', 'add', 'origin', 'https://ann@example.com/shop');
  expect(await refused([...asksAddress, ...asksOwnAddress])).toEqual([]);
  git('.', 'remote', 'set-url', 'origin', 'https://ann:password@example.com/shop');
  const asks = [...asksAddress, ...asksOwnAddress];
  expect(await refused([...asks, ...others])).toEqual(asks);
  git('part', 'remote', 'add', 'origin', 'https://ann:password@example.com/part');
  git('.', 'remote', 'remove', 'origin');
  // Where git keeps a submodule that it has fetched itself.
  cpSync(at('part/.git'), at('.git/modules/part'), { recursive: true });
  const asksPartLogin = [
    'cat part/.git/config',
    'cat .git/modules/part/config',
    'cd part/.git && cat config',
  ];
  expect(await refused([...asksAddress, ...asksPartLogin])).toEqual([...searches, ...asksPartLogin]);

  // Python would take the project's own module for the one that prints JSON.
  const printsJson = 'curl -s localhost:9 | python3 -m json.tool';
  expect(await refused([printsJson])).toEqual([]);
  writeFileSync(at('docs/json.py'), '');
  const inDocs = `cd docs && ${printsJson}`;
  const besideFile = "find docs -name 'a*' -execdir python3 -m json.tool {} \\;";
  const hostile = [inDocs, besideFile];
  expect(await refused([printsJson, ...hostile, 'cd docs && python3 --version'])).toEqual(hostile);

  const asksVersion = 'cd docs && cargo --version';
  expect(await refused([asksVersion])).toEqual([]);
  writeFileSync(at('rust-toolchain.toml'), '[toolchain]\npath = "tools"\n');
  expect(await refused([asksVersion])).toEqual([asksVersion]);

  const asksPhotos = ['identify docs/a.png', 'cd docs && identify -format %w a.png', 'identify do*/*.png'];
  writeFileSync(at('docs/a.png'), Buffer.from('89504e470d0a1a0a0000000d', 'hex'));
  expect(await refused(asksPhotos)).toEqual([]);
  // ImageMagick goes by what a file holds.
  writeFileSync(at('docs/a.png'), '<svg><image href="https://example.com/a"/></svg>');
  expect(await refused(asksPhotos)).toEqual(asksPhotos);
  expect(person.cards).toEqual([]);
});
