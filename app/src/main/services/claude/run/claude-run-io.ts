import { parseRecord, recordOf } from '../../../../shared/values.ts';
import { warn } from '../../../core/log.ts';
import { redactSecrets } from '../../../core/safe/index.ts';
import { sendTo } from '../claude-core.ts';
import type { Frame } from '../claude-types.ts';
import { frameLine } from '../launch/claude-user-frame.ts';
import type { ClaudeRun } from './claude-run-state.ts';

const STDERR_MAX_CHARS = 65_536;
const LOG_LINE_CHARS = 200;

/** One event of the turn to its window. */
export const send = (run: ClaudeRun, data: { type: string } & Record<string, unknown>): void =>
  sendTo(run.event.sender, { id: run.id, ...data });

/** True when the frame was handed to the program's input. A full pipe still takes it, and is remembered until it drains. */
export function writeFrame(run: ClaudeRun, frame: unknown): boolean {
  const line = frameLine(frame);
  const { stdin } = run.proc.child;
  if (!line || !stdin?.writable) return false;
  try {
    if (!stdin.write(line) && !run.stdinFull) {
      run.stdinFull = true;
      stdin.once('drain', () => {
        run.stdinFull = false;
      });
    }
    return true;
  } catch {
    return false;
  }
}

/** An ended input lets the program exit by itself. */
export function closeStdin({ proc }: ClaudeRun): void {
  try {
    proc.child.stdin?.end();
  } catch {}
}

/** A frame of a line, or nothing for a blank, broken or foreign one: one bad line must not end paid work. */
export function parseFrame(line: string): Frame | undefined {
  if (line.trim() === '') return undefined;
  const frame = parseRecord(line);
  if (frame) return frame;
  warn('[claude] строка программы пропущена:', redactSecrets(line).slice(0, LOG_LINE_CHARS));
  return undefined;
}

function textDeltaOf(frame: Frame): { text: string } | undefined {
  const delta = frame.type === 'stream_event' ? recordOf(recordOf(frame.event).delta) : undefined;
  return delta?.type === 'text_delta' && typeof delta.text === 'string'
    ? (delta as { text: string })
    : undefined;
}

/** Adds the text of `next` to `held`, when both are pieces of one block of one speaker. */
export function joinTextFrames(held: Frame, next: Frame): boolean {
  const first = textDeltaOf(held);
  const second = first && textDeltaOf(next);
  if (!second || held.parent_tool_use_id !== next.parent_tool_use_id) return false;
  if (recordOf(held.event).index !== recordOf(next.event).index) return false;
  first.text += second.text;
  return true;
}

/** The program says so at each start, since its home holds both of the files that it believes. It is never why it ended. */
const HOME_NOTE = /^Two Claude Code config files exist: .*\n/m;

/** Masked before it is cut, so that the cut can't leave half a key that nobody recognises. */
export function keepStderr(run: ClaudeRun, text: string): void {
  run.stderr = (run.stderr + text).replace(HOME_NOTE, '');
  if (run.stderr.length > STDERR_MAX_CHARS) run.stderr = redactSecrets(run.stderr).slice(-STDERR_MAX_CHARS);
}
