import { event, invoke } from './contract.ts';
import type { Refusal } from './files.ts';

export interface VersionAnswer {
  readonly ok: true;
  readonly version: string;
  readonly builtAt?: string;
  readonly hash?: string;
}

export const settingsBridge = {
  appGetVersion: invoke<[], VersionAnswer | Refusal>('app:getVersion'),
  appAutostartGet: invoke<[], { ok: true; on: boolean } | Refusal>('app:autostart:get'),
  /** Answers what the system says afterwards, not what was asked for. */
  appAutostartSet: invoke<[on: boolean], { ok: true; on: boolean } | Refusal>('app:autostart:set'),
  schedulePhone: invoke<[reminders: unknown], { ok: true } | Refusal>('schedule:phone'),
  diskUsage: invoke<[], { ok: true; bytes: number } | Refusal>('app:diskUsage'),
  /** `isGone`: they are deleted, as a full disk's trash takes nothing. */
  clearCache: invoke<[], { ok: true; freed: number; isGone: boolean } | Refusal>('app:clearCache'),
  onUpdateAvailable: event<[news: { version: string }]>('update:available'),
};
