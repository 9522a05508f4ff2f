/*
 * Sets up a small project on disk, enables it and registers the access and guard modules with a
 * registry that merely remembers their handlers. Tests then change modes and guards through those
 * handlers, and build steps whose task intent they can vary.
 */
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import type { PermMode } from '../../../shared/channels/access.ts';
import type { GuardId } from '../../../shared/guard-ids.ts';
import * as policy from '../access/perm-policy.ts';
import { readDeliveryJournal } from '../control/control-delivery-journal.ts';
import * as guards from '../control/control-guards.ts';
import { configurePlaces } from '../files/index.ts';
import type { StepFields, TaskIntent } from './task-intent.ts';

/** An enabled project, and the person's settings in a data folder of their own. */
export function policyProject() {
  const root = tempFolder();
  const data = tempFolder();
  mkdirSync(join(root, 'src/private'), { recursive: true });
  writeFileSync(join(root, 'README.md'), '');
  symlinkSync('src', join(root, 'alias'));
  // A link to itself, for names that have no real path.
  symlinkSync('ring', join(root, 'ring'));
  configurePlaces({ getEnabledRoots: () => [root] });
  vi.stubEnv('VARNOLT_USER_DATA', data);

  const handlers = new Map<string, (event: never, ...args: never[]) => unknown>();
  // `set` is bound because it would lose its map when called as `handle`.
  const registry = { handle: handlers.set.bind(handlers), on() {}, validateSender: () => true };
  // Agrees to whatever is asked, so no change waits for a person.
  const confirmDangerous = async () => true;
  policy.init();
  policy.register(registry, { confirmDangerous });
  guards.register(registry, { getUserDataDir: () => data, confirmDangerous });
  // Takes the first handler whose channel matches. If none does, the call quietly gives undefined,
  // so a renamed channel shows only in a later expectation.
  const call = (channel: RegExp, ...args: unknown[]) =>
    [...handlers].find(([name]) => channel.test(name))?.[1]({ sender: {} } as never, ...(args as never[]));

  const at = (name: string) => join(root, name);
  const scope = {
    root,
    operations: ['edit_file', 'command'] as const,
    targets: ['src'],
    exclusions: ['src/private'],
  };
  return {
    root,
    at,
    scope,
    setMode: (agent: string, value: PermMode) => call(/^perm:set$/, { agent, value }),
    switchOff: (guardId: GuardId) => call(/guards/, 'set', { guardId, on: false }),
    /** A step that names these files, under a confirmed plan for `src` without `src/private`. */
    step: (names: string[] = [], intent: Partial<TaskIntent> = {}): StepFields => ({
      providerId: 'claude',
      requestId: root,
      stepTargets: names.map(at),
      // The given fields come last and replace these defaults.
      readTaskIntent: () => ({
        taskId: 't',
        ready: true,
        phase: 'ACTIVE',
        approval: 'CURRENT',
        commandRoute: true,
        commandNetwork: false,
        scope,
        cardScope: null,
        ...intent,
      }),
    }),
    // The steps above carry the root as their request id, which singles out this project's rows.
    rows: () => readDeliveryJournal(null).records.filter(({ requestId }) => requestId === root),
  };
}

/**
 * For steps whose intent can't be read: the reader throws instead of answering.
 */
export const BROKEN_READER: StepFields = {
  readTaskIntent() {
    throw new Error('The journal is not loaded');
  },
};
