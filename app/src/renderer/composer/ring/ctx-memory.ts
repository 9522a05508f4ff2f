// What the rings remember over a restart: how large each model's memory is, and how full each chat was.
import { recordOf, textOf } from '../../../shared/values.ts';
import { readStored, readStoredRecord, writeStored } from '../../base/stored.ts';
import { runsOnCodex } from '../../state/agents.ts';
import type { Chat, ContextUsage } from '../../state/windows.ts';

const CTX_WINDOW_KEY = 'ctx:window:';
const CTX_USAGE_KEY = 'ctx:usage';
/**
 * How many chats keep their fill; rows beyond that fall off the front of the record.
 */
const THREADS_MAX = 200;

/**
 * Turns away NaN, fractions, negative numbers and strings, since stored values may hold anything.
 */
const isCount = (value: unknown): value is number => Number.isSafeInteger(value) && (value as number) >= 0;

/**
 * For 'claude' and 'full:x' this gives 'ctx:window:claude:full:x'; without a model key it ends
 * after the agent.
 */
const windowKey = (agent: string, modelKey: string): string =>
  CTX_WINDOW_KEY + agent + (modelKey && `:${modelKey}`);

export function rememberCtxWindow(agent: string, window: number, modelKey = ''): void {
  if (agent && window > 0) writeStored(windowKey(agent, modelKey), String(Math.round(window)));
}

export function knownCtxWindow(agent: string, modelKey = ''): number {
  const window = Number(readStored(windowKey(agent, modelKey)));
  // 0 stands for an unknown size, also when the stored text is no whole number.
  return isCount(window) ? window : 0;
}

/** Under which name a chat's fill is kept; empty while its engine has no memory of it. */
export function threadKeyOf(agent: string, chat: Chat | null | undefined): string {
  if (agent === 'claude') return chat?.sessionId ? `claude:${chat.sessionId}` : '';
  // The thread id stands alone here, without the agent in front; compactCodex writes under the
  // same bare id.
  if (runsOnCodex(agent)) return chat?.threadId ?? '';
  return chat ? `${agent}:${chat.id}` : '';
}

export function rememberThreadUsage(key: string, { used, window, model = '', estimate }: ContextUsage): void {
  if (!key || !isCount(used) || !isCount(window) || window === 0) return;
  // The old row is taken out first, so the key returns at the end as the newest. With 200 others
  // there are 201 rows, and the slice drops the first.
  const others = Object.entries(readStoredRecord(CTX_USAGE_KEY)).filter(([other]) => other !== key);
  const rows = [...others, [key, { used, window, model, estimate: Boolean(estimate) }]];
  writeStored(CTX_USAGE_KEY, JSON.stringify(Object.fromEntries(rows.slice(-THREADS_MAX))));
}

export function knownThreadUsage(key: string): ContextUsage | undefined {
  const { used, window, model, estimate } = recordOf(readStoredRecord(CTX_USAGE_KEY)[key]);
  // The same conditions as at the writing, so a damaged row counts as never measured.
  if (!isCount(used) || !isCount(window) || window === 0) return undefined;
  return { used, window, model: textOf(model), estimate: estimate === true };
}
