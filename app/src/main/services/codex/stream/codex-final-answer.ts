import { messageOf } from '../../../../shared/errors.ts';
import { textOf } from '../../../../shared/values.ts';
import { warn } from '../../../core/log.ts';
import { redactSecrets } from '../../../core/safe/index.ts';
import { codexNorm, type Frame } from '../server/codex-frames.ts';

const FINAL_PHASE = 'finalanswer';

export const isFinal = ({ phase }: Frame): boolean => codexNorm(phase) === FINAL_PHASE;

interface AnswerState {
  judged: boolean;
  /** The last finished message that nobody has judged. */
  last: string;
  secret: boolean;
}

export type Judge<Turn> = (turn: Turn, text: string, secretInSource: boolean) => unknown;

const states = new WeakMap<object, AnswerState>();

/** One answer to each message of the person is judged: the message marked as final, as soon as it is complete. */
export function noteMessage<Turn extends object>(
  turn: Turn,
  item: Frame,
  clean: string,
  judge: Judge<Turn>,
): void {
  const state = states.get(turn) ?? { judged: false, last: '', secret: false };
  states.set(turn, state);
  const raw = textOf(item.text);
  // The agent hears not to repeat a secret that the person never saw.
  if (redactSecrets(raw) !== raw) state.secret = true;
  if (state.judged || !clean) return;
  if (!isFinal(item)) {
    state.last = clean;
    return;
  }
  state.judged = true;
  state.last = '';
  run(turn, clean, state.secret, judge);
}

/** The agent takes up a second message, of the person or of the doors: what it answers to that is judged, too. */
export function expectAnswer(turn: object): void {
  const state = states.get(turn);
  if (state) state.judged = false;
}

/** A turn that marked no message as final is judged by its last one. */
export function atTurnEnd<Turn extends object>(turn: Turn, judge: Judge<Turn>): void {
  const state = states.get(turn);
  if (!state?.last || state.judged) return;
  state.judged = true;
  run(turn, state.last, state.secret, judge);
}

function run<Turn>(turn: Turn, text: string, secret: boolean, judge: Judge<Turn>): void {
  const failed = (error: unknown) =>
    warn('[codex] the answer door failed on a shown answer:', redactSecrets(messageOf(error)));
  try {
    // The answer is shown already, and the turn must end whatever the door does.
    Promise.resolve(judge(turn, text, secret)).catch(failed);
  } catch (error) {
    failed(error);
  }
}
