// The one road from the phone into the workspace's work. The right to take it was proven by the gateway.
import { rmSync } from 'node:fs';
import { sha256Hex } from '../../../control-core/records/digests.ts';
import { PHONE_LABEL, type SentAttachment } from '../../../shared/channels/outbox.ts';
import { voiceDefaultLang } from '../../../shared/voice/languages.ts';
import { attempt } from '../../core/attempt.ts';
import { uiLang } from '../../core/i18n.ts';
import type * as liveTurns from '../chats/live-turns.ts';
import type { FitPicture } from '../files/index.ts';
import type * as outbox from '../outbox/outbox.ts';
import { maskedMessage } from './masked.ts';
import { createNewChatTask, type NewChatDeps } from './new-chat.ts';
import type { StopRequest } from './ovrel-remote.ts';
import type { Blobs } from './ovrel-remote-blobs.ts';
import {
  isChatId,
  isOneOf,
  type RemoteReply,
  refuse,
  WRITABLE_AGENT_IDS,
  type WritableAgent,
} from './ovrel-remote-protocol.ts';
import type { PhoneTask, TaskAnswer } from './ovrel-remote-requests.ts';
import { takeOver, uploadSaver } from './phone-attachments.ts';

/** The local speech server. */
export interface Speech {
  available(): boolean;
  trimTrailingSilence(samples: Float32Array): Float32Array;
  transcribe(samples: Float32Array, language: string): Promise<unknown>;
}

export interface TasksDeps extends NewChatDeps {
  readonly outbox: Pick<typeof outbox, 'submit' | 'remotePayload' | 'cancelChat' | 'clientRequestIdOf'>;
  readonly liveTurns: Pick<typeof liveTurns, 'liveAddress' | 'chatOfLiveInstance' | 'hasLive'>;
  /** Each engine's stop of a column: whether anything ran there. */
  readonly stops: Readonly<Record<WritableAgent, (instanceId: string) => boolean>>;
  readonly speech?: Speech;
  /** Whether a message only says yes to a card, which alone can take it. */
  refuseYes(chat: { readonly agent: string; readonly chatId: string }, words: string): boolean;
  ensureUploadsDir(): string;
  readonly fitPicture: FitPicture;
  log(line: string): void;
}

export function createOvrelTasks(deps: TasksDeps) {
  const { outbox, liveTurns, openTabs, speech } = deps;
  let blobs: Pick<Blobs, 'pathOf'> | undefined;

  /** Where the chat's turn runs. Its tab serves for a turn that is still starting, unless another chat's turn runs there. */
  function columnToStop(agent: string, chatId: string): string | undefined {
    const running = liveTurns.liveAddress(agent, chatId)?.instanceId;
    if (running) return running;
    const shown = openTabs.columnOf(agent, chatId)?.instanceId;
    return shown && [chatId, ''].includes(liveTurns.chatOfLiveInstance(agent, shown)) ? shown : undefined;
  }

  return {
    startTask({ deviceId, agent, chatId, text, key, attachments }: PhoneTask): TaskAnswer {
      const column = openTabs.columnOf(agent, chatId);
      if (!column) return { ok: false, error: 'chat-not-open' };
      if (attachments.length === 0 && deps.refuseYes(column, text))
        return { ok: false, error: 'answer-card' };
      const atts: SentAttachment[] = [];
      for (const attachment of attachments) {
        const taken = takeOver(attachment, (ref) => blobs?.pathOf(deviceId, ref) ?? null);
        if (typeof taken === 'string') return { ok: false, error: taken };
        atts.push(taken);
      }
      // The workspace may have died before the phone heard that the task was taken: the queue knows it by this name.
      // A phone that was restarted, too, may give a new task an old key.
      const label = sha256Hex(JSON.stringify([key, agent, chatId, text]));
      const answer = outbox.submit(PHONE_LABEL + label, outbox.remotePayload(column, text, atts));
      if (!answer.ok) return answer;
      // A text went along itself: nobody needs its file any more.
      for (const [at, { ref = '' }] of attachments.entries()) {
        const path = atts[at]?.kind === 'text' && blobs?.pathOf(deviceId, ref);
        if (path) attempt('[ovrel] removing a text that was sent', () => rmSync(path, { force: true }));
      }
      return { ok: true };
    },

    /** Catches its own errors: the gateway would report a throw as success. */
    stopTask({ agent, chatId }: StopRequest): RemoteReply {
      if (!isOneOf(WRITABLE_AGENT_IDS, agent)) return refuse('agent-not-writable');
      if (!isChatId(chatId)) return refuse('bad-chat');
      try {
        // First, or the end of the turn would start the next waiting message.
        const canceled = outbox.cancelChat(agent, chatId, 'stopped');
        const column = columnToStop(agent, chatId);
        const stopped = column !== undefined && deps.stops[agent](column);
        return canceled.ok ? { ok: true, stopped } : { ...refuse(canceled.error), stopped };
      } catch (error) {
        deps.log(`[ovrel] остановка с телефона не удалась: ${maskedMessage(error)}`);
        return refuse('stop-failed');
      }
    },

    newChatTask: createNewChatTask(deps),

    /** Whether an answer to these questions is one that the phone waits for, also when it was asked before a restart. */
    wasFromPhone: (qids: readonly string[]): boolean =>
      qids.some((qid) => outbox.clientRequestIdOf(qid)?.startsWith(PHONE_LABEL)),

    useBlobs(store: Pick<Blobs, 'pathOf'>): void {
      blobs = store;
    },

    saveUpload: uploadSaver(deps.ensureUploadsDir, deps.fitPicture),

    async transcribeSpeech(samples: Float32Array): Promise<unknown> {
      if (!speech?.available()) throw new Error('whisper-server is not available');
      // On a silent tail the engine invents stock phrases.
      return speech.transcribe(speech.trimTrailingSilence(samples), voiceDefaultLang(uiLang()));
    },
  };
}
