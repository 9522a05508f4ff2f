// The record of one running turn, and how a turn talks to its window.
import { codexBridge } from '../../../../shared/channels/codex.ts';
import {
  type CodexStreamData,
  type ProviderUsage,
  STOP_MARK as STOPPED,
} from '../../../../shared/turn-events.ts';
import { orElse } from '../../../core/attempt.ts';
import { redactKnownSecret, redactSecrets } from '../../../core/safe/index.ts';
import type { PageHandle } from '../../../core/shell-types.ts';
import type { ChatProject } from '../../chats/chat-project.ts';
import type { UserSource } from '../../tasks/contract/task-contract.ts';
import type { Message } from '../chat-messages.ts';
import type { Capabilities, FileMode, ProviderRecord } from '../contract.ts';
import { addRoundUsage, type Bill, openaiUsageDone } from '../provider-net.ts';
import type { IdleWatch } from './idle-watch.ts';

type WithoutId<Event> = Event extends { readonly id: string } ? Omit<Event, 'id'> : never;
export type ProviderStreamEvent = WithoutId<CodexStreamData>;
/** True when the event went out to a live window. */
export type Send = (event: ProviderStreamEvent) => boolean;

export const STREAM_CHANNEL = codexBridge.onCodexStream.channel;
/** The window knows a stopped answer by exactly this text. */
export const STOP_MARK = `\n\n${STOPPED}`;

export interface ProviderTurn {
  readonly id: string;
  readonly providerId: string;
  readonly agent: string;
  readonly cfg: ProviderRecord;
  readonly key: string;
  readonly apiUrl: string;
  /** Ollama only: whether its server is this machine's usual one. */
  readonly loopbackDefault: boolean | undefined;
  readonly model: string;
  capabilities: Capabilities;
  readonly page: PageHandle;
  readonly instanceId: string;
  readonly chatId: string;
  readonly project: ChatProject;
  /** The message as the window sent it. */
  readonly prompt: string;
  readonly userSource: UserSource | undefined;
  readonly mode: FileMode;
  readonly isFullAccess: boolean;
  /** Given only under full access in the autonomous mode. */
  readonly readAnywhere: ((path: string) => boolean) | undefined;
  readonly signal: AbortSignal;
  readonly idle: IdleWatch;
  readonly send: Send;
  readonly retryDelays: readonly number[] | undefined;
  /** The system text, the history, the question, then what the rounds add. */
  readonly messages: Message[];
  readonly bill: Bill;
  /** The usage of the last request, in the chat protocol's form. */
  lastUsage?: unknown;
  /** The model that answers on this road, when it is not the window's. */
  paidModel?: string;
}

/** A failure that is already in the person's words. `status` and `body` are those of a refused request. */
export class TurnFailure extends Error {
  readonly status: number;
  readonly body: string;
  constructor(text: string, status = 0, body = '') {
    super(text);
    this.status = status;
    this.body = body;
  }
}

/** The key is missing or was refused. */
export class KeyFailure extends TurnFailure {}

export function usageOf({
  lastUsage,
  capabilities,
  bill,
  paidModel,
}: ProviderTurn): ProviderUsage | undefined {
  const usage = openaiUsageDone(lastUsage, capabilities.contextWindow, bill);
  return usage && paidModel ? { ...usage, model: paidModel } : usage;
}

/** Counts the turn's one request together with the provider's fee for its search. */
export function billSearch({ bill, lastUsage }: ProviderTurn): void {
  addRoundUsage(bill, lastUsage);
  bill.searches = 1;
}

/** The turn's own key may have a form that the masking doesn't know. */
export const masked = (text: string, key: string): string => redactSecrets(redactKnownSecret(text, key));

/** Masks what the person reads beside the answer, and sends nothing after `done`. */
export function senderOf(page: PageHandle, id: string, readKey: () => string): Send {
  let isOver = false;
  return (event) => {
    if (isOver) return false;
    isOver = event.type === 'done';
    const safe =
      event.type === 'tool'
        ? {
            label: masked(event.label, readKey()),
            ...(event.rewrites && { rewrites: masked(event.rewrites, readKey()) }),
          }
        : (event.type === 'note' || event.type === 'error') && { text: masked(event.text, readKey()) };
    return orElse(() => {
      if (page.isDestroyed()) return false;
      page.send(STREAM_CHANNEL, { id, ...event, ...safe });
      return true;
    }, false);
  };
}

/** Ends a turn that never began. */
export function refuseTurn(page: PageHandle, id: string, text: string): void {
  const send = senderOf(page, id, () => '');
  send({ type: 'error', text });
  send({ type: 'done' });
}
