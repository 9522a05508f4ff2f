import { t } from '../base/i18n.ts';
import { codexInstances } from '../state/windows.ts';
import { colOfInstance, feedOf } from '../windows/lookups.ts';
import { addSysNote } from '../windows/sys-note.ts';

/** Most stops are confirmed sooner: a note on each would only flicker. */
const STOP_WAIT_NOTE_MS = 1500;
const STOP_WAIT_CHECK_MS = 1000;
/** Longer than the main process waits for the engine. */
const STOP_WAIT_WATCH_MS = 120_000;

interface StopWait {
  readonly timers: number[];
  note?: HTMLElement;
  waited: number;
}

const stopWaits = new Map<string, StopWait>();

/** The one owner of `stopping`: between a stop and the engine's own end of the turn no new one may start. */
export function setCodexStopping(instanceId: string, stopping: boolean): void {
  endWait(instanceId);
  const inst = codexInstances.get(instanceId);
  if (!inst) return;
  inst.stopping = stopping;
  const feed = feedOf(colOfInstance(instanceId));
  if (!stopping || !feed) return;

  const wait: StopWait = { timers: [], waited: 0 };
  stopWaits.set(instanceId, wait);
  const showNote = () => {
    if (inst.stopping) wait.note = addSysNote(feed, t('stop.stopping'));
  };
  const check = () => {
    wait.waited += STOP_WAIT_CHECK_MS;
    // The end of a compaction clears the mark by itself.
    if (!inst.stopping) endWait(instanceId);
    else if (wait.waited >= STOP_WAIT_WATCH_MS) stopTimers(wait);
  };
  wait.timers.push(
    window.setTimeout(showNote, STOP_WAIT_NOTE_MS),
    window.setInterval(check, STOP_WAIT_CHECK_MS),
  );
}

function endWait(instanceId: string): void {
  const wait = stopWaits.get(instanceId);
  if (!wait) return;
  stopTimers(wait);
  wait.note?.remove();
  stopWaits.delete(instanceId);
}

function stopTimers({ timers }: StopWait): void {
  for (const timer of timers) window.clearTimeout(timer);
}

/** The engine never confirmed the stop: the person sees that the window is free, and why. */
export function noteStopUnconfirmed(instanceId: string): void {
  const feed = feedOf(colOfInstance(instanceId));
  if (feed) addSysNote(feed, t('stop.terminalTimeout'));
}
