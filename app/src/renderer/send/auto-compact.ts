import { t } from '../base/i18n.ts';
import { providerHistoryCompactable } from '../chats/provider-history.ts';
import { runsOnCodex } from '../state/agents.ts';
import { calls } from '../state/calls/index.ts';
import { codexInstances } from '../state/windows.ts';
import { colOfInstance, feedOf } from '../windows/lookups.ts';
import { addSysNote } from '../windows/sys-note.ts';

const DUE_FROM = 0.5;
/** Below this a compaction has helped, and the next one may come by itself again. */
const ARMED_BELOW = 0.4;
const FAILURES_MAX = 2;

interface Readiness {
  readonly frac: number;
  readonly live: boolean;
  readonly busy: boolean;
  readonly hasSession: boolean;
  readonly armed: boolean;
}

const shouldAutoCompact = ({ frac, live, busy, hasSession, armed }: Readiness): boolean =>
  frac >= DUE_FROM && !live && !busy && hasSession && armed;

export const rearmAutoCompact = (frac: number, armed: boolean): boolean => armed || frac < ARMED_BELOW;

/** The engine makes room in the chat by itself. */
const nativeCompactAgent = (agent: string): boolean =>
  agent === 'claude' || agent === 'deepseek' || runsOnCodex(agent);

/** A clean answer left the window free: a chat that is half full is compacted now, not in the way of a question. */
export async function autoCompactXOnIdle(instanceId: string): Promise<void> {
  const col = colOfInstance(instanceId);
  const inst = codexInstances.get(instanceId);
  const feed = feedOf(col);
  if (!inst || !feed || nativeCompactAgent(col?.dataset.agent ?? '')) return;
  const { lastCtxFrac: frac = Number.NaN, busy, autoCompactArmed: armed = true } = inst;
  const hasSession = providerHistoryCompactable(inst);
  if (!shouldAutoCompact({ frac, live: false, busy, hasSession, armed })) return;
  inst.autoCompactArmed = false;
  addSysNote(feed, t('compact.autoStart', { pct: Math.round(frac * 100) }));
  const done = await Promise.resolve(calls.compactChatContext(instanceId)).catch(() => false);
  inst.autoCompactFailures = done ? 0 : (inst.autoCompactFailures ?? 0) + 1;
  if (!done && inst.autoCompactFailures < FAILURES_MAX) inst.autoCompactArmed = true;
}
