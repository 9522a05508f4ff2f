// The classes of actions that the person allowed in a window until its answer ends. Nothing of it is stored.
import type { ActionClass } from '../../shared/perm-phrase.ts';
import { chatIdOfWindow } from '../state/windows.ts';
import { colOfInstance } from '../windows/lookups.ts';

/**
 * Column, chat and busy state are a snapshot from the first allowed class; a difference in one of
 * them ends the run.
 */
interface PermRun {
  readonly classes: Set<ActionClass>;
  readonly col: HTMLElement;
  readonly chatId: string | null;
  readonly busy: boolean;
  readonly watcher: MutationObserver;
}

/**
 * Keyed by instance id. Entries leave through permRunClear, which also disconnects the observer.
 */
const permRuns = new Map<string, PermRun>();
/**
 * Whole class names are compared, and a null oldValue counts as not busy.
 */
const isBusy = (classNames: string | null) => (classNames ?? '').split(' ').includes('is-busy');

function permRunClear(instanceId: string): void {
  permRuns.get(instanceId)?.watcher.disconnect();
  permRuns.delete(instanceId);
}

/** Also by the earlier marks: one turn may end and the next begin before anybody looks. */
const hasTurnChanged = ({ col, busy }: PermRun, changes: readonly MutationRecord[]) =>
  [col.className, ...changes.map(({ oldValue }) => oldValue)].some((names) => isBusy(names) !== busy);

function permRunOf(instanceId: string): PermRun | undefined {
  // Sweeps out runs of detached columns for every instance, not just the one asked about.
  for (const [id, { col }] of permRuns) if (!col.isConnected) permRunClear(id);
  const run = permRuns.get(instanceId);
  if (!run) return undefined;
  const isSame = run.col === colOfInstance(instanceId) && run.chatId === chatIdOfWindow(run.col);
  // The observer reports in a microtask, so changes from the current task may still be queued. If
  // a busy column went idle and busy again, className matches, but the second record's oldValue
  // lacks "is-busy", and the run ends.
  if (isSame && !hasTurnChanged(run, run.watcher.takeRecords())) return run;
  permRunClear(instanceId);
  return undefined;
}

export const isAllowedByClass = (instanceId: string, actionClass: ActionClass | ''): boolean =>
  permRunOf(instanceId)?.classes.has(actionClass as ActionClass) === true;

/**
 * Without a column nothing is remembered.
 */
export function permRunRemember(instanceId: string, actionClass: ActionClass): void {
  const col = colOfInstance(instanceId);
  if (col) (permRunOf(instanceId) ?? begin(instanceId, col)).classes.add(actionClass);
}

function begin(instanceId: string, col: HTMLElement): PermRun {
  const watcher = new MutationObserver((changes) => {
    if (hasTurnChanged(run, changes)) permRunClear(instanceId);
  });
  // The callback above may name this constant early, since it can't fire before observe() below.
  const run: PermRun = {
    classes: new Set(),
    col,
    chatId: chatIdOfWindow(col),
    busy: isBusy(col.className),
    watcher,
  };
  watcher.observe(col, { attributes: true, attributeFilter: ['class'], attributeOldValue: true });
  permRuns.set(instanceId, run);
  return run;
}
