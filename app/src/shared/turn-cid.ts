export const ANSWER_CID_MAX = 38;

/** The chat line id of a turn's answer: the journal's line and the window's live copy recognise each other by it. */
export const answerCid = (appTurnId?: string | null): string =>
  `a${appTurnId ?? ''}`.slice(0, ANSWER_CID_MAX);
