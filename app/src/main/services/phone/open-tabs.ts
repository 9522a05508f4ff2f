// Which column shows which chat, mirrored from the queue's watchers. Of two columns with one chat the later wins.
import type { ColumnRow } from './ovrel-wire.ts';

export type OpenTabs = ReturnType<typeof createOpenTabs>;

const keyOf = (agent: string, chatId: string): string => `${agent}|${chatId}`;

export function createOpenTabs() {
  let tabs = new Map<string, ColumnRow>();
  return {
    /** Whether other chats are open than before; a change of column or mode is no news for the phone. */
    replace(rows: readonly ColumnRow[]): boolean {
      const before = tabs;
      const shown = rows.filter(({ agent, chatId }) => agent && chatId);
      tabs = new Map(shown.map((row) => [keyOf(row.agent, row.chatId), row]));
      return tabs.size !== before.size || [...tabs.keys()].some((key) => !before.has(key));
    },
    columnOf: (agent: string, chatId: string): ColumnRow | undefined => tabs.get(keyOf(agent, chatId)),
    chatIn: (agent: string, instanceId: string): string =>
      [...tabs.values()].find((row) => row.agent === agent && row.instanceId === instanceId)?.chatId ?? '',
  };
}
