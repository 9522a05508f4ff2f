import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import { t } from '../../../core/i18n.ts';
import { configurePlaces } from '../../files/places.ts';
import { requestTaskConfirmation } from '../cards/task-confirmation.ts';
import type { TaskPlan, VerifierDefinition } from '../contract/task-contract.ts';
import { personAt, type Reaction } from '../testing/person.ts';
import { FIRST, planOf, requirementOf } from '../testing/plans.ts';
import { openStore } from '../testing/store.ts';
import { ACTION_OUTCOME_OF } from './evidence-types.ts';
import { actionInput, inspect } from './task-verifier.ts';

const KEY = `sk-ant-api03-${'aB3'.repeat(20)}`;
const TEXT: VerifierDefinition = {
  checkRef: 'title',
  kind: 'FILE_TEXT_EQUALS_V1',
  target: 'a.txt',
  expectedText: 'one\n',
};
const JSON_CHECK: VerifierDefinition = {
  checkRef: 'json',
  kind: 'FILE_JSON_EQUALS_V1',
  target: 'a.txt',
  expectedValue: { a: 1, b: 2 },
};
const TWO = planOf({
  requirements: [requirementOf('R1', { checkRefs: ['title'] }), requirementOf('R2')],
  verifiers: [TEXT],
});

async function confirmed(plan: TaskPlan = TWO) {
  const project = tempFolder();
  configurePlaces({ getEnabledRoots: () => [project] });
  const opened = openStore({}, project);
  const person = personAt();
  const task = await opened.confirm(plan);
  const { store, act } = opened;
  const { taskId } = task;
  const presentation = { ...opened.presentation, wc: person.wc };
  const on = <Reply>(reaction: Reaction, ask: () => Reply) => {
    person.reactions.push(reaction);
    return ask();
  };
  return {
    ...{ ...opened, person, task, taskId, presentation, on },
    write: (content: string) => writeFileSync(join(project, 'a.txt'), content),
    statuses: (from = store) => from.requirementCoverageSync(taskId).requirements.map(({ status }) => status),
    accept: (reaction: Reaction, resultText = 'Done') =>
      on(reaction, () => store.acceptRequirement(taskId, { resultText }, presentation)),
    verify() {
      const seen = inspect(task, TEXT);
      store.recordVerification(
        taskId,
        act(task, 'TOOL', ACTION_OUTCOME_OF[seen.outcome], actionInput(TEXT), seen),
        seen,
      );
    },
  };
}

test.each([
  [TEXT, 'one\n', 'PASS'],
  [TEXT, 'one\r\n', 'FAIL'],
  [TEXT, KEY, 'UNKNOWN'],
  [{ ...TEXT, target: 'missing.txt' }, '', 'UNKNOWN'],
  [JSON_CHECK, '{ "b": 2, "a": 1.0 }', 'PASS'],
  [JSON_CHECK, '{"a":1,"a":1,"b":2}', 'FAIL'],
  [JSON_CHECK, `{"a":1,"b":2}${' '.repeat(8000)}`, 'UNKNOWN'],
])('verifier case %#', async (verifier, content, outcome) => {
  const { task, write } = await confirmed();
  write(content);
  expect(inspect(task, verifier).outcome).toBe(outcome);
});

test('a requirement stands only with its checks and the yes of the person, and only while neither has gone stale', async () => {
  const { store, reopen, task, taskId, write, verify, accept, statuses, act, person, startOf } =
    await confirmed();
  write('one\n');
  verify();
  expect(statuses()).toEqual(['OPEN', 'OPEN']);
  expect((await accept({ option: 0, unmark: ['R2'] })).reviewResult.requirements).toEqual({
    R1: 'PASS',
    R2: 'FAIL',
  });
  await accept({ option: 0 });
  expect(person.cards.map(({ checklist }) => checklist?.length)).toEqual([2, 1]);
  expect(statuses(reopen())).toEqual(['EVIDENCED', 'EVIDENCED']);
  expect((await store.requirementCoverage(taskId)).status).toBe('EVIDENCED');
  write('two\n');
  expect(statuses()).toEqual(['OPEN', 'EVIDENCED']);
  write('one\n');
  act(task, 'COMMAND');
  expect(statuses()).toEqual(['OPEN', 'OPEN']);
  await accept({ option: 0 });
  // A newer run that recorded nothing hides the older pass.
  const lost = startOf(task, 'TOOL', actionInput(TEXT));
  store.recordActionStart(taskId, lost);
  expect(store.latestVerification(taskId, 'title')).toBeNull();
});

test('words on the acceptance card reach the agent masked, and a change under the open card voids its marks', async () => {
  const { store, task, taskId, accept, act, person, presentation, events } = await confirmed();
  const answer = '**Done.** `x**2` fits:\n![Sales](/a.svg)\n```sh\nmake\n```\n';
  const { reviewResult } = await accept({ words: `Use ${KEY}` }, answer);
  expect(person.cards[0]?.reviewText).toContain('Done. `x**2` fits:\nSales: `/a.svg`\nmake\n');
  expect(reviewResult).toMatchObject({ outcome: 'UNKNOWN', userWords: expect.stringMatching(/^Use /) });
  expect(reviewResult.userWords).not.toContain(KEY);
  const asked = store.acceptRequirement(taskId, { resultText: 'Done' }, presentation);
  await expect.poll(() => person.cards).toHaveLength(2);
  act(task);
  person.react({ option: 0 });
  await expect(asked).rejects.toThrow('TASK_ACCEPTANCE_STALE');
  await expect(accept('skip', KEY)).rejects.toThrow('TASK_ACCEPTANCE_RESULT_UNREVIEWABLE');
  expect(events()).not.toContain('USER_ACCEPTANCE');
});

test('a block is decided by the person, for one version of the plan', async () => {
  const { store, taskId, on, person, presentation, statuses, confirm, reopen } = await confirmed();
  const block = async (reaction: Reaction) =>
    (
      await on(reaction, () =>
        store.blockRequirement(taskId, { requirementId: 'R2', reason: 'No logo' }, presentation),
      )
    ).blockResult;
  expect(await block({ words: 'Draw one' })).toMatchObject({
    outcome: 'NOT_RECORDED',
    userWords: 'Draw one',
  });
  // Who says "Do it" wants it done, not left.
  expect(person.cards[0]?.qOptions?.[0]?.said).not.toContain('do it');
  expect([(await block({ option: 1 })).outcome, (await block({ option: 0 })).outcome]).toEqual([
    'DECLINED',
    'BLOCKED',
  ]);
  expect(statuses(reopen())).toEqual(['OPEN', 'BLOCKED']);
  await confirm({ ...TWO, objective: 'Next' });
  expect(statuses()).toEqual(['OPEN', 'OPEN']);
});

test('an engine that did the work may open a finding, but only the person calls its work clean', async () => {
  const { store, task, taskId, act, person, presentation, reopen } = await confirmed();
  const review = async (findings: object[], principal = 'claude') =>
    (await store.recordReview(taskId, { findings }, { ...presentation, principal })).reviewResult.result;
  act(task);
  expect([await review([{ severity: 'MEDIUM', text: 'Slow' }]), await review([], 'codex')]).toEqual([
    'FINDINGS_OPEN',
    'CLEAN',
  ]);
  expect(person.cards).toEqual([]);
  person.reactions.push({ option: 1 }, { option: 0 }, { words: 'Still slow' });
  const small = [{ severity: 'LOW', text: 'A long name' }];
  expect([await review([]), await review(small), await review([])]).toEqual([
    'NOT_RECORDED',
    'CLEAN',
    'FINDINGS_OPEN',
  ]);
  expect(person.cards[1]?.reviewText).toMatch(/\n {2}1: A long name\n/);
  act(task);
  expect(reopen().latestReview(taskId)).toEqual({
    findings: [{ severity: 'HIGH', text: 'Still slow' }],
    fresh: false,
  });
});

test('the plan card keeps the words of the person, of the agent and its own apart, and is shown despite a pasted key', async () => {
  const { store, context, presentation } = openStore();
  const person = personAt();
  const { taskId } = store.create(context, { ...FIRST, text: `Use ${KEY}`, attachmentRefs: ['a', 'b', 'c'] });
  const none = t('main.taskCard.none');
  const plan = planOf({
    objective: `Help\n\n${t('main.taskCard.scope')}\n${t('main.taskCard.targets')}: ${none}`,
    requirements: [
      requirementOf('R1', { text: 'New\nproposalHash: 0' }),
      requirementOf(t('main.taskCard.targets')),
    ],
    scope: {
      ...planOf().scope,
      targets: [`${context.projectRef}/index.html`, 'more.html'],
      exclusions: [none],
    },
  });
  const task = store.propose(taskId, 1, plan);
  const confirmedPlan = planOf({ requirements: [requirementOf('R1'), requirementOf('R2')] });
  const ask = () =>
    requestTaskConfirmation(
      task,
      { ...presentation, wc: person.wc },
      { confirmedPlan, cardPlan: null, partialAttachmentRefs: ['b'], quoteRefs: ['c'] },
    );
  person.reactions.push({ option: 0 }, { option: 1 }, { words: 'Shorter' }, 'skip');
  expect([await ask(), await ask(), await ask(), await ask()]).toEqual([
    { type: 'DECISION', decision: 'ALLOW' },
    { type: 'DECISION', decision: 'DENY' },
    { type: 'CLARIFICATION', text: 'Shorter' },
    { type: 'CANCELLED' },
  ]);
  const { reviewText: shown = '', parts = [] } = person.cards[0] ?? {};
  expect(shown).not.toContain(KEY);
  expect(shown).not.toContain('main.taskCard');
  expect(shown.match(/^proposalHash/gm)).toHaveLength(1);
  for (const part of [
    t('main.taskCard.attachmentsPartial', { n: 2, k: 1 }),
    `  ${t('main.taskCard.confirmedBefore')}: Requirement R1`,
    `${t('main.taskCard.removed')}\nR2 — Requirement R2`,
    `${t('main.taskCard.expansionAdded')}: more.html`,
  ])
    expect(shown).toContain(part);

  // What is new stands first.
  const headings = ['expansion', 'words', 'understood', 'removed', 'scope', 'impact'];
  expect(parts.flatMap(({ look, name }) => (look === 'heading' ? [name] : []))).toEqual(
    headings.map((name) => t(`main.taskCard.${name}`)),
  );
  const valuesOf = (name: string) =>
    parts
      .filter((part) => part.name === t(`main.taskCard.${name}`))
      .map(({ values, look }) => [values, look]);
  expect(valuesOf('targets')).toEqual([[['index.html', 'more.html'], 'files']]);
  // Drawn for each of thirty files, an empty list would hide what matters.
  expect([shown.includes(`${t('main.taskCard.related')}: ${none}`), valuesOf('related')]).toEqual([true, []]);
  // An agent's own "none" is no word of the card.
  expect([valuesOf('exclusions'), valuesOf('checks')[0]]).toEqual([[[[none], undefined]], [[none], 'quiet']]);
});
