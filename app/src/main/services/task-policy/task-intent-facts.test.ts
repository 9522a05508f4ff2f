/*
 * These tests drive the task-policy functions with step fields and compare the words, holds and
 * journal rows that come back. Apart from the last, each test builds a project with policyProject,
 * whose step() makes the fields of a turn under a confirmed task; its second argument overrides
 * parts of the intent. The result then passes through the real policy functions to the report
 * readers or to rows(). The order inside a test matters, because setMode and switchOff change what
 * later calls answer, and rows() shows what the earlier holds have written.
 */
import { pathToFileURL } from 'node:url';
import { expect, onTestFinished, test } from 'vitest';
import { readTaskStateSignals } from '../../../control-core/reports/task-state-report.ts';
import { readVerificationPlanSignals } from '../../../control-core/reports/verification-plan-report.ts';
import { planOf } from '../tasks/testing/plans.ts';
import { configurePaidCalls } from './paid-call-facts.ts';
import { BROKEN_READER, policyProject } from './policy-fixture.ts';
import * as facts from './task-intent-facts.ts';
import { holdChangePastCeiling, holdsBeforeCard } from './task-scope-policy.ts';
import {
  commandVerificationFacts,
  planRunWords,
  runClassOfAction,
  stepVerificationFacts,
} from './task-verification-facts.ts';
import { createUntaskedRecorder, isUntasked } from './untasked-run.ts';

/**
 * Fails all three conditions of isCurrent at once: ready, approval and phase.
 */
const DECLINED = { ready: false, phase: 'DECLINED', approval: 'REVOKED', scope: null } as const;

test('the words of the task state are those that its report admits', () => {
  const { step, scope, at } = policyProject();
  // Sorting makes the expected string independent of the order of the signals, so it shows which
  // words occur but not which signal carries which word.
  const words = (fields: facts.StepFields) =>
    Object.values(readTaskStateSignals(facts.taskStateFactsOf(fields)))
      .sort()
      .join(' ');
  // Fields without a reader are a turn without a task, which has words of its own.
  expect(words({})).toBe('NONE NONE NONE NO_TASK');
  expect(words(step([], DECLINED))).toBe('INACTIVE NO_SCOPE REVOKED UNCONFIRMED');
  // The spread puts raw stepTargets in place of the builder's. None of the three counts as a
  // target of the project, so the answer is NO_TARGET although the list is not empty.
  expect(words({ ...step(), stepTargets: ['src/a', '/elsewhere', at('ring')] })).toBe(
    'ACTIVE CONFIRMED CURRENT NO_TARGET',
  );
  // A wildcard among the exclusions leaves the whole scope unusable, even for src/a, which the
  // pattern does not match.
  expect(words(step(['src/a'], { scope: { ...scope, exclusions: ['*.md'] } }))).toBe(
    'ACTIVE CONFIRMED CURRENT NO_SCOPE',
  );
  // A reader that throws gives null instead of the NO_TASK words, so a failure stays distinct from
  // a turn without a task.
  expect(facts.taskStateFactsOf(BROKEN_READER)).toBeNull();

  // One target lies inside the scope, one outside and one under an exclusion reached through an
  // alias. The excluded one decides the word for the whole step, and it is reported by its
  // resolved place, src/private/key.
  const mixed = step(['src/a', 'README.md', 'alias/private/key']);
  expect(words(mixed)).toBe('ACTIVE CONFIRMED CURRENT EXCLUDED');
  expect(facts.scopeTargetOf(mixed)).toBe(at('src/private/key'));
  // README.md is outside the scope but not excluded, so a search for the word EXCLUDED finds no
  // target.
  expect(facts.scopeTargetOf(step(['README.md']), 'EXCLUDED')).toBeNull();
});

test('the task stands in for a card only in a mode that allows it, and only inside its plan', async () => {
  const { step, at, scope, setMode } = policyProject();
  const change = (name: string, kind = 'EDIT') => facts.currentChangePermission(step(), at(name), kind);
  expect(change('src/a')).toBeNull();
  await setMode('claude', 'edits');
  expect(change('src/a')).toBe('CURRENT_TASK');
  // The edits mode covers an edit inside the scope and nothing more: a command, a new file, an
  // excluded folder and an .env file all still need their card.
  const refused = [
    change('src/a', 'command'),
    change('src/a', 'CREATE'),
    change('src/private/a'),
    change('src/.env'),
  ];
  expect([...refused, facts.currentToolPermission(step())]).toEqual([null, null, null, null, null]);
  // The auto mode adds what edits refused just before: commands and tool calls.
  await setMode('claude', 'auto');
  expect([change('src/a', 'command'), facts.currentToolPermission(step())]).toEqual([
    'CURRENT_TASK',
    'CURRENT_TASK',
  ]);
  // What the mode confirmed, the person has not seen.
  const zone = { ...scope, targets: ['src', '.husky'] };
  // The scope includes .husky in all three calls; only cardScope, the scope shown on the card,
  // varies. The permission appears once the card itself named .husky.
  const inZone = (cardScope: typeof scope | null) =>
    facts.currentChangePermission(step([], { scope: zone, cardScope }), at('.husky/pre-commit'), 'EDIT');
  expect([inZone(null), inZone(scope), inZone(zone)]).toEqual([null, null, 'CURRENT_TASK']);
  // Still in auto mode, each of these takes away one condition: a target inside the scope, a
  // standing confirmation, or an operation other than edit_file.
  for (const other of [
    step(['README.md']),
    step([], DECLINED),
    step([], { scope: { ...scope, operations: ['edit_file'] } }),
  ])
    expect(facts.currentToolPermission(other)).toBeNull();
});

test('a patch that leaves the plan is held by name, also when the plan cannot be read, unless the guard is off', async () => {
  const { step, at, rows, switchOff } = policyProject();
  // A null name stays null through the && and so stands for a deletion. The source src/a.md is
  // inside the plan, which leaves the destination as the only thing that varies.
  const moveTo = (name: string | null, fields = step()) =>
    facts.holdPatchBounds({ ...fields, documentMoves: [{ from: at('src/a.md'), to: name && at(name) }] });
  // A deletion and a move within src stay inside the plan; the third call leaves it, but has no
  // task whose bounds could hold it.
  expect([moveTo(null), moveTo('src/b.md'), moveTo('b.md', {})]).toEqual([null, null, null]);
  expect(moveTo('b.md')).toContain(`does not cover this action on \`${at('b.md')}\``);
  // The array must match in length too, so the three calls that passed have left no row.
  expect(rows()).toMatchObject([
    { phase: 'EDIT_PROPOSAL', doorWord: true, checkReasonCodes: ['REASON-G01-ACTION-OUTSIDE-TASK'] },
  ]);
  // An unreadable task has its own reason code and is not treated as no task, which would have let
  // the change through.
  expect(facts.runBoundsReason(BROKEN_READER, at('src/a'))).toBe('REASON-G01-SCOPE-UNREADABLE');
  await switchOff('G01_INTENT_TASK_STATE');
  expect(moveTo('b.md')).toBeNull();
});

test("under a task a changing line of the agent's own shell is sent to the workspace's command", () => {
  const { step, rows, scope } = policyProject();
  // The run class is fixed to NONE here, so the wording depends on the line, its effect and the
  // overridden intent.
  const routeOf = (command: string, effect = 'UNKNOWN', intent = {}) =>
    facts.holdCommandRoute({ ...step([], intent), command }, effect, 'NONE');
  expect(facts.holdCommandRoute(step(), 'UNKNOWN', 'TEST')).toContain('Run it with varnolt_command');
  expect(facts.holdCommandRoute(step(), 'UNKNOWN', 'BUILD')).toContain('Run it with varnolt_command');
  // What our command can't do either is not sent there.
  for (const line of [
    'git add . && git commit -m x',
    'ls; rm a.md',
    'git checkout -- a.md',
    'git mv a.md b.md && git commit -m x',
  ])
    expect(routeOf(line)).toContain('give the user this command');
  const noCommands = { scope: { ...scope, operations: ['edit_file'] as const } };
  // With edit_file as the only operation, the in-place sed is told that commands are not allowed,
  // while node sum.js, with the same effect word, keeps the ordinary route.
  expect(routeOf('sed -i s/a/b/ a.md', 'UNKNOWN', noCommands)).toContain('allows no commands');
  expect(routeOf('node sum.js', 'UNKNOWN', noCommands)).toContain('Run it with varnolt_command');
  for (const line of [
    'git mv a.md b.md',
    'mkdir -p b && mv a.md b/',
    'git mv a b && sed -i s/a/b/ c',
    'rm /tmp/a.log',
  ])
    expect(routeOf(line)).toContain('Run it with varnolt_command');
  expect(routeOf('rm a.md; node make.js')).toContain('Run it with varnolt_command');
  // The line is cut at its semicolons but not at the pipe: ls and cat drop out, and the step that
  // must move is quoted with its whole pipeline.
  expect(routeOf('ls -A; node make.js | head; cat a.md')).toContain('for `node make.js | head`:');
  // The semicolons of the loop and those inside quotes are not places to cut, and a lone pipeline
  // has no remainder to speak of.
  for (const line of ['node make.js | head', 'for f in *; do node $f; done; ls', 'ls; node -e "a;b"'])
    expect(routeOf(line)).not.toContain('rest of the line');
  expect(routeOf('curl a.invalid', 'REACHES_OUTSIDE')).toContain('has the network');
  // The word that is replaced asks nobody.
  expect(routeOf('sed -i s/fetch/load/ a.js', 'REACHES_OUTSIDE')).toContain('Run it with varnolt_command');
  // The same curl line as above, but the plan grants commandNetwork, so the workspace's command
  // can take it.
  expect(routeOf('curl a.invalid', 'REACHES_OUTSIDE', { commandNetwork: true })).toContain('varnolt_command');
  expect(facts.holdCommandRoute(step([], { commandRoute: false }), 'UNKNOWN', 'NONE')).toContain(
    'not offered',
  );
  // The wording differs from case to case, but every hold is journalled under one wire code. The
  // set ignores how many rows there are.
  expect(new Set(rows().map((row) => row.wireErrorCode))).toEqual(new Set(['TASK_COMMAND_ROUTE_REQUIRED']));
  expect([
    facts.holdCommandRoute(step(), 'READ_ONLY', 'NONE'),
    facts.holdCommandRoute(step(), 'UNKNOWN', 'OTHER'),
    facts.holdCommandRoute(step(), 'UNKNOWN', 'LAUNCH'),
  ]).toEqual([null, null, null]);
  // A declined task, an excluded target and a call that is no shell step each leave this hold
  // without a say.
  for (const other of [step([], DECLINED), step(['src/private/a']), { ...step(), callName: 'Task' }])
    expect(facts.holdCommandRoute(other, 'UNKNOWN', 'NONE')).toBeNull();
});

test('an outside tool is held when it may name a file of the project, with or without a task', () => {
  const { at } = policyProject();
  // These fields carry no reader, so the hold rests on the call's name and arguments alone.
  const held = (callArgs: string) =>
    facts.holdCommandRoute({ callName: 'mcp__disk__write', callArgs }, 'UNKNOWN', 'NONE') !== null;
  const naming = (path: string) => held(JSON.stringify({ path }));
  expect([at('src/a'), pathToFileURL(at('a')).href, 'a.txt'].map(naming)).toEqual([true, true, true]);
  expect(['HTTPS://site.invalid/a', '/elsewhere/a'].map(naming)).toEqual([false, false]);
  // Arguments that do not parse cannot show that they name no project file, so the call is held.
  expect(held('{broken')).toBe(true);

  // The setting belongs to the module and would outlive this test, so the reset is registered
  // before the setting is changed.
  onTestFinished(() => facts.configureRemoteTools(() => false));
  facts.configureRemoteTools((name) => name === 'mcp__disk__write');
  // For a remote tool a relative name no longer points into this project; an absolute path of the
  // project still does.
  expect(['a.txt', './src/a', at('src/a')].map(naming)).toEqual([false, false, true]);
});

test('a refusal of a task tool says what the door would have said', () => {
  const { step } = policyProject();
  expect(facts.taskRefusal('TASK_CONFIRMATION_REQUIRED')).toEqual({
    word: expect.stringContaining('varnolt_task_propose'),
    checkReasonCodes: [],
  });
  // With a reader the refusal can tell a declined plan from one that was never proposed, and it
  // then carries a reason code.
  expect(facts.taskRefusal('TASK_CONFIRMATION_REQUIRED', step([], DECLINED).readTaskIntent)).toEqual({
    word: expect.stringContaining('declined'),
    checkReasonCodes: ['REASON-G01-STALE-APPROVAL'],
  });
  expect(facts.taskRefusal('TASK_FILE_EXCLUDED_BY_CONFIRMED_SCOPE', null, 'src/private/a')?.word).toContain(
    '`src/private/a`',
  );
  expect(facts.taskRefusal('TASK_OTHER')).toBeNull();
});

test("the facts of a run join its class and cost with the plan's words", async () => {
  const { step, rows, switchOff } = policyProject();
  configurePaidCalls(() => [{ apiUrl: 'https://api.paid.invalid' }]);
  const plan = {
    scope: {
      ...planOf().scope,
      maxToolCalls: 3,
      verificationRuns: ['TEST'] as const,
      maxVerificationRuns: 2,
    },
  };
  // Takes the calls and runs already used; the limits are 3 and 2. after(2, 1) leaves one of each,
  // after(3, 2) leaves none.
  const after = (calls: number, runs: number) => step([], planRunWords(plan, calls, runs));
  const run = (command: string, fields: facts.StepFields) =>
    readVerificationPlanSignals({
      ...stepVerificationFacts({ ...fields, command }),
      exactPermission: 'NONE',
    });

  expect(run('npm test', {})).toMatchObject({
    runClass: 'TEST',
    planState: 'NONE',
    runAdmission: 'NOT_APPLICABLE',
  });
  expect(run('npm test', after(2, 1))).toMatchObject({
    runAdmission: 'ADMITTED',
    budgetState: 'AVAILABLE',
    runBudgetState: 'AVAILABLE',
  });
  // make is a BUILD, which verificationRuns does not list, so it is not admitted whatever the
  // budget. Three of three calls leave SUMMARY_READS, and two of two runs leave EXHAUSTED.
  expect(run('make', after(3, 2))).toMatchObject({
    runAdmission: 'NOT_ADMITTED',
    budgetState: 'SUMMARY_READS',
    runBudgetState: 'EXHAUSTED',
  });
  // Naming the paid address as a search word costs nothing: the program decides, not the text.
  expect(run('grep api.paid.invalid a', after(0, 0)).costClass).toBe('NONE');
  expect(commandVerificationFacts(['curl', 'api.paid.invalid'], after(0, 0).readTaskIntent)?.costClass).toBe(
    'NONE',
  );
  expect([stepVerificationFacts(step()), stepVerificationFacts(BROKEN_READER)]).toEqual([null, null]);

  const paid = run('curl api.paid.invalid', after(0, 0));
  // A function, so that the same two holds can be asked again after the guard is switched off.
  const walls = () => [holdsBeforeCard(paid, true), holdChangePastCeiling(after(3, 0), 'EDIT_PROPOSAL')];
  expect(holdChangePastCeiling(after(2, 0), 'EDIT_PROPOSAL')).toBeNull();
  expect(walls()).toEqual([true, expect.stringContaining('maxToolCalls')]);
  await switchOff('G12_VALUE_SCOPE');
  expect(walls()).toEqual([false, null]);
  // One row in all: the ceiling hold from the first round. The passes and the card check add none.
  expect(rows()).toMatchObject([
    { refusalCode: 'TASK_ACTION_BUDGET_EXHAUSTED', routeBindingId: expect.any(String) },
  ]);
});

test('a command counts as a run on each road, and a run without a task has an identity of its own', () => {
  const input = { operation: 'command', input: { executable: 'npm', argv: ['test'] } };
  const inputs = [
    input,
    { name: 'Bash', input: { command: 'make' } },
    { command: 'npm start' },
    { command: 'ls' },
    null,
  ];
  // Four shapes of input lead to the same classification. ls is a command but no run, and null
  // input is tolerated.
  expect(inputs.map((one) => runClassOfAction('COMMAND', one))).toEqual([
    'TEST',
    'BUILD',
    'APP_LAUNCH',
    null,
    null,
  ]);
  expect(runClassOfAction('FILE_CHANGE', input)).toBeNull();

  const { prepare } = createUntaskedRecorder({ sourceId: 's', engineId: 'codex' });
  // A copy of the input gives an equal result, so the identity comes from the content and not from
  // the object.
  expect(prepare('a', 'COMMAND', input)).toEqual(prepare('a', 'COMMAND', { ...input }));
  expect([prepare('a', 'COMMAND', input), { taskId: 't' }, null].map(isUntasked)).toEqual([
    true,
    false,
    false,
  ]);
  expect(() => prepare('a', 'FILE_CHANGE', input)).toThrow('TASK_ACTION_RESULT');
});
