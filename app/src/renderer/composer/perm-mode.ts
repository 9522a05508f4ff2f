import type { PermMode } from '../../shared/channels/access.ts';
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import { flashStatus } from '../base/toast.ts';
import { wakeQueues } from '../send/wake-queues.ts';
import { hasQueue } from '../state/agents.ts';
import { openWindowsOf } from '../windows/lookups.ts';
import { repaintModelChip } from './model-menu.ts';

const modes = new Map<string, PermMode>();

/** The mode the main process last told; an agent not yet asked about counts as the strict one. */
export const getPerm = (agent: string): PermMode => modes.get(agent) ?? 'ask';

function setPermCache(agent: string, mode: PermMode): void {
  if (getPerm(agent) === mode) return;
  modes.set(agent, mode);
  for (const { dataset } of openWindowsOf(agent)) repaintModelChip(dataset.instanceId ?? '');
}

export async function loadPermCache(agents: readonly string[] = ['claude', 'codex']): Promise<void> {
  for (const agent of agents) {
    try {
      const { ok, value } = await sundrel().permGet(agent);
      if (ok && value) setPermCache(agent, value);
    } catch {}
  }
}

/** The main process decides, and asks the person before it weakens anything. */
export async function requestPermChange(agent: string, value: PermMode): Promise<void> {
  try {
    const answer = await sundrel().permSet({ agent, value });
    if (answer.value) setPermCache(agent, answer.value);
    if (answer.error) flashStatus(t('perm.notStored', { err: answer.error }));
    // A message goes only under the mode it was written for.
    if (hasQueue(agent)) wakeQueues(agent);
  } catch {
    flashStatus(t('perm.notStored', { err: t('err.noAppResponse') }));
  }
}
