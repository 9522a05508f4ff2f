/*
 * Sets up one agent turn for tests: a temporary data folder with a permission policy, an enabled
 * project, a ready task and a scripted person who answers permission cards. The returned parts
 * share state: a change to `intent` shows in the next task read and the next prepared action,
 * cards and progress collect in `person`, and operations and outcomes in `journal`.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { vi } from 'vitest';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import type { PermMode } from '../../../../shared/channels/access.ts';
import type { FilesWritten, PermissionCard } from '../../../../shared/channels/permissions.ts';
import { hash } from '../../../core/task-values.ts';
import * as permPolicy from '../../access/perm-policy.ts';
import type { ActionPort } from '../../actions/controlled-executor.ts';
import { createControlledFileActions, fileAccessForTurn } from '../../actions/controlled-file-actions.ts';
import { readControlDeliverySummary } from '../../control/control-delivery-runtime.ts';
import * as edits from '../../edits/provider-edits.ts';
import { enabledProject } from '../../evidence/project/testing/enabled-project.ts';
import { createReadMap } from '../../evidence/reads/agent-read-map.ts';
import { createTurnSteps } from '../../evidence/turn/turn-steps.ts';
import * as permissions from '../../permissions/permissions.ts';
import { currentIntent } from './intent.ts';

export const YES = { decision: 'allow' };
/**
 * It has no `commandTool`, so `holdUntaskedRun` holds nothing under it, although `approval` is
 * NONE.
 */
export const NO_TASK = {
  taskId: null,
  contractHash: null,
  ready: false,
  phase: null,
  approval: 'NONE',
  commandRoute: false,
  scope: null,
} as const;
/**
 * Undefined while nothing has been recorded.
 */
export const lastRecord = () => readControlDeliverySummary().records.at(-1);

/** The person at the real permission centre. `answer` may change the world before it answers. */
function openWindow() {
  const listeners = new Map<string, (event: { sender: unknown }, ...sent: never[]) => unknown>();
  // Handlers and listeners land in one map by channel, so a second registration of a channel
  // replaces the first.
  const on = listeners.set.bind(listeners);
  permissions.register({ handle: on, on, validateSender: () => true }, {});
  const person = {
    cards: [] as PermissionCard[],
    // Its fields are spread over the default reply, so a test can also return another `permId` or
    // `reviewShown`. A promise is awaited, and no reply is sent until it settles.
    answer: (_card: PermissionCard): object | Promise<object> => YES,
    /** Reads what happens to one of the many files of a card. */
    open: async ({ permId }: PermissionCard, place: number) =>
      listeners.get('perm:change')?.({ sender: wc }, permId as never, place as never),
    /** What the person reads of a change to many files. */
    progress: [] as FilesWritten[],
  };
  // Replies carry this same object as their `sender`. They wait for a microtask, so `send` has
  // returned before an answer arrives.
  const wc = {
    isDestroyed: () => false,
    send(channel: string, told: PermissionCard | FilesWritten) {
      if ('total' in told) person.progress.push(told);
      if (channel !== 'perm:request') return;
      const card = told as PermissionCard;
      person.cards.push(card);
      queueMicrotask(async () => {
        const answer = { permId: card.permId, reviewShown: true, ...(await person.answer(card)) };
        listeners.get('perm:reply')?.({ sender: wc }, answer as never);
      });
    },
  };
  return { person, wc };
}

/** A turn of Claude under a confirmed task over one enabled project, in front of the real guards. */
export function openTurn(tree: Record<string, string>, mode: PermMode = 'edits') {
  const data = tempFolder();
  vi.stubEnv('VARNOLT_USER_DATA', data);
  writeFileSync(join(data, 'perm-policy.json'), JSON.stringify({ policy: { claude: mode } }));
  permPolicy.init({});
  edits.init({ getBackupDir: () => join(data, 'edit-backups') });
  const project = enabledProject(tree);
  const { person, wc } = openWindow();
  const intent = currentIntent(project.root);
  const journal: string[] = [];
  const actions: ActionPort = {
    // Looks at `intent` when called: once a test sets `ready` to false, no further action gets an
    // identity.
    prepare: (actionRef, kind, call) =>
      intent.ready
        ? {
            taskId: 'task',
            contractHash: intent.contractHash,
            sourceId: 'message',
            engineId: 'claude',
            actionRef,
            kind,
            inputHash: hash(call),
          }
        : null,
    // `push` returns the new length, so this notes the operation and answers true in one go.
    beginPrepared: (_identity, { operation }) => journal.push(operation) > 0,
    finish: (_actionRef, outcome) => journal.push(outcome) > 0,
    markIncomplete() {},
  };
  const stop = new AbortController();
  const readMap = createReadMap();
  const text = (name: string) => readFileSync(project.at(name), 'utf8');
  const asker = {
    providerId: 'claude',
    userText: 'Fix the greeting.',
    // A fresh copy per read: an intent read earlier keeps its top-level values when a test changes
    // `intent`, but the `scope` object stays shared.
    readTaskIntent: () => ({ ...intent }),
    readMap,
  };
  const live = { actions, isAlive: () => true, signal: stop.signal };
  const address = { permissionAgent: 'claude', principal: 'claude', wc, instanceId: 'claude-1' };
  const access = fileAccessForTurn({ ...asker, ...address, canWrite: () => true });
  return {
    ...{ ...project, data, text, person, intent, journal, stop, readMap, live, address, access },
    fields: { ...asker, requestId: 'request', steps: createTurnSteps() },
    files: createControlledFileActions({ ...asker, ...live, ...access }),
    // Notes the whole present text of the files as read, straight in the map and without a card.
    // After a file changes on disk, the map still has the older text until this is called again.
    read(...names: string[]) {
      for (const name of names) readMap.noteReadOutput(project.at(name), text(name));
    },
  };
}
