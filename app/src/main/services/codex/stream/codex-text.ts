import { listOf, recordOf, textOf } from '../../../../shared/values.ts';
import { t } from '../../../core/i18n.ts';
import { makeStreamRedactor, redactSecrets, stripCiteMarkers } from '../../../core/safe/index.ts';
import { promisesAnswer, wantsAnswer } from '../../engines/promised-answer.ts';
import { stepsOf } from '../../evidence/turn/turn-steps.ts';
import type { CodexCore } from '../codex-core.ts';
import type { Frame } from '../server/codex-frames.ts';
import { type CodexTurn, type MessageStream, send } from '../turn/codex-turn.ts';
import { expectAnswer, isFinal, type Judge, noteMessage } from './codex-final-answer.ts';

/** The answer as far as the person has seen it: every end of a turn reports exactly this. */
export const partialOf = ({ finalMsgText }: CodexTurn): string => finalMsgText;

/** Text answers the second messages taken before it came. Its last word is shown late, so showing proves nothing. */
function markAnswer({ relayAcked }: CodexTurn): void {
  for (const steer of relayAcked) steer.answered = true;
}

function noteShown(core: CodexCore, turn: CodexTurn, text: string): void {
  const { threadId, acct, ourId, earlier } = turn;
  const { chatId, qid } = turn.rec;
  turn.finalMsgText = text;
  const native = { codexThreadId: threadId, codexAcct: acct };
  if (chatId) core.ports.draft.update('codex', chatId, ourId, text, { ...(qid && { qid }), native, earlier });
}

function show(core: CodexCore, turn: CodexTurn, stream: MessageStream, text: string): void {
  if (!text) return;
  // Two messages of one turn are two paragraphs; else their words run together in the window.
  const isNext = !stream.shown && stream.answerBefore !== '';
  const gap = isNext ? '\n\n' : '';
  if (isNext) turn.earlier = [...stream.earlierBefore, stream.answerBefore];
  stream.shown += text;
  stream.sent += gap.length + text.length;
  noteShown(core, turn, stream.shown);
  send(turn, { type: 'delta', text: gap + text });
}

function streamOf(turn: CodexTurn, itemId: string): MessageStream {
  const known = turn.msgStreams.get(itemId);
  if (known) return known;
  takeBackHeld(turn);
  if (turn.held?.isHeard && !turn.held.takenBack) turn.held = undefined;
  const { finalMsgText: answerBefore, earlier: earlierBefore } = turn;
  const filter = makeStreamRedactor();
  const stream = { raw: '', shown: '', sent: 0, answerBefore, earlierBefore, isLost: false, filter };
  turn.msgStreams.set(itemId, stream);
  // The window learns at once that the agent writes: the first words may still be held back.
  send(turn, { type: 'phase', phase: 'writing' });
  return stream;
}

export function applyAgentMessageDelta(core: CodexCore, turn: CodexTurn, params: Frame): void {
  const itemId = textOf(params.itemId);
  const delta = textOf(params.delta);
  if (!itemId || !delta || turn.msgSeen.has(itemId)) return;
  const stream = streamOf(turn, itemId);
  stream.raw += delta;
  stepsOf(turn).notePendingText(stream.raw);
  markAnswer(turn);
  show(core, turn, stream, stream.filter.feed(delta));
}

const flushMsgText = (core: CodexCore, turn: CodexTurn, stream: MessageStream) =>
  show(core, turn, stream, stream.filter.flush());

/** Text held back for a closer look goes out before the turn's end: the window hears nothing after it. */
export function drainMsgStreams(core: CodexCore, turn: CodexTurn): void {
  for (const stream of turn.msgStreams.values()) flushMsgText(core, turn, stream);
  turn.msgStreams.clear();
}

export function loseMessages({ msgStreams }: CodexTurn): void {
  for (const stream of msgStreams.values()) stream.isLost = true;
}

/** The agent goes on after a lost connection: what it writes anew goes. Until then the lost words are all there is. */
export function dropLostMessages(core: CodexCore, turn: CodexTurn): void {
  for (const [id, { isLost, sent, answerBefore, earlierBefore }] of turn.msgStreams) {
    if (!isLost) continue;
    turn.msgStreams.delete(id);
    turn.msgSeen.add(id);
    if (!sent) continue;
    turn.earlier = earlierBefore;
    noteShown(core, turn, answerBefore);
    send(turn, { type: 'redraft', length: sent });
  }
}

/** A message that begins ends the one before: a second message of the person cuts that one off without a word. */
export function beginMessage(core: CodexCore, turn: CodexTurn, item: Frame, judge: Judge<CodexTurn>): void {
  for (const [id, stream] of turn.msgStreams) {
    if (id === item.id) continue;
    flushMsgText(core, turn, stream);
    turn.msgStreams.delete(id);
    turn.msgSeen.add(id);
    stepsOf(turn).noteText(stream.raw);
    noteMessage(turn, { text: stream.raw }, stream.shown, judge);
    // The agent doesn't know what it had written of it.
    send(turn, { type: 'phase', phase: 'next' });
  }
}

/** The finished message decides: what its pieces didn't bring is shown now. */
export function completeMessage(
  core: CodexCore,
  turn: CodexTurn,
  item: Frame,
  judge: Judge<CodexTurn>,
): void {
  const id = textOf(item.id);
  const text = textOf(item.text);
  if (turn.msgSeen.has(id)) return;
  turn.msgSeen.add(id);
  stepsOf(turn).noteText(text);
  const stream = turn.msgStreams.get(id) ?? (text ? streamOf(turn, id) : undefined);
  turn.msgStreams.delete(id);
  if (!stream) return;
  if (text.startsWith(stream.raw) && text !== stream.raw) {
    markAnswer(turn);
    show(core, turn, stream, stream.filter.feed(text.slice(stream.raw.length)));
  }
  flushMsgText(core, turn, stream);
  const clean = redactSecrets(stripCiteMarkers(text));
  if (clean) noteShown(core, turn, clean);
  turn.latest = stream;
  turn.hasAnswered = isFinal(item);
  if (clean && turn.hasAnswered && turn.held?.takenBack) turn.held = undefined;
  if (clean && turn.reply === 'due') turn.reply = promisesAnswer(clean) ? 'promised' : 'given';
  noteMessage(turn, item, clean, judge);
}

/** The agent goes on after the doors' word on its answer: what it writes next takes that answer's place. */
export function takeBackHeld(turn: CodexTurn): void {
  const { held, latest } = turn;
  if (!held?.isHeard || held.takenBack || !latest) return;
  held.takenBack = turn.finalMsgText;
  turn.latest = undefined;
  turn.finalMsgText = latest.answerBefore;
  turn.earlier = latest.earlierBefore;
  send(turn, { type: 'redraft', length: latest.sent });
}

/** At the end of a turn: true when no other answer has taken the place of a held one, which then stays. */
export function keepHeld(turn: CodexTurn, isWhole: boolean): boolean {
  const { held, latest, finalMsgText: before } = turn;
  // Not every model says which of its messages is the answer.
  if (!held?.isHeard || (isWhole && held.takenBack && latest)) return false;
  if (held.takenBack) {
    if (before) turn.earlier = [...turn.earlier, before];
    turn.finalMsgText = held.takenBack;
    send(turn, { type: 'delta', text: (before && '\n\n') + held.takenBack });
  }
  send(turn, { type: 'note', text: t('main.control.heldAnswer'), aside: true });
  return true;
}

const runningSteps = ({ toolStarted, toolDone }: CodexTurn) =>
  [...toolStarted].filter((id) => !toolDone.has(id));

const hasReplied = ({ reply }: CodexTurn) => reply === 'given' || reply === 'promised';

/** The agent takes up a second message. An answer that was finished by then stays in sight above what follows. */
export function takeUpMessage(turn: CodexTurn, item: Frame): void {
  const said = listOf(item.content)
    .map((part) => textOf(recordOf(part).text))
    .join('');
  // The words of the doors come the same way.
  if (turn.held?.word === said) {
    turn.held.isHeard = true;
    expectAnswer(turn);
  }
  const steer = turn.relayAcked.findLast(({ text }) => text === said);
  if (steer) {
    if (turn.hasAnswered || hasReplied(turn)) send(turn, { type: 'phase', phase: 'answered' });
    if (turn.hasAnswered) send(turn, { type: 'phase', phase: 'next' });
    turn.takenUp = steer.steerId;
    turn.latest = undefined;
    turn.runningThen = runningSteps(turn);
    expectAnswer(turn);
  }
  // An answer that the doors sent back is written anew.
  if (turn.reply || (steer && wantsAnswer(steer.text))) turn.reply = 'due';
  turn.hasAnswered = false;
}

/**
 * The agent goes on after its answer to a second message. It won't repeat it at the end, so it stays in sight. While the
 * command still runs that the message came into, it may only have said that it will look.
 */
export function keepReply(turn: CodexTurn): void {
  if (!hasReplied(turn)) return;
  const stillRuns = turn.runningThen?.some((id) => !turn.toolDone.has(id));
  turn.reply = stillRuns || turn.reply === 'promised' ? 'due' : undefined;
  send(turn, { type: 'phase', phase: 'answered' });
}

/** A word or a question to the person while the agent works on. It calls it final, but it is never the turn's answer. */
export function tellPerson(core: CodexCore, turn: CodexTurn, item: Frame): void {
  const id = textOf(item.id);
  const text = redactSecrets(stripCiteMarkers(textOf(item.text)));
  if (!text || turn.msgSeen.has(id)) return;
  turn.msgSeen.add(id);
  stepsOf(turn).noteText(textOf(item.text));
  markAnswer(turn);
  // After a crash the chat still has it, before the answer.
  turn.earlier = [...turn.earlier, text];
  noteShown(core, turn, turn.finalMsgText);
  send(turn, { type: 'note', text, toPerson: true });
}
