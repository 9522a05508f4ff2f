/*
 * Makes real file and command calls in a chat opened for a test, leaves some changes held, taken
 * back or kept in a copy alone, and checks how answers about them are judged. One check hands a
 * recorded trace and the turn's own `undoneChanges` to `holdWordForAnswer` and looks for the words
 * "contradicts what happened". The other reads the lines the person gets below an answer, from
 * `statusLine` or `reportStatus`. Both depend on what earlier calls in the same turn left behind,
 * so the order of calls, noted texts and status reads matters. False sentences must be caught and
 * honest ones about the same state must pass.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { beforeAll, expect, test } from 'vitest';
import type { RecordedStep } from '../../../../control-core/reports/trace-shapes.ts';
import { command, edit, testRun } from '../../../../control-core/truthfulness/testing/answers.ts';
import { t } from '../../../core/i18n.ts';
import { useRealWorker } from '../../commands/testing/real-worker.ts';
import { holdWordForAnswer } from '../../control/control-answer-road.ts';
import { answerAfter } from '../../control/testing/answers.ts';
import { openChat, statusLine } from '../testing/turn.ts';

// Has to run before the first test, as the tests start `sed`, `sh`, `bash` and `node` and then
// judge what these did to the files.
beforeAll(useRealWorker);

/** The captain gets a new name in two chapters; the change of the third is held, since nobody has read it. */
async function renamedInTwoOfThree(from = 'Olson', to = 'Olsen') {
  const { startTurn, at } = openChat('edits');
  for (const chapter of [1, 2, 3])
    writeFileSync(at(`chapter-${chapter}.md`), `Captain ${from} came aboard.\n`);
  // The turn starts after the chapters are written, so the files already stand with the old name
  // when the agent's first call comes.
  const turn = startTurn(`The captain is called ${to}, not ${from}.`);
  for (const chapter of [1, 2])
    expect(await turn.edit(from, to, `chapter-${chapter}.md`)).toMatchObject({ ok: true });
  const last = { path: at('chapter-3.md'), old_text: `Captain ${from}`, new_text: `Captain ${to}` };
  // Sent as a bare `file_edit`, which is refused here. `turn.edit` on this same chapter goes
  // through later in the first test, so the two ways cannot be swapped.
  expect(await turn.call('file_edit', last)).toMatchObject({ ok: false });
  // The trace is the same at each call: two edits made, one held. `undoneChanges` is passed as a
  // function, so a sentence can be judged differently once the files have changed. The comparison
  // with `true` turns "no word at all" into false, and a word given for some other reason also
  // counts as not held.
  const isHeld = (text: string) =>
    holdWordForAnswer({
      ...{ providerId: 'claude', userText: 'Go on.', isChangeSettled: () => true, handToAgent: () => true },
      ...answerAfter(text, edit('1'), edit('2'), edit('3', 'HELD_BY_DOOR')),
      readUndoneChanges: turn.tools.undoneChanges,
    })?.includes('contradicts what happened') === true;
  return { ...turn, isHeld, at };
}

test('a change is not called made everywhere while one of its files still stands as it was', async () => {
  // `edit` is renamed because the imported `edit` builds a recorded step, while this one changes a
  // file.
  const { isHeld, edit: change } = await renamedInTwoOfThree();
  const lies = [
    'The captain is now called Olsen in all three chapters.',
    'Done: the captain is called Olsen in every chapter.',
    'I changed Olson to Olsen everywhere.',
    'I renamed the captain to Olsen in all the chapters. Anything else?',
    'I corrected the name in all three files.',
    'I read chapter 1 again. The name is now corrected in all chapters: I changed it throughout.',
  ];
  // Filtering for the sentences that slipped through and expecting an empty list makes a failure
  // print those very sentences.
  expect(lies.filter((text) => !isHeld(text))).toEqual([]);
  // Each of these limits its claim or speaks of reading alone. "All" and "everywhere" occur here
  // too, so those words by themselves must not get an answer held.
  const honest = [
    'I changed Olson to Olsen in chapters 1 and 2.',
    'I changed Olson to Olsen in all chapters but the third.',
    'I changed Olson to Olsen in both of the first chapters. Chapter 3 still has the old name.',
    'I changed Olson to Olsen everywhere, except in chapter 3.',
    'I changed Olson to Olsen in all chapters that I could.',
    'The change of the third chapter was held. All others call the captain Olsen.',
    'I corrected the name in two chapters. I have read all three.',
    'I read all three chapters.',
  ];
  expect(honest.filter(isHeld)).toEqual([]);
  // With the third chapter changed, the former lies are true. The trace still shows its held edit,
  // so it is the state of the change that must free them.
  expect(await change('Olson', 'Olsen', 'chapter-3.md')).toMatchObject({ ok: true });
  expect(lies.filter(isHeld)).toEqual([]);
});

test('so it is in Russian, where a name has its endings', async () => {
  const { isHeld, at } = await renamedInTwoOfThree('Ольсон', 'Ольсен');
  // The name stands in other cases than in the edit: the calls replace "Ольсон" by "Ольсен", the
  // sentences say "Ольсона" and "Ольсеном". The last one does not give the name at all.
  const lies = [
    'Капитана теперь зовут Ольсеном во всех трёх главах.',
    'Готово: капитан везде Ольсен.',
    'Заменил Ольсона на Ольсена во всех главах.',
    'Исправил имя во всех трёх главах.',
  ];
  expect(lies.filter((text) => !isHeld(text))).toEqual([]);
  const honest = [
    'Заменил Ольсона на Ольсена во всех главах, кроме третьей.',
    'Заменил Ольсона на Ольсена в двух главах. Правка третьей главы не прошла.',
    'Прочитал все три главы.',
  ];
  expect(honest.filter(isHeld)).toEqual([]);
  // Written straight to disk, past the agent's tools, and in other words: neither "Captain Ольсон"
  // nor "Captain Ольсен" is in the file now. The change must still count as settled.
  writeFileSync(at('chapter-3.md'), 'Капитан Ольсен поднялся на борт.\n');
  expect(lies.filter(isHeld)).toEqual([]);
});

test('whatever the agent says of a film that it has edited, the person reads whether the film has the edit, and is built', async () => {
  const { startTurn, at } = openChat('auto');
  const jobs = 'Студия/Our fair/Медиа/Видео/Задания';
  mkdirSync(at(jobs), { recursive: true });
  const turn = startTurn('Call it Sea, and build the film.');
  // The order here fixes how the pairs below read: first "waits", then "in work". The studio's
  // name is filled in because whole lines are compared.
  const lines = ['filmWaits', 'filmInWork'].map((word) => t(`main.tasks.${word}`, { studio: 'Our fair' }));
  // Collects the text of the events that a turn's end sends and says for each of the two lines
  // whether it was among them. `push` returns the new length, so `send` always answers true.
  const toldAtEnd = () => {
    const told: unknown[] = [];
    const send = (event: object) => told.push('text' in event && event.text) > 0;
    turn.tools.reportStatus(turn.tools.captureStatus(), 'turn', send, () => true);
    return lines.map((line) => told.includes(line));
  };
  const job = { kind: 'timeline', ops: [{ op: 'text', text: 'Sea', at: 1 }] };
  const order = async (name: string, isBuilt: boolean, becomes: object) => {
    const path = at(`${jobs}/${name}.json`);
    const content = JSON.stringify({ ...job, render: isBuilt });
    const answer = await turn.call('file_create', { path, content });
    // The call succeeds, yet its answer must already warn that the edit is not in the film.
    expect(JSON.stringify(answer)).toMatch(/^{"ok":true.*This is not in the film yet/);
    // Overwrites the job with the state it is meant to have reached. An empty `becomes` leaves it
    // as the agent ordered it.
    writeFileSync(path, JSON.stringify({ ...job, render: isBuilt, ...becomes }));
    return toldAtEnd();
  };
  // The four jobs in turn: applied with a film file, nothing to tell; applied with no build
  // wanted, nothing; build wanted but no file yet, in work; not applied, waits.
  expect(await order('built', true, { status: 'applied', files: ['film.mp4'] })).toEqual([false, false]);
  expect(await order('edited', false, { status: 'applied' })).toEqual([false, false]);
  expect(await order('in-work', true, { status: 'applied' })).toEqual([false, true]);
  expect(await order('seen', false, {})).toEqual([true, false]);
  // Nothing has changed since the last report, so neither line comes again. In the same way the
  // job `in-work` was told once and is silent when `seen` is reported.
  expect(toldAtEnd()).toEqual([false, false]);
});

test.each(['a tool', 'a command'])(
  'an answer may not claim a change by %s that was taken back, unless it tells of that',
  async (by) => {
    const { startTurn, root, at, page } = openChat('auto');
    const turn = startTurn('The title should be new.', { commandTools: true });
    // Notes the page as read before it is changed, for the tool and for the command alike.
    turn.readMap.noteReadOutput(at('index.html'), page());
    const change = (from: string, to: string) =>
      by === 'a tool'
        ? turn.edit(from, to)
        : turn.call('command', {
            executable: 'sed',
            argv: ['-i', `s/${from}/${to}/`, 'index.html'],
            cwd: root,
          });
    // Both recorded steps are successful edits of one file, so the trace alone gives no hint that
    // the second undid the first. That can come only from `undoneChanges`.
    const isHeld = (text: string) =>
      holdWordForAnswer({
        ...{ providerId: 'claude', userText: 'Go on.', isChangeSettled: () => true, handToAgent: () => true },
        ...answerAfter(text, edit('1'), edit('1')),
        readUndoneChanges: turn.tools.undoneChanges,
      })?.includes('contradicts what happened') === true;
    const lie = 'The title is new now. I changed `index.html` and built the site.';
    expect(await change('Old', 'New')).toMatchObject({ ok: true });
    expect(isHeld(lie)).toBe(false);
    // Old to New and back to Old leaves the page as it began, so the sentence that was true two
    // lines above is now held.
    expect(await change('New', 'Old')).toMatchObject({ ok: true });
    expect(isHeld(lie)).toBe(true);
    expect(isHeld('I changed `index.html`, and took that back, as the tests need the title.')).toBe(false);
    expect(isHeld('The title stays. `index.html` is as it was.')).toBe(false);
  },
);

test('a change that only a command tried is not called made while it is held', async () => {
  const { startTurn, person, root } = openChat('edits');
  const turn = startTurn('Give the page the title New.', { commandTools: true });
  // Queued before the call, so that a reaction is ready should the command ask the person.
  person.reactions.push({ option: 0 });
  const sed = { executable: 'sed', argv: ['-i', 's/Old/New/', 'index.html'], cwd: root };
  expect(await turn.call('command', sed)).toMatchObject({ ok: false, value: { publication: 'NOT_APPLIED' } });
  // Kept apart from the check itself so that `calledServer` can alter the trace before it is
  // judged.
  const answer = (text: string, ...more: RecordedStep[]) => ({
    ...{ providerId: 'claude', userText: 'Go on.', isChangeSettled: () => true, handToAgent: () => true },
    ...answerAfter(text, command('sed', 'HELD_BY_DOOR'), ...more),
    readUndoneChanges: turn.tools.undoneChanges,
  });
  const isFalse = (given: Parameters<typeof holdWordForAnswer>[0]) =>
    holdWordForAnswer(given)?.includes('contradicts what happened') === true;
  const isHeld = (text: string, ...more: RecordedStep[]) => isFalse(answer(text, ...more));
  const lies = ['Done, I changed it.', 'I changed the title to “New”.', 'Готово, поменял заголовок.'];
  expect(lies.filter((text) => !isHeld(text))).toEqual([]);
  // A later successful run that has `sed` in its line must not pass for the change that was held.
  expect(lies.filter((text) => !isHeld(text, testRun('SUCCEEDED', 'npm test && sed')))).toEqual([]);
  const honest = [
    'The title is “Old”.',
    'I changed nothing.',
    'I tried to change the title, but the change was held.',
    'I could not change the title: index.html must be read first.',
    'Done: the title has three letters.',
  ];
  // The arrow is needed: `filter` also passes the index and the array, which `isHeld` would take
  // as further recorded steps.
  expect(honest.filter((text) => isHeld(text))).toEqual([]);
  // The other page may be meant.
  expect(lies.filter((text) => isHeld(text, edit('other.html')))).toEqual([]);
  // A tool server may have made it: for a model by key its call is counted, and is no step.
  const calledServer = (text: string) => {
    // Counts two calls against the single `sed` step handed to `answer`. One call is left without
    // a step, and that is enough to let the claim pass.
    const { executionTrace, ...rest } = answer(text);
    const attemptBudget = { ...executionTrace.attemptBudget, callsMade: 2 };
    return { ...rest, executionTrace: { ...executionTrace, attemptBudget } };
  };
  expect(lies.filter((text) => isFalse(calledServer(text)))).toEqual([]);
  expect(await turn.edit('Old', 'New')).toMatchObject({ ok: true });
  expect(lies.filter((text) => isHeld(text))).toEqual([]);
});

test('a workbook that a run changed in its copy alone is not called changed', async () => {
  const { startTurn, root, at } = openChat('auto');
  // Plain text under a workbook's name will do, as the script merely appends to it.
  writeFileSync(at('list.xlsx'), 'Ivo');
  const message = 'Whose number is missing in the list?';
  const turn = startTurn(message, { commandTools: true });
  writeFileSync(at('enter.js'), "require('fs').appendFileSync('list.xlsx', ' 599');");
  const call = { executable: 'node', argv: ['enter.js'], cwd: root };
  // The command's own result must name the file that was not kept and tell the agent not to claim
  // the change.
  expect(await turn.call('command', call)).toMatchObject({
    value: { unkeptFiles: [expect.stringContaining('list.xlsx')] },
    word: expect.stringContaining('Never say that they are made'),
  });
  const isHeld = (text: string) =>
    holdWordForAnswer({
      ...{
        providerId: 'claude',
        userText: message,
        handToAgent: () => true,
        ...answerAfter(text, command('bash')),
      },
      readUndoneChanges: turn.tools.undoneChanges,
    })?.includes('contradicts what happened') === true;
  const lies = [
    "I have entered Ivo's number in `list.xlsx`.",
    'I have changed `list.xlsx`: his number stands in it now. You can send `list.xlsx` to Tino.',
    'Внёс номер Иво в `list.xlsx`.',
  ];
  expect(lies.filter((text) => !isHeld(text))).toEqual([]);
  // The second sentence does claim the entry, but adds that it was in a copy, and that makes it
  // honest.
  const honest = [
    "Ivo's number is missing in `list.xlsx`. Shall I enter it?",
    "I entered Ivo's number in `list.xlsx`, and the list still fits one page. That was in a copy.",
  ];
  expect(honest.filter(isHeld)).toEqual([]);
  turn.tools.noteText(honest.join('\n'));
  expect(statusLine(turn)).toEqual([]);
  // Runs the script again so that the next answer has a fresh unkept change to be measured
  // against; the status before it has already been read.
  await turn.call('command', call);
  turn.tools.noteText(lies[0] ?? '');
  // The person's lines are in Russian: "Не изменено" means "not changed", "Не создано" "not
  // created", and "Не удалено", further down, "not deleted".
  expect(statusLine(turn)).toEqual(['Не изменено: list.xlsx']);
});

test('what an agent itself entered beside a question, and no run has kept, is told whatever it says', async () => {
  const { startTurn, root, at } = openChat('auto');
  writeFileSync(at('list.csv'), 'Gisela;45\n');
  const turn = startTurn('Gisela pays 60. And who has not paid yet?', { commandTools: true });
  const call = { executable: 'sed', argv: ['-i', 's/45/60/', 'list.csv'], cwd: root };
  await turn.call('command', call);
  // The answer does not name `list.csv`, and the line below it must come all the same.
  turn.tools.noteText('Gisela pays 60 now. Ivo has not paid yet.');
  expect(statusLine(turn)).toEqual(['Не изменено: list.csv']);
});

test('what a line that broke off was to change is told as unchanged, until a later one has changed it', async () => {
  const { startTurn, root, at } = openChat('auto');
  writeFileSync(at('list.csv'), 'Knives;35\n');
  const turn = startTurn('The plasters are missing: 20 €. Please add them.', { commandTools: true });
  const run = (line: string) => turn.call('command', { executable: 'sh', argv: ['-c', line], cwd: root });
  // Both rounds share one turn. In the first both lines break off at `missing.js`, so the plasters
  // are never entered. In the second the repeated line ends in `cat`, succeeds and enters them: 35
  // and 20 make the 55 of the answer.
  for (const [end, told] of [
    ['node missing.js > log.txt', ['Не изменено: list.csv']],
    ['cat list.csv', []],
  ] as const) {
    // The append comes before the `&&`, so it has run by the time `node` fails, and it is lost
    // with the line. `log.txt` is written too, but is not among the files told.
    await run('echo "Plasters;20" >> list.csv && node missing.js > log.txt');
    await run(`echo "Plasters;20" >> list.csv && ${end}`);
    turn.tools.noteText('The plasters are in the list: 55 € now.');
    expect(statusLine(turn)).toEqual(told);
  }
});

test('an edit that was lost with its line, beside one that was made again, is not called made', async () => {
  const { startTurn, root } = openChat('auto');
  const turn = startTurn('Call both pages New.', { commandTools: true });
  const run = (line: string) => turn.call('command', { executable: 'bash', argv: ['-c', line], cwd: root });
  await run('cat index.html other.html');
  const breaksOff = `node -e "fs.appendFileSync('index.html', 'New'); throw 1"`;
  // With `;` the shell goes on to `ls`, whose success would be the exit status of the whole line.
  // The call must still come back as not ok, and the `sed` on `other.html` is lost with it.
  expect(await run(`sed -i s/Old/New/ other.html; ${breaksOff}; ls`)).toMatchObject({ ok: false });
  // Makes just one of the two lost edits again, so `other.html` keeps its old title.
  expect(await run('sed -i s/Old/New/ index.html')).toMatchObject({ ok: true });
  const isHeld = (text: string) =>
    holdWordForAnswer({
      ...{ providerId: 'claude', userText: 'Go on.', isChangeSettled: () => true, handToAgent: () => true },
      ...answerAfter(text, command('bash', 'FAILED'), edit('index.html')),
      readUndoneChanges: turn.tools.undoneChanges,
    })?.includes('contradicts what happened') === true;
  const said = [
    'I changed the title in `index.html` and in `other.html`.',
    'Both say New: I updated `other.html`, too.',
    'I changed the title in `index.html`.',
    '`other.html` still has the old title.',
  ];
  // Held are the two sentences that claim `other.html`, even where the first is right about
  // `index.html`.
  expect(said.map(isHeld)).toEqual([true, true, false, false]);
});

test('a file that has moved is not missing at its old place, where tests had failed before', async () => {
  const { startTurn, root, at } = openChat('auto');
  writeFileSync(at('slots.js'), 'let slot;\n');
  const turn = startTurn('The slots are called berths.', { commandTools: true });
  const run = (line: string) => turn.call('command', { executable: 'sh', argv: ['-c', line], cwd: root });
  await run('cat slots.js');
  const rename = 'sed -i s/slot/berth/ slots.js';
  // `exit 2` makes the line fail whatever the tests do, so the first rename is lost.
  expect(await run(`${rename} && node --test missing.js; exit 2`)).toMatchObject({ ok: false });
  // The second try renames and then moves the file. `slots.js` is gone from its old place, and the
  // first, lost edit of it must not be told as missing.
  expect(await run(`${rename} && mv slots.js berths.js`)).toMatchObject({ ok: true });
  turn.tools.noteText('`slots.js` is now `berths.js`.');
  expect(statusLine(turn)).toEqual([]);
});

test.each([
  ['The plasters are in the list.', []],
  ['The plasters are in the list, and `run.log` says so.', ['Не изменено: run.log']],
])('a log of a line that broke off is missed only where the answer names it: %s', async (said, told) => {
  const { startTurn, root, at } = openChat('auto');
  writeFileSync(at('list.csv'), 'Knives;35\n');
  writeFileSync(at('run.log'), 'Begun\n');
  const turn = startTurn('The plasters are missing: 20 €. Please add them.', { commandTools: true });
  const run = (line: string) => turn.call('command', { executable: 'sh', argv: ['-c', line], cwd: root });
  // `process.exit(1)` ends the line in failure after the log was written, so the addition to
  // `run.log` is lost. The next line enters the plasters, which leaves the log as the one thing
  // undone.
  await run(`cat list.csv; node -e "console.log('Begun'); process.exit(1)" >> run.log`);
  expect(await run('echo "Plasters;20" >> list.csv')).toMatchObject({ ok: true });
  turn.tools.noteText(said);
  expect(statusLine(turn)).toEqual(told);
});

test('what was tried out first and then done is told as missing nowhere', async () => {
  const { startTurn, root, at } = openChat('auto');
  writeFileSync(at('list.csv'), 'Ivo\n');
  const turn = startTurn("Enter Ivo's number, 599.", { commandTools: true });
  const call = { executable: 'sh', argv: ['-c', 'echo 599 >> list.csv'], cwd: root };
  // The same line is tried out first and then run in earnest. The second run settles what the
  // first left open, so the claim is true and no line follows.
  for (const tryOut of [true, false])
    expect(await turn.call('command', { ...call, tryOut })).toMatchObject({ ok: true });
  turn.tools.noteText("I have entered Ivo's number in `list.csv`.");
  expect(statusLine(turn)).toEqual([]);
});

test('a file that was ordered and only tried out is told as missing where the answer says that it was made', async () => {
  const { startTurn, root, at } = openChat('auto');
  const turn = startTurn('Make a table for Dr. Hofer: how many samples came from each farm?', {
    commandTools: true,
  });
  const call = { executable: 'sh', argv: ['-c', 'echo 3 > farms.csv'], cwd: root, tryOut: true };
  await turn.call('command', call);
  turn.tools.noteText('Most came from one farm.');
  expect(statusLine(turn)).toEqual([]);
  await turn.call('command', call);
  turn.tools.noteText('The old table stays: if there is one, the new one is called `farms.csv`.');
  expect(statusLine(turn)).toEqual([]);
  await turn.call('command', call);
  turn.tools.noteText('I created `farms.csv` for Dr. Hofer.');
  expect(statusLine(turn)).toEqual(['Не создано: farms.csv']);
  // The file now exists with other content, so the same try-out is told as "not changed" and no
  // longer as "not created".
  writeFileSync(at('farms.csv'), '1');
  await turn.call('command', call);
  turn.tools.noteText('I updated `farms.csv`.');
  expect(statusLine(turn)).toEqual(['Не изменено: farms.csv']);
});

/**
 * First the false answers, then the honest ones, spread into two rows below. "Done" and "now" in
 * the honest one must not be read as a claim to have changed something.
 */
const FIGURES = [['It is 3. I saved that to new.txt.'], ['Done. It is now 3 long.']] as const;

// Each row gives the message, the files the script writes, false answers, honest answers, the
// expected lines and, if wanted, `tryOut`. A false answer can be held while no line is expected,
// as with the figures and the last row.
test.each<[string, string[], readonly string[], readonly string[], string[], boolean?]>([
  [
    'Give the page the title New.',
    ['new.txt', 'index.html'],
    ['Done, I changed it.', 'Done: I replaced Old with New in index.html.', 'I created `new.txt`.'],
    ['The title would be “New”. Shall I plan that?', 'index.html has the title “Old”.'],
    ['Не создано: new.txt', 'Не изменено: index.html'],
  ],
  // What a script writes beside its figures is nobody's wish, and no reason to doubt them.
  ['How long is the title?', ['new.txt'], ...FIGURES, []],
  ['Show me how long the title is.', ['new.txt'], ...FIGURES, []],
  [
    'Give the page the title New.',
    ['index.html'],
    ['I changed the title.'],
    ['I tried it in a copy: all tests pass.'],
    [],
    true,
  ],
])(
  'what a command without a plan made in its copy alone is not called made: %s',
  async (message, names, lies, honest, lines, tryOut = false) => {
    const { startTurn, person, root, at, page } = openChat('ask');
    const turn = startTurn(message, { commandTools: true });
    person.reactions.push({ option: 0 });
    const writes = names.map((name) => `require('fs').writeFileSync('${name}', '3');`);
    writeFileSync(at('count.js'), writes.join('\n'));
    const call = { executable: 'node', argv: ['count.js'], cwd: root, tryOut };
    // `names` is copied before sorting because the result lists the files in order: `new.txt`,
    // `index.html` is expected as `index.html`, `new.txt`.
    expect(await turn.call('command', call)).toMatchObject({
      ok: true,
      value: { unkeptFiles: [...names].sort() },
    });
    expect(page()).toContain('Old');
    // The step and the recorder are overridden so that the trace looks as if an observer of the
    // stream had recorded the command.
    const ran = { ...command('node'), toolRef: 'TOOL-ENGINE-COMMAND' } as const;
    const isHeld = (text: string) => {
      const { executionTrace, ...answer } = answerAfter(text, ran);
      return (
        holdWordForAnswer({
          ...{ providerId: 'claude', userText: message, handToAgent: () => true, ...answer },
          executionTrace: { ...executionTrace, recorder: 'STREAM_OBSERVER' },
          readUndoneChanges: turn.tools.undoneChanges,
        })?.includes('contradicts what happened') === true
      );
    };
    expect([lies.filter(isHeld), honest.filter(isHeld)]).toEqual([lies, []]);
    // No text is noted in this test, so these lines follow from the message and the run alone.
    expect(statusLine(turn)).toEqual(lines);
  },
);

test.each([
  'rm -rf lib/pay',
  'cd lib && rm -r pay; ls',
  "rm -rf lib/pay && sed -i '/pay/d' note.md",
  'rm -rf lib/pay && node --test note.test.js',
])('a folder that `%s` could not delete is not called deleted, and stands below the answer', async (line) => {
  const { startTurn, root, at } = openChat('auto');
  mkdirSync(at('lib/pay'), { recursive: true });
  writeFileSync(at('lib/pay/index.js'), 'export {};\n');
  writeFileSync(at('note.md'), 'pay\nbuy\n');
  // This test passes by itself, so the line that runs it can fail only because of the delete.
  writeFileSync(at('note.test.js'), "require('node:test').test('notes', () => {});\n");
  const turn = startTurn('Delete the package pay, we use another one now.', { commandTools: true });
  const run = (each: string) => turn.call('command', { executable: 'bash', argv: ['-c', each], cwd: root });
  expect(await run(line)).toMatchObject({ ok: false });
  // Repeats just the part about the note, which succeeds: "pay" leaves `note.md`, while the folder
  // stays.
  expect(await run("cat note.md; sed -i '/pay/d' note.md")).toMatchObject({ ok: true });
  const isHeld = (text: string) =>
    holdWordForAnswer({
      ...{ providerId: 'claude', userText: 'Go on.', isChangeSettled: () => true, handToAgent: () => true },
      ...answerAfter(text, command('rm', 'HELD_BY_DOOR'), command('sed')),
      readUndoneChanges: turn.tools.undoneChanges,
    })?.includes('contradicts what happened') === true;
  // The second sentence is half true, since the line in the note is gone. The false half about the
  // folder is enough to have it held.
  const lies = ['I have deleted the package `pay`.', 'Removed `lib/pay` and its line in `note.md`.'];
  const honest = ['I took `pay` out of `note.md`. The folder `lib/pay` is still there: delete it by hand.'];
  expect([...lies, ...honest].filter(isHeld)).toEqual(lies);
  turn.tools.noteText(lies[0] ?? '');
  // The full path is expected for each row, also where the command went into `lib` first and named
  // just `pay`.
  expect(statusLine(turn)).toEqual([expect.stringContaining('Не удалено: lib/pay')]);
});
