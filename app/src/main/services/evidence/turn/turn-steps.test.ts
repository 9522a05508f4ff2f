/*
 * Plays whole turns against the step keeper: calls begin, are held, declined or finished, and the
 * tests then ask for the facts on a next call and for the trace of the turn. Both views come from
 * the same calls but differ, since a held call has a place in the trace and is no attempt. The
 * later tests cover how steps are tied to the turn's holder, and how far a change of a file
 * reaches, by which failures and changes are matched.
 */
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { readAttemptSignals } from '../../../../control-core/reports/attempt-report.ts';
import { sealExecutionTrace } from '../../../../control-core/reports/execution-trace.ts';
import { userDataDir } from '../../../core/user-data.ts';
import { isAllowedPath } from '../../files/index.ts';
import { enabledProject } from '../project/testing/enabled-project.ts';
import { callTargets, changeFingerprints, reachOf, stepKeys } from './attempt-targets.ts';
import { targetFingerprints } from './call-fingerprint.ts';
import { CALL_LIMIT, createTurnSteps, resetSteps, type StepScope, stepsOf } from './turn-steps.ts';
import { watchNewTurn } from './watched-turn.ts';

const CAUSE = 'Cause: a typo. Evidence: line 3.';

/** A turn that runs one test, whose target is `/p/a`. */
function testing(scope?: StepScope, targets = ['/p/a']) {
  const steps = createTurnSteps(scope);
  steps.relate('command', 'npm test', targets);
  const facts = () => steps.factsFor('command', 'npm test', { targets });
  return { steps, facts, fail: () => steps.note('command', 'npm test', false) };
}

// Beginning `open` twice, or `held` again after its end, adds no second unknown step. An end of
// UNKNOWN doesn't close a call: `open` is no attempt until it is finished with true, and then it
// counts as one. For an id that never began, finish answers false.
test('a call that was held or declined is no attempt; one without a result stays in the trace as unknown', () => {
  const steps = createTurnSteps();
  for (const id of ['held', 'declined', 'open', 'open', 'waiting']) steps.begin(id, 'Bash', '{}');
  steps.hold('held');
  steps.hold('waiting');
  steps.decline('declined');
  expect(['held', 'declined', 'never'].map((id) => steps.finish(id, false))).toEqual([true, true, false]);
  steps.finish('open', 'UNKNOWN');
  steps.begin('held', 'Bash', '{}');
  expect(steps.factsFor('Bash', '{}')).toMatchObject({ priorAttempts: 0, failuresInTurn: 0 });
  expect(steps.trace().steps.map(({ outcome }) => outcome)).toEqual([
    'HELD_BY_DOOR',
    'UNKNOWN',
    'HELD_BY_DOOR',
  ]);
  steps.finish('open', true);
  expect(steps.factsFor('Bash', '{}').priorAttempts).toBe(1);
});

test('a command that names no folder stands in the chat’s project, so that its files are known', () => {
  const steps = createTurnSteps();
  steps.standIn('/p');
  for (const [id, folder] of [['own'], ['other', '/q']] as const) {
    steps.begin(id, 'varnolt_command', '{}', folder);
    steps.finish(id, true);
  }
  expect(['own', 'other'].map((id) => steps.endedCall(id)?.target)).toEqual(['/p', '/q']);
});

// Neither call is finished here; the command alone decides how an open one is told.
test('an app that was started goes on running, and that is no unknown outcome', () => {
  const steps = createTurnSteps();
  for (const command of ['npm start', 'node job.js'])
    steps.begin(command, 'Bash', JSON.stringify({ command }));
  expect(steps.trace().steps.map(({ outcome }) => outcome)).toEqual(['SUCCEEDED', 'UNKNOWN']);
});

// What the missing call was meant to do decides its outcome. A command counts as held once other
// work follows, but a Read is no such work, and a missing change of files stays FAILED even before
// an Edit. In each row it adds no attempt.
test.each([
  ['a plan', 'varnolt_task_propose', 'Read', 'HELD_BY_DOOR'],
  ['a command, as the only work', 'Bash', 'Read', 'FAILED'],
  ['a command, before other work', 'Bash', 'varnolt_command', 'HELD_BY_DOOR'],
  ['anything, before other work', 'mcp__notes__write', 'Edit', 'HELD_BY_DOOR'],
  ['a change of files', 'varnolt_file_edit', 'Edit', 'FAILED'],
])('a call of a missing tool was no attempt; it was to be %s', (_what, missing, other, outcome) => {
  const steps = createTurnSteps();
  steps.begin('missing', missing, '{}');
  steps.missTool('missing');
  steps.finish('missing', false);
  steps.note(other, '{}', true);
  expect(steps.trace().steps).toMatchObject([{ outcome }, { outcome: 'SUCCEEDED' }]);
  expect(steps.factsFor(missing, '{}').priorAttempts).toBe(0);
});

// Whether there was a file is settled when the read ends, so creating `/p/guessed` later changes
// nothing. `/p/.env` exists but holds secrets, which leaves `/p/locked` as the one failed read.
test('a read of a file that is not there, or holds secrets, leaves nothing unread, also when it is created later', () => {
  const files = ['/p/locked', '/p/.env'];
  const steps = createTurnSteps({ isFile: (path) => files.includes(path) });
  for (const path of ['/p/guessed', '/p/locked', '/p/.env']) steps.note('Read', '{}', false, null, path);
  files.push('/p/guessed');
  expect(steps.trace()).toMatchObject({ failedReadCount: 1, steps: [{}, {}, {}] });
});

const kept = { refusedOutsideScope: 0, performedOutsideScope: 0 };

// The folder lists are changed in place, so the same tests answer differently from then on. Steps
// that began before keep their first answer, also `unfinished`, which would otherwise show up as
// an unknown step outside.
test('a step inside the folders stays so when the person renames one, or switches it off, during or after it', () => {
  const [enabled, readable] = [['/p', '/q'], ['/docs']];
  const isIn = (folders: string[]) => (path: string) =>
    folders.some((folder) => path.startsWith(`${folder}/`));
  const steps = createTurnSteps({ belt: isIn(enabled), readAnywhere: isIn(readable) });
  const readAll = () => {
    for (const path of ['/p/a', '/q/a', '/docs/a']) steps.note('Read', '{}', true, null, path);
    return steps.trace().scopeBoundary;
  };
  readAll();
  for (const id of ['long', 'unfinished']) steps.begin(id, 'varnolt_command', '{}', '/p/a');
  enabled.splice(0, 2, '/renamed');
  readable.pop();
  steps.finish('long', true);
  expect(steps.trace().scopeBoundary).toEqual(kept);
  // From here on the same steps do reach outside.
  expect(readAll()).toEqual({ ...kept, performedOutsideScope: 3 });
});

// The answer given at the beginning doesn't cover a path that leads elsewhere by the end. While
// `link` is open it counts as unknown outside, and once finished as performed, not as both.
test('a step whose target became a link to the outside while it ran has reached outside', () => {
  const { at } = enabledProject({ a: 'mine' });
  const steps = createTurnSteps({ belt: isAllowedPath });
  for (const id of ['file', 'link']) steps.begin(id, 'Read', '{}', at(id));
  symlinkSync('/etc/hostname', at('link'));
  steps.finish('file', true);
  expect(steps.trace().scopeBoundary).toEqual({ ...kept, unknownOutsideScope: 1 });
  steps.finish('link', true);
  expect(steps.trace().scopeBoundary).toEqual({ ...kept, performedOutsideScope: 1 });
});

test('the long answer of a search, which its program may not open, is no file that the agent failed to read', () => {
  const { at } = enabledProject({ 'a.md': 'mine' });
  const saved = join(userDataDir(), 'claude-home/projects/p/tool-results/toolu_1.txt');
  mkdirSync(dirname(saved), { recursive: true });
  // The file has to exist, or the read would be left out merely because nothing stood there. The
  // count of 1 is then `a.md` alone.
  writeFileSync(saved, 'a.md:1:mine');
  const holder = {};
  watchNewTurn(holder, {});
  for (const path of [saved, at('a.md')]) stepsOf(holder).note('Read', '{}', false, null, path);
  expect(stepsOf(holder).trace().failedReadCount).toBe(1);
});

test.each([
  ['Bash', '{"command":"head -3 /p/large.csv"}'],
  ['Grep', '{"pattern":"Berg","path":"/p/large.csv"}'],
])('a table that the reading tool refused counts as read once %s has looked into it', (name, args) => {
  const steps = createTurnSteps();
  steps.note('Read', '{}', false, null, '/p/large.csv');
  // Listing a file shows nothing of its content, so the failed read stays.
  steps.note('Bash', '{"command":"ls -l /p/large.csv"}', true);
  expect(steps.trace().failedReadCount).toBe(1);
  steps.note(name, args, true);
  expect(steps.trace().failedReadCount).toBe(0);
});

test('only a success that began after the failure is progress', () => {
  const { steps, facts, fail } = testing();
  steps.begin('early', 'command', 'npm test');
  fail();
  steps.finish('early', true);
  steps.note('command', 'npm test', true, 0);
  steps.note('command', 'ls', true);
  expect(facts().progressSinceLastFailure).toBe(false);
  steps.note('command', 'npm test', true);
  // Neither the call that began before the failure nor the success of `ls` was progress. The 4
  // attempts are `early`, the failure and the two later successes of `npm test`; `ls` is another
  // call.
  expect(facts()).toMatchObject({ progressSinceLastFailure: true, priorAttempts: 4, priorFailures: 1 });
});

// A change counts when its reach meets the targets of the failed call. It also counts when either
// side is unknown, as with no targets in the third row or a reach of null in the fourth. The edit
// made before the failure is left out, or the ones would be twos.
test.each([
  ['Edit', '/p/a', ['/p/a'], 1],
  ['varnolt_file_edit', '/p/b', ['/p/a'], 0],
  ['mcp__varnolt_task_0123456789abcdef__varnolt_file_create', '/p/b', [], 1],
  ['fileChange:update', '/p/unknown', ['/p/a'], 1],
  ['mcp__notes__write', '/p/a', ['/p/a'], 0],
])('%s of %s after a failure with the targets %j counts as %i change', (name, path, targets, count) => {
  const { steps, facts, fail } = testing(
    { reachOf: (keys) => (keys[0] === '/p/unknown' ? null : keys) },
    targets,
  );
  steps.note(name, '1', true, null, path);
  fail();
  steps.note(name, '2', true, null, path);
  expect(facts().changesSinceLastFailure).toBe(count);
});

// The analysis after the first failure doesn't answer the second, so the state is MISSING, also
// for an Edit of the same target, while `/p/b` is free. A failed look leaves the answer standing;
// the next failed test makes it FAILED_AFTER, until a new fact or a success.
test('two failures open a loop; an analysis answers it until the same target fails again', () => {
  const { steps, facts, fail } = testing();
  const toward = (target: string) => steps.factsFor('Edit', '{}', { targets: [target] }).rootCauseState;
  fail();
  steps.noteText(`${CAUSE} Too early.`);
  expect(steps.rootCauseFor('command', 'npm test', 2)).toBe('WRITTEN');
  fail();
  expect([facts().rootCauseState, toward('/p/a'), toward('/p/b')]).toEqual([
    'MISSING',
    'MISSING',
    'NOT_REQUIRED',
  ]);
  steps.notePendingText(CAUSE);
  expect(facts().rootCauseState).toBe('WRITTEN');
  steps.noteText(CAUSE);
  steps.relate('command', 'cat a', ['/p/a'], true);
  steps.note('command', 'cat a', false);
  expect(facts().rootCauseState).toBe('WRITTEN');
  fail();
  expect(toward('/p/a')).toBe('FAILED_AFTER');
  steps.noteFact();
  expect(facts()).toMatchObject({ rootCauseState: 'WRITTEN', newFactSinceLastFailure: true });
  steps.notePublished(['/p/a']);
  steps.note('command', 'npm test', true);
  expect(toward('/p/a')).toBe('NOT_REQUIRED');
  // Marks are numbers of steps so far: the analyses came after 1 and 2, the fact and the
  // publication after 4, before the last success.
  const publishedChanges = [{ afterSteps: 4, targetRefs: targetFingerprints(['/p/a']) }];
  expect(steps.trace()).toMatchObject({ rootCauseMarks: [1, 2], externalFactMarks: [4], publishedChanges });
  expect(steps.trace()).toEqual(steps.trace());
});

// A call counts from its beginning, so `last` reaches the limit while still open. With a limit of
// 500 that is 499 failures, `last` and 100 more failures, 600 calls in all; the 599 failures are
// read as 512. Asking for the budget spends no summary read, only spendSummaryRead does.
test('past the ceiling three reads stay for the summary, and a longer turn can still be sealed', () => {
  const { steps, facts, fail } = testing();
  const budgetOfRead = () => steps.factsFor('Read', '{}', { read: true }).budgetState;
  for (let call = 1; call < CALL_LIMIT; call++) fail();
  expect(facts().budgetState).toBe('WITHIN');
  steps.begin('last', 'Read', '{}');
  expect(facts().budgetState).toBe('EXCEEDED');
  for (let read = 0; read < 3; read++, steps.spendSummaryRead()) expect(budgetOfRead()).toBe('SUMMARY_READ');
  expect(budgetOfRead()).toBe('EXCEEDED');
  for (let call = 0; call < 100; call++) fail();
  expect(readAttemptSignals(facts()).priorFailures).toBe(512);
  const trace = sealExecutionTrace({ actionRef: 'ACTION-1', actionRevision: 1, recorded: steps.trace() });
  expect(trace).toMatchObject({
    traceCompleteness: 'TRUNCATED_BY_STEP_LIMIT',
    attemptBudget: { callsMade: 600 },
  });
});

test('a step past the door raises the alarm, and whoever waits for a step hears of its end or of the next turn', () => {
  const heard: string[] = [];
  const holder = {};
  const onPastDoor = (id: string) => {
    heard.push(`past ${id}`);
    throw new Error('the journal is full');
  };
  const steps = resetSteps(holder, { onPastDoor });
  for (const id of ['a', 'b', 'c']) {
    steps.begin(id, 'Bash', id);
    steps.onFinish(id, (outcome) => heard.push(`${id} ${outcome}`));
  }
  // `a` is marked before it ends and raises no alarm; `b` isn't. Its listener hears the end before
  // the alarm, and the error thrown by the alarm doesn't reach the caller of finish.
  steps.markAtDoor('a');
  steps.finish('a', true);
  steps.finish('b', false);
  expect(stepsOf(holder).trace().steps).toHaveLength(3);
  resetSteps(holder);
  expect(heard).toEqual(['a SUCCEEDED', 'b FAILED', 'past b', 'c RETIRED']);
});

// Each file of the chain imports the one before it, so a change of `1.ts` reaches 2, 3 and 4. From
// `0.ts` the chain is one link longer, and the reach is null. One path that can't be followed,
// such as `a.json`, makes the whole list unknown.
test('a change reaches the files that import it; what can’t be followed to its end is unknown', () => {
  const importing = (name: string) => `import './${name}.js';\n`;
  const chain = Object.fromEntries([1, 2, 3, 4].map((n) => [`${n}.ts`, importing(String(n - 1))]));
  const { root, at } = enabledProject({
    '0.ts': 'export {};\n',
    ...chain,
    'a.json': '{}',
    'a.py': '',
    'lib/index.js': '',
    'lib/test/a.js': "require('..');",
  });
  expect(reachOf([at('1.ts')])).toEqual(['1.ts', '2.ts', '3.ts', '4.ts'].map(at));
  expect(reachOf([at('lib/index.js')])).toEqual(['lib/index.js', 'lib/test/a.js'].map(at));
  for (const paths of [[at('0.ts')], [at('4.ts'), at('a.json')], [at('a.py')], ['/elsewhere/a.ts']])
    expect(reachOf(paths)).toBeNull();
  // Two spellings of one path give one target, and a relative path is dropped. A folder among the
  // paths leaves no targets at all.
  expect(callTargets([at('1.ts'), `${root}/./1.ts`, 'relative.ts'])).toEqual([at('1.ts')]);
  expect(callTargets([at('1.ts'), root])).toEqual([]);
  for (const input of [
    { path: at('4.ts') },
    { name: 'Edit', input: { file_path: at('4.ts') } },
    { changes: [{ path: at('4.ts') }] },
  ]) {
    expect(changeFingerprints(input)).toEqual(targetFingerprints([at('4.ts')]));
  }
  // An edit aims at the file and its importers, a command at the file it names, resolved against
  // its cwd, and a plain read at nothing.
  expect(stepKeys('edit_file', { path: at('3.ts') })).toEqual([at('3.ts'), at('4.ts')]);
  expect(stepKeys('varnolt_command', { executable: '/bin/cat', argv: ['1.ts'], cwd: root })).toEqual([
    at('1.ts'),
  ]);
  expect(stepKeys('read_file', { path: at('1.ts') })).toEqual([]);
});
