// What the judgement of an answer leaves behind: the person gets one note, the agent one line with the next message. A
// yellow verdict on its style holds nothing, and a false answer may stay though the agent was told.
import { listOf, recordOf } from '../../../../shared/values.ts';
import { attempt } from '../../../core/attempt.ts';
import { dropOldest } from '../../../core/drop-oldest.ts';
import { agent, t } from '../../../core/i18n.ts';

const MEASURE_KEY = 'main.control.styleMeasure.';
const CARRY_CAP = 64;

interface StyleFields {
  readonly providerId?: string | undefined;
  readonly requestId?: string | number | null | undefined;
  /** The agent and its chat. */
  readonly chat?: string | undefined;
  /** The person's own message. */
  readonly userText?: string | null | undefined;
  readonly noteToHuman?: ((line: string) => unknown) | null | undefined;
}

const adviceByChat = new Map<string, string>();
const notedTurns = new Set<string>();

const turnOf = ({ providerId, requestId }: StyleFields): string =>
  providerId && String(requestId ?? '') ? `${providerId}:${requestId}` : '';

/** "Review what we changed today", "Which line is it?", "`packItems` reads badly", a log with "main.go:42" */
const ASKS_FOR_CODE =
  /`[^`]+`|\.[a-z]\w*(?::|\(|", line )\d|(?<!\p{L})(?:code|functions?|diff|refactor\p{L}*|review\p{L}*|lines?|код(?:а|е|у|ом)?|функци\p{L}*|ревью|строк\p{L}*|կոդ\p{L}*|տող\p{L}*)(?!\p{L})/iu;
/** Whoever asks for code needs its places, its names and the code itself. */
const OF_CODE = /-STYLE-(?:LINE-NUMBER|IDENTIFIER|CODE-CHUNK)-/;

/** "Find the places that still say 2024", "Where is the price computed?" */
const ASKS_FOR_PLACES =
  /(?<!\p{L})(?:where|places?|find|где|мест(?:о|а|ах)?|найди(?:те)?|որտեղ|տեղեր(?:ը|ն)?|գտ(?:իր|եք))(?!\p{L})/iu;

const isAskedFor = (code: string, asked: string) =>
  (OF_CODE.test(code) && ASKS_FOR_CODE.test(asked)) ||
  (code.includes('-STYLE-LINE-NUMBER-') && ASKS_FOR_PLACES.test(asked));

/** A code without a phrase, such as the guard's general one, says nothing. */
function measuresOf(outcome: unknown, asked: StyleFields['userText'], lookUp: (key: string) => string) {
  const { decision, reasonCodes } = recordOf(outcome);
  const codes =
    decision === 'YELLOW' ? listOf(reasonCodes).filter((code) => !isAskedFor(String(code), asked ?? '')) : [];
  const keys = codes.map((code) => MEASURE_KEY + code);
  return keys.flatMap((key) => (lookUp(key) === key ? [] : lookUp(key))).join('; ');
}

export function adviseAfterAnswer(fields: StyleFields | null | undefined, styleOutcome: unknown): void {
  const measures = measuresOf(styleOutcome, fields?.userText, t);
  if (!measures || !fields) return;
  const { chat, userText, noteToHuman } = fields;
  // Each of Codex's messages is judged, and a note for each would be noise.
  const turn = turnOf(fields);
  if (noteToHuman && !notedTurns.has(turn)) {
    if (turn) dropOldest(notedTurns.add(turn), CARRY_CAP);
    attempt('[style] note', () => noteToHuman(t('main.control.styleNote', { measures })));
  }
  const advice = agent('main.control.styleAdvice', { measures: measuresOf(styleOutcome, userText, agent) });
  if (chat) dropOldest(adviceByChat.set(chat, advice), CARRY_CAP);
}

/** The agent heard that its answer is false, or could not hear it any more, and the answer stays. */
export function markFalseAnswer({ chat, noteToHuman }: StyleFields, quote: string): void {
  const plain = quote.replaceAll('`', '');
  attempt('[answer] note', () => noteToHuman?.(t('main.control.falseAnswer', { quote: plain })));
  if (chat) dropOldest(adviceByChat.set(chat, agent('main.control.falseAdvice', { quote })), CARRY_CAP);
}

/** The text of the chat's next turn, with waiting advice in front of it, once. A command must stay as it is. */
export function carryInto(chat: string, prompt: string): string {
  const advice = adviceByChat.get(chat);
  if (!advice || prompt.startsWith('/')) return prompt;
  adviceByChat.delete(chat);
  return `${advice}\n\n${prompt}`;
}
