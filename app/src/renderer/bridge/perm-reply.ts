const MESSAGE_MAX = 4_000;
const CHOICE_MAX = 200;
const MARKS_MAX = 64;
const MARK_KEY_MAX = 128;

/** What the person answered on a permission card, cut to size. The main process checks it all again. */
export function permReply(
  permId: unknown,
  decision: unknown,
  message?: unknown,
  choice?: unknown,
  reviewShown?: unknown,
  marks?: unknown,
  byClass?: unknown,
): Record<string, unknown> {
  const text = typeof message === 'string' ? message : undefined;
  // A reviewed answer cut short would say something else than the person read.
  const tooLong = reviewShown === true && text !== undefined && text.length > MESSAGE_MAX;
  return {
    permId,
    decision,
    ...(text !== undefined && !tooLong && { message: text.slice(0, MESSAGE_MAX) }),
    ...(typeof choice === 'string' && choice !== '' && { choice: choice.slice(0, CHOICE_MAX) }),
    ...(reviewShown === true && { reviewShown: true }),
    ...(byClass === true && { byClass: true }),
    ...(tooLong && { reviewAnswerTooLong: true }),
    ...(marks !== null && typeof marks === 'object' && { marks: cutMarks(marks) }),
  };
}

const cutMarks = (marks: object): Record<string, boolean> =>
  Object.fromEntries(
    Object.entries(marks)
      .slice(0, MARKS_MAX)
      .map(([key, value]) => [key.slice(0, MARK_KEY_MAX), value === true]),
  );
