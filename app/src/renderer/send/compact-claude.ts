import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import { flashStatus } from '../base/toast.ts';
import { isCompaction, nextReqId, pending } from '../state/turns.ts';
import { cInst } from '../state/windows.ts';
import { colOf, colOfInstance, feedOf } from '../windows/lookups.ts';
import { addSysNote } from '../windows/sys-note.ts';
import { setClaudeBusy } from './busy.ts';

/** Makes room in the memory of a Claude window's chat. Why it can't is said in the window. */
export function compactClaude(instanceId: string): void {
  const inst = cInst(instanceId);
  const feed = feedOf(colOfInstance(instanceId) ?? colOf('claude'));
  if (!feed) return;
  const { session, chat, cfg } = inst;
  if (!session) return void addSysNote(feed, t('compact.nothingEmpty'));
  // Until its first turn a branch points at the session it came from: that one would be compacted.
  if (chat?.forkPending) return void addSysNote(feed, t('branch.notYet'));
  if (inst.busy)
    return void flashStatus(t(isCompacting(inst.currentId) ? 'compact.compacting' : 'compact.busy'));
  if (!sundrel()?.compactClaude) return void addSysNote(feed, t('conn.claudeDown'));

  const id = nextReqId('r');
  const note = addSysNote(feed, t('compact.compacting'));
  inst.currentId = id;
  pending.set(id, { compact: true, note, history: feed, instanceId });
  setClaudeBusy(instanceId, true);
  const { model, effort } = cfg ?? {};
  sundrel().compactClaude(id, {
    sessionId: session,
    instanceId,
    ...(model && { model }),
    ...(effort && { effort }),
  });
}

function isCompacting(id: string | null): boolean {
  const turn = pending.get(id ?? '');
  return turn !== undefined && isCompaction(turn);
}
