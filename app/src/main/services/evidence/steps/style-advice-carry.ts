// A yellow verdict on an answer's style holds nothing: the person gets one note, the agent one line of advice.
import { listOf, recordOf } from '../../../../shared/values.ts';
import { attempt } from '../../../core/attempt.ts';
import { dropOldest } from '../../../core/drop-oldest.ts';
import { agent, t } from '../../../core/i18n.ts';

const MEASURE_KEY = 'main.control.styleMeasure.';
const CARRY_CAP = 64;

export interface StyleFields {
  readonly providerId?: string | undefined;
  readonly requestId?: string | number | null | undefined;
  readonly styleWindow?: string | null | undefined;
  /** The person's own message. */
  readonly userText?: string | null | undefined;
  readonly noteToHuman?: ((line: string) => unknown) | null | undefined;
}

const adviceByWindow = new Map<string, string>();
const notedTurns = new Set<string>();

const keyOf = (providerId: string | undefined, ref: StyleFields['requestId']): string =>
  providerId && String(ref ?? '') ? `${providerId}:${ref}` : '';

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
  const { providerId, requestId, styleWindow, userText, noteToHuman } = fields;
  // Each of Codex's messages is judged, and a note for each would be noise.
  const turn = keyOf(providerId, requestId);
  if (noteToHuman && !notedTurns.has(turn)) {
    if (turn) dropOldest(notedTurns.add(turn), CARRY_CAP);
    attempt('[style] note', () => noteToHuman(t('main.control.styleNote', { measures })));
  }
  const window = keyOf(providerId, styleWindow);
  if (window) dropOldest(adviceByWindow.set(window, measuresOf(styleOutcome, userText, agent)), CARRY_CAP);
}

/** The text of the window's next turn, with waiting advice in front of it, once. A command must stay as it is. */
export function carryInto(providerId: string, windowRef: string | null | undefined, prompt: string): string {
  const window = keyOf(providerId, windowRef);
  const measures = adviceByWindow.get(window);
  if (!measures || prompt.startsWith('/')) return prompt;
  adviceByWindow.delete(window);
  return `${agent('main.control.styleAdvice', { measures })}\n\n${prompt}`;
}
