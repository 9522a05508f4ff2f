import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { installRealCodex, realCodexMayRun } from '../../../../test/doubles/codex-program.ts';
import { type CodexService, startCodexService } from '../../../../test/doubles/codex-service.ts';
import { engineOn, type TestEngine } from './codex-fixture.ts';
import { launchCodexServer } from './codex-launch.ts';

let home: string;
let service: CodexService;
let engine: TestEngine;
const before = { HOME: process.env.HOME, VARNOLT_USER_DATA: process.env.VARNOLT_USER_DATA };

beforeAll(async () => {
  home = mkdtempSync(join(tmpdir(), 'varnolt-codex-'));
  process.env.HOME = home;
  process.env.VARNOLT_USER_DATA = join(home, 'data');
  service = await startCodexService();
  installRealCodex(home, service.url);
  const codexHome = join(home, 'data/codex-home-codex');
  mkdirSync(codexHome, { recursive: true });
  writeFileSync(join(codexHome, 'auth.json'), JSON.stringify({ tokens: { account_id: 'person-1' } }));
});
afterEach(() => engine.killAppServer());
afterAll(() => {
  service.close();
  Object.assign(process.env, before);
  rmSync(home, { recursive: true, force: true });
});

test.skipIf(!realCodexMayRun())('a text turn streams, ends once and is reported once', async () => {
  engine = engineOn(launchCodexServer);
  const turn = engine.start('say hello');
  expect(await turn.started).toEqual({ ok: true });
  await turn.over;
  expect(turn.shown()).toBe('Hello from the double.');
  expect(turn.terminals()).toMatchObject([{ type: 'done', threadId: turn.threadId() }]);
  expect(turn.queue()).toEqual(['confirmed', 'ended', 'closed']);
  expect(turn.report()).toMatchObject({ clean: true, answer: 'Hello from the double.' });
});
