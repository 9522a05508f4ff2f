// The open chats that the bot may address. The address is the workspace's own chat id, which a chat has from its first second.
import type { OutboxAgent } from '../../../shared/outbox-events.ts';
import { orElse } from '../../core/attempt.ts';
import type { getChatMeta } from '../chats/chat-store/index.ts';
import { maskedTitle } from '../phone/masked.ts';
import { isOneOf, WRITABLE_AGENT_IDS } from '../phone/ovrel-remote-protocol.ts';
import type { ColumnRow } from '../phone/ovrel-wire.ts';

interface BridgeRoute {
  readonly agent: OutboxAgent;
  readonly sessionId: string;
  readonly chatId: string;
  readonly instanceId: string;
  readonly cwd: string;
  readonly title: string;
  /** For reading logs; it never takes part in addressing. */
  readonly nativeSessionId: string;
}

type Log = (line: string) => void;

const APP_PREFIX = 'app-';
// The bot would lose an address outside these bounds without a word.
const ADDRESS_MIN = 8;
const ADDRESS_MAX = 200;
const TITLE_MAX = 60;

function addressOf(chatId: string): string {
  const address = APP_PREFIX + chatId;
  return address.length >= ADDRESS_MIN && address.length <= ADDRESS_MAX ? address : '';
}

export function addressOrSay(chatId: string, log?: Log): string {
  const address = addressOf(chatId);
  if (!address) log?.(`адрес чата не попадает в мерку бота: ${chatId} (${ADDRESS_MIN}–${ADDRESS_MAX})`);
  return address;
}

const nativeSession = (agent: string, meta: ReturnType<typeof getChatMeta>): string =>
  (agent === 'codex' ? meta?.threadId : meta?.sessionId) ?? '';

export function buildRoutes(
  watchers: readonly ColumnRow[],
  chatStore: { getChatMeta: typeof getChatMeta },
  firstProject: string,
  log?: Log,
): BridgeRoute[] {
  return watchers.flatMap(({ agent, chatId, instanceId }) => {
    if (!isOneOf(WRITABLE_AGENT_IDS, agent) || !instanceId) {
      log?.('чат пропущен: у него нет помощника, номера чата или номера окна');
      return [];
    }
    const sessionId = addressOrSay(chatId, log);
    if (!sessionId) return [];
    const meta = orElse(() => chatStore.getChatMeta(agent, chatId), undefined);
    const title = maskedTitle(meta, TITLE_MAX);
    const cwd = meta?.project || firstProject;
    return [
      { agent, sessionId, chatId, instanceId, cwd, title, nativeSessionId: nativeSession(agent, meta) },
    ];
  });
}
