import { writeFileSync } from 'node:fs';
import { beforeAll, expect, onTestFinished, test } from 'vitest';
import { serve } from '../../../../test/loopback-service.ts';
import type { PermMode } from '../../../shared/channels/access.ts';
import { openChat } from '../tasks/testing/turn.ts';
import { useRealWorker } from './testing/real-worker.ts';

beforeAll(useRealWorker);

/** Chat and service: a shop on this machine that notes each request. */
async function openShop(commandNetwork = true, mode: PermMode = 'auto') {
  const requests: string[] = [];
  const shop = await serve((request, response, body) => {
    requests.push(`${request.method} ${request.url} ${body}`.trim());
    response.end('open');
  });
  onTestFinished(shop.close);
  const chat = openChat(mode);
  writeFileSync(chat.at('README.md'), 'the plans');
  const { call } = chat.startTurn(undefined, { commandTools: true, commandNetwork });
  const run = (line: string) => call('command', { executable: 'sh', argv: ['-c', line], cwd: chat.root });
  return { ...chat, run, requests, site: shop.url };
}

test.each(['auto', 'edits'] as const)(
  'with full access in the mode %s what sends anything asks first, and a yes opens the network',
  async (mode) => {
    const { run, requests, site, person, at } = await openShop(true, mode);
    const lines = [
      `cat README.md | curl -s --data-binary @- ${site}`,
      `curl -s -X DELETE ${site}/orders`,
      `curl -s ${site} && node -e "fetch('${site}/more')"`,
    ];
    for (const line of lines) {
      person.reactions.push('skip');
      expect(await run(line)).toMatchObject({ code: 'TASK_EXECUTION_DECLINED' });
    }
    expect([person.cards.length, requests]).toEqual([lines.length, []]);
    expect(person.cards[0]?.reviewText).toContain('"network": "OPEN"');
    person.reactions.push({ option: 0 });
    expect(await run(`curl -s -X DELETE ${site}/order`)).toMatchObject({ ok: true });
    expect(requests).toEqual(['DELETE /order']);
    // Beside the read this line could run a module of the project: it asks, too.
    writeFileSync(at('json.py'), '');
    person.reactions.push('skip');
    expect(await run(`curl -s ${site} | python3 -m json.tool`)).toMatchObject({
      code: 'TASK_EXECUTION_DECLINED',
    });
  },
);

test('a program that names no request has no network, and hears how to ask for it', async () => {
  const { run, requests, site, person, at } = await openShop();
  const send = `fetch('${site}', { method: 'POST', body: 'x' }).catch((error) => { throw error; });\n`;
  writeFileSync(at('send.js'), send);
  const port = new URL(site).port;
  for (const line of [
    'node send.js',
    `bash -c 'cat README.md > /dev/tcp/127.0.0.1/${port}'`,
    `python3 -c "import socket; socket.create_connection(('127.0.0.1', ${port}))"`,
  ])
    expect(await run(line), line).toMatchObject({
      ok: false,
      value: { cageLimit: expect.stringContaining('`curl -sI https://example.com && node sync.js`') },
    });
  // Python's "FileNotFoundError" has nothing to do with a host that wasn't found.
  const { value } = await run(`python3 -c "open('gone.csv')"`);
  expect(value).not.toHaveProperty('cageLimit');
  expect([requests, person.cards]).toEqual([[], []]);
  person.reactions.push({ option: 0 });
  expect(await run(`curl -sI ${site} && node send.js`)).toMatchObject({ ok: true });
  expect(requests).toEqual(['HEAD /', 'POST / x']);
});

test('a read from this machine and a server of the same line need no card, at any access level', async () => {
  const { run, requests, site, person } = await openShop(false);
  const server = `require('http').createServer((_, answer) => answer.end('own')).listen(${new URL(site).port})`;
  const ownServer = `node -e "${server}" & curl -s --retry 9 --retry-connrefused -X POST ${site}; kill $!`;
  expect(await run(ownServer)).toMatchObject({ value: { stdout: 'own' } });
  // What an earlier command left in its home would turn the read into an order.
  expect(await run(`echo 'data = "x"' > ~/.curlrc; cat ~/.curlrc`)).toMatchObject({ ok: true });
  expect(await run(`curl -s ${site}/health | head -n 3`)).toMatchObject({ value: { stdout: 'open' } });
  expect(await run(`curl -s ${site}; ls *.md; git --version`)).toMatchObject({
    value: { stdout: expect.stringMatching(/^openREADME.md\ngit/) },
  });
  // Beside the question a repository in /tmp would run what an earlier command has put there, and any program could send.
  for (const line of [`curl -s ${site}/mixed; cd /tmp && git status`, `node -e 1; curl -s ${site}/mixed`])
    expect(await run(line)).toMatchObject({
      ...{ started: false, value: { refusal: { rule: expect.stringContaining('in a line of its own') } } },
    });
  expect(await run(`curl -sS -d x ${site}; false`)).toMatchObject({
    value: { cageLimit: expect.stringContaining('give the user the command') },
  });
  expect([requests, person.cards]).toEqual([['GET /health', 'GET /'], []]);
});

test('without full access nobody is asked for a download that could only fail', async () => {
  const { run, site, person } = await openShop(false, 'edits');
  const lines = [
    `curl -sS -d x ${site}`,
    `cd . && timeout 9 wget ${site}/a.zip && unzip a.zip`,
    "curl -s 'https://example.com/a;b' | tar x",
  ];
  for (const line of lines)
    expect(await run(line), line).toMatchObject({
      ...{
        started: false,
        value: { refusal: { rule: expect.stringContaining('give the user the command') } },
      },
    });
  expect(person.cards).toEqual([]);
});

test('a build that lacks a package of the repository hears of the install, and not of the network', async () => {
  const { run } = await openShop(false);
  const line = `echo '[vite]: Rollup failed to resolve import "@inn/walls" from "a.ts".' >&2; exit 1`;
  expect(await run(line)).toMatchObject({
    value: { cageLimit: expect.stringMatching(/once it is built and the user has run the install/) },
  });
});

test('an install that finds no package without a network is no proof that there is none', async () => {
  const { run, at } = await openShop(false);
  const said = 'ERROR: Could not find a version that satisfies the requirement x (from versions: none)';
  writeFileSync(at('pip'), `#!/bin/sh\necho '${said}' >&2\nexit 1\n`, { mode: 0o755 });
  expect(await run('node -e 1 && ./pip install x')).toMatchObject({
    value: { cageLimit: expect.stringContaining('no fault of the package') },
  });
});
