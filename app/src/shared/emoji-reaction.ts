const UNITS_MAX = 16;
const ONE_EMOJI =
  /^(?:\p{Extended_Pictographic}|\p{Regional_Indicator})(?:\p{Extended_Pictographic}|\p{Emoji_Component}|\u200D|\uFE0F|\u20E3){0,15}$/u;

/** Whether a value is one emoji that a message may carry as its reaction. */
export const isEmojiReaction = (value: unknown): value is string =>
  typeof value === 'string' && value.length <= UNITS_MAX && ONE_EMOJI.test(value);
