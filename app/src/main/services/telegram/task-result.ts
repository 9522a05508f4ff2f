import type { ChatMessage } from '../../../shared/chat-records.ts';
import { noteUnder } from '../../../shared/cut-mark.ts';
import { headOf } from '../../../shared/utils-text.ts';
import { t } from '../../core/i18n.ts';
import { type Body, jsonBytes } from '../phone/ovrel-remote-protocol.ts';
import { MAX_LINE_BYTES } from './bot-wire.ts';
import type { PendingOutcome } from './task-links.ts';

export type Outcome =
  | { readonly answer: ChatMessage }
  /** The text is the reason in the words of the desk. */
  | { readonly error: string; readonly text?: string | undefined };

/** With room for one more read, since a bot may measure its buffer as the wire does. */
const RESULT_MAX_BYTES = MAX_LINE_BYTES - 64 * 1024;

/** The one result of a task. A line that is too long would break every connection over which it is sent again. */
export function taskResult(
  {
    key,
    requestId,
    namedAgent,
    sessionId,
  }: Pick<PendingOutcome, 'key' | 'requestId' | 'namedAgent' | 'sessionId'>,
  outcome: Outcome,
): Body {
  const address = {
    type: 'task-result',
    ...(key && { issuanceKey: key }),
    ...(requestId && { requestId }),
    ...(namedAgent && { engine: namedAgent }),
    ...(sessionId && { sessionId }),
  };
  if ('error' in outcome) {
    const { error, text } = outcome;
    return { ...address, ok: false, error, ...(text && { text }) };
  }
  const saying = (text: string) => ({
    ...address,
    ok: true,
    result: [text, noteUnder(outcome.answer, t)].filter(Boolean).join('\n\n'),
  });
  let text = outcome.answer.text ?? '';
  let result = saying(text);
  for (let bytes = jsonBytes(result); bytes > RESULT_MAX_BYTES && text; bytes = jsonBytes(result)) {
    text = headOf(text, Math.floor((text.length * RESULT_MAX_BYTES * 0.99) / bytes));
    result = saying(`${text}…\n\n*${t('main.telegram.restInChat')}*`);
  }
  return result;
}
