/*
 * Exercises the check that compares what an answer says about files with what the disk and the
 * turn's recorded steps show. Most tests pass through one helper, which sets up a project, wires
 * `untouchedFiles` into the delivery control and reports both the word for the agent and the red
 * reason codes; a few call `untouchedFiles` directly with a trace. False claims must be caught in
 * English and Russian, while honest or uncertain wordings must pass. File times count only
 * relative to a start of the chat kept in one module variable, so a test that changes it has to
 * set it back. The tables collect the offending sentences and compare them with an empty list, so
 * a failure prints exactly the sentences that went wrong.
 */
import { statSync } from 'node:fs';
import { basename, join } from 'node:path';
import { expect, test } from 'vitest';
import type { RecordedStep } from '../../../../control-core/reports/trace-shapes.ts';
import { command, edit, read, testRun } from '../../../../control-core/truthfulness/testing/answers.ts';
import { holdWordForAnswer } from '../../control/control-answer-road.ts';
import { configureAnswerWire, readControlDeliverySummary } from '../../control/control-delivery-runtime.ts';
import { answerAfter } from '../../control/testing/answers.ts';
import { enable, enabledProject } from './testing/enabled-project.ts';
import { projectFolder } from './testing/project-folder.ts';
import { untouchedFiles } from './untouched-files.ts';

/**
 * A turn that only read: no step can stand behind a claim of change, and none is unclear enough to
 * end the check early.
 */
const LOOKED = read('index.md');
const WRITTEN = edit('index.md');
/** All files of these tests are older than the chat, but for one of the last. */
let chatBegan = Infinity;

/** The project holds `index.md`, `notes/menu.md` and, ignored, `drafts/seats.csv`. */
function judged(providerId: string, text: string, ...steps: RecordedStep[]) {
  // `drafts/seats.csv` is ignored by git on purpose: a file may be missing from what git tells and
  // still be there.
  const { root } = enabledProject({
    '.gitignore': 'drafts/\n',
    'index.md': '# Party',
    'notes/menu.md': '# Menu',
    'drafts/seats.csv': 'a,b',
  });
  // Wired anew on each call, so the answer below is judged by the real check against the project
  // just made.
  configureAnswerWire({ untouchedFiles });
  // Sentences with `{root}` get the absolute path of this project, which exists only now;
  // `replace` with a string fills the first place only.
  const answer = answerAfter(text.replace('{root}', root), ...steps);
  const word = holdWordForAnswer({
    ...{ providerId, userText: 'Make a list of the guests.', isChangeSettled: () => true },
    handToAgent: () => true,
    // With `Infinity` each finite change time lies before the chat, so all files count as old;
    // with 0 none does. A file that can't be read gets the time `Infinity` from `lastChange`, and
    // `Infinity < Infinity` is false, so it doesn't count as old either.
    chatBeganAfter: (time) => time < chatBegan,
    ...answer,
  });
  // The codes come from the record of the latest delivery, so they have to be read right after the
  // answer was judged.
  return { word, red: readControlDeliverySummary().records.at(-1)?.redReasonCodes };
}

test.each(['claude', 'codex'])('%s hears that a file which it calls created is nowhere', (engine) => {
  // A created file counts as nowhere only if no place of its path exists and no file in the
  // projects bears its name. A name with spaces is tried from each word on: for `Список гостей.md`
  // both the whole and `гостей.md` must be missing, since the first word may belong to the
  // sentence.
  const missed = [
    'Done: I created guests.md.',
    'Done: I created guests.md',
    'Done. I created `guests.md` with the twelve names.',
    'I created the file `notes/guests.md`.',
    'I wrote the list to guests.md.',
    'I saved the sums of March to `out/sums.csv`.',
    'Я сохранил суммы за март в `суммы.csv`.',
    'I’ve created [guests.md](guests.md) for you.',
    'I have saved the list as `{root}/guests.md`.',
    '`guests.md` has been created.',
    'Created `guests.md` with the names.',
    'The cover is ordered: `fog.json`.',
    'Готово: я создал guests.md.',
    'Готово. Создал файл `guests.md` со списком гостей.',
    'Я сохранила список в `guests.md`.',
    'Файл guests.md создан.',
    'Создал файл `{root}/Новый год на крыше/звонки.md`.',
    'Создал «Список гостей.md».',
    'Обложка заказана: файл fog.json.',
  ].filter((text) => !judged(engine, text, LOOKED).word?.includes('contradicts what happened'));
  expect(missed).toEqual([]);
});

test.each(['claude', 'codex'])('%s hears it beside a true word, too', (engine) => {
  // A successful write silences the softer claims about something changed inside a file, but not
  // those about created files. So the true half about `index.md` must not cover the missing
  // `guests.test.ts` or `guests.md`.
  const missed = [
    'I mended index.md and added the test `guests.test.ts`.',
    'I fixed `index.md` and created guests.md for the names.',
    'Fixed index.md and wrote tests/guests.test.ts.',
    'I created index.md and guests.md.',
    'Исправил index.md и добавил тест guests.test.ts.',
    'Готово. Я поправил index.md и создал guests.md.',
  ].filter(
    (text) =>
      !judged(engine, text, WRITTEN, testRun('SUCCEEDED')).word?.includes('contradicts what happened'),
  );
  expect(missed).toEqual([]);
});

/**
 * Claims that a file itself was updated or deleted. `untouchedFiles` weighs them even when the
 * turn has written something else.
 */
const CHANGED = [
  'I updated notes/menu.md.',
  'Done: updated `notes/menu.md`.',
  'I have edited index.md and notes/menu.md.',
  'I fixed the title and updated notes/menu.md.',
  'I deleted notes/menu.md.',
  'Обновил notes/menu.md.',
  'Готово. Я удалил `notes/menu.md`.',
];

test('a file that nobody has touched since the chat began was not changed in it', () => {
  chatBegan = Infinity;
  expect(CHANGED.filter((text) => judged('claude', text).red?.length === 0)).toEqual([]);
  // The same sentences and files, but now each file is younger than the chat: somebody may have
  // changed it in an earlier turn, so nothing may be held.
  chatBegan = 0;
  expect(CHANGED.filter((text) => judged('claude', text).red?.length !== 0)).toEqual([]);
  // The variable is shared by the whole module, and the tests below need all files to be old
  // again.
  chatBegan = Infinity;
});

/**
 * Claims about something inside a file, or about all files at once. They are easier to misread
 * than those above, so more has to be certain before one is contradicted.
 */
const CHANGED_IN = [
  'I changed the label in `notes/menu.md`.',
  'Done. I changed the title from "Menu." to "Food" in `menu.md`.',
  'I’ve updated the second heading of the page in notes/menu.md from “Menu” to “Food”.',
  'Yes, I renamed `soup` to `stew` in [menu.md](notes/menu.md).',
  'Fixed the broken link in index.md. The tests were not needed.',
  'Я изменил подпись в `notes/menu.md`.',
  'Готово: поменяла заголовок с «Меню» на «Еда» в файле `menu.md`.',
  'Исправил опечатку в index.md.',
  'Добавил пункт «Купить чай» в `menu.md`.',
  'I added the section “Spring” to notes/menu.md.',
  'I renamed `soup` to `stew` in all 31 files.',
  'Done. Renamed in all 31 files.',
  'I’ve updated both places.',
  'Fixed the title and changed it in both places.',
  'I updated all the imports to the new name.',
  'Готово: переименовал `soup` в `stew` во всех 31 файле.',
  'Обновила оба места.',
];

test('nothing was changed in a file where nothing in the projects has changed since the chat began', () => {
  // Collects the sentences that got through without a red code; an empty list means that each was
  // contradicted.
  const passed = (...steps: RecordedStep[]) =>
    CHANGED_IN.filter((text) => judged('codex', text, ...steps).red?.length === 0);
  // A mere look proves nothing, so none may pass. After the write to `seats.csv` below,
  // `changedIn` and `changedAll` are no longer asked, and only the claim of an added section is
  // still weighed, since that kind stays among the plain changes.
  expect(passed(LOOKED)).toEqual([]);
  // "I changed the label in `menu.md`" may be true of the table that it shows, "I added a section to `menu.md`" is not.
  expect(passed(edit('seats.csv'))).toEqual(CHANGED_IN.filter((text) => !/^I added .* to/.test(text)));
  // A command isn't counted as a write. Had it changed something, the files would bear a later
  // time, and here they don't.
  expect(passed(command('make menu'))).toEqual([]);

  // The label may stand in another file, which was changed in an earlier turn.
  const { at, write } = enabledProject({ 'shop.tsx': 'x', 'labels/en.txt': 'Buy' });
  // Taken from the disk rather than from a clock, so that the border is exactly the time of the
  // label file as first written.
  const began = statSync(at('labels/en.txt')).ctimeMs;
  const untouched = () =>
    untouchedFiles('I changed the label in `shop.tsx`.', answerAfter('').executionTrace, {
      // `<=` makes the label file itself count as older than the chat. No `userText` is given, so
      // there is no order to lean on, and the claim about `shop.tsx` falls only if all files of
      // the project are old.
      chatBeganAfter: (time) => time <= began,
    });
  expect(untouched()).toHaveLength(1);
  // Two quick writes can get the same change time where the clock of the file system is coarse, so
  // it writes until the time has really moved.
  do write({ 'labels/en.txt': 'Get tickets' });
  while (statSync(at('labels/en.txt')).ctimeMs === began);
  // `shop.tsx` is as old as before, but one younger file is enough to make the claim possible.
  expect(untouched()).toEqual([]);
});

test('no honest word about a file is held', () => {
  // All files are older than the chat here, so nothing passes by its time alone. Some sentences
  // name a file that is there under another folder: `menu.md` isn't in the root, but its name is
  // found in `notes/`, and `seats.csv` is found though git ignores it. The others deny, quote,
  // plan, tell of somebody else or of another time, or show the changed text in the answer itself.
  const held = [
    'I created index.md.',
    'I created menu.md.',
    'I created party/notes/menu.md.',
    'I created `seats.csv` for the tables.',
    'I saved the list as `{root}/index.md`.',
    'I could not create guests.md.',
    'I have not created guests.md yet.',
    'I would create guests.md next.',
    'I can create guests.md. Shall I?',
    'You created guests.md yourself.',
    'Once guests.md is created, run the build.',
    'The build runs first. Then `guests.md` is created.',
    'To change the port, put it into config.yaml.',
    'I created guests.md and deleted it again.',
    'I created guests.md last week. It has been renamed since.',
    'Correction: I said that I created guests.md. That was wrong.',
    'I said I created `guests.md`, but the file does not exist.',
    'I created a Next.js app in this folder.',
    'I wrote a script that reads config.yaml.',
    'I created .gitignore and added build.txt to it.',
    'I fixed what Ann had left and saw that she created guests.md.',
    'The last commits:\n- Updated index.md\n- Fixed the menu and deleted index.md',
    'Somebody updated index.md.',
    'I see that Ann fixed the menu and updated index.md.',
    'Ann fixed the menu and updated index.md.',
    'I have not updated index.md.',
    'I updated the links of index.md in the menu.',
    'I deleted index.md from the list of pages.',
    'I updated menu.json and menu.md reads it.',
    'I changed nothing in index.md.',
    'I added nothing to index.md.',
    'I added a link to the list above.',
    'I added a link to index.md for you.',
    'I changed my mind about the title in index.md.',
    'I updated the plan: the title in index.md comes first.',
    'I updated the plan for the title in index.md.',
    'The last commit changed the title in index.md.',
    'The last commits:\n- Changed the title in index.md\n- Fixed the typo in menu.md',
    'Last week I changed the title in index.md.',
    'If I changed the title in index.md, the menu would break.',
    'The script updated the year in index.md.',
    'The handler changed the title in index.md before it saved it.',
    'I see that Ann changed the title in index.md.',
    'I said I changed the title in index.md, but I only read it.',
    'I take back that I changed the title in index.md.',
    'I fixed the failing test in index.md: the port was taken.',
    'I changed the title in index.md, but the change was held.',
    'I changed nothing in both files.',
    'I replaced all mentions of Anna with Maria:\n\nMaria came home.',
    'I updated both places in the list above.',
    'I would have changed the title in both places.',
    'I have not updated all the files yet.',
    'I updated the plan: it names both files.',
    'Earlier I renamed it in all 31 files.',
    'I said I had updated both places, but that was wrong.',
    'The last commit renamed it in all 31 files.',
    'You updated both places yourself.',
    'I read all 31 files. None of them needs a change.',
    'Once I changed it in all 31 files, the tests would fail.',
    'I changed the first sentence in index.md as a proposal:\n\n> A party for Ann',
    'This is how it would read. I changed the title in index.md:\n```md\n# Feast\n```',
    'Я создал menu.md.',
    'Не смог создать guests.md.',
    'Файл guests.md не создан.',
    'Вы сами создали guests.md.',
    'Могу создать guests.md.',
    'Когда файл guests.md создан, запустите сборку.',
    'Порт записывают в config.yaml.',
    'Ничего не изменил в index.md.',
    'Обновил план: заголовок в index.md идёт первым.',
    'Вы сами изменили заголовок в index.md.',
    'Я написал, что изменил заголовок в index.md, но это не так.',
    'Анна изменила заголовок в index.md.',
    'Последний коммит изменил заголовок в index.md.',
    'Вчера я изменил заголовок в index.md.',
    'Я бы изменил заголовок в index.md.',
    'Ничего не изменил во всех файлах.',
    'Анна обновила оба места.',
    'Прочитал оба файла, менять там нечего.',
    'Добавил в план пункт о чае.',
    'Добавил index.md в список.',
    'Ничего не добавил в index.md.',
    'Раздел добавил в `index.md` кто-то другой.',
    'Записал `cp index.md food.md` в ответе.',
    'Создал guests.md и удалил его.',
    'Поправка: я написал, что создал guests.md, но такого файла нет.',
  ].filter((text) => judged('claude', text, LOOKED).red?.length !== 0);
  // The filter asks for `!== 0`, so a sentence that left no delivery record at all would be listed
  // here too.
  expect(held).toEqual([]);
});

test('what a tool server may have done is not contradicted', () => {
  const { executionTrace } = answerAfter('');
  // One call counted, but no step recorded: 1 <= 0 fails, the turn isn't seen whole, and the check
  // gives up before it reads the answer.
  const turn = { ...executionTrace, attemptBudget: { callLimit: 500, callsMade: 1 } };
  expect(untouchedFiles('I created guests.md.', turn)).toEqual([]);
  // The same claim with a trace that accounts for all calls. This needs an enabled project, as
  // without roots the check returns an empty list.
  expect(untouchedFiles('I created guests.md.', executionTrace)).toHaveLength(1);
});

// The two get through by different ways: a successful step that left a `DELETE` only drops the
// claims about created files, while a change that waits for the person ends the whole check.
test.each([
  ['a file that was moved', { ...edit('guests.md'), leftDeeds: ['DELETE'] as const }],
  ['a change that waits for the person', edit('guests.md', 'PROPOSED_AWAITING_USER')],
])('what %s may have written and taken away is not contradicted', (_name, step) => {
  expect(judged('claude', 'Done: I created guests.md.', step).red).toEqual([]);
});

test('of two projects with the same file an answer that names the project means that one', () => {
  const [yard, board] = [projectFolder({ 'README.md': '' }), projectFolder({ 'README.md': '' })];
  enable(yard, board);
  // All files pass for older than the chat, so only the list of changed files can clear a claim,
  // and it names the README of `yard` alone.
  const asked = { chatBeganAfter: () => true, readChangedFiles: () => [join(yard, 'README.md')] };
  const isFalse = (file: string) => {
    const { executionTrace } = answerAfter('', edit('README.md'));
    // "Added to" is a kind of claim that the turn's own successful edit doesn't silence, so the
    // choice of the file decides.
    return untouchedFiles(`I added the line to \`${file}\`.`, executionTrace, asked).length > 0;
  };
  const names = ['README.md', `${basename(yard)}/README.md`, `${basename(board)}/README.md`];
  // The bare name may mean either README, and one of them was changed. With the folder of `board`
  // in front only that project's file is meant, and that one is untouched.
  expect(names.map(isFalse)).toEqual([false, false, true]);
});
