import type { AccountCalls } from './account.ts';
import type { ChatsCalls } from './chats.ts';
import type { ComposerCalls } from './composer.ts';
import type { DesignCalls } from './design.ts';
import type { FeedCalls } from './feed.ts';
import type { FilesCalls } from './files.ts';
import type { FirstRunCalls } from './first-run.ts';
import type { GitCalls } from './git.ts';
import type { PermissionsCalls } from './permissions.ts';
import type { PlanCalls } from './plan.ts';
import type { SendCalls } from './send.ts';
import type { SettingsCalls } from './settings.ts';
import type { StudioCalls } from './studio.ts';
import type { TurnsCalls } from './turns.ts';
import type { VoiceCalls } from './voice.ts';

/** One line for each room that offers something. */
export type Calls = AccountCalls &
  ChatsCalls &
  ComposerCalls &
  DesignCalls &
  FeedCalls &
  FilesCalls &
  FirstRunCalls &
  GitCalls &
  PermissionsCalls &
  PlanCalls &
  SendCalls &
  SettingsCalls &
  StudioCalls &
  TurnsCalls &
  VoiceCalls;

/**
 * What one room needs of another that stands above it or beside it. All of it is there once the rooms have started;
 * a `start...()` itself may call only the rooms that start before it.
 */
export const calls = {} as Readonly<Calls>;

/** Each room fills in its own entries, in its `start...()`. A room that loads late offers functions that load it. */
export function offer(entries: Partial<Calls>): void {
  const taken = Object.keys(entries).filter((name) => Object.hasOwn(calls, name));
  if (taken.length > 0) throw new Error(`Offered a second time: ${taken.join(', ')}`);
  Object.assign(calls, entries);
}
