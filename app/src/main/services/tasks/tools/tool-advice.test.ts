import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import texts from '../../../../../data/task-tools.json' with { type: 'json' };
import { fail } from '../../../core/task-values.ts';
import { JUDGED_MAX_BYTES, MADE_MAX_BYTES } from '../../files/index.ts';
import type { TaskSession } from '../session/task-session.ts';
import { executeTaskTool } from './task-tools.ts';
import { refusal, withAdvice } from './tool-advice.ts';
import { specs } from './tool-catalog.ts';

const SERVICES = join(import.meta.dirname, '../..');
const ROOMS = [
  'actions',
  'brain',
  'codex',
  'commands',
  'edits',
  'evidence/runs',
  'permissions',
  'providers',
  'task-policy',
  'tasks',
];
/** Names of events and claims; what only a mistake in the workspace's own code raises; what has words by the turn's mode. */
const NO_REFUSALS =
  /^TASK_(?:COMPLETE|REVIEW|STATUS.*|EVENT_UNKNOWN|TRANSITION|EXECUTOR_CONFIGURATION|EXECUTION_(?:NOT_STARTED|RESULT|UNAVAILABLE|UNSUPPORTED)|HOST_UNAVAILABLE|OPERATION_UNAVAILABLE|OUTSIDE_TOOL_IN_PROJECT|RESULT_NOT_SUPPORTED|TOOL_NOT_GRANTED|TOOL_CALL_LIMIT)$/;

const textsOf = (room: string) =>
  readdirSync(join(SERVICES, room), { recursive: true, encoding: 'utf8' })
    .filter((file) => file.endsWith('.ts') && !file.endsWith('.test.ts'))
    .map((file) => readFileSync(join(SERVICES, room, file), 'utf8'));
const codes = [
  ...new Set(
    ROOMS.flatMap(textsOf)
      .join()
      .match(/(?<=')(?:TASK|SPECIALIST)_[A-Z_]+(?=')/g),
  ),
].filter((code) => !NO_REFUSALS.test(code));

test('whatever refuses a call, the agent hears what happened and what to do', async () => {
  expect(codes.length).toBeGreaterThan(150);
  const bare: string[] = [];
  for (const code of codes) {
    const session = {
      intentState: () => null,
      messageText: () => 'Why?',
      refused() {},
      executeCommand: () => fail(code),
    } as unknown as TaskSession;
    const call = { executable: 'ls', argv: [], cwd: '/' };
    const library = { available: () => true, map: () => fail(code), read: () => fail(code) };
    const name = code.startsWith('SPECIALIST') ? 'varnolt_specialist_map' : 'varnolt_command';
    const refused = withAdvice(await executeTaskTool(session, name, call, undefined, library), null, false);
    if (!refused.word || refused.word === texts.advice.TASK) bare.push(code);
  }
  expect(bare).toEqual([]);
});

test('a word names the files that it is about, and how the command ended', () => {
  const answer = (code: string, value: object) => withAdvice({ ok: false, code, value }, null, true).word;
  expect(answer('TASK_WORKCOPY_DELETE_UNSUPPORTED', { files: ['a.txt', 'b.txt'] })).toContain(
    'it deleted a.txt, b.txt, and no command',
  );
  const failed = 'TASK_WORKCOPY_COMMAND_NOT_SUCCEEDED';
  expect(answer(failed, { exitCode: 3, files: ['a.txt'] })).toMatch(/exit code 3, .* not applied: a\.txt\./);
  expect(answer(failed, { exitCode: 1 })).toBe('The command ended with exit code 1. Its output says why.');
  expect(answer(failed, { exitCode: 143 })).toMatch(/`pkill -f` also ends the line .* `kill %1`/);
  expect(answer(failed, { exitCode: 1, cageLimit: 'No network.' })).toBeUndefined();
  expect(withAdvice({ ok: true, value: { droppedFiles: ['dist/'] } }, null, true).word).toMatch(
    /library, .*: dist\/\. .* line for their terminal/,
  );
  expect(withAdvice({ ok: true, value: { temporaryFiles: ['/tmp/frames/'] } }, null, true).word).toMatch(
    /kept only until your turn ends: \/tmp\/frames\//,
  );
  expect(answer(failed, { doorWord: 'Read a.rs first.', droppedFiles: ['target/'] })).toBeUndefined();
  expect(withAdvice({ ok: true, value: { code: 'TASK_RECOVERY_NOT_REQUIRED' } }, null, true).word).toContain(
    'nothing to restore',
  );
  expect(refusal('TASK_OF_TOMORROW').word).toBe(texts.advice.TASK);
  // After further words of the person the confirmed plan no longer holds, so the agent must not just go on.
  expect(refusal('TASK_SOURCE_ALREADY_BOUND').word).toMatch(
    /written since, .* taskId and revision .* Else .* go on/,
  );
  const files = Array.from({ length: 3_000 }, (_, n) => `${n}.csv`);
  const many = { ok: false, code: 'TASK_WORKCOPY_DELETE_UNSUPPORTED', value: { files } };
  expect(withAdvice(many, null, true)).toMatchObject({
    word: expect.stringContaining('and 2980 more'),
    value: { files: expect.objectContaining({ length: 100 }) },
  });
});

test('an agent knows beforehand how large a file may be that its command writes', () => {
  const tools = specs({ fileEdit: true, commandExecute: true });
  const told = tools.find(({ name }) => name === 'varnolt_command')?.description;
  expect(told).toContain(`text files of up to ${JUDGED_MAX_BYTES / 1_000_000} MB;`);
  expect(told).toContain(`up to ${MADE_MAX_BYTES / 2 ** 20} MB together`);
});
