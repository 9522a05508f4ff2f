import { randomBytes } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Table } from '../../../shared/channels/contract.ts';
import type { PageSetup } from '../../../shared/page-protocol.ts';
import { WORLD } from './contents.ts';
import { ORIGIN } from './origin.ts';
import type { Target } from './pipe.ts';

/** Puts the bridge into pages before any script of their own runs. */
export interface Injection {
  install(target: Target, key: string, bridge: boolean): Promise<void>;
  /** Gives the page that loads next fresh immediate answers. */
  refresh(target: Target, answer: (channel: string) => unknown): void;
}

export function createInjection(folder: string, table: Table, roadAddress: string): Injection {
  const handover = randomBytes(18).toString('hex');
  const read = (name: string) => readFileSync(join(folder, name), 'utf8');
  const scripts = { isolated: read('isolated.js'), page: read('page.js') };
  const immediate = Object.values(table).filter(({ kind }) => kind === 'now');
  const installed = new WeakMap<Target, Promise<{ identifier: string }>>();

  const source = (script: string, setup: Partial<PageSetup>) =>
    `globalThis.__setup = ${JSON.stringify({ handover, origin: ORIGIN, now: {}, ...setup })};${script}`;

  const addPageScript = (target: Target, now: PageSetup['now']) => {
    const added = target.session.send('Page.addScriptToEvaluateOnNewDocument', {
      source: source(scripts.page, { now }),
    });
    installed.set(target, added);
    return added;
  };

  return {
    async install(target, key, bridge) {
      const { send } = target.session;
      // Sent together: a page that still waits for its start answers none of these one by one.
      await Promise.all([
        send('Page.enable'),
        send('Runtime.enable'),
        send('Runtime.addBinding', { name: '__toShell', executionContextName: WORLD }),
        send('Page.addScriptToEvaluateOnNewDocument', {
          source: source(scripts.isolated, { bridge, road: { address: roadAddress, key } }),
          worldName: WORLD,
          // Another program that drives the browser may have let the page begin already.
          runImmediately: true,
        }),
        bridge && addPageScript(target, {}),
        send('Runtime.runIfWaitingForDebugger'),
      ]);
    },

    // Not awaited: the navigation follows on the same pipe.
    refresh(target, answer) {
      const old = installed.get(target);
      if (old === undefined || immediate.length === 0) return;
      const now = Object.fromEntries(
        immediate.map(({ channel }) => [channel, JSON.stringify(answer(channel) ?? null)]),
      );
      old
        .then((script) => target.session.send('Page.removeScriptToEvaluateOnNewDocument', script))
        .catch(() => undefined);
      addPageScript(target, now).catch(() => undefined);
    },
  };
}
