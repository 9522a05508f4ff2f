import { event, invoke, send } from './contract.ts';
import type { Refusal } from './files.ts';

/** The longest text of one `termInput`. */
export const TERM_INPUT_MAX = 32_768;

export const terminalBridge = {
  termCreate: invoke<
    [cols: number, rows: number, project?: string],
    { ok: true; id: number; cwd: string } | Refusal
  >('term:create'),
  termInput: send<[id: number, data: string]>('term:input'),
  termResize: send<[id: number, cols: number, rows: number]>('term:resize'),
  /** The page has drawn so many more characters: a shell that is far ahead of it waits for this. */
  termDrawn: send<[id: number, chars: number]>('term:drawn'),
  /** A program runs in a terminal, and not only a shell that waits at its prompt. */
  termIsRunning: invoke<[], boolean>('term:running', { foreign: false }),
  termKill: send<[id: number]>('term:kill'),
  onTermData: event<[batch: { id: number; data: string }]>('term:data'),
  onTermExit: event<[end: { id: number; exitCode: number }]>('term:exit'),
};
