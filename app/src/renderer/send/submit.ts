import type { PlaceInTurn, SubmitAnswer, SubmitPayload } from '../../shared/channels/outbox.ts';
import type { ChatMessage } from '../../shared/chat-records.ts';
import type { ModeNow, OutboxAgent } from '../../shared/outbox-events.ts';
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import { flashStatus } from '../base/toast.ts';
import { buildBrainState } from '../brain/brain-selections.ts';
import { calls } from '../state/calls/index.ts';
import { isCompaction, nextReqId, type PendingClaude, pendingOf } from '../state/turns.ts';
import { type Attachment, cInst, instOf, knownInst, type OnEnd, type Quote } from '../state/windows.ts';
import { feedOf } from '../windows/lookups.ts';
import { addQuoteLines, addUserBubble } from '../windows/user-bubble.ts';
import { noteDamage } from './damage-note.ts';
import { messageEnds } from './message-end.ts';
import { nameChat } from './name-chat.ts';
import {
  cancelQueueTagOnRow,
  noteBackInField,
  removeFailureOf,
  waitingRows,
  whenUnsent,
} from './queue-row.ts';
import { writeUnsent } from './unsent-text.ts';
import { type WayBack, waysBack } from './way-back.ts';

export interface Message {
  /** The id for the question of a message that has waited. */
  readonly cid?: string;
  /** By which the queue knows it, when its sender has to know it again after a restart. */
  readonly requestId?: string;
  readonly text: string;
  readonly atts: readonly Attachment[];
  readonly quotes: readonly Quote[];
  readonly extraProfiles?: readonly string[];
  /** Of one that asks for nothing new: the question whose answer was cut off. */
  readonly goesOnWith?: ChatMessage | undefined;
  /** Quotes that have to be read first. The bubble doesn't wait for them. */
  readonly lateQuotes?: Promise<readonly Quote[]> | undefined;
  /** Told once, when the turn that took this very message has ended or the message was canceled. */
  readonly onEnd?: OnEnd;
}

export interface SendOptions {
  /** The message stands in the feed already. */
  readonly skipBubble?: boolean;
  /** The message never left: the queue did not take it, or the person pressed Stop or Remove while it waited. */
  readonly onRefused?: WayBack;
}

const REFUSED: Readonly<Record<string, string>> = {
  attNoSpace: 'queue.submitNoSpace',
  disk: 'queue.submitNoSpace',
  crashHold: 'main.errnet.hold',
  textTooLong: 'queue.submitTooLong',
};

/** The last send of each window: its next one waits for it, so that messages keep their order. */
const lastSends = new Map<string, Promise<void>>();

/** Hands a message to the queue. Its fate comes back as events. */
export async function submitToOutbox(
  col: HTMLElement,
  message: Message,
  options?: SendOptions,
): Promise<void> {
  const agent = col.dataset.agent as OutboxAgent;
  const instanceId = col.dataset.instanceId ?? '';
  const feed = feedOf(col);
  if (!feed) return refuseSend(options);
  const isClaude = agent === 'claude';
  const chat = isClaude ? calls.ensureClaudeChat(instanceId) : calls.ensureCodexChat(instanceId);

  const { text, atts, quotes, extraProfiles = [] } = message;
  const choice = isClaude
    ? calls.claudeSendChoice(instanceId, text, atts, quotes)
    : calls.codexSendChoice(instanceId, agent, text, atts, quotes);
  const modeNow = modeNowOf(agent, instanceId);
  const brainSel = buildBrainState(agent, extraProfiles);
  const requestId = message.requestId ?? nextReqId('m');
  const row = options?.skipBubble ? null : drawWaiting(agent, instanceId, feed, message);
  // An event about the message may arrive before the answer to the call.
  if (row) row.dataset.crid = requestId;
  whenUnsent(row, options?.onRefused);
  if (options?.onRefused) waysBack.set(requestId, options.onRefused);
  if (message.onEnd) messageEnds.set(requestId, message.onEnd);
  const place = row ? placeInTurn(agent, instanceId, row) : undefined;

  const handOver = async (): Promise<void> => {
    const late = (await message.lateQuotes?.catch(() => [])) ?? [];
    if (row) addQuoteLines(row, late);
    const isBranch = isClaude && Boolean(cInst(instanceId).justStopped || chat.forkPending);
    const answer = await submit(requestId, {
      agent,
      chatId: chat.id,
      project: chat.project,
      instanceId,
      place,
      text,
      quotes: [...quotes, ...late].map((quote) => quote.text).filter(Boolean),
      atts,
      extraProfiles,
      settings: { ...choice, ...modeNow, fork: isBranch },
      modeNow,
      brainSel,
    });
    if (!answer.ok) {
      messageEnds.delete(requestId);
      cancelQueueTagOnRow(row, REFUSED[answer.error] ?? 'queue.submitFailed');
      noteBackInField(row);
      options?.onRefused?.();
    } else {
      // After a crash in the next moment it would stand in its field again, too.
      writeUnsent();
      if (answer.damaged) noteDamage(feed);
      if (row) row.dataset.qid = answer.qid;
      nameChat(agent, chat, { text, attachments: atts });
      if (isClaude) cInst(instanceId).justStopped = false;
    }
  };
  const sent = (lastSends.get(instanceId) ?? Promise.resolve()).then(handOver);
  lastSends.set(instanceId, sent);
  await sent;
}

/** A message that has nowhere to go returns to its field, and the person is told. */
export function refuseSend(options: SendOptions | undefined): void {
  flashStatus(t('queue.submitFailed'));
  options?.onRefused?.();
}

/** What the window runs under, in the form the queue compares later. */
export function modeNowOf(agent: OutboxAgent, instanceId: string): ModeNow {
  const { cfg } = instOf(agent, instanceId);
  if (agent !== 'claude') return { ...(cfg?.sandbox && { sandbox: cfg.sandbox }), web: Boolean(cfg?.web) };
  return { ...(cfg?.mode && { mode: cfg.mode }), web: Boolean(cInst(instanceId).web) };
}

/** After a reload a window runs under what it ran under before: another one may have moved the defaults. */
export function takeModeBack(agent: OutboxAgent, instanceId: string, { web, ...level }: ModeNow): void {
  const isClaude = agent === 'claude';
  Object.assign(instOf(agent, instanceId).cfg ?? {}, level, !isClaude && { web });
  if (isClaude) cInst(instanceId).web = Boolean(web);
}

/** The window's live turn; a compaction is none. */
export function liveTurnOf(agent: string, instanceId: string): PendingClaude | null {
  const inst = knownInst(agent, instanceId);
  const turn = inst?.busy && inst.currentId ? pendingOf(agent).get(inst.currentId) : undefined;
  return turn && !isCompaction(turn) ? turn : null;
}

function drawWaiting(agent: string, instanceId: string, feed: HTMLElement, message: Message): HTMLElement {
  // Behind one that has to wait it waits, too.
  const appendTo = waitingRows(feed).length > 0 ? null : openLiveTurn(agent, instanceId);
  return addUserBubble(feed, message.text, message.atts, message.quotes, { queued: true, appendTo });
}

/** What came of the answer since is told below the message, also after a reload. */
function placeInTurn(agent: string, instanceId: string, row: HTMLElement): PlaceInTurn | undefined {
  const turn = liveTurnOf(agent, instanceId);
  const turnId = knownInst(agent, instanceId)?.currentId;
  return turnId && turn?.timelineEl.contains(row)
    ? { turnId, at: (turn.raw?.length ?? 0) - turn.liveRaw.length }
    : undefined;
}

/** The message has joined the window's live turn: it stands where the agent heard it. */
export function placeInLiveTurn(agent: string, instanceId: string, row: HTMLElement): void {
  const turn = row.closest('.bubble-row.bot') ? null : openLiveTurn(agent, instanceId);
  if (!turn) return;
  removeFailureOf(row);
  turn.append(row);
}

/** The place for a message in the live turn: what was said so far stays above it, later steps come below. */
function openLiveTurn(agent: string, instanceId: string): HTMLElement | null {
  const turn = liveTurnOf(agent, instanceId);
  if (!turn?.timelineEl.isConnected) return null;
  calls.openAnswer(turn);
  return turn.timelineEl;
}

async function submit(requestId: string, payload: SubmitPayload): Promise<SubmitAnswer> {
  try {
    return await sundrel().submitMessage(requestId, payload);
  } catch {
    return { ok: false, error: 'ipc' };
  }
}
