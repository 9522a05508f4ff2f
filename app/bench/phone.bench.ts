/*
 * Times the snapshot a phone gets when 5000 chats are stored, beside listing the chats of all
 * agents. The chat files are written before the store is registered, and one chat is marked open
 * with a live turn. A test phone then pairs and unlocks, and its signed call goes straight to the
 * door in the timed runs.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import * as store from '../src/main/services/chats/chat-store/index.ts';
import { begin, hasLive } from '../src/main/services/chats/live-turns.ts';
import { createOpenTabs } from '../src/main/services/phone/open-tabs.ts';
import { createOvrelChats } from '../src/main/services/phone/ovrel-chats.ts';
import { createOvrelRemote } from '../src/main/services/phone/ovrel-remote.ts';
import { createPhone } from '../test/doubles/phone.ts';
import { figure, median } from './figure.ts';

const data = mkdtempSync(join(tmpdir(), 'phone-bench-'));
const getUserDataDir = () => data;
const folder = join(data, 'chats', 'claude');
mkdirSync(folder, { recursive: true });
// Times run from 1 to 5000, so no two chats are equally old and c4999 is the newest.
for (let n = 0; n < 5000; n += 1)
  writeFileSync(
    join(folder, `c${n}.jsonl`),
    `${JSON.stringify({ role: 'user', text: 'слово '.repeat(60), ts: n + 1 })}\n`,
  );
store.register(
  { handle() {}, on() {}, validateSender: () => true },
  { getUserDataDir, getMainWindow: () => null },
);

const tabs = createOpenTabs();
tabs.replace([{ agent: 'claude', chatId: 'c7', instanceId: 'claude-1', modeNow: {} }]);
begin('claude', 'turn', 'c7', 'claude-1');
const chats = createOvrelChats({
  codexAccount: () => '',
  store,
  projectPaths: () => [],
  isOpen: (agent, id) => !!tabs.columnOf(agent, id),
  isLive: hasLive,
});
const { phone: doors, desktop } = createOvrelRemote({ getUserDataDir, chats: chats.list });
/**
 * The relay looks up the door by the call's method and calls it in this process, with no network
 * between.
 */
const phone = createPhone({
  kept: {},
  relay: async (call) => doors[call.method as keyof typeof doors](call),
});
desktop.setSwitches({ remoteEnabled: true });
const shown = desktop.devices.beginPairing();
await phone.pair(shown.ok ? shown.code : '', '1234');
await phone.unlock('1234');
/**
 * Signed once and used again in all runs, so signing is not timed.
 */
const call = await phone.sign('phone-snapshot');
// One full trip through the phone shows that the snapshot carries 60 chats; an empty answer would
// make the figure worthless.
if ((await phone.call('phone-snapshot')).chats.length !== 60) throw new Error('The snapshot has no chats');

const listed = await median(30, () => store.AGENTS.map(store.listChats));
const snapshot = await median(30, () => doors['phone-snapshot'](call));
figure("a phone's snapshot of 5,000 chats, beside their listing", snapshot, listed);

rmSync(data, { recursive: true });
