// The assembled remote over a real data folder, the real queue and the real permission centre, with the phone's double.

import { vi } from 'vitest';
import type { Line } from '../../../../../test/doubles/bot.ts';
import { createPhone } from '../../../../../test/doubles/phone.ts';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import { openRun } from '../../outbox/testing/outbox-run-fixture.ts';
import { createPermissions } from '../../permissions/permissions.ts';
import { type AppDeps, wire } from '../ovrel-app.ts';
import type { EnginePorts } from '../ovrel-status.ts';

export const PIN = '481516';
export const SECRET = `sk-ant-api03-${'aB3x'.repeat(20)}`;

export const silentEngines: EnginePorts = {
  claudeUsage: async () => null,
  codexLimits: async () => null,
  claudeConnected: () => false,
  codexConnected: async () => false,
  gptConnected: async () => false,
  keyConnected: () => false,
  busyAgents: () => [],
  agentIds: () => [],
};

export async function pairedPhone(more: Partial<AppDeps> = {}) {
  vi.resetModules();
  const dir = tempFolder();
  const run = await openRun(dir, {
    onEvent: (event) => app.outboxListener.onEvent(event),
    onWatchersChanged: (rows) => app.outboxListener.onWatchersChanged(rows),
  });
  const liveTurns = await import('../../chats/live-turns.ts');
  const clock = { now: 1_000_000 };
  const channels = new Map<string, (event: unknown, ...args: never[]) => unknown>();
  const listen = (channel: string, answer: (event: unknown, ...args: never[]) => unknown) =>
    void channels.set(channel, answer);
  const registry = { handle: listen, on: listen, validateSender: (event: unknown) => event !== 'foreign' };
  const toPage: [string, unknown][] = [];
  const page = {
    send: (channel: string, data: unknown) => void toPage.push([channel, data]),
    isDestroyed: () => false,
  };
  const permissions = createPermissions();
  const events: Line[] = [];
  const logs: string[] = [];
  const stopped: string[] = [];
  const stop = (instanceId: string) => stopped.push(instanceId) > 0;
  const deps: AppDeps = {
    ...{ registry, liveTurns, permissions, outbox: run.outbox, chatStore: run.chatStore },
    getPage: () => page,
    getUserDataDir: () => dir,
    getProjectPaths: () => ['/home/anna/shop/', '/', `/${'deep/'.repeat(90)}`],
    codexAccount: () => 'anna',
    ensureUploadsDir: () => run.uploads,
    fitPicture: async () => undefined,
    refuseYes: () => false,
    stops: { claude: stop, codex: stop },
    engines: silentEngines,
    pushEvent: (event) => events.push(event),
    log: (line) => logs.push(line),
    now: () => clock.now,
    ...more,
  };
  let app = wire(deps);
  permissions.register({ handle() {}, on() {}, validateSender: () => true }, app);
  const { desktop } = app.remote;
  desktop.setSwitches({ remoteEnabled: true });

  async function pair() {
    const road = { relay: (call: Line) => app.phoneCall(call), kept: {} };
    const phone = createPhone(road);
    const { deviceId } = await phone.pair((desktop.devices.beginPairing() as Line).code, PIN);
    await phone.unlock(PIN);
    return { phone, deviceId: deviceId as string };
  }

  return {
    /** The remote begins anew over the same queue. */
    restart(): void {
      app = wire(deps);
    },
    ...{ app, desktop, run, dir, clock, liveTurns, events, logs, stopped, toPage, pair, ...(await pair()) },
    fromPage: (channel: string, given?: unknown, sender: unknown = {}) =>
      channels.get(channel)?.(sender, given as never) as Line,
    ask: (detail: string, more = {}) =>
      permissions.request({
        wc: page,
        agent: 'claude',
        instanceId: 'w1',
        kind: 'command',
        label: 'Run',
        detail,
        ...more,
      }),
  };
}
