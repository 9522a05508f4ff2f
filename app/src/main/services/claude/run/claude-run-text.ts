import { signal } from './claude-kill.ts';
import { markRelaysAnswered } from './claude-relay.ts';
import { send } from './claude-run-io.ts';
import type { ClaudeRun } from './claude-run-state.ts';

/** A piece of the answer, already masked: to the window, and into the draft that survives a crash. */
function showText(run: ClaudeRun, text: string): void {
  if (!text) return;
  run.shown += text;
  send(run, { type: 'delta', text });
  const { chatId, qid } = run.payload.opts;
  if (!chatId) return;
  const native = { claudeSessionId: run.sessionId };
  run.core.ports.draft.update('claude', chatId, run.id, run.shown, { ...(qid ? { qid } : {}), native });
}

/** Twice what a chat can hold. A program that writes on without end would stop the whole workspace. */
const ANSWER_MAX_CHARS = 4 * 1024 * 1024;

export function feedText(run: ClaudeRun, text: string): void {
  if (run.endless) return;
  run.gotText = true;
  run.said += text;
  markRelaysAnswered(run);
  showText(run, run.redactor.feed(text));
  if (run.shown.length <= ANSWER_MAX_CHARS) return;
  run.endless = true;
  signal(run.proc, 'SIGKILL');
}

/** Two messages of one turn are two paragraphs; else their words run together in the saved answer. */
export function beginText(run: ClaudeRun): void {
  run.openThink = false;
  const { shown } = run;
  if (!shown || shown.endsWith('\n\n') || mendsSentence(run)) return;
  showText(run, shown.endsWith('\n') ? '\n' : '\n\n');
}

/** The first words after a lost connection belong to the sentence that it broke. */
const mendsSentence = ({ payload, shown }: ClaudeRun): boolean =>
  payload.bare === true &&
  shown.length === payload.soFar?.shown.length &&
  /[\p{L}\p{N},; \n]$/u.test(shown.slice(-2));

/** The program lost a message half-way and writes it anew: what was shown of it goes. */
export function dropAbandoned(run: ClaudeRun): void {
  const { shown, abandonedFrom = shown.length } = run;
  run.abandonedFrom = undefined;
  if (abandonedFrom >= shown.length) return;
  run.shown = shown.slice(0, abandonedFrom);
  send(run, { type: 'redraft', length: shown.length - abandonedFrom });
}

export function beginThinking(run: ClaudeRun): void {
  if (!run.openThink) send(run, { type: 'think' });
  run.openThink = true;
}

/** What the redactor still holds goes out before anything that follows the text. */
export function flushStream(run: ClaudeRun): void {
  run.openThink = false;
  showText(run, run.redactor.flush());
}
