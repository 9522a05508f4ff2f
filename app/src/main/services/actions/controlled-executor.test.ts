import { expect, test } from 'vitest';
import { fail } from '../../core/task-values.ts';
import { IDENTITY } from '../edits/testing/edits-fixture.ts';
import { createControlledExecutor } from './controlled-executor.ts';

const PLAIN = {
  prepare: () => IDENTITY,
  PREFLIGHT: () => true,
  consent: async () => true,
  DISPATCH: () => true,
  begin: () => true,
  dispatch: () => ({ outcome: 'SUCCEEDED', value: 1, summary: {} }),
  finish: () => true,
  incomplete() {},
};
type Phase = keyof typeof PLAIN;
type Scene = Partial<Record<Phase, (stop: AbortController) => unknown>>;

function executor(scene: Scene) {
  const stop = new AbortController();
  const passed: Phase[] = [];
  // The name is noted before the phase runs, so a phase that throws still counts as reached.
  const step = (phase: Phase) => () => {
    passed.push(phase);
    return { ...PLAIN, ...scene }[phase](stop) as never;
  };
  const { execute } = createControlledExecutor({
    actions: {
      prepare: step('prepare'),
      beginPrepared: step('begin'),
      finish: step('finish'),
      markIncomplete: step('incomplete'),
    },
    operations: {
      act: {
        kind: 'TOOL',
        normalize: (args) => args,
        // The executor calls one `check` twice; its phase name serves as the key here, so the two
        // calls are separate steps.
        check: (_input, _identity, phase) => step(phase)(),
        dispatch: step('dispatch'),
      },
    },
    authorize: step('consent'),
    isAlive: () => true,
    signal: stop.signal,
  });
  return { passed, run: () => execute('ref', 'act', {}) };
}

test('an action passes its phases once, also when it is sent again during its card', async () => {
  const { passed, run } = executor({});
  // The first run takes `ref` before its first wait, so the second one, started in the same tick,
  // already finds it taken.
  const [first, second] = await Promise.all([run(), run()]);
  expect(first).toEqual({
    ok: true,
    started: true,
    outcome: 'SUCCEEDED',
    recorded: true,
    taskAuthorization: 'CONFIRMED_ACTION',
    code: null,
    value: 1,
  });
  expect(second.code).toBe('TASK_ACTION_ALREADY_STARTED');
  expect(passed).toEqual(['prepare', 'PREFLIGHT', 'consent', 'DISPATCH', 'begin', 'dispatch', 'finish']);
});

// A promise or a 1 is not exactly true, so neither passes. A dispatch that throws is still
// journaled, hence `finish` comes last there; only a failing `finish` leads on to `incomplete`.
test.each<[Scene, string, Phase]>([
  [{ prepare: () => null }, 'TASK_CONFIRMATION_REQUIRED', 'prepare'],
  [{ PREFLIGHT: async () => true }, 'TASK_EXECUTION_HELD', 'PREFLIGHT'],
  [{ consent: () => 1 }, 'TASK_EXECUTION_DECLINED', 'consent'],
  [{ consent: (stop) => stop.abort() ?? true }, 'TASK_TURN_CLOSED', 'consent'],
  [{ DISPATCH: () => fail('TASK_FILE_REVISION_CHANGED') }, 'TASK_FILE_REVISION_CHANGED', 'DISPATCH'],
  [{ begin: () => false }, 'TASK_EXECUTION_NOT_STARTED', 'begin'],
  [{ dispatch: () => fail('EACCES') }, 'TASK_EXECUTION_UNAVAILABLE', 'finish'],
  [{ dispatch: () => fail('ENOSPC') }, 'TASK_DISK_FULL', 'finish'],
  [{ dispatch: () => ({ outcome: 'DECLINED', value: 1, summary: {} }) }, 'TASK_EXECUTION_RESULT', 'finish'],
  [{ finish: () => fail('EIO') }, 'TASK_EXECUTION_RECORDING_INCOMPLETE', 'incomplete'],
  [{ dispatch: () => fail('ENOSPC'), finish: () => fail('ENOSPC') }, 'TASK_DISK_FULL', 'incomplete'],
])('a failure is a code, and nothing follows it (%#)', async (scene, code, last) => {
  const { passed, run } = executor(scene);
  // `started` is set once the journal has begun, so it is true also where the dispatch throws.
  expect(await run()).toMatchObject({ ok: false, code, started: passed.includes('dispatch') });
  expect(passed.at(-1)).toBe(last);
});
