import { writeFileSync } from 'node:fs';
import { beforeAll, expect, onTestFinished, test } from 'vitest';
import { serve } from '../../../../test/loopback-service.ts';
import { openChat } from '../tasks/testing/turn.ts';
import { useRealWorker } from './testing/real-worker.ts';

beforeAll(useRealWorker);

/** Chat and service: a shop on this machine that notes each request. */
async function openShop() {
  const requests: string[] = [];
  const shop = await serve((request, response, body) => {
    requests.push(`${request.method} ${request.url} ${body}`.trim());
    response.end('open');
  });
  onTestFinished(shop.close);
  const chat = openChat('auto');
  writeFileSync(chat.at('README.md'), 'the plans');
  const { call } = chat.startTurn(undefined, { commandTools: true, commandNetwork: true });
  const run = (line: string) => call('command', { executable: 'sh', argv: ['-c', line], cwd: chat.root });
  return { ...chat, run, requests, site: shop.url };
}

test('what sends anything asks first, also by itself and with full access', async () => {
  const { run, requests, site, person } = await openShop();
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
  expect(await run(lines[1] ?? '')).toMatchObject({ ok: true });
  expect(requests).toEqual(['DELETE /orders']);
});

test('a program that names no request has no network, and a read from this machine needs no card', async () => {
  const { run, requests, site, person, at } = await openShop();
  writeFileSync(
    at('send.js'),
    `fetch('${site}', { method: 'POST', body: 'x' }).catch(() => process.exit(1));\n`,
  );
  const port = new URL(site).port;
  for (const line of [
    'node send.js',
    `bash -c 'cat README.md > /dev/tcp/127.0.0.1/${port}'`,
    `python3 -c "import socket; socket.create_connection(('127.0.0.1', ${port}))"`,
    `perl -MIO::Socket -e 'IO::Socket::INET->new("127.0.0.1:${port}") or exit 1'`,
  ])
    expect(await run(line), line).toMatchObject({ ok: false, value: { exitCode: expect.any(Number) } });
  const server = `require('http').createServer((_, answer) => answer.end('own')).listen(${port})`;
  const ownServer = `node -e "${server}" & curl -s --retry 9 --retry-connrefused -X POST ${site}; kill $!`;
  expect(await run(ownServer)).toMatchObject({ value: { stdout: 'own' } });
  expect(await run(`curl -s ${site}/health | head -n 3`)).toMatchObject({
    ok: true,
    value: { stdout: 'open' },
  });
  expect([requests, person.cards]).toEqual([['GET /health'], []]);
});
