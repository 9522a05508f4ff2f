import type { Imported } from '../media/runs.ts';
import { accessBridge } from './access.ts';
import { accountBridge } from './account.ts';
import { adminBridge } from './admin.ts';
import { aiMoneyBridge } from './ai-money.ts';
import { answersBridge } from './answers.ts';
import { appBridge } from './app.ts';
import { brainBridge } from './brain.ts';
import { chatsBridge } from './chats.ts';
import { type CompactionRequest, claudeBridge } from './claude.ts';
import { codexBridge } from './codex.ts';
import { connectionsBridge } from './connections.ts';
import type { Bridge } from './contract.ts';
import { designBridge } from './design.ts';
import { detachBridge } from './detach.ts';
import { docsBridge } from './docs.ts';
import { enginesBridge } from './engines.ts';
import { exportBridge } from './export.ts';
import { feedbackBridge } from './feedback.ts';
import { type AttachmentRecord, type AttachOptions, filesBridge } from './files.ts';
import { gitBridge } from './git.ts';
import { guardsBridge } from './guards.ts';
import { mcpBridge } from './mcp.ts';
import { mediaBridge } from './media.ts';
import { memoryBridge } from './memory.ts';
import { outboxBridge } from './outbox.ts';
import { ownServerBridge } from './own-server.ts';
import { permissionsBridge } from './permissions.ts';
import { phoneBridge } from './phone.ts';
import { providersBridge } from './providers.ts';
import { readAloudBridge } from './read-aloud.ts';
import { settingsBridge } from './settings.ts';
import { soundBridge } from './sound.ts';
import { studioBridge } from './studio.ts';
import { terminalBridge } from './terminal.ts';
import { translateBridge } from './translate.ts';
import { treeMarksBridge } from './tree-marks.ts';
import { updatesBridge } from './updates.ts';
import { usageBridge } from './usage.ts';
import { videoBridge } from './video.ts';
import { voiceBridge } from './voice.ts';

/** Every method of `window.sundrel`, one file for each service area. Both preload scripts are made from it. */
export const bridge = {
  ...accessBridge,
  ...accountBridge,
  ...adminBridge,
  ...aiMoneyBridge,
  ...answersBridge,
  ...appBridge,
  ...brainBridge,
  ...chatsBridge,
  ...claudeBridge,
  ...codexBridge,
  ...connectionsBridge,
  ...designBridge,
  ...detachBridge,
  ...docsBridge,
  ...enginesBridge,
  ...exportBridge,
  ...feedbackBridge,
  ...filesBridge,
  ...gitBridge,
  ...guardsBridge,
  ...mediaBridge,
  ...mcpBridge,
  ...memoryBridge,
  ...outboxBridge,
  ...ownServerBridge,
  ...permissionsBridge,
  ...phoneBridge,
  ...providersBridge,
  ...readAloudBridge,
  ...settingsBridge,
  ...soundBridge,
  ...studioBridge,
  ...terminalBridge,
  ...translateBridge,
  ...treeMarksBridge,
  ...updatesBridge,
  ...usageBridge,
  ...videoBridge,
  ...voiceBridge,
};

/** What the page passes differs from what crosses: it has the dropped files, the bridge finds their paths. */
interface Shaped {
  attachDropped(files: ArrayLike<object>, options?: AttachOptions): Promise<readonly AttachmentRecord[]>;
  projectFromDrop(files: ArrayLike<object>): Promise<string | null>;
  mediaImport(dir: string, files?: ArrayLike<object | string>): Promise<Imported>;
  soundImport(dir: string, files?: ArrayLike<object | string>, name?: string): Promise<Imported>;
  videoImport(
    dir: string,
    files: ArrayLike<object | string>,
    name?: string,
    toFilm?: boolean,
  ): Promise<Imported>;
  ollamaPull(id: string, model: string, serverUrl?: string | null): void;
  compactClaude(id: CompactionRequest['id'], options: CompactionRequest['opts']): void;
}

export type Sundrel = Omit<Bridge<typeof bridge>, keyof Shaped> & Shaped;
