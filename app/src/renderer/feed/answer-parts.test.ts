// @vitest-environment happy-dom

import { beforeEach, expect, test, vi } from 'vitest';
import type { ChatMessage } from '../../shared/chat-records.ts';
import type { LeftUndone } from '../../shared/turn-events.ts';
import { el } from '../base/el.ts';
import { fileLink } from '../base/file-names.ts';
import { t } from '../base/i18n.ts';
import { mdImageUrl, tellHomes } from '../base/md-images.ts';
import { closeQuestionAnchor, noteQuestionAnchor } from '../permissions/question-anchors.ts';
import { projects } from '../state/projects.ts';
import { playCalls } from '../state/testing/play-calls.ts';
import { cInst } from '../state/windows.ts';
import { runTurn } from '../turns/fixture.ts';
import { maybeAddVerifyButton } from './answer-verify.ts';
import { homeOf, placesMeant, setupFileChipOpen } from './file-chip-open.ts';
import { tellApartInProject } from './names-apart.ts';
import { addBotText } from './saved-answer.ts';
import { turnReportSections } from './turn-report.ts';
import { buildWelcomeInto, WELCOME_AGENTS } from './welcome.ts';

/**
 * The cast hides a null: a selector that finds nothing fails where the element is used, not here.
 */
const one = (selector: string) => document.querySelector(selector) as HTMLInputElement;
const texts = (selector: string) =>
  [...document.querySelectorAll(selector)].map(({ textContent }) => textContent);
/**
 * Replaces the whole bridge to the main process, so a second call in a test drops the methods of
 * the first. Only namesApart has a default answer, that no names need telling apart.
 */
const bridge = (methods: object) =>
  Object.assign(window, { sundrel: { namesApart: async () => [], ...methods } });

let page: ReturnType<typeof runTurn>;
// Each test starts with a new turn on a new page and a bare bridge. The list of projects is not
// reset here, so a test that depends on it sets it itself.
beforeEach(() => {
  page = runTurn();
  bridge({});
});

// Calls the report directly with made-up steps. A step that didn't succeed is not enough for a red
// line: something has to be left undone.
test('the report names what is left undone: files, deletions, pushes and red tests, each once', () => {
  const edited = { act: 'edit', label: 'Edits till.csv', name: 'till.csv', files: ['/p/data/till.csv'] };
  const step = { act: 'cmd', label: "Command: python3 - <<'P' import csv", done: false };
  const left = (...leftUndone: LeftUndone[]) => ({ ...step, leftUndone });
  // The items of the failed section, or undefined when the report has no such section.
  const red = (...steps: Parameters<typeof turnReportSections>[0]) =>
    turnReportSections(steps).find(({ key }) => key === 'failed')?.items;
  // The command failed but names nothing left undone, so there is no red section at all.
  expect(red(step, { ...edited, done: true })).toBeUndefined();
  // Two commands left the same file unchanged, and it is told once.
  expect(red(left({ changed: ['/p/data/till.csv'] }), left({ changed: ['/p/data/till.csv'] }))).toEqual([
    'Not changed: till.csv',
  ]);
  // A run without a text can't be named, so the label of its step stands in for it. Deletions come
  // by file name, tests and runs by their command.
  expect(
    red(left({ deleted: ['/p/old.md'], tests: ['npm test'] }), left({ runs: ['git push', ''] })),
  ).toEqual(['Not deleted: old.md', 'npm test', 'git push', step.label]);
  // It stands under "Done".
  expect(red({ ...edited, done: true }, left({ changed: ['/p/data/till.csv'] }))).toBeUndefined();
});

// What was taken back is compared by its whole path. The list holds /p/docs/d.md, so /p/d.md of
// the same name is still reported.
test('the report names no file whose change the person has taken back, nor one that only orders an edit of the film', () => {
  const edited = (name: string) => ({
    ...{ act: 'edit', label: `Edits ${name}`, name, files: [`/p/${name}`] },
    ...{ done: true },
  });
  // The command carries its file in changedNames and not in files; it has to be left out just as
  // the edit of a.md is.
  const byCommand = { ...edited('c.md'), act: 'cmd', files: [], changed: 1, changedNames: ['/p/c.md'] };
  // An edit that succeeded, yet no line is expected for it: it lies among the orders for the film.
  const order = edited('Студия/A/Медиа/Видео/Задания/cut-1.json');
  const steps = [edited('a.md'), edited('b.md'), byCommand, order];
  const undone = ['/p/a.md', '/p/c.md', '/p/docs/d.md'];
  const other = { ...byCommand, label: 'Makes d.md', changedNames: ['/p/d.md'] };
  expect(turnReportSections([...steps, other], [], [], undone)).toMatchObject([{ items: ['b.md', 'd.md'] }]);
});

// One name in two folders needs the folder in front, and the paths must lead from each shown name
// to its own file.
test('the report names both of two files of one name', () => {
  const made = (path: string) => ({
    ...{ act: 'write', label: 'Creates remind.go', name: 'remind.go', done: true, changed: 0 },
    files: [path],
  });
  const items = ['cmd/remind.go', 'internal/remind.go'];
  const paths = new Map(items.map((name) => [name, `/p/${name}`]));
  // The first file is written twice, which still makes one item.
  const steps = ['/p/cmd/remind.go', '/p/internal/remind.go', '/p/cmd/remind.go'].map(made);
  expect(turnReportSections(steps)).toEqual([{ key: 'done', items, paths }]);
  // A command that changed the same two files, put in front of the steps that wrote them, adds no
  // line of its own.
  const command = { act: 'cmd', label: 'Command: gofmt', done: true, changed: 2 };
  expect(turnReportSections([{ ...command, changedNames: [...paths.values()] }, ...steps])).toMatchObject([
    { items },
  ]);
});

// Files written and then moved in the same turn appear only under their last name. As both are
// called tariff.tsv in the end, the project's folder tells them apart.
test('the report names new files as they are called at the end, each in its project', () => {
  const step = { done: true };
  const made = ['/way/prices.tsv', '/depot/prices.tsv'].map((path) => ({
    ...{ ...step, act: 'write', label: 'Writes prices.tsv', name: 'prices.tsv', files: [path] },
  }));
  const moved = (from: string, to: string) => ({
    ...{ ...step, act: 'edit', label: 'Moves prices.tsv → tariff.tsv', name: 'prices.tsv' },
    ...{ files: [to], moves: [[from, to] as const] },
  });
  const moves = ['/way', '/depot'].map((root) => moved(`${root}/prices.tsv`, `${root}/tariff.tsv`));
  const items = ['way/tariff.tsv', 'depot/tariff.tsv'];
  expect(turnReportSections([...made, ...moves])).toMatchObject([{ items }]);
  // An older file was moved: that is the work.
  expect(turnReportSections(moves.slice(1))).toMatchObject([{ items: ['Moves prices.tsv → tariff.tsv'] }]);
});

// The bridge answers with pairs of a path and the name to show. Only the first link has a pair, so
// the second keeps its bare name.
test('of files that share a name in the project the folder stands in front', async () => {
  bridge({ namesApart: async () => [['/p/adopt/src/style.css', 'adopt/src/style.css']] });
  const answer = document.createElement('div');
  answer.append(fileLink('style.css', '/p/adopt/src/style.css'), fileLink('till.ts', '/p/till.ts'));
  await tellApartInProject(answer);
  expect([...answer.children].map(({ textContent }) => textContent)).toEqual([
    'adopt/src/style.css',
    'till.ts',
  ]);
});

// One long turn with many kinds of steps, checked against the report as a whole. The expected
// string has no gaps, because textContent joins the headings and items without any.
test('the report names a file that was held, whatever the answer says of it, and no card of the workspace', async () => {
  bridge({ permGet: async () => ({ ok: true, value: 'auto' }) });
  // Two cards of the same kind, both closed with a yes. The one with the permId "plan" must not
  // show up among the questions, the one about the price must.
  const card = { instanceId: 'claude-1', kind: 'question', detail: '' } as const;
  const plan = { ...card, permId: 'plan', label: 'Intent and task', reviewText: 'Your words' };
  noteQuestionAnchor(plan, () => undefined);
  closeQuestionAnchor(plan, true);
  const question = {
    ...card,
    permId: 'price',
    label: 'How much?',
    reviewText: 'How much?\n\n5: as on the site',
  };
  noteQuestionAnchor(question, () => undefined);
  // The answer 7 differs from the 5 in the card's text, so the report has to show what was
  // answered and not what was proposed.
  closeQuestionAnchor(question, true, { label: '7' });
  page.event({ type: 'tool', toolId: 'a', label: 'Writes a.md', actKind: 'write', actName: '' });
  page.event({ type: 'tool_done', toolId: 'a', outcome: 'DECLINED', ok: false, madeGood: ['a'] });
  // A search that was declined leaves nothing undone and gets no line.
  page.event({ type: 'tool', toolId: 'i', label: 'Searches in files: vat', actKind: 'search', actName: '' });
  page.event({ type: 'tool_done', toolId: 'i', outcome: 'DECLINED', ok: false });
  page.event({ type: 'tool', toolId: 'b', label: 'Command: sed', actKind: 'cmd', actName: '' });
  // A number of files without their names: the report can only give the command with the count,
  // 28.
  page.event({ type: 'tool_done', toolId: 'b', outcome: 'SUCCEEDED', ok: true, changed: 28 });
  // Declined first and done at the second try, so c.ts counts as done and not as a failure.
  for (const [toolId, outcome] of [
    ['c', 'DECLINED'],
    ['d', 'SUCCEEDED'],
  ] as const) {
    page.event({ type: 'tool', toolId, label: 'Edits c.ts', actKind: 'edit', actName: 'c.ts' });
    page.event({ type: 'tool_done', toolId, outcome, ok: outcome === 'SUCCEEDED' });
  }
  page.event({ type: 'tool', toolId: 'f', label: "python3 - <<'P' import re", actKind: 'cmd', actName: '' });
  // Two files called index.js from one command, which the report tells apart by their folders,
  // cart and mail.
  page.event({
    type: 'tool_done',
    toolId: 'f',
    outcome: 'SUCCEEDED',
    ok: true,
    changed: 2,
    changedNames: ['/p/src/cart/index.js', '/p/src/mail/index.js'],
  });
  // Written anew, it is still one file.
  page.event({ type: 'tool', toolId: 'e', label: 'Writes c.ts', actKind: 'write', actName: 'c.ts' });
  page.event({ type: 'tool_done', toolId: 'e', outcome: 'SUCCEEDED', ok: true });
  // Its second change was held, the first one stands.
  for (const [toolId, outcome] of [
    ['g', 'SUCCEEDED'],
    ['h', 'DECLINED'],
  ] as const) {
    page.event({ type: 'tool', toolId, label: 'Edits g.ts', actKind: 'edit', actName: 'g.ts' });
    page.event({ type: 'tool_done', toolId, outcome, ok: outcome === 'SUCCEEDED' });
  }
  // The main process says that a.md doesn't exist. This outweighs the final text below, which
  // claims that it was written.
  page.event({ type: 'undone', files: [], missing: ['/p/a.md'] });
  // The first line says just what the report says and is hidden. The second names z.md as well and
  // stays in sight.
  for (const text of ['Not created: a.md', 'Not created: a.md, z.md'])
    page.event({ type: 'note', text, aside: true });
  page.event({ type: 'done', text: 'I have written a.md.' });
  await expect
    .poll(() => texts('.turn-report'))
    .toEqual([
      "Donec.tsg.tsCommand: sed (new or changed: 28)cart/index.jsmail/index.jsDidn't workNot created: a.mdQuestionsHow much? — 7",
    ]);
  // Only the files whose paths are known become links. c.ts and g.ts came without a path and stay
  // plain text.
  const links = [...document.querySelectorAll<HTMLElement>('.turn-report .md-file')];
  expect(links.map(({ title }) => title)).toEqual(['/p/src/cart/index.js', '/p/src/mail/index.js']);
  // What the report tells already is not said twice.
  expect(texts('.answer-aside:not(.is-hidden)')).toEqual(['Not created: a.md, z.md']);
});

// The last argument is the chat's project. Both folders are called docs, so each carries its
// project's name, and the result has no paths, which would make links of them.
test('a new folder of another project is named with that, and is no file to open', () => {
  const made = { act: 'folder', label: 'New folder docs', name: 'docs', done: true };
  const steps = ['/c/q/docs', '/c/p/docs'].map((path) => ({ ...made, files: [path] }));
  const [done] = turnReportSections(steps, [], [], [], '/c/p');
  expect(done).toEqual({ key: 'done', items: ['q/docs', 'p/docs'] });
});

// The same name stands in the list before and after the move, so the titles are checked too: they
// show the path at which the file lies now.
test('a file that the agent has written and then moved by a command is done only where it lies', async () => {
  bridge({ permGet: async () => ({ ok: true, value: 'auto' }) });
  const write = (toolId: string, name: string) => {
    const step = { label: `Writes ${name}`, actKind: 'write', actName: name, files: [`/p/${name}`] };
    page.event({ type: 'tool', toolId, ...step });
    page.event({ type: 'tool_done', toolId, outcome: 'SUCCEEDED', ok: true });
  };
  // The command reports the new path as changed and the old one as gone. Without goneNames the
  // report would have no sign that /p/a.md is no longer there.
  const move = { changed: 1, changedNames: ['/p/docs/a.md'], goneNames: ['/p/a.md'] };
  for (const [at, name] of ['a.md', 'b.md'].entries()) write(`${at}`, name);
  page.event({ type: 'tool', toolId: 'mv', label: 'mv a.md docs', actKind: 'cmd', actName: '' });
  page.event({ type: 'tool_done', toolId: 'mv', outcome: 'SUCCEEDED', ok: true, ...move });
  page.event({ type: 'done', text: 'It is in docs.' });
  // b.md comes first, as the entry of a.md belongs to the later command and no longer to the step
  // that wrote it.
  await expect.poll(() => texts('.turn-report li')).toEqual(['b.md', 'a.md']);
  const links = [...document.querySelectorAll<HTMLElement>('.turn-report .md-file')];
  expect(links.map(({ title }) => title)).toEqual(['/p/b.md', '/p/docs/a.md']);
});

// The command would be a red line by itself. With unseenProjects given, the line holds the reason
// and the project's name instead, and appears only once.
test('of a command that failed for want of a second project the person reads why, and where it may work', async () => {
  bridge({ permGet: async () => ({ ok: true, value: 'auto' }) });
  page.event({ type: 'tool', toolId: 'a', label: 'cargo run', actKind: 'cmd', actName: '' });
  // What is left undone is kept under the id of the step that left it, so that a later step can
  // change or settle the entry.
  const leftUndone = { a: { runs: ['cargo run'] } };
  const end = { outcome: 'FAILED', ok: false, unseenProjects: ['ferry-server'], leftUndone } as const;
  page.event({ type: 'tool_done', toolId: 'a', ...end });
  page.event({ type: 'done', text: 'It closes a sailing.' });
  const reason = t('turnReport.unseen', { run: 'cargo run', projects: 'ferry-server' });
  await expect.poll(() => texts('.turn-report li')).toEqual([reason]);
});

// The same command fails in two projects. In the chat's own it stands bare, in the other one with
// the project's name behind it.
test('tests that are red in another project are named with that', async () => {
  // The contents are swapped within the array, as other modules hold the same one; a new array
  // wouldn't reach them.
  projects.splice(
    0,
    projects.length,
    ...['/code/p', '/code/q'].map((path) => ({ path, enabled: true }) as never),
  );
  Object.assign(cInst('claude-1').chat ?? {}, { project: '/code/p' });
  bridge({ permGet: async () => ({ ok: true, value: 'auto' }) });
  for (const [toolId, folder] of [
    ['a', '/code/p'],
    ['b', '/code/q'],
  ] as const) {
    const leftUndone = { [toolId]: { tests: ['cargo test'] } };
    page.event({ type: 'tool', toolId, label: 'cargo test | tail', actKind: 'cmd', actName: '', folder });
    page.event({ type: 'tool_done', toolId, outcome: 'FAILED', ok: false, changed: 1, leftUndone });
  }
  page.event({ type: 'done', text: 'It is tidy.' });
  await expect.poll(() => texts('.turn-report .failed + ul li')).toEqual(['cargo test', 'cargo test (q)']);
});

// The build comes first in time and the edit second, yet the edit has to lead the list.
test("beside a build the agent's own edit stands first, and all the rest unfolds", async () => {
  bridge({ permGet: async () => ({ ok: true, value: 'auto' }) });
  // 14 built files and the edited one make 15 items. 12 stay in sight, till.ts and the files 0 to
  // 10, and the files 11 to 13 go into the fold as "3 more".
  const changedNames = Array.from({ length: 14 }, (_, n) => `/p/dist/${n}.js`);
  page.event({ type: 'tool', toolId: 'a', label: 'npm run build', actKind: 'cmd', actName: '' });
  page.event({ type: 'tool_done', toolId: 'a', outcome: 'SUCCEEDED', ok: true, changed: 14, changedNames });
  page.event({ type: 'tool', toolId: 'b', label: 'Edits till.ts', actKind: 'edit', actName: 'till.ts' });
  page.event({ type: 'tool_done', toolId: 'b', outcome: 'SUCCEEDED', ok: true });
  page.event({ type: 'done', text: 'The till has a new page.' });
  await expect.poll(() => texts('.turn-report > ul li')).toHaveLength(12);
  expect(texts('.turn-report > ul li')[0]).toBe('till.ts');
  expect(texts('.turn-report details')).toEqual(['and 3 moredist/11.jsdist/12.jsdist/13.js']);
});

// The command changed 610 files but names only 13. 12 stand in sight, which leaves 598; the fold
// shows the one name that is left, 12.docx, and counts the other 597.
test('of very many files that a command made those stand there that it named, and how many more', async () => {
  bridge({ permGet: async () => ({ ok: true, value: 'auto' }) });
  const changedNames = Array.from({ length: 13 }, (_, n) => `/p/letters/${n}.docx`);
  page.event({ type: 'tool', toolId: 'a', label: "python3 - <<'P'", actKind: 'cmd', actName: '' });
  page.event({ type: 'tool_done', toolId: 'a', outcome: 'SUCCEEDED', ok: true, changed: 610, changedNames });
  page.event({ type: 'done', text: 'The letters are written.' });
  await expect.poll(() => texts('.turn-report > ul li')).toHaveLength(12);
  expect(texts('.turn-report details')).toEqual(['and 598 more12.docxand 597 more']);
});

// Each command names 40 files and gives a larger total. The step that runs twice is the very same
// one, so its files mustn't be added again.
test('the files of several commands are counted together, and those of one that ran again only once', () => {
  const made = (folder: string, changed: number) => ({
    ...{ act: 'cmd', label: `Makes ${folder}`, done: true, changed },
    changedNames: Array.from({ length: 40 }, (_, n) => `/p/${folder}/${n}.docx`),
  });
  const [moved, broughtBack] = [made('October', 88), made('kept', 216)];
  const [done] = turnReportSections([moved, broughtBack, moved]);
  // 88 and 216 make 304, and the second run of the first command adds nothing. Named and unnamed
  // files are added up, because the report splits them.
  expect((done?.items.length ?? 0) + (done?.unnamed ?? 0)).toBe(304);
});

// The first command changed 49 letters and names 0 to 39, so nine are unnamed. The second names 5,
// which is known, and 44 and 48, which must be taken for two of those nine: the sum stays 49.
test('a letter that one command has made among many, and the next one touches up, is counted once', () => {
  const run = (changed: number, ...numbers: number[]) => ({
    ...{ act: 'cmd', label: `Makes ${changed}`, done: true, changed },
    changedNames: numbers.map((n) => `/p/May/${n}.docx`),
  });
  const [done] = turnReportSections([run(49, ...Array(40).keys()), run(3, 5, 44, 48)]);
  expect((done?.items.length ?? 0) + (done?.unnamed ?? 0)).toBe(49);
});

// Files that were only built are a by-product next to a changed source and get no line. Where the
// turn has changed nothing else they are the result, and are told.
test.each([
  ['a changed source', 'edit', 'Donea.ts'],
  ['nothing else', 'read', 'Donedist/a.js'],
])('a build beside %s', async (_name, actKind, report) => {
  bridge({ permGet: async () => ({ ok: true, value: 'auto' }) });
  const built = { changed: 1, changedNames: ['/p/dist/a.js'], onlyBuilt: true } as const;
  page.event({ type: 'tool', toolId: 'a', label: 'a.ts', actKind, actName: 'a.ts' });
  page.event({ type: 'tool_done', toolId: 'a', ok: true });
  page.event({ type: 'tool', toolId: 'b', label: 'npm run check', actKind: 'cmd', actName: '' });
  page.event({ type: 'tool_done', toolId: 'b', ok: true, ...built });
  page.event({ type: 'done', text: 'Done.' });
  await expect.poll(() => texts('.turn-report')).toEqual([report]);
});

// The command as a whole failed, because its second half did. The change it made before that
// counts as done, and only the entry under leftUndone becomes red.
test('a file that a command changed is done, and only the tests behind it did not work', async () => {
  bridge({ permGet: async () => ({ ok: true, value: 'auto' }) });
  const leftUndone = { a: { tests: ['npm test'] } };
  const end = { changed: 1, changedNames: ['/p/a/price.ts'], leftUndone };
  page.event({
    type: 'tool',
    toolId: 'a',
    label: 'sed -i s/3/4/ a/price.ts && npm test',
    actKind: 'cmd',
    actName: '',
  });
  page.event({ type: 'tool_done', toolId: 'a', outcome: 'FAILED', ok: false, ...end });
  page.event({ type: 'done', text: 'It costs 4 now.' });
  await expect.poll(() => texts('.turn-report')).toEqual(["Doneprice.tsDidn't worknpm test"]);
});

// Follows one push through several steps, with and without a last one that succeeds, and compares
// the live answer with the one drawn from its record.
test.each([
  [true, '✓4 steps taken'],
  [false, '✕3 steps, 1 without success'],
])(
  'what leaves nothing undone is no failure of the turn, also in the saved answer (%s)',
  async (isPushed, head) => {
    bridge({ permGet: async () => ({ ok: true, value: 'auto' }) });
    playCalls({ persistMessagePatch: () => {} });
    const step = (toolId: string, label: string, outcome: 'SUCCEEDED' | 'FAILED' | 'DECLINED', more = {}) => {
      page.event({ type: 'tool', toolId, label, actKind: 'cmd', actName: '' });
      page.event({ type: 'tool_done', toolId, outcome, ok: outcome === 'SUCCEEDED', ...more });
    };
    const pushed = { runs: ['git push'] };
    // A declined step that is made good at once is no failure, so it doesn't count among those
    // without success.
    step('a', 'npm test; npm run check', 'DECLINED', { madeGood: ['a'] });
    // Two things stay open under b: the red tests and the push.
    step('b', 'npm test && git push', 'FAILED', { leftUndone: { b: { tests: ['npm test'], ...pushed } } });
    // The new entry for b replaces the old one. The tests have passed meanwhile, and only the push
    // is left.
    step('c', 'npm test | grep pass', 'SUCCEEDED', { leftUndone: { b: pushed } });
    // The push settles b completely. With it the head counts four steps and no failure, without it
    // three steps and one failure.
    if (isPushed) step('d', 'git push', 'SUCCEEDED', { madeGood: ['b'] });
    // The drawn answer and its saved record get the same id, a different one in each case, so the
    // two cases don't mix.
    Object.assign(one('.bubble')?.dataset ?? {}, { cid: `pushed ${isPushed}` });
    page.event({ type: 'done', text: 'All six tests pass.' });
    await expect.poll(() => texts('.works-summary')).toEqual([head]);
    await expect.poll(() => texts('.turn-report li')).toEqual(isPushed ? [] : ['git push']);
    // The live drawing is thrown away and the answer is built from the record alone. So the head
    // and the report must both have been saved with it, or must follow from what was saved.
    const saved = cInst('claude-1').chat?.messages.at(-1);
    page.feed.replaceChildren();
    addBotText(page.feed, 'All six tests pass.', { ...saved, cid: `pushed ${isPushed}` } as ChatMessage);
    expect(texts('.works-summary')).toEqual([head]);
    // Who has looked into another chat reads it again.
    expect(texts('.turn-report li')).toEqual(isPushed ? [] : ['git push']);
  },
);

// Two failed commands leave a.md unchanged, which makes one red line. After a message from the
// person that line goes, while the red tests stay.
test.each([
  [false, ['b.md', 'Not changed: a.md', 'npm test']],
  // They may have withdrawn the change. Below the answer stands a quiet line of it.
  [true, ['b.md', 'npm test']],
])('a change that had failed is red unless the person has written since (%s)', async (writes, lines) => {
  bridge({ permGet: async () => ({ ok: true, value: 'auto' }) });
  for (const [toolId, left] of [
    ['a', { changed: ['/p/a.md'] }],
    ['b', { changed: ['/p/a.md'], tests: ['npm test'] }],
  ] as const) {
    // Only the second command also changed a file, so b.md is done although its step failed.
    const changed = toolId === 'b' && { changed: 1, changedNames: ['/p/b.md'] };
    const end = { ok: false, leftUndone: { [toolId]: left }, ...changed };
    page.event({ type: 'tool', toolId, label: 'node fill.js', actKind: 'cmd', actName: '' });
    page.event({ type: 'tool_done', toolId, outcome: 'FAILED', ...end });
  }
  // The event for a message that the person sent during the turn.
  if (writes) page.event({ type: 'joined', qid: 'q2', late: 0 });
  page.event({ type: 'done', text: 'All right.' });
  await expect.poll(() => texts('.turn-report li')).toEqual(lines);
});

// The same command runs twice, first in the agent's own shell and then through the workspace.
// Neither step names anything left undone, so the report has no line in either case.
test.each(['DECLINED', 'FAILED'] as const)(
  'a command whose card got no yes is neither told as done nor as a failure (%s), also in the saved answer',
  async (outcome) => {
    bridge({ permGet: async () => ({ ok: true, value: 'auto' }) });
    playCalls({ persistMessagePatch: () => {} });
    const line = { label: 'python3 links.py', actKind: 'cmd', actName: '' };
    // The agent's own shell may not run it, so that it asks the workspace.
    page.event({ type: 'tool', toolId: 'own', ...line });
    // Made good by itself: the refusal in the agent's own shell doesn't count, and the outcome of
    // the second step alone decides the head.
    page.event({ type: 'tool_done', toolId: 'own', outcome: 'DECLINED', madeGood: ['own'] });
    page.event({ type: 'tool', toolId: 'asked', ...line });
    page.event({ type: 'tool_done', toolId: 'asked', outcome });
    page.event({ type: 'done', text: 'The check still waits for your yes.' });
    // A step that failed turns the sign into a cross, while one that was declined leaves a neutral
    // dot.
    const head = outcome === 'FAILED' ? '✕2 steps, some without success' : '·2 steps';
    await expect.poll(() => texts('.works-summary')).toEqual([head]);
    expect(texts('.turn-report li')).toEqual([]);
    const saved = cInst('claude-1').chat?.messages.at(-1);
    page.feed.replaceChildren();
    addBotText(page.feed, 'The check still waits for your yes.', saved);
    expect(texts('.works-summary')).toEqual([head]);
  },
);

// The history holds two crashes. Only what was done since the last message that asked for work is
// taken over, so old.md, from before the finished answer, is left out.
test('a turn that goes on after a crash reports what was done before it, too, but not what had failed: only the agent knows what has come of that', async () => {
  bridge({ permGet: async () => ({ ok: true, value: 'auto' }) });
  const died = { role: 'bot', cut: 'died' } as const;
  // Entries under done come as paths, as bare names or as whole labels. The record behind them
  // holds a failed test, which must not become a red line.
  cInst('claude-1').chat?.messages.push(
    { ...died, done: ['/p/old.md'] },
    { role: 'bot', text: 'It is written.' },
    { role: 'user', text: 'Write' },
    { ...died, done: ['/p/a.md', '/p/probe.js', 'older.md', 'Moves Film 3.mp4 → film.mp4'] },
    { ...died, work: { items: [{ k: 'step', text: 'Command: npm test', st: 'f' }] } },
    { role: 'user', text: 'Go on' },
  );
  page.event({ type: 'tool', toolId: 'rm', label: 'rm probe.js', actKind: 'cmd', actName: '' });
  // The file was made before the crash and deleted after it, so it drops out of what is taken
  // over.
  page.event({ type: 'tool_done', toolId: 'rm', outcome: 'SUCCEEDED', ok: true, goneNames: ['/p/probe.js'] });
  page.event({ type: 'tool', toolId: 'b', label: 'Writes b.md', actKind: 'write', actName: 'b.md' });
  page.event({ type: 'tool_done', toolId: 'b', outcome: 'SUCCEEDED', ok: true });
  page.event({ type: 'done', text: 'Both are written.' });
  await expect
    .poll(() => texts('.turn-report li'))
    .toEqual(['a.md', 'older.md', 'Moves Film 3.mp4 → film.mp4', 'b.md']);
  // The label of the move is no file and b.md came without a path, so neither is a link.
  expect(texts('.turn-report .md-file')).toEqual(['a.md', 'older.md']);
});

// Each row holds the answer of the main process, what is opened, the message shown and, if need
// be, the text of the chip. An answer counts only if ok is exactly true and the path isn't blank:
// "yes" and a single blank both open nothing.
test.each([
  [{ ok: true, path: '/p/docs/a.md', moved: true }, ['/p/docs/a.md at 12'], 'found here: /p/docs/a.md'],
  [
    { ok: true, path: '/p/docs/a.md', moved: true },
    ['/p/docs/a.md at 7'],
    'found here',
    'docs/a.md (line 7)',
  ],
  [{ ok: false, reason: 'many' }, [], 'several files named “a.md”'],
  [{ ok: 'yes', path: '/p/a.md' }, [], "couldn't be checked"],
  [{ ok: true, path: ' ' }, [], "couldn't be checked"],
])(
  'a chip opens only what was found, at the line that it names: %j',
  async (answer, paths, toast, written = 'docs/a.md:12-20') => {
    const opened: string[] = [];
    const resolveFile = vi.fn(async () => answer);
    bridge({ resolveFile });
    playCalls({ openFileViewer: async ({ path }, _, line) => void opened.push(`${path} at ${line}`) });
    setupFileChipOpen();
    page.event({ type: 'note', text: `See \`${written}\`` });
    one('.md-file-name').click();
    await expect.poll(() => texts('.toast')).toEqual([expect.stringContaining(toast)]);
    // The line is cut off before the question: "docs/a.md:12-20" asks for docs/a.md and opens at
    // 12, the start of the range. One press asks once.
    expect([opened, resolveFile.mock.calls]).toEqual([paths, [['docs/a.md', undefined]]]);
  },
);

// The name has blanks, a point inside and a letter beyond ASCII. It must not end at "1.2", because
// an ending needs a letter; so the match runs on to ".pdf".
test('a press on the name of an old version shows it, in the answer and in the line below', async () => {
  const name = '1798832073236_136_6206c6_made_Price list 1.2 Groß.pdf';
  bridge({ resolveFile: async () => ({ ok: true, path: `/kept/${name}`, moved: false }) });
  const opened: string[] = [];
  playCalls({ openFileViewer: async ({ path }) => void opened.push(path) });
  setupFileChipOpen();
  page.event({ type: 'note', text: `Press \`${name}\`` });
  page.event({ type: 'note', text: `It stays as ${name} — press it`, aside: true });
  // The chip shows the plain name with a remark, while the line below keeps the whole text and has
  // the link within it.
  expect(texts('.md-file-name, .answer-aside')).toEqual([
    'Price list 1.2 Groß.pdf (earlier version)',
    `It stays as ${name} — press it`,
  ]);
  for (const link of ['.md-file-name', '.answer-aside .md-file']) one(link).click();
  await expect.poll(() => opened).toEqual(Array(2).fill(`/kept/${name}`));
});

// Only text written like a path is tried as a folder, and it becomes a link only after listDir has
// found it. So the bare word "charts" stays text, and so do /p/old and the link to "gone", which
// aren't there.
test('a folder that an answer names by its path opens at a press, once it is there', async () => {
  projects.splice(0, projects.length, { path: '/p', enabled: true } as (typeof projects)[number]);
  Object.assign(cInst('claude-1'), { chat: { project: '/p' } });
  const folders = ['/p/charts', '/p/old/letters 2026'];
  const exportReveal = vi.fn(async () => true);
  const entriesIn = (path: string) => [{ name: 'a.png', path: `${path}/a.png`, dir: false }];
  const listDir = async (path: string) => ({ ok: folders.includes(path), entries: entriesIn(path) });
  bridge({ exportReveal, listDir });
  setupFileChipOpen();
  addBotText(page.feed, 'By `charts`: `/p/charts`, `old/letters 2026`, no more `/p/old` or [these](gone)');
  // The target of a Markdown link is encoded, so %20 has to become a blank again before the folder
  // is looked up.
  addBotText(page.feed, 'They are all in [letters 2026](old/letters%202026)');
  await expect.poll(() => texts('.md-folder')).toEqual(['/p/charts', 'old/letters 2026', 'letters 2026']);
  for (const link of document.querySelectorAll<HTMLElement>('.md-folder')) link.click();
  // The press reveals an entry inside the folder, so that the folder itself is what opens. The
  // last two links lead to the same one.
  const shown = [folders[0], folders[1], folders[1]].map((path) => [`${path}/a.png`]);
  await expect.poll(() => exportReveal.mock.calls).toEqual(shown);
});

// out/may exists in both projects. The turn wrote in the one of /c/q, and that outweighs the
// chat's own project, /c/p.
test('a folder is the one in which the turn has written, also in another project, or that is named with its project', async () => {
  projects.splice(0, projects.length, ...['/c/p', '/c/q'].map((path) => ({ path, enabled: true }) as never));
  Object.assign(cInst('claude-1'), { chat: { project: '/c/p' } });
  const folders = ['/c/p/out/may', '/c/q/out/may', '/c/q/old', '/c/p/new/a'];
  bridge({ listDir: async (path: string) => ({ ok: folders.includes(path), entries: [] }) });
  // The paths that the saved step changed. They settle out/may and new/a, while q/old is found
  // through the project's name in front of it.
  const work = { items: [{ k: 'step', text: 'make', c: ['/c/q/out/may/1.pdf', '/c/p/new/a/1.pdf'] }] };
  addBotText(page.feed, 'In `out/may/`, `new/a` and `q/old`, not `q/none`', { role: 'bot', work });
  const linked = () => [...document.querySelectorAll<HTMLElement>('.md-folder')];
  await expect
    .poll(() => linked().map(({ dataset }) => dataset.folder))
    .toEqual(['/c/q/out/may', '/c/p/new/a', '/c/q/old']);
});

// A blank makes it unclear whether code is a file name or a command, so the project is asked. A
// bare name that lies in another folder is a link as well.
test('a script whose name has a blank is a link where the project has it, and a command is none', async () => {
  const paths = ['/p/parent letters.py', '/p/old/fee list.py', '/p/old/sum.py'];
  // Looks for the last part of the path only, so it finds a file even for "cat old/sum.py", though
  // under a different path. That text must stay code all the same.
  const resolveFile = async (asked: string) => {
    const path = paths.find((each) => each.endsWith(`/${asked.replace(/.*\//, '')}`));
    return path ? { ok: true, path, moved: path !== `/p/${asked}` } : { ok: false, reason: 'notFound' };
  };
  bridge({ resolveFile });
  addBotText(
    page.feed,
    '`parent letters.py:3`, `old/fee list.py`, `fee list.py`, `cat old/sum.py`, `my sum.py`',
  );
  const names = ['parent letters.py', 'fee list.py', 'fee list.py'];
  await expect.poll(() => texts('.md-file-name')).toEqual(names);
  expect(texts('.answer code')).toEqual(['cat old/sum.py', 'my sum.py']);
});

// The main process finds two files and leaves the choice open. The chat's studio is the folder
// Two, so its candidate is taken without asking the person.
test("of several files with the name, a chip opens the one in its own chat's studio", async () => {
  const candidates = ['/p/Студия/One/plan.md', '/p/Студия/Two/plan.md'];
  bridge({ resolveFile: async () => ({ ok: false, reason: 'many', candidates }) });
  const openFileViewer = vi.fn(async (..._args: unknown[]) => {});
  playCalls({ openFileViewer });
  setupFileChipOpen();
  Object.assign(cInst('claude-1').chat ?? {}, { studio: '/p/Студия/Two' });
  page.event({ type: 'note', text: 'See `plan.md`' });
  one('.md-file-name').click();
  await expect.poll(() => openFileViewer.mock.lastCall?.[0]).toMatchObject({ path: candidates[1] });
});

// A bare name takes its path from an earlier mention in the same answer. This holds only if one
// file of that name came before: two different ones, or a file of another name, leave the bare
// name as it is.
test.each([
  ['`/p/Студия/Two/plan.md`', '/p/Студия/Two/plan.md'],
  ['`Студия/Two/plan.md`', '/p/Студия/Two/plan.md'],
  ['`/p/Студия/Two/plan.md`, `docs/plan.md`', 'plan.md'],
  ['`/p/Студия/Two/other.md`', 'plan.md'],
])('after %s the bare name means %s', async (named, asked) => {
  const resolveFile = vi.fn(async (path: string) => ({ ok: true, path }));
  bridge({ resolveFile });
  playCalls({ openFileViewer: async () => {} });
  setupFileChipOpen();
  Object.assign(cInst('claude-1').chat ?? {}, { studio: '/p/Студия/Two' });
  // The mention at the end comes too late to count. It is also why the bare name is the last but
  // one chip, which at(-2) picks.
  page.event({ type: 'note', text: `${named} and \`plan.md\`, and only then \`Студия/Two/plan.md\`` });
  [...document.querySelectorAll<HTMLElement>('.md-file-name')].at(-2)?.click();
  await expect.poll(() => resolveFile.mock.lastCall?.[0]).toBe(asked);
});

// Goes through the life of one name: during the turn, after the chat is opened again, and after
// files come and go on the disk.
test('a bare name means the file that the turn changed, also in later answers and after the chat is opened again', async () => {
  const [root, site, studio] = ['/p/index.html', '/p/site/index.html', '/p/Студия/Two/index.html'];
  const disk = new Set([site, studio]);
  // A whole path is found if it is on the disk. The bare name is found only once the project has
  // such a file at its root; until then the answer is that there are many.
  const resolveFile = async (asked: string) => {
    const path = asked.startsWith('/') ? asked : `/p/${asked}`;
    return disk.has(path) ? { ok: true, path } : { ok: false, reason: 'many', candidates: [...disk] };
  };
  bridge({ resolveFile });
  playCalls({ persistMessagePatch: () => {} });
  const { chat } = cInst('claude-1');
  Object.assign(chat ?? {}, { studio: '/p/Студия/Two' });
  const cards = () =>
    [...document.querySelectorAll<HTMLElement>('.file-card')].map(({ dataset }) => dataset.real);
  page.feed.prepend(el('div', 'before'));
  addBotText(one('.before'), `A page: \`${studio}\``);
  // Both steps name an index.html, but the one in the studio was declined. So the turn has changed
  // only the one in site.
  for (const [toolId, path, outcome] of [
    ['a', site, 'SUCCEEDED'],
    ['b', studio, 'DECLINED'],
  ] as const) {
    const step = { label: 'Edits index.html', actKind: 'edit', actName: 'index.html', files: [path] };
    page.event({ type: 'tool', toolId, ...step });
    page.event({ type: 'tool_done', toolId, outcome, ok: outcome === 'SUCCEEDED' });
  }
  page.event({ type: 'delta', text: `Unlike \`${studio}\`, this one is blue: \`index.html\`` });
  page.event({ type: 'done', text: '' });
  // The first card belongs to the earlier answer. The new answer names the studio's file by its
  // path and the changed one by its bare name, which gives the other two.
  await expect.poll(cards).toEqual([studio, studio, site]);

  const saved = chat?.messages.at(-1);
  page.feed.replaceChildren();
  addBotText(page.feed, saved?.text ?? '', saved);
  const later = () => addBotText(page.feed, '`index.html` opens in any browser.');
  later();
  // The same two cards come back from the record, and the later answer, which has no steps of its
  // own, still means the changed file.
  await expect.poll(cards).toEqual([studio, site, site]);
  disk.add(root);
  later();
  // With an index.html at the root the bare name has an exact match, and this goes before the
  // memory of the turn. The cards drawn earlier don't change.
  await expect.poll(cards).toEqual([studio, site, site, root]);
  disk.delete(site);
  later();
  // The changed file is gone from the disk, and the name still leads to the one at the root.
  await expect.poll(cards).toEqual([studio, site, site, root, root]);
});

// The resolver here puts every relative path under the chat's project. An answer's link to
// src/lib.rs would open the wrong file if it asked by that name, so it has to ask by the path that
// the command gave.
test('what a command changed in a second project is told and opened there, also where the chat has a file of that name', async () => {
  projects.splice(0, projects.length, { path: '/code/yard', enabled: true } as (typeof projects)[number]);
  Object.assign(cInst('claude-1').chat ?? {}, { project: '/code/yard' });
  const opened: string[] = [];
  bridge({
    permGet: async () => ({ ok: true, value: 'auto' }),
    resolveFile: async (path: string) => ({
      ok: true,
      path: path.startsWith('/') ? path : `/code/yard/${path}`,
    }),
  });
  playCalls({ persistMessagePatch: () => {}, openFileViewer: async ({ path }) => void opened.push(path) });
  setupFileChipOpen();
  const command = (toolId: string, ...changedNames: string[]) => {
    page.event({ type: 'tool', toolId, label: `sed ${toolId}`, actKind: 'cmd', actName: '' });
    const end = { outcome: 'SUCCEEDED', ok: true, changed: changedNames.length, changedNames } as const;
    page.event({ type: 'tool_done', toolId, ...end });
  };
  command('a', '/code/board/src/lib.rs', '/code/board/notes.txt');
  command('b', '/code/yard/README.md', '/code/board/README.md', '/code/yard/till.rs');
  page.event({ type: 'delta', text: 'Look at `src/lib.rs` and `notes.txt`.' });
  page.event({ type: 'done', text: '' });
  // Files of the other project carry its name. In the chat's own only README.md does, as both
  // projects have one, and till.rs stays bare.
  const names = ['board/src/lib.rs', 'board/notes.txt', 'yard/README.md', 'board/README.md', 'till.rs'];
  await expect.poll(() => texts('.turn-report li')).toEqual(names);
  await expect.poll(() => texts('.answer .md-file')).toHaveLength(2);
  for (const link of document.querySelectorAll<HTMLElement>('.turn-report .md-file, .answer .md-file'))
    link.click();
  const [lib, notes, ...others] = [
    'board/src/lib.rs',
    'board/notes.txt',
    'yard/README.md',
    'board/README.md',
  ];
  // Seven presses, five in the report and two in the answer, so lib.rs and notes.txt are opened
  // twice. Both sides are sorted, since the order in which the files open doesn't matter.
  const all = [lib, notes, lib, notes, ...others, 'yard/till.rs'].map((path) => `/code/${path}`);
  await expect.poll(() => opened.toSorted()).toEqual(all.toSorted());
});

// The choice goes by what the turn changed: the project's own file if it is among them, otherwise
// the first one changed, and with no change at all the project's own again.
test.each([
  ['the one package that the turn changed', ['a'], '/p/a/package.json'],
  ['one of the packages that it changed', ['a', 'b'], '/p/a/package.json'],
  ["the project's own, when that was changed as well", ['a', '.', 'b'], '/p/package.json'],
  ["the project's own, when none was changed", [], '/p/package.json'],
])('in a project of many packages a bare name means %s', async (_name, folders, opened) => {
  projects.splice(0, projects.length, { path: '/p', enabled: true } as (typeof projects)[number]);
  const { chat } = cInst('claude-1');
  Object.assign(chat ?? {}, { project: '/p' });
  bridge({
    resolveFile: async (path: string) => ({ ok: true, path: path.startsWith('/') ? path : `/p/${path}` }),
  });
  playCalls({ persistMessagePatch: () => {}, openFileViewer: async ({ path }) => void paths.push(path) });
  const paths: string[] = [];
  setupFileChipOpen();
  // The folder "." gives /p/./package.json, which the replacement turns into /p/package.json.
  const changedNames = folders.map((folder) => `/p/${folder}/package.json`.replace('./', ''));
  page.event({ type: 'tool', toolId: 'a', label: 'Command: node', actKind: 'cmd', actName: '' });
  const end = { outcome: 'SUCCEEDED', ok: true, changed: changedNames.length, changedNames } as const;
  page.event({ type: 'tool_done', toolId: 'a', ...end });
  page.event({ type: 'delta', text: 'All `package.json` files have a license.' });
  page.event({ type: 'done', text: '' });
  await expect.poll(() => texts('.md-file-name')).toEqual(['package.json']);
  one('.md-file-name').click();
  await expect.poll(() => paths).toEqual([opened]);

  // The same press after drawing the answer from its record must lead to the same file, hence the
  // path twice.
  const saved = chat?.messages.at(-1);
  page.feed.replaceChildren();
  addBotText(page.feed, saved?.text ?? '', saved);
  one('.md-file-name').click();
  await expect.poll(() => paths).toEqual([opened, opened]);
});

// The first answer names six things and gets two cards. Both spellings of plan.md are one file,
// gone.md isn't there, out/index.html was found only elsewhere, and notes.txt gets no card either.
test("each file that exists gets one card, and is sought in the chat's project first", async () => {
  projects.splice(0, projects.length, { path: '/p', enabled: true } as (typeof projects)[number]);
  Object.assign(cInst('claude-1'), { chat: { project: '/p' } });
  const homes = new Set<string | undefined>();
  bridge({
    // Notes the project with which it is asked. It fails for one name, to show what a check
    // without an answer does.
    async resolveFile(path: string, home?: string) {
      homes.add(home);
      if (path === 'unsure.md') throw new Error('no answer');
      if (path === 'out/index.html') return { ok: true, moved: true, path: '/other/index.html' };
      return { ok: path !== 'gone.md', path: `/p/${path.replace('/p/', '')}` };
    },
    readFile: async () => ({ ok: true, kind: 'text', content: '# <img src=x>' }),
  });
  addBotText(page.feed, '`plan.md:4`, `/p/plan.md`, `gone.md`, `out/index.html`, `notes.txt`, `book.pdf`');
  addBotText(page.feed, '`gone.md`');
  // The heading of the file is shown as text, so the markup in it makes no element. The second
  // answer adds no row of cards, as its only file is gone.
  await expect.poll(() => texts('.file-cards')).toEqual(['<img src=x>plan.mdPDFbook.pdf']);
  addBotText(page.feed, '`unsure.md`');
  // A failed check is no proof that the file is gone, so its card stays.
  await expect.poll(() => texts('.file-card:not([hidden])').at(-1)).toBe('MDunsure.md');
  expect([...homes]).toEqual(['/p']);
});

// A path can be an address just as well as a file. What the main process doesn't find becomes
// plain code again, which is why the test waits for it.
test('the address of a service stays as it was written, and a file that is there is a link', async () => {
  bridge({
    resolveFile: async (path: string) =>
      path === '/export/sites.csv' ? { ok: false, reason: 'notFound' } : { ok: true, path },
  });
  addBotText(page.feed, 'Kept: `/sites`, `/export/sites.csv` and `/p/list.csv`');
  await expect.poll(() => texts('.answer code').at(-1)).toBe('/export/sites.csv');
  expect(texts('.answer .md-file-name')).toEqual(['list.csv']);
});

// The stub puts the project it was given in front of a relative path and returns that path inside
// the picture's address, so src tells which file was read.
test("a picture that several projects have by one name is the one of the chat's project", async () => {
  projects.splice(0, projects.length, { path: '/p', enabled: true } as (typeof projects)[number]);
  Object.assign(cInst('claude-1'), { chat: { project: '/p' } });
  tellHomes(homeOf, placesMeant);
  bridge({
    resolveFile: async (path: string, home?: string) => ({
      ok: true,
      path: path.startsWith('/') ? path : `${home}/${path}`,
    }),
    readFile: async (path: string) => ({ ok: true, kind: 'image', dataUrl: `data:image/png;${path}` }),
  });
  addBotText(page.feed, '![Sales](out/sales.png)');
  await expect.poll(() => one('.md-img-shown img')?.src).toBe('data:image/png;/p/out/sales.png');
  // But the agent may have drawn it in the other.
  page.feed.replaceChildren();
  // The step in the record changed a file that ends in the same path, and this goes before the
  // chat's project.
  const drawn = { k: 'step', text: 'Command: python3 sales.py', c: ['/other/out/sales.png'] };
  addBotText(page.feed, '![Sales](out/sales.png)', { role: 'bot', work: { items: [drawn] } });
  await expect.poll(() => one('.md-img-shown img')?.src).toBe('data:image/png;/other/out/sales.png');
});

// The file is found in another project than the chat's, so the card takes the longer name from
// namesApart. As the file can't be read, there is no heading to show.
test("the card of another project's file names that project, where the chat's own has such a file, too", async () => {
  projects.splice(0, projects.length, { path: '/p/booking', enabled: true } as (typeof projects)[number]);
  Object.assign(cInst('claude-1'), { chat: { project: '/p/booking' } });
  bridge({
    resolveFile: async () => ({ ok: true, path: '/p/board/README.md' }),
    readFile: async () => ({ ok: false }),
    namesApart: async ([path]: string[]) => [[path, 'board/README.md']],
  });
  addBotText(page.feed, 'Its `README.md` names both languages.');
  await expect.poll(() => texts('.file-card:not([hidden])')).toEqual(['MDboard/README.md']);
});

// The picture is shown by its whole path and named by a relative one. Both mean the same file, so
// only costs.png is left for a card.
test('a picture that the answer shows gets no card', async () => {
  bridge({
    resolveFile: async (path: string) => ({ ok: true, path }),
    readFile: async () => ({ ok: false }),
  });
  addBotText(page.feed, '![Sales](/p/out/sales.png)\nThis is `out/sales.png`, with `costs.png` beside it.');
  await expect.poll(() => texts('.file-card')).toEqual(['PNGcosts.png']);
});

// Two files are called manifest.rs, and each gets its nearest folder in front. The one in api is
// written in two ways and shows the same both times, while a.rs is alone and stays bare.
test('an answer tells two files of one name apart by their folders', () => {
  addBotText(
    page.feed,
    '`src/report/manifest.rs:4`, `/p/src/api/manifest.rs`, `src/api/manifest.rs`, `src/a.rs`',
  );
  expect(texts('.md-file-name')).toEqual([
    'report/manifest.rs',
    'api/manifest.rs',
    'api/manifest.rs',
    'a.rs',
  ]);
});

test('a picture is read once, and again after a step', async () => {
  let dataUrl = 'data:image/png;old';
  bridge({
    resolveFile: async () => ({ ok: true, path: '/a.png' }),
    readFile: async () => ({ ok: true, kind: 'image', dataUrl }),
  });
  // Fills the cache with the old bytes, which the next call must still return although the file
  // has changed.
  await mdImageUrl('a.png');
  dataUrl = 'data:image/png;new';
  expect(await mdImageUrl('a.png')).toContain('old');
  // Any step may have changed the picture, so its end makes the next drawing read the file again.
  page.event({ type: 'tool_done', toolId: 't', outcome: 'SUCCEEDED', ok: true });
  page.event({ type: 'note', text: '![logo](a.png)\n*Our sign*' });
  await expect.poll(() => one('.md-img-shown img')?.src).toContain('new');
  // Its caption stands right below it.
  expect(one('.md-img-shown + br').hidden).toBe(true);
});

// Bytes that can't be decoded leave a message instead of a picture, and only the id of the good
// shot is kept with the turn.
test('a screen shot is kept by its id; bad bytes and a file that is gone leave no picture', async () => {
  const shot = { type: 'media', mediaKind: 'image', mime: 'image/jpeg' } as const;
  page.event({ ...shot, dataBase64: 'AAAA', shotId: 'one' });
  page.event({ ...shot, dataBase64: '%%%' });
  expect([page.turn.shotIds, texts('.tts-audio')]).toEqual([
    ['one'],
    ['ScreenshotSave', "The picture couldn't be read"],
  ]);
  // Only one of the two saved ids is still known. The first child of the bubble is checked,
  // because the missing shot must not leave an empty place in front of the other.
  bridge({ computerShot: async (id: string) => ({ ok: id === 'one', dataBase64: 'AAAA' }) });
  page.feed.replaceChildren();
  addBotText(page.feed, 'Done', { role: 'bot', shots: ['gone', 'one'] });
  await expect.poll(() => one('.bubble').firstElementChild?.className).toBe('tts-audio');
});

// The rating is sent at once with an empty comment, and again when the comment is there, which
// makes two calls.
test('a rating and its comment are saved and sent once each', () => {
  const saveFeedback = vi.fn(async (_entry: object) => ({ ok: true }));
  bridge({ saveFeedback });
  const msg: ChatMessage = { role: 'bot' };
  addBotText(page.feed, 'An answer', msg);
  const enter = () => one('.af-comment').dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }));
  one('[title="Good answer"]').click();
  expect(document.activeElement).toBe(one('.af-comment'));
  one('.af-comment').value = ' Clear ';
  enter();
  // Opens the saved comment for editing again. The Enter that follows changes nothing, so it must
  // send nothing, but still close the field.
  one('.af-comment-saved').click();
  enter();
  expect([msg.comment, one('.af-comment').hidden]).toEqual(['Clear', true]);
  expect(saveFeedback.mock.calls.flat()).toEqual(
    ['', 'Clear'].map((comment) => ({ rating: 'up', comment, answerExcerpt: 'An answer' })),
  );
});

// The browser counts the clicks of a double click in detail, so 1 and 2 stand for its two presses,
// and only the first may open a chat.
test('a double click under an answer goes on from it in one new chat', () => {
  const onBranch = vi.fn();
  addBotText(page.feed, 'An answer', { role: 'bot' }, undefined, onBranch);
  for (const detail of [1, 2])
    one('[title="Go on from here in a new chat"]').dispatchEvent(new MouseEvent('click', { detail }));
  expect(onBranch).toHaveBeenCalledOnce();
});

// The first call fails and the next ones succeed. After the failure the button must still be there
// for the second press; after the success it is hidden.
test('a second pass that failed can be tried again; one that worked cannot', async () => {
  const brainVerify = vi.fn().mockRejectedValueOnce(new Error('no model'));
  brainVerify.mockResolvedValue({ status: 'ok', improved: 'Better', checklistSize: 3 });
  bridge({ brainVerify, brainHasAcceptance: async () => ({ count: 3 }) });
  await maybeAddVerifyButton(page.turn.bubble, {
    agent: 'claude',
    task: 'Why?',
    getSolution: () => 'Because',
  });
  one('.verify-btn').click();
  await expect.poll(() => texts('.verify-status.err')).toEqual(['The check failed: no model']);
  one('.verify-btn').click();
  await expect.poll(() => texts('.verify-block')).toEqual(['After the check · 3 itemsBetter']);
  expect(one('.verify-btn').hidden).toBe(true);
});

// Building twice must leave four chips and not eight. The trailing blanks and the line break of
// the draft shrink to one blank before the text of the chip.
test.each(Object.keys(WELCOME_AGENTS))('the chips of %s add their drafts to what is written', (agent) => {
  const col = one('.agent-col');
  col.dataset.agent = agent;
  col.append(el('div', 'composer-row', Object.assign(el('textarea', 'input'), { value: 'Mine  \n' })));
  buildWelcomeInto(col);
  buildWelcomeInto(col);
  for (const chip of col.querySelectorAll<HTMLElement>('.welcome-chip')) chip.click();
  expect([texts('.welcome-chip').length, one('.input').value]).toEqual([
    4,
    expect.stringMatching(/^Mine \S/),
  ]);
  // A text that is missing from the translations would show up as its key, which starts with
  // "welcome.".
  expect(col.textContent + one('.input').value).not.toContain('welcome.');
});

// The note marked with l belongs to what is read aloud, the one without the mark doesn't. If the
// final text already starts with the marked note, it mustn't be read twice, so both rows give the
// same words.
test.each(['Done.', 'Yes, by PORT. Done.'])(
  'a saved answer is read aloud with the earlier one in sight above it, once: %s',
  (text) => {
    const read: string[] = [];
    playCalls({ speakAnswer: (words) => void read.push(words) });
    const items = [
      { k: 'note', text: 'I look.' },
      { k: 'note', text: 'Yes, by PORT.', l: 1 },
    ];
    addBotText(page.feed, text, { role: 'bot', work: { items } });
    one('[aria-label="Read aloud"]').click();
    expect(read.map((words) => words.replaceAll(/\s+/g, ' '))).toEqual(['Yes, by PORT. Done.']);
  },
);
