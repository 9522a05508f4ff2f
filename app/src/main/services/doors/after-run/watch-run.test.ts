/*
 * Drives watchRun on a real folder tree, from the snapshot through the sorting to the person's
 * answer and the revert. taskOverSrc sets up a confirmed task whose target is src, and its run
 * function opens a step, lets a callback change files, finishes the step and waits until the check
 * is over. The tests set person.answer before the run, because the card is answered inside it.
 * They then compare the journal's lines, the words that the agent heard and the files on disk.
 */
import { execFileSync } from 'node:child_process';
import { chmodSync, existsSync, readdirSync, readFileSync, renameSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { t } from '../../../core/i18n.ts';
import { readControlDeliverySummary } from '../../control/control-delivery-runtime.ts';
import { retention } from '../../edits/backups.ts';
import { writeTree } from '../../evidence/project/testing/project-folder.ts';
import { runChangesForReview } from '../../evidence/runs/native-run-check.ts';
import { configurePlaces } from '../../files/index.ts';
import { openTurn } from '../testing/turn.ts';
import { watchRun } from './watch-run.ts';

/**
 * src lies inside the task's target and keep outside it, while out is ignored by git.
 */
const TREE = {
  '.gitignore': 'out/\n',
  'src/a.txt': 'one\n',
  'src/.env': 'A=1',
  'src/b.txt': 'b\n',
  'keep/c.txt': 'mine\n',
  'out/built.txt': 'old',
};
const ACCEPT = { decision: 'allow', choice: '0' };
const REJECT = { decision: 'allow', choice: '1' };
const snapshots = () =>
  readdirSync(tmpdir()).filter((name) => name.startsWith(`varnolt-run-check-${process.pid}-`));

/**
 * All entries of the folder are spread into one path, so this resolves only when the revert left a
 * single backup folder. That also checks that the files of one card are kept together.
 */
const backupsIn = (data: string) => (name: string) => {
  const folder = join(data, 'edit-backups/reverted');
  return readFileSync(join(folder, ...readdirSync(folder), name), 'utf8');
};

/** A task over `src`. `run` changes files while its step is open, and answers the journal's lines about it. */
function taskOverSrc({ git = true } = {}) {
  const turn = openTurn(TREE);
  const { root, intent, readMap, address, fields } = turn;
  if (git) execFileSync('git', ['init', '-q'], { cwd: root });
  // The root serves as the task's id and, in run, as the request's id. The filter on the journal
  // and runChangesForReview find this task's entries by it.
  intent.taskId = root;
  intent.scope = intent.scope && { ...intent.scope, targets: [turn.at('src')] };
  const heard: string[] = [];
  const card = { agent: 'claude', instanceId: address.instanceId, wc: address.wc };
  const context = {
    stepId: 'step',
    background: false,
    readMap,
    card,
    // push answers the new length, so this is always true: each word counts as delivered.
    handToAgent: (word: string) => heard.push(word) > 0,
  };
  async function run(act: () => void, command = 'npm run build') {
    // The step has to be open before watchRun hooks onto its finish, and watchRun has to be
    // awaited before the files change, or the snapshot would already hold the run's writes.
    fields.steps.begin('step', 'Bash', command);
    await watchRun({ ...fields, requestId: root, command }, context);
    act();
    fields.steps.finish('step', 'SUCCEEDED');
    // finish doesn't wait for the check. The snapshot's folder is removed last, after the card is
    // answered, so its absence shows that all is done.
    await expect.poll(snapshots).toEqual([]);
    return readControlDeliverySummary().records.filter(
      ({ requestId, runCheckState }) => requestId === root && runCheckState,
    );
  }
  return { ...turn, heard, run, put: (tree: Record<string, string | Buffer>) => writeTree(root, tree) };
}

test('what a run did beyond the plan is told to the agent, and Accept brings the old bytes back', async () => {
  const { run, put, at, text, person, heard, root, data } = taskOverSrc();
  person.answer = () => ACCEPT;
  // The writes to keep/c.txt and stray.txt are judged and held by their path. The removal of
  // src/b.txt counts as deleted, not as held, so the first line says held 2 while the card and the
  // second line have 3.
  const lines = await run(() => {
    rmSync(at('src/b.txt'));
    put({ 'keep/c.txt': Buffer.from([0, 1]), 'stray.txt': 'new', 'out/built.txt': 'new', 'src/.env': 'A=2' });
  });
  expect(lines).toMatchObject([
    {
      runCheckState: 'COMPLETE',
      handoff: 'HANDED_TO_MODEL',
      runCheckCounts: { judged: 2, held: 2, deleted: 1, unchecked: 1, ignored: 1 },
    },
    { runCheckState: 'REVERTED', runCheckCounts: { held: 3, reverted: 3, skipped: 0 } },
  ]);
  expect([text('keep/c.txt'), text('src/b.txt'), existsSync(at('stray.txt')), text('out/built.txt')]).toEqual(
    ['mine\n', 'b\n', false, 'new'],
  );
  expect(['keep/c.txt', 'stray.txt'].map(backupsIn(data))).toEqual(['\0\x01', 'new']);
  expect(heard).toEqual([
    expect.stringContaining(at('keep/c.txt')),
    expect.stringContaining('The user reverted'),
  ]);
  expect(runChangesForReview(root)?.split('\n').slice(1)).toEqual([
    t('main.control.runChanges.REVERTED', { files: 'keep/c.txt, src/b.txt, stray.txt' }),
    t('main.control.runChanges.UNCHECKED', { files: 'src/.env' }),
  ]);
});

test('a revert keeps every file that it takes away, also more than the edits keep, and of one name', async () => {
  const { run, put, at, person, data } = taskOverSrc();
  person.answer = () => ACCEPT;
  // One file more than the limit for edits, each in a folder of its own but with the same base
  // name, so a backup stored by base name alone would be overwritten.
  const names = Array.from({ length: retention().maxCount + 1 }, (_, n) => `mine/${n}/index.txt`);
  await run(() => put(Object.fromEntries(names.map((name) => [name, name]))));
  expect(names.filter((name) => existsSync(at(name)))).toEqual([]);
  expect(names.map(backupsIn(data))).toEqual(names);
});

test('inside the plan a change meets the guards as an edit would, and new permission bits are no change', async () => {
  const { run, put, at, read, person, heard, root, text } = taskOverSrc({ git: false });
  read('src/a.txt');
  person.answer = () => REJECT;
  // src/a.txt was read before and passes, src/b.txt was not and is held: judged 2, held 1. The
  // chmod appears in no count, and the missing repository turns COMPLETE into PARTIAL.
  const lines = await run(() => {
    put({ 'src/a.txt': 'two\n', 'src/b.txt': 'never read\n' });
    chmodSync(at('keep/c.txt'), 0o755);
  });
  expect(lines).toMatchObject([
    { runCheckState: 'PARTIAL', runCheckNotes: ['NO_GIT'], runCheckCounts: { judged: 2, held: 1 } },
    { runCheckState: 'KEPT' },
  ]);
  expect([heard[1], text('src/b.txt')]).toEqual([expect.stringContaining('The user keeps'), 'never read\n']);
  expect(runChangesForReview(root)).toContain(t('main.control.runChanges.ACCEPTED', { files: 'src/a.txt' }));
});

test('a revert leaves alone what changed again, and what was only ignored before', async () => {
  const { run, put, person, text } = taskOverSrc();
  // The answer runs while the card stands, so this write falls between the comparison and the
  // revert.
  person.answer = () => {
    put({ 'keep/c.txt': 'the person again' });
    return ACCEPT;
  };
  // Emptying .gitignore makes out/built.txt visible to the comparison. It must not pass for a file
  // that the run created, or the revert would delete it.
  const lines = await run(() => put({ '.gitignore': '', 'keep/c.txt': 'run' }));
  expect(lines[1]).toMatchObject({
    runCheckNotes: ['CHANGED_AGAIN'],
    runCheckCounts: { reverted: 1, skipped: 1 },
  });
  expect(['.gitignore', 'keep/c.txt', 'out/built.txt'].map(text)).toEqual([
    'out/\n',
    'the person again',
    'old',
  ]);
});

test('a revert does not bring back the folder of a project that was renamed while the card stood', async () => {
  const { run, at, root, person } = taskOverSrc();
  // The deleted file is still absent after the rename, so its signature matches. Only the check of
  // the roots that stood when the card opened stops the revert.
  person.answer = () => {
    renameSync(root, `${root}-of-2026`);
    onTestFinished(() => renameSync(`${root}-of-2026`, root));
    return ACCEPT;
  };
  const lines = await run(() => rmSync(at('keep/c.txt')));
  expect(lines[1]).toMatchObject({ runCheckNotes: ['REVERT_FAILED'], runCheckCounts: { reverted: 0 } });
  expect(existsSync(root)).toBe(false);
});

// The empty name removes the whole root, "keep" a project nested in it. Either is gone before the
// card opens, so it isn't among the standing roots and its folder may be created again.
test.each(['', 'keep'])('a revert brings back the project "%s" that the run itself removed', async (name) => {
  const { run, at, root, person, text } = taskOverSrc();
  person.answer = () => ACCEPT;
  configurePlaces({ getEnabledRoots: () => [root, at('keep')] });
  await run(() => rmSync(at(name), { recursive: true }));
  expect(text('keep/c.txt')).toBe('mine\n');
});

test('a card that nobody decides reverts nothing, and a word names ten files', async () => {
  const { run, put, person, heard, text } = taskOverSrc();
  person.answer = () => ({ decision: 'deny' });
  const lines = await run(() =>
    put(Object.fromEntries([...'abcdefghijk'].map((name) => [`keep/${name}.bin`, name]))),
  );
  expect([lines[1]?.runCheckState, heard.length, text('keep/k.bin')]).toEqual(['KEPT', 1, 'k']);
  expect(heard[0]?.split('\n').slice(10, 11)).toEqual(['and 1 more']);
});

// The first command redirects its output into a file, so it is more than a run; in the second case
// the task isn't confirmed. Both leave the journal without a line, not even NOT_CHECKED.
test.each([
  ['npm run build > log.txt', true],
  ['npm run build', false],
])('%s under a task that is confirmed: %s, is not watched', async (command, ready) => {
  const { run, put, intent } = taskOverSrc();
  intent.ready = ready;
  expect(await run(() => put({ 'stray.txt': '' }), command)).toEqual([]);
});
