/*
 * Checks how a confirmed plan bears on later steps and later plans. Plans are built in memory,
 * while their names are resolved against the small project on disk from `policyProject`, whose
 * links and missing files decide many cases. The first tests place paths and read the projected
 * facts; the later ones try to change requirements, widen the scope or go past the ceiling, and
 * repeat some attempts with the guard switched off. The last one looks up line measures.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import type { TaskPlan } from '../tasks/contract/task-contract.ts';
import { FIRST, planOf, refusalOf, requirementOf, sourceOf } from '../tasks/testing/plans.ts';
import { fileLineMeasure } from './file-line-measure.ts';
import { policyProject } from './policy-fixture.ts';
import { scopeStateOf, taskMutationFacts } from './task-mutation-facts.ts';
import { assertRequirementNotes, requirementRefusal } from './task-requirement-policy.ts';
import {
  assertExpansionPriced,
  assertNotRejectedOption,
  assertWithinCeiling,
  expansionOf,
  scopeRefusal,
} from './task-scope-policy.ts';

const HASH = 'a'.repeat(64);
const scoped = (scope: Partial<TaskPlan['scope']>, more: Partial<TaskPlan> = {}) =>
  planOf({ scope: { ...planOf().scope, ...scope }, ...more });
/**
 * `R9` is in none of the plans, so an entry links one known requirement, not two.
 */
const entry = (target: string) => ({
  target,
  owner: 'team',
  requirementIds: ['R1', 'R9'],
  relatedTargets: [],
  checks: ['c'],
});
/**
 * The confirmation carries the proposal's own hash; with another hash the plan counts as
 * unconfirmed.
 */
const taskOf = (plan: TaskPlan, sources = [FIRST]) => ({
  taskId: 't',
  phase: 'ACTIVE' as const,
  sources,
  proposal: { version: 1, sourceRevision: 1, hash: HASH, plan },
  confirmation: { proposalHash: HASH, decision: 'ALLOW' as const, receiptRef: 'r' },
});

// The order of the answers matters. An exclusion wins even with no targets, and a path outside the
// targets is `OUT_OF_SCOPE` even when an exclusion can't be read. `later` isn't on disk and so
// covers what lies beneath it, while `README.md` is a file and covers only itself. `ring` links to
// itself and has no place. An empty name spoils the whole scope.
test.each([
  ['IN_SCOPE', 'src/new/a', ['alias'], []],
  ['IN_SCOPE', 'later/a', ['later'], []],
  ['OUT_OF_SCOPE', 'README.md/a', ['README.md'], []],
  ['OUT_OF_SCOPE', 'src-old/a', ['src', 'ring'], ['*']],
  ['EXCLUDED', 'src/private/a', [], ['alias/private']],
  ['EXCLUSION_UNREADABLE', 'src/a', ['src'], ['*.md']],
  ['EXCLUSION_UNREADABLE', 'src/a', ['src'], ['ring']],
  ['NO_SCOPE', 'src/a', ['src'], ['']],
])('%s: %s under %j without %j', (word, name, targets, exclusions) => {
  const { root, at } = policyProject();
  expect(scopeStateOf({ root, targets, exclusions }, at(name))).toBe(word);
});

test('the projection tells what the confirmed plan says about one change', () => {
  const { root, at } = policyProject();
  // This link makes `src/a.md` count as listed in the map; `src/b.md` has none.
  writeFileSync(at('README.md'), '[a](src/a.md)');
  const verifier = (expectedText: string) => ({
    checkRef: 'c',
    target: 'a',
    kind: 'FILE_TEXT_EQUALS_V1' as const,
    expectedText,
  });
  const plan = scoped(
    { targets: ['src'], exclusions: ['src/private'] },
    {
      objective: `${'a'.repeat(7999)}😀`,
      requirements: [requirementOf('R1'), requirementOf('R2', { acceptance: ' Requirement R2' })],
      impact: [entry('alias/a.md'), entry('src/*.md'), entry('src/private/b')],
      verifiers: [verifier('1'), verifier('2'), verifier('1')],
      documentLaw: {
        version: 1,
        homes: [{ kind: '.md', folders: ['src'], owner: 'team' }],
        folderMaps: [{ folder: 'src', map: 'README.md' }],
      },
    },
  );
  // Of the two later messages only one counts as uncovered. `R2` is uncovered too, since no impact
  // entry names it.
  const task = taskOf(plan, [FIRST, sourceOf('m2', { relation: 'CLARIFICATION' }), sourceOf('m3')]);
  expect(taskMutationFacts(task, FIRST, true, root, at('src/a.md'), HASH)).toMatchObject({
    confirmed: true,
    linkedRequirementCount: 1,
    matchingImpactCount: 1,
    uncoveredSourceCount: 1,
    uncoveredRequirementCount: 1,
    hiddenConflictCount: 2,
    unclearRequirementCount: 1,
    documentLaw: { homeState: 'WITHIN', mapState: 'LISTED', planned: [at('src/a.md'), at('src/private/b')] },
    recoveryState: 'COMPLETE',
    assignment: 'a'.repeat(7999),
  });
  // A relative path is taken from the root. Without the last argument of the call above, recovery
  // is `INCOMPLETE`.
  expect(taskMutationFacts(task, FIRST, true, root, 'src/b.md')).toMatchObject({
    matchingImpactCount: 0,
    documentLaw: { mapState: 'NOT_LISTED' },
    recoveryState: 'INCOMPLETE',
  });

  // The contract's hash is still told, but nothing from the plan's content. A false flag, another
  // source or a confirmation of another hash leads here.
  const unconfirmed = {
    confirmed: false,
    contractHash: HASH,
    requirementCount: 0,
    assignment: null,
    areaPlan: null,
  };
  expect(taskMutationFacts(task, FIRST, false, root, 'a')).toMatchObject(unconfirmed);
  expect(taskMutationFacts(task, sourceOf('other'), true, root, 'a')).toMatchObject(unconfirmed);
  expect(
    taskMutationFacts(
      { ...task, confirmation: { ...task.confirmation, proposalHash: 'b' } },
      FIRST,
      true,
      root,
      'a',
    ),
  ).toMatchObject(unconfirmed);
});

test('a name with brackets means that one file, and a wildcard means none', () => {
  const { root, at } = policyProject();
  const names = ['src/[id]/page.js', 'src/{$id}.js', 'src/{a,b}.js', 'src/*.js'];
  const task = taskOf(scoped({ targets: ['src'] }, { impact: names.map(entry) }));
  const matches = (name: string) => taskMutationFacts(task, FIRST, true, root, at(name)).matchingImpactCount;
  // `[id]` is not read as a set of letters, so `src/i/page.js` matches nothing. The braces with a
  // comma and the star match not even a file of exactly that name.
  expect([...names, 'src/i/page.js', 'src/a.js'].map(matches)).toEqual([1, 1, 0, 0, 0, 0]);

  const placed = (name: string) =>
    scopeStateOf({ root, targets: ['src'], exclusions: ['src/[id]'] }, at(name));
  expect(placed('src/a.js')).toBe('EXCLUSION_UNREADABLE');
  // Until this folder exists, `src/[id]` might be meant as a pattern, so nothing in `src` can be
  // called in scope. Once it is there, the name means that folder alone.
  mkdirSync(at('src/[id]'));
  expect([placed('src/a.js'), placed('src/[id]/page.js')]).toEqual(['IN_SCOPE', 'EXCLUDED']);
});

test('one file of many has its own entry in the plan, or that of the nearest folder', () => {
  const { root, at } = policyProject();
  const impact = ['src', 'src/new', 'src/new/a.go'].map((target) => entry(target));
  const task = taskOf(scoped({ targets: ['src'] }, { impact }));
  const entriesOf = (name: string, isOneOfMany: boolean) =>
    taskMutationFacts(task, FIRST, true, root, at(name), null, [], isOneOfMany).matchingImpactCount;
  const names = ['src/new/a.go', 'src/new/b.go', 'src/c.go', 'd.go'];
  // The nearest entry alone counts: `src/new/a.go` has three entries at or above it, yet the count
  // is 1. `b.go` falls back to `src/new`, `c.go` to `src`.
  expect(names.map((name) => entriesOf(name, true))).toEqual([1, 1, 1, 0]);
  expect(names.map((name) => entriesOf(name, false))).toEqual([1, 0, 0, 0]);
});

test('a confirmed requirement is changed or removed only with a note', async () => {
  const { switchOff } = policyProject();
  const kept = requirementOf('R1', { note: 'old' });
  const confirmed = planOf({ requirements: [kept, requirementOf('R2')] });
  const removedRequirements = [{ id: 'R2', note: 'not needed' }];
  const answer = (more: Partial<TaskPlan>) =>
    refusalOf(() => assertRequirementNotes(confirmed, { ...confirmed, ...more }));
  // One blank at the end is already a change, and the note kept from the confirmed plan doesn't
  // explain it.
  const changed = { ...kept, acceptance: `${kept.acceptance} ` };

  expect(
    answer({ requirements: [{ ...changed, note: 'new' }, requirementOf('R3')], removedRequirements }),
  ).toBe('passed');
  // `R1` is changed under its old note and `R2` is gone without one, so both are named.
  expect(() => assertRequirementNotes(confirmed, planOf({ requirements: [changed] }))).toThrow(
    expect.objectContaining({
      fields: { at: 'plan.requirements', rule: expect.stringContaining('without a note: R1, R2.') },
    }),
  );
  expect(requirementRefusal(answer({ requirements: [kept] }))?.checkReasonCodes).toEqual([
    'REASON-G02-REQUIREMENT-MISSING',
  ]);
  await switchOff('G02_REQUIREMENTS');
  expect(answer({ requirements: [changed] })).toBe('passed');
  // The switch lifts the demand for notes only. A plan that lists `R2` as removed but still
  // contains it stays refused.
  expect(answer({ removedRequirements })).toBe('TASK_REQUIREMENT_REMOVAL_INVALID');
});

test('a wider plan must name its price, a declined one is not sent again, and the ceiling keeps three reads', async () => {
  const { root, switchOff } = policyProject();
  const confirmed = scoped({ targets: ['src'], exclusions: ['src/private'] });
  const wider = scoped({
    operations: ['edit_file', 'command'],
    targets: ['alias/a', 'src/private/a', 'docs'],
  });
  const { operations, targets } = expansionOf(confirmed, wider, root);
  const added = [...operations, ...targets];
  // `alias/a` is no addition because it really lies in `src`. `src/private/a` is one although
  // `src` was confirmed, since the confirmed plan excluded it.
  expect(added).toEqual(['command', 'src/private/a', 'docs']);
  expect(expansionOf(null, wider, root)).toEqual({ operations: [], targets: [] });
  expect(scopeRefusal('TASK_PROPOSAL_EXPANSION_UNPRICED', { added })?.word).toContain(
    'adds `command`, `src/private/a`, `docs` to',
  );

  const declined = { ...taskOf(confirmed), phase: 'DECLINED' as const };
  // Puts the objective last, so the declined plan comes back with its keys in another order and
  // must still be recognised.
  const { objective, ...rest } = confirmed;
  // Kept as a function because the same four attempts run again once the guard is off.
  const refusals = () =>
    [
      () => assertExpansionPriced(confirmed, wider, root),
      () => assertNotRejectedOption(declined, { ...rest, objective }),
      () => assertWithinCeiling(1, 1, false),
      () => assertWithinCeiling(1, 4, true),
    ].map(refusalOf);
  expect(refusals()).toEqual([
    'TASK_PROPOSAL_EXPANSION_UNPRICED',
    'TASK_PROPOSAL_REJECTED_OPTION',
    'TASK_ACTION_BUDGET_EXHAUSTED',
    'TASK_ACTION_BUDGET_EXHAUSTED',
  ]);
  assertExpansionPriced(confirmed, { ...wider, expansion: { what: 'a', why: 'b', cost: 'c' } }, root);
  assertNotRejectedOption(declined, wider);
  // With a ceiling of 1, a read still passes after 3 steps and is refused after 4, while another
  // step is refused after 1. A null ceiling sets no limit.
  assertWithinCeiling(1, 3, true);
  assertWithinCeiling(null, 1000, false);
  await switchOff('G12_VALUE_SCOPE');
  expect(new Set(refusals())).toEqual(new Set(['passed']));
});

test("a file's measure is the plan's, else that of the project's record as it stands now; a studio's page has none", () => {
  const { at } = policyProject();
  const record = (text: string) => writeFileSync(at('tools/quality-baseline.json'), text);
  expect(fileLineMeasure(at('src/a.ts'))).toBeNull();
  mkdirSync(at('tools'));
  // 12.5 is no whole number of lines and counts as no measure. The path in `/elsewhere` ends alike
  // but lies outside the project.
  record('{"sourceLineLimits":{"src/a.ts":900,"src/b.ts":12.5}}');
  expect(
    [at('src/a.ts'), at('src/b.ts'), '/elsewhere/src/a.ts'].map((path) => fileLineMeasure(path)),
  ).toEqual([900, null, null]);
  expect(fileLineMeasure(at('src/a.ts'), 300)).toBe(300);
  // The record is read anew at each question, so 900 is gone at once, and broken JSON means no
  // measure instead of an error.
  record('{broken');
  expect(fileLineMeasure(at('src/a.ts'))).toBeNull();
  const pages = ['Студия/Chat/lake.html', 'site/lake.html', 'Студия/Chat/lake.js'];
  expect(pages.map((path) => fileLineMeasure(at(path)))).toEqual(['UNMEASURED', null, null]);
});
