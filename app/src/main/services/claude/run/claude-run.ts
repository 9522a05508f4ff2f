import { StringDecoder } from 'node:string_decoder';
import { messageOf } from '../../../../shared/errors.ts';
import { needsConnecting } from '../../../../shared/outbox-reasons.ts';
import { t } from '../../../core/i18n.ts';
import { log } from '../../../core/log.ts';
import { redactSecrets } from '../../../core/safe/index.ts';
import { frameReader } from '../../engines/frame-reader.ts';
import {
  type ClaudeCore,
  type LaunchedClaude,
  LaunchRefused,
  sendTo,
  type TaskBridge,
  type TurnPrompt,
} from '../claude-core.ts';
import type { ClaudeEvent, ClaudeProc, ClaudeTurnPayload, Frame } from '../claude-types.ts';
import { buildUserFrame } from '../launch/claude-user-frame.ts';
import { forgottenIn } from '../session-record.ts';
import { watchTurn } from '../stream/claude-evidence.ts';
import { handleFrame } from '../stream/claude-frames.ts';
import { stopLiveSubAgents } from '../stream/claude-sub-agents.ts';
import { armIdle, clearIdle, noteLife } from './claude-idle.ts';
import { signal } from './claude-kill.ts';
import { endRelayHold } from './claude-relay.ts';
import { answerStart, endUnstarted } from './claude-report.ts';
import { buryRetry } from './claude-retry.ts';
import { onClose, onProcessError } from './claude-run-close.ts';
import { relay } from './claude-run-end.ts';
import { joinTextFrames, keepStderr, parseFrame, writeFrame } from './claude-run-io.ts';
import { armGuard, type ClaudeRun, isOver, newRun } from './claude-run-state.ts';
import { detach } from './claude-stop.ts';
import { endSubWait, noteSubLife } from './claude-sub-wait.ts';
import { bindTasks } from './claude-tasks.ts';

const INTERRUPT_WAIT_MS = 5_000;
const CLOSE_WAIT_MS = 2_000;

/** Starts one run of a window's turn: a caged process, its first message, and everything that reads it until it closes. */
export function runClaudeAskNow(
  core: ClaudeCore,
  event: ClaudeEvent,
  payload: ClaudeTurnPayload,
  forceNoResume = false,
  attempt = 0,
  taskBridge?: TaskBridge,
): void {
  const { id, opts } = payload;
  const instanceId = opts.instanceId ?? '';
  const win = core.windows.ensureWin(instanceId);
  // A window runs one process: the one of its last turn ends before the next begins.
  if (win.proc) core.ports.permissions.cancelFor(instanceId, 'turn-end');
  void detach(win, t('main.claude.subReasonNewTurn'));
  win.wc = event.sender;
  buryRetry(core, win, 'failed');
  core.ports.liveTurns.begin('claude', id, { chatId: opts.chatId ?? '', instanceId });

  let prompt: TurnPrompt;
  let launched: LaunchedClaude;
  try {
    prompt = core.ports.buildPrompt(
      payload,
      Boolean(opts.sessionId) && !forceNoResume,
      Math.max(core.windows.missedIn(opts.chatId), forgottenIn(opts.sessionId ?? '', opts.history ?? [])),
    );
    launched = core.ports.launch(payload, prompt, forceNoResume, taskBridge);
  } catch (error) {
    taskBridge?.host.close();
    refuse(core, event, payload, error);
    return;
  }

  const proc: ClaudeProc = {
    child: launched.child,
    instanceId,
    turnId: id,
    policy: prompt.policy,
    windowLevel: prompt.level,
    windowWeb: prompt.web,
    stoppedByUser: false,
    steer: false,
    idleTimer: undefined,
    noteWake: () => noteWake(run),
    letGo: (reason) => letGo(run, reason),
    interrupt: () => interrupt(run),
    relay: (message) => relay(run, message),
  };
  if (!payload.soFar) watchTurn(core, win, payload, prompt);
  const run = newRun({ core, event, payload, win, proc, forceNoResume, attempt, launched });
  win.proc = proc;
  // Before anything of the program is read: it lists its tools at its start.
  if (taskBridge) bindTasks(run, taskBridge.host);
  core.syncPower();
  listen(run);
  writeFrame(run, buildUserFrame(prompt.content));
  answerStart(payload, true);
  armIdle(run);
}

function refuse(core: ClaudeCore, event: ClaudeEvent, payload: ClaudeTurnPayload, error: unknown): void {
  const err = messageOf(error);
  const refused =
    error instanceof LaunchRefused ? error : new LaunchRefused('launch', t('main.claude.startFail', { err }));
  const text = redactSecrets(refused.message);
  log('[claude] not started:', refused.reason, text);
  core.ports.liveTurns.discard('claude', payload.id);
  const connect = needsConnecting(refused.reason) && { connect: true };
  sendTo(event.sender, { id: payload.id, type: 'error', text, ...connect });
  endUnstarted(core, payload, refused.reason);
  core.syncPower();
}

function letGo(run: ClaudeRun, reason: string): void {
  run.task?.stop();
  clearIdle(run);
  endRelayHold(run);
  endSubWait(run);
  stopLiveSubAgents(run, reason);
}

/** A watchdog on hold stays on hold. */
function noteWake(run: ClaudeRun): void {
  if (run.subWait) noteSubLife(run);
  else if (run.proc.idleTimer) armIdle(run);
}

/** Asks the agent to stop where it is. One that doesn't know the request is ended. */
function interrupt(run: ClaudeRun): void {
  run.task?.stop();
  run.core.ports.permissions.cancelFor(run.iid, 'stop');
  writeFrame(run, {
    type: 'control_request',
    request_id: `int_${Date.now()}`,
    request: { subtype: 'interrupt' },
  });
  armGuard(run, INTERRUPT_WAIT_MS, () => {
    if (!isOver(run)) signal(run.proc, 'SIGTERM');
  });
}

function listen(run: ClaudeRun): void {
  const { child } = run.proc;
  const handle = (frame: Frame) => {
    try {
      handleFrame(run, frame);
    } catch (error) {
      // The other lines of the chunk are still handled; the error net hears of this one.
      queueMicrotask(() => {
        throw error;
      });
    }
  };
  const read = frameReader({ parse: parseFrame, join: joinTextFrames, handle });
  child.stdout?.on('data', (chunk: Buffer) => {
    read(chunk);
    // After the lines: they may have opened or closed a tool call, which sets the limit.
    noteLife(run);
  });
  const stderr = new StringDecoder('utf8');
  child.stderr?.on('data', (chunk: Buffer) => {
    keepStderr(run, stderr.write(chunk));
    noteLife(run);
  });
  // A closed pipe shows in the program's end; without a listener it would bring the workspace down.
  child.stdin?.on('error', () => undefined);
  child.on('error', (error) => {
    onProcessError(run, error);
    // A program that never started may report no close.
    if (child.pid === undefined) setImmediate(() => onClose(run, null, null));
  });
  child.on('close', (code, signalName) => onClose(run, code, signalName));
  // What hangs on a dead disk can't be killed, and keeps the pipes of its cage open: no close would come.
  child.on('exit', (code, signalName) => armGuard(run, CLOSE_WAIT_MS, () => onClose(run, code, signalName)));
}
