import { StringDecoder } from 'node:string_decoder';
import { log } from '../../core/log.ts';
import { makeStreamRedactor, redactSecrets } from '../../core/safe/index.ts';
import {
  type ClaudeCore,
  type LaunchedClaude,
  LaunchRefused,
  sendTo,
  type TurnPrompt,
} from './claude-core.ts';
import { handleFrame } from './claude-frames.ts';
import { armIdle, clearIdle, noteLife } from './claude-idle.ts';
import { buildUserFrame } from './claude-relay.ts';
import { onClose, onProcessError } from './claude-run-end.ts';
import { keepStderr, lineReader, parseFrame, writeFrame } from './claude-run-io.ts';
import type { ClaudeRun } from './claude-run-state.ts';
import { killProcSafely } from './claude-stop.ts';
import type { ClaudeEvent, ClaudeProc, ClaudeTurnPayload, ClaudeWin } from './claude-types.ts';

/** Starts one turn of one window: a caged process, its first message, and everything that reads it until it closes. */
export function runClaudeAskNow(
  core: ClaudeCore,
  event: ClaudeEvent,
  payload: ClaudeTurnPayload,
  forceNoResume = false,
): void {
  const { id, opts } = payload;
  const iid = opts.instanceId ?? '';
  const win = core.windows.ensureWin(iid);
  replaceProcess(core, win);
  win.wc = event.sender;
  core.ports.liveTurns.begin('claude', id, { chatId: opts.chatId ?? '', instanceId: iid });

  let prompt: TurnPrompt;
  let launched: LaunchedClaude;
  try {
    prompt = core.ports.buildPrompt(payload, Boolean(opts.sessionId) && !forceNoResume);
    launched = core.ports.launch(payload, prompt, forceNoResume);
  } catch (error) {
    refuse(core, event, payload, error);
    return;
  }

  const run = createRun(core, event, payload, win, prompt, launched);
  win.proc = run.proc;
  core.syncPower();
  listen(run);
  writeFrame(run, buildUserFrame(prompt.content));
  answerStart(payload, true);
  armIdle(run);
}

/** A window runs one process: the one of its last turn ends before the next begins. */
function replaceProcess(core: ClaudeCore, win: ClaudeWin): void {
  if (!win.proc) return;
  win.proc.clearIdle();
  core.ports.permissions.cancelFor(win.instanceId, 'turn-end');
  void killProcSafely(win.proc);
  win.proc = undefined;
}

/** Answers the queue's start once, whoever answers first. */
export function answerStart(payload: ClaudeTurnPayload, ok: boolean, reason?: string): void {
  const answer = payload.__outboxStart;
  payload.__outboxStart = undefined;
  answer?.(ok, reason);
}

function refuse(core: ClaudeCore, event: ClaudeEvent, payload: ClaudeTurnPayload, error: unknown): void {
  const refused = error instanceof LaunchRefused ? error : new LaunchRefused('launch', String(error));
  const text = redactSecrets(refused.message);
  log('[claude] запуск не начат:', refused.reason, text);
  core.ports.liveTurns.discard('claude', payload.id);
  sendTo(event.sender, { id: payload.id, type: 'error', text });
  answerStart(payload, false, refused.reason);
  core.syncPower();
}

function createRun(
  core: ClaudeCore,
  event: ClaudeEvent,
  payload: ClaudeTurnPayload,
  win: ClaudeWin,
  prompt: TurnPrompt,
  launched: LaunchedClaude,
): ClaudeRun {
  const proc: ClaudeProc = {
    child: launched.child,
    instanceId: win.instanceId,
    turnId: payload.id,
    policy: prompt.policy,
    windowLevel: prompt.level,
    windowWeb: prompt.web,
    stoppedByUser: false,
    idleTimer: undefined,
    armIdle: () => armIdle(run),
    clearIdle: () => clearIdle(run),
  };
  const run: ClaudeRun = {
    core,
    event,
    payload,
    id: payload.id,
    iid: win.instanceId,
    win,
    proc,
    usedResume: launched.usedResume,
    usedReplayFlag: launched.usedReplayFlag,
    redactor: makeStreamRedactor(),
    guards: new Set(),
    openToolIds: new Set(),
    finished: false,
    clean: false,
    closed: false,
    idleTimeout: false,
    result: undefined,
    judged: false,
    sessionId: '',
    gotText: false,
    hadTool: false,
    openThink: false,
    shown: '',
    stderr: '',
    permHold: 0,
    lastUsage: undefined,
    lastModel: '',
  };
  return run;
}

function listen(run: ClaudeRun): void {
  const { child } = run.proc;
  const readLine = lineReader((line) => {
    const frame = parseFrame(line);
    if (!frame) return;
    try {
      handleFrame(run, frame);
    } catch (error) {
      // The other lines of the chunk are still handled; the error net hears of this one.
      queueMicrotask(() => {
        throw error;
      });
    }
  });
  child.stdout?.on('data', (chunk: Buffer) => {
    readLine(chunk);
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
}
