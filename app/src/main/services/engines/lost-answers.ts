import type { CarriedMessage } from './queued-message.ts';

const END_CHARS = 80;
/** Of an answer's last paragraph, as it stands in the record: what was said before a step stands there by itself. */
const endOf = (answer: string): string =>
  JSON.stringify(answer.trim().split('\n\n').at(-1)?.slice(-END_CHARS)).slice(1, -1);

/**
 * So many of the chat's last messages are to be told again: a full disk has kept the answers to them out of the record from which
 * the program goes on.
 */
export function lackingIn(
  readRecord: () => Buffer | undefined,
  sessionId: string,
  messages: readonly CarriedMessage[],
): number {
  const answers = messages.flatMap(({ text, sid }, at) => (sid === sessionId ? [{ text, at }] : []));
  const record = answers[0] && readRecord();
  if (!record?.length) return 0;
  // A record may be long, and its last answer stands at its end.
  const known = answers.findLastIndex(({ text }) => record.lastIndexOf(endOf(text)) >= 0);
  const lost = answers[known + 1];
  // With its question.
  return lost ? messages.length - Math.max(0, lost.at - 1) : 0;
}
