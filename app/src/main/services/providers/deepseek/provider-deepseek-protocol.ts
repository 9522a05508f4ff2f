// DeepSeek wants the reasoning of its tool steps back in later turns, and a window knows only what was shown. So the
// exact steps of each chat are kept here: in memory only, masked, and only while the visible chat still fits them.
import { isRecord } from '../../../../shared/values.ts';
import { dropOldest } from '../../../core/drop-oldest.ts';
import { redactSecrets } from '../../../core/safe/index.ts';
import type { Message } from '../chat-messages.ts';

const DEEPSEEK_PROTOCOL_MAX_CHARS = 64 * 1024;
const DEEPSEEK_PROTOCOL_MAX_MESSAGES = 40;
const DEEPSEEK_PROTOCOL_MAX_CHATS = 64;
const DEEPSEEK_STORED_TOOL_MAX_CHARS = 6000;
const VISIBLE_TAIL_MESSAGES = 4;

/** By chat, never by window, which may open another chat. The least recently used comes first. */
export const providerProtocolHistory = new Map<
  string,
  { readonly messages: Message[]; readonly visibleTail: string }
>();

export const deepseekProtocolKey = (providerId: string, chatId: string): string =>
  providerId === 'deepseek' && chatId ? `deepseek:${chatId}` : '';

/** A deep copy with every text masked. */
export function cleanProtocolValue<Value>(value: Value): Value {
  if (typeof value === 'string') return redactSecrets(value) as Value;
  if (Array.isArray(value)) return value.map(cleanProtocolValue) as Value;
  if (!isRecord(value)) return value;
  return Object.fromEntries(
    Object.entries(value).map(([key, each]) => [key, cleanProtocolValue(each)]),
  ) as Value;
}

function visibleTailOf(messages: readonly Message[]): string {
  const visible = messages.flatMap(({ role, content, tool_calls }) => {
    const isShown = role === 'user' || (role === 'assistant' && !tool_calls);
    // The window trims what it stores, and the stored copy here is masked.
    return isShown && typeof content === 'string' && content.trim() ? [[role, content.trim()]] : [];
  });
  return JSON.stringify(cleanProtocolValue(visible.slice(-VISIBLE_TAIL_MESSAGES)));
}

/** A whole file is needed only in its own turn. The end stays, for it says whether the read was complete. */
function storedCopyOf(original: Message): Message {
  const message = cleanProtocolValue(original);
  const { role, content } = message;
  if (role !== 'tool' || typeof content !== 'string' || content.length <= DEEPSEEK_STORED_TOOL_MAX_CHARS)
    return message;
  const marker = `\n…[служебный результат прошлого хода сокращён: оставлены начало и конец, исходный объём ${content.length} знаков; середины здесь нет — нужен полный текст, перечитай файл через read_file]…\n`;
  const edge = Math.floor((DEEPSEEK_STORED_TOOL_MAX_CHARS - marker.length) / 2);
  // Half of a character that the cut went through would make the next request invalid.
  return {
    ...message,
    content: (content.slice(0, edge) + marker + content.slice(-edge)).replace(/\p{Surrogate}/gu, ''),
  };
}

/** Each begins with a question. */
function turnsIn(messages: readonly Message[]): Message[][] {
  const turns: Message[][] = [];
  for (const message of messages) {
    if (message.role === 'user' || turns.length === 0) turns.push([]);
    turns.at(-1)?.push(message);
  }
  return turns;
}

/** The newest whole turns that fit. */
export function boundDeepseekProtocol(messages: readonly Message[]): Message[] {
  const turns = turnsIn(messages.filter(({ role }) => role !== 'system').map(storedCopyOf));
  const kept: Message[] = [];
  let chars = 0;
  for (const turn of turns.toReversed()) {
    const size = JSON.stringify(turn).length;
    if (size > DEEPSEEK_PROTOCOL_MAX_CHARS) continue;
    chars += size;
    if (chars > DEEPSEEK_PROTOCOL_MAX_CHARS || kept.length + turn.length > DEEPSEEK_PROTOCOL_MAX_MESSAGES)
      break;
    kept.unshift(...turn);
  }
  return kept;
}

/** Null when nothing is kept, or when the person has changed the conversation since. */
export function restoreDeepseekProtocol(key: string, visibleHistory: readonly Message[]): Message[] | null {
  const entry = providerProtocolHistory.get(key);
  providerProtocolHistory.delete(key);
  if (!entry || entry.visibleTail !== visibleTailOf(visibleHistory)) return null;
  providerProtocolHistory.set(key, entry);
  return cleanProtocolValue(entry.messages);
}

/**
 * The exact steps, and beside them what only the window still knows: its summary of the beginning, and whatever turn was too
 * large to be kept.
 */
export function withVisible(steps: readonly Message[], visibleHistory: readonly Message[]): Message[] {
  const questionOf = ([question]: readonly Message[]) => visibleTailOf(question ? [question] : []);
  const kept = turnsIn(steps);
  const all = turnsIn(visibleHistory).flatMap((turn) => {
    const at = kept.findIndex((each) => questionOf(each) === questionOf(turn));
    return at < 0 ? [turn] : kept.splice(0, at + 1);
  });
  return [...all, ...kept].flat();
}

export function saveDeepseekProtocol(key: string, all: readonly Message[]): void {
  if (!key) return;
  const messages = boundDeepseekProtocol(all);
  providerProtocolHistory.delete(key);
  providerProtocolHistory.set(key, { messages, visibleTail: visibleTailOf(messages) });
  dropOldest(providerProtocolHistory, DEEPSEEK_PROTOCOL_MAX_CHATS);
}
