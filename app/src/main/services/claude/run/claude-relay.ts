import { orElse } from '../../../core/attempt.ts';
import { awakeLimit } from '../../../core/awake-limit.ts';
import { log } from '../../../core/log.ts';
import { REQ_MAX_BYTES } from '../../../core/safe/index.ts';
import { migrateLevel } from '../../access/access-levels.ts';
import { wantsAnswer } from '../../engines/promised-answer.ts';
import type { EngineAnswer, InjectFrame } from '../../outbox/engine-port.ts';
import { hearPerson } from '../../permissions/permissions.ts';
import type { Relay } from '../claude-types.ts';
import { RELAY_IMG_MAX, relayImageBlocks } from '../launch/claude-images.ts';
import { buildUserFrame, contentOf } from '../launch/claude-user-frame.ts';
import { tellQueue } from './claude-report.ts';
import { send, writeFrame } from './claude-run-io.ts';
import { type ClaudeRun, isOver } from './claude-run-state.ts';

const RELAY_INFLIGHT_MAX = 32;
const RELAY_TURN_WAIT_MS = 15_000;
const RELAY_HOLD_MAX_MS = 60_000;

const refuse = (reason: string): EngineAnswer => ({ ok: false, reason });

/**
 * Writes a second message into the running turn. The queue owns it until the program has echoed it, and whatever is
 * refused here goes later as a turn of its own, whole.
 */
export function relayMessage(run: ClaudeRun, message: InjectFrame): EngineAnswer {
  const { text, ownText = text, imagePaths, attemptId } = message;
  const { ports } = run.core;
  if (!isOpen(run)) return refuse('closed');
  if (modeChanged(run, message.modeNow)) return refuse('modeChanged');
  if (!text.trim() && imagePaths.length === 0) return refuse('empty');
  if (!run.usedReplayFlag) {
    if (!run.noAckLogged)
      log('[claude] the program confirms no receipt: the message goes with the next turn');
    run.noAckLogged = true;
    return refuse('noAck');
  }
  if (run.relays.size >= RELAY_INFLIGHT_MAX) return refuse('tooMany');
  if (run.stdinFull) return refuse('stdinBusy');
  if (imagePaths.length > RELAY_IMG_MAX) return refuse('tooMany');

  const textBytes = Buffer.byteLength(text);
  const bytes = run.relayBytes + textBytes;
  if (bytes > REQ_MAX_BYTES) return refuse('textTooBig');
  const images = relayImageBlocks(imagePaths, bytes, ports.isAttachment);
  if ('error' in images) return refuse(images.error === 'tooBig' ? 'imageTooBig' : 'imageUnreadable');

  if (!prepareSource(run, message)) return refuse('taskSource');
  const documents = text.slice(0, text.length - ownText.length);
  const frame = buildUserFrame(contentOf([documents, ownText], images.blocks));
  if (!writeFrame(run, frame)) return refuse('writeFailed');
  run.relayBytes = bytes + images.bytes;
  const isQuestion = wantsAnswer(ownText);
  run.relays.set(frame.uuid, { steerId: attemptId, isQuestion, state: 'written', waited: false });
  return { ok: true };
}

/** The task hears of the message before the agent does. */
function prepareSource({ task }: ClaudeRun, { attemptId, userSource }: InjectFrame): boolean {
  return orElse(() => {
    task?.prepareSource(attemptId, userSource);
    return true;
  }, false);
}

const isOpen = (run: ClaudeRun): boolean =>
  !isOver(run) && !run.proc.stoppedByUser && !run.proc.steer && run.proc.child.stdin?.writable === true;

/** The words of a message must run under the rights that its window shows. */
function modeChanged({ core, proc }: ClaudeRun, now: InjectFrame['modeNow']): boolean {
  if (core.ports.getPolicy('claude') !== proc.policy.perm) return true;
  if (now?.mode && migrateLevel(now.mode) !== proc.windowLevel) return true;
  return now?.web !== undefined && now.web !== proc.windowWeb;
}

/** The program's echo: from here on the agent owns the message, and it is never sent again. */
export function settleRelay(run: ClaudeRun, uuid: string): void {
  const relay = run.relays.get(uuid);
  // After the end it goes back to the queue with the turn's close.
  if (relay?.state !== 'written' || isOver(run)) return;
  relay.state = 'acknowledged';
  // A new word of the person is a reason to try again what failed.
  run.steps.noteFact();
  hearPerson(run.iid);
  run.takenUp = relay.steerId;
  tell(run, relay, { accepted: true });
  tellQueue(() => run.core.ports.outbox.injectAck('claude', run.id, relay.steerId));
  run.task?.reconcileSources();
  // The agent only begins its answer now.
  if (run.relayHold) armHold(run, run.relayHold);
}

const tell = (run: ClaudeRun, { steerId }: Relay, outcome: object) =>
  send(run, { type: 'relay', steerId, instanceId: run.iid, ...outcome });

/** Text after a receipt answers that message; text before it answered the earlier question. */
export function markRelaysAnswered(run: ClaudeRun): void {
  for (const relay of run.relays.values()) {
    if (relay.state !== 'acknowledged') continue;
    relay.state = 'answered';
    run.answersJoined ||= relay.isQuestion;
  }
}

export const answeredAttempts = ({ payload, relays }: ClaudeRun): string[] => [
  ...(payload.soFar?.answeredAttempts ?? []),
  ...[...relays.values()].filter(({ state }) => state === 'answered').map(({ steerId }) => steerId),
];

/** The program has them still, and takes them up with its next step or after a failure. */
export const hasWaitingRelay = ({ relays }: ClaudeRun): boolean =>
  [...relays.values()].some(({ state }) => state === 'written');

/** The agent has taken them up, and owes the answer. */
export const joinedRelays = ({ relays }: ClaudeRun): Relay[] =>
  [...relays.values()].filter(({ state }) => state === 'acknowledged');

/** Nobody will answer these any more: the queue gets them back, except those with which the next run goes on. */
export function recallRelays(run: ClaudeRun, joined: readonly Relay[] = []): void {
  for (const [uuid, relay] of run.relays) {
    if (relay.state === 'answered' || joined.includes(relay)) continue;
    run.relays.delete(uuid);
    tell(run, relay, { accepted: false, reason: 'turnFailed' });
    tellQueue(() => run.core.ports.outbox.injectRecall('claude', run.id, relay.steerId, 'turnFailed'));
  }
}

/** True while a result must wait: the agent may still take a message and answer it as a part of this turn. */
export function holdForRelays(run: ClaudeRun, then: () => void): boolean {
  const isDue = ({ state, waited }: Relay) => state !== 'answered' && !waited;
  if (![...run.relays.values()].some(isDue)) return false;
  armHold(run, { since: run.relayHold?.since ?? Date.now(), then });
  return true;
}

function armHold(run: ClaudeRun, { since, then }: { since: number; then: () => void }): void {
  endRelayHold(run);
  const left = Math.max(0, since + RELAY_HOLD_MAX_MS - Date.now());
  const timer = awakeLimit(
    () => {
      run.relayHold = undefined;
      for (const relay of run.relays.values()) relay.waited = true;
      then();
    },
    Math.min(RELAY_TURN_WAIT_MS, left),
  );
  timer.unref();
  run.relayHold = { since, then, timer };
}

export function endRelayHold(run: ClaudeRun): void {
  clearTimeout(run.relayHold?.timer);
  run.relayHold = undefined;
}
