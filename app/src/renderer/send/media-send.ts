/*
 * Takes a message from a media window and either puts it in line behind the running turn or asks
 * the provider for it at once. A turn is entered as pending and its window marked busy before the
 * usage is worked out; then the request leaves, unless the turn has gone stale meanwhile. The
 * options come from the media modes set at that moment. No chat or history goes along, so nothing
 * here outlives a reload.
 */
import type { ProviderAskOptions } from '../../shared/channels/providers.ts';
import { sundrel } from '../base/sundrel.ts';
import { buildSendUsageMeta } from '../limits/usage-rows.ts';
import { getElevenMode, getElevenMusicLen, getElevenVoice, getFalMode } from '../state/media-modes.ts';
import { codexPending, nextReqId, type PendingClaude } from '../state/turns.ts';
import { xInst } from '../state/windows.ts';
import { feedOf } from '../windows/lookups.ts';
import { newTurn } from '../windows/new-turn.ts';
import { addUserBubble } from '../windows/user-bubble.ts';
import { isSendBusy, setCodexBusy } from './busy.ts';
import { instFollowups, queueFollowup } from './follow-ups.ts';
import { cancelSendIfStale } from './stale-send.ts';
import { type Message, refuseSend, type SendOptions } from './submit.ts';

/** Asks for speech, music or a picture. These windows keep no chat: each message stands alone. */
export async function sendToMediaAgent(
  col: HTMLElement,
  message: Message,
  options?: SendOptions,
): Promise<void> {
  const { agent = '', instanceId = '' } = col.dataset;
  const feed = feedOf(col);
  if (!feed) return refuseSend(options);
  const { text } = message;
  // Read before the bubble is drawn and before this message marks the window busy itself; the
  // bubble and the branch below then agree.
  const queued = isSendBusy(col);
  const row = options?.skipBubble ? null : addUserBubble(feed, text, [], [], { queued });
  // With `chat: null` `queueFollowup` keeps the message in the window's memory and skips the
  // waiting store.
  if (queued) return queueFollowup(instanceId, { payload: message, row, chat: null });

  const id = nextReqId('p');
  const turn: PendingClaude = { ...newTurn(feed, instanceId, null), agent, task: text };
  // `append` moves a row that already stands in the feed, so what still waits ends up below the
  // turn that starts now.
  for (const { row: waiting } of instFollowups(instanceId)) if (waiting) feed.append(waiting);
  // Entered before the `await` below, so that a second message or a Stop in that gap already finds
  // a running turn.
  codexPending.set(id, turn);
  xInst(instanceId).currentId = id;
  setCodexBusy(instanceId, true);
  // Built once, so that the usage is worked out for the same options that are sent, even if a mode
  // is switched during the wait.
  const opts = optionsOf(agent);
  turn.usageMeta = await buildSendUsageMeta(agent, opts, text);
  if (cancelSendIfStale(col, agent, instanceId, id)) return;
  const alone = { chatId: '', history: [], attachments: [] };
  sundrel().providerAsk({ id, providerId: agent, prompt: text, instanceId, opts, ...alone });
}

/**
 * Any agent other than `fal` gets the speech and music options. In music mode a chosen voice is
 * ignored; in speech without a voice the options are an empty object.
 */
function optionsOf(agent: string): ProviderAskOptions {
  if (agent === 'fal') return { mode: getFalMode() };
  if (getElevenMode() === 'music') return { music: true, musicLengthMs: getElevenMusicLen() };
  const voice = getElevenVoice();
  return voice ? { voiceId: voice.id, voiceName: voice.name } : {};
}
