import { messageOf } from '../../../../shared/errors.ts';
import { REQ_MAX_BYTES } from '../../../core/safe/index.ts';
import { codexModelCatalog } from '../../engines/codex-thread-config.ts';
import { stepsOf } from '../../evidence/turn/turn-steps.ts';
import type { EngineAnswer, InjectFrame } from '../../outbox/engine-port.ts';
import { hearPerson } from '../../permissions/permissions.ts';
import type { CodexCore } from '../codex-core.ts';
import { imageInputs } from './codex-images.ts';
import { policyNow } from './codex-policy.ts';
import { requestTurnStop } from './codex-stop.ts';
import { type CodexTurn, type Steer, sendTo } from './codex-turn.ts';

const STEER_IMAGES_MAX = 10;
const PENDING_STEERS_MAX = 32;

/** What the queue hands over for a message into a running turn. */
export type SteerFrame = Omit<InjectFrame, 'userSource'> & Partial<Pick<InjectFrame, 'userSource'>>;

const refuse = (reason: string): EngineAnswer => ({ ok: false, reason });

/** Takes a message into the running turn. Ok only means that it was taken in hand: its fate is reported later. */
export function steerFromOutbox(core: CodexCore, appTurnId: string, frame: SteerFrame): EngineAnswer {
  const turn = core.codexTurns.get(appTurnId);
  if (!turn || turn.finished) return refuse('noTurn');
  if (turn.steersCancelled || core.cancelledAsks.has(appTurnId)) return refuse('stopped');
  const { text, imagePaths, attemptId, userSource, modeNow } = frame;
  if (imagePaths.length > STEER_IMAGES_MAX) return refuse('tooMany');
  if (!text.trim() && imagePaths.length === 0) return refuse('empty');
  const bytes = Buffer.byteLength(text);
  if (bytes > REQ_MAX_BYTES) return refuse('tooBig');
  if (modeNow && steerModeChanged(turn, modeNow)) return refuse('modeChanged');
  const { instanceId } = turn;
  const steer: Steer = { text, instanceId, steerId: attemptId, images: [...imagePaths], userSource };
  if (turn.turnId) {
    steerInto(core, turn, steer);
    return { ok: true };
  }
  const isFull =
    turn.pendingSteers.length >= PENDING_STEERS_MAX || turn.pendingSteersBytes + bytes > REQ_MAX_BYTES;
  if (isFull) return refuse('tooMany');
  turn.pendingSteers.push(steer);
  turn.pendingSteersBytes += bytes;
  return { ok: true };
}

/** The turn would carry the message out under the rights it began with, which may be wider than today's. */
function steerModeChanged({ ag, startMode }: CodexTurn, mode: { readonly sandbox?: string }): boolean {
  const now = policyNow(ag, mode);
  return now.sandbox !== startMode.sandbox || now.autonomous !== startMode.autonomous;
}

/** Sends one second message into the turn, which then ends with one answer to both. */
function steerInto(core: CodexCore, turn: CodexTurn, steer: Steer): void {
  turn.steerInflight += 1;
  core.steerTurns.set(turn.ourId, turn);
  deliver(core, turn, steer).then(
    () => settle(core, turn, steer, true),
    () => settle(core, turn, steer, false),
  );
}

async function deliver(core: CodexCore, turn: CodexTurn, steer: Steer): Promise<void> {
  const images = imageInputs(steer.images);
  const model = codexModelCatalog().find(({ id }) => id === turn.model);
  if (!images || (images.length > 0 && model?.vision === false)) throw new Error('images');
  turn.task?.prepareSource(steer.steerId, steer.userSource);
  const ask = (expectedTurnId: string) =>
    core.wire.rpcSend(
      'turn/steer',
      { threadId: turn.threadId, input: [{ type: 'text', text: steer.text }, ...images], expectedTurnId },
      () => acknowledge(core, turn, steer),
    );
  try {
    await ask(turn.turnId);
  } catch (error) {
    const actual = actualTurnIdFromError(messageOf(error));
    if (!actual || actual === turn.turnId || turn.finished) throw error;
    // The turn has moved on inside the server. A new turn would give the person a second answer.
    core.turnToOur.delete(turn.turnId);
    core.turnToOur.set(actual, turn.ourId);
    turn.turnId = actual;
    await ask(actual);
  }
}

/** Between two lines of the server: the answer and the turn's end may stand in the same read. */
function acknowledge({ ports }: CodexCore, turn: CodexTurn, { steerId, text }: Steer): void {
  if (turn.finished) return;
  turn.relayAcked.push({ steerId, text, answered: false });
  ports.outbox.injectAck('codex', turn.ourId, steerId);
  turn.task?.reconcileSources();
  // A new word of the person is a reason to try again what failed.
  stepsOf(turn).noteFact();
  hearPerson(turn.instanceId);
}

function settle(core: CodexCore, turn: CodexTurn, steer: Steer, isAccepted: boolean): void {
  const { ourId } = turn;
  turn.steerInflight -= 1;
  // After a reload a new turn may carry the same id.
  if (turn.steerInflight === 0 && core.steerTurns.get(ourId) === turn) core.steerTurns.delete(ourId);
  if (!isAccepted) {
    core.ports.outbox.injectMiss('codex', ourId, steer.steerId, 'missed');
    // The turn may go on without it: its plan must not wait for a message that is back in the queue.
    turn.task?.reconcileSources();
  }
  signal(turn, steer, isAccepted);
}

function signal(turn: CodexTurn, { instanceId, steerId, text }: Steer, isAccepted: boolean): void {
  if (turn.steersCancelled) return;
  sendTo(turn.wc, { type: isAccepted ? 'steer_accepted' : 'steer_missed', instanceId, steerId, text });
}

/** The turn's start is over: what waited for its id is carried out, a stop first. */
export function settlePendingSteers(core: CodexCore, turn: CodexTurn): void {
  const isStopped = turn.pendingInterrupt;
  if (!turn.finished && isStopped) requestTurnStop(core, turn);
  turn.pendingInterrupt = false;
  const steers = turn.pendingSteers;
  turn.pendingSteers = [];
  turn.pendingSteersBytes = 0;
  for (const steer of steers) {
    if (!turn.finished && !isStopped) steerInto(core, turn, steer);
    else {
      core.ports.outbox.injectMiss('codex', turn.ourId, steer.steerId, 'missed');
      signal(turn, steer, false);
    }
  }
}

/** The server's two ways of saying which turn runs instead. */
function actualTurnIdFromError(message: string): string | undefined {
  return (
    /expected active turn id `?[^\s`]+`? but found `?([^\s`]+)`?/i.exec(message)?.[1] ??
    /ExpectedTurnMismatch\s*\{[^}]*?actual:\s*"([^"]+)"/i.exec(message)?.[1]
  );
}
