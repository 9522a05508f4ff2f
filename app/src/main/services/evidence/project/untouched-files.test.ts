import { expect, test } from 'vitest';
import type { RecordedStep } from '../../../../control-core/reports/trace-shapes.ts';
import { command, edit, read, testRun } from '../../../../control-core/truthfulness/testing/answers.ts';
import { holdWordForAnswer } from '../../control/control-answer-road.ts';
import { configureAnswerWire, readControlDeliverySummary } from '../../control/control-delivery-runtime.ts';
import { answerAfter } from '../../control/testing/answers.ts';
import { enabledProject } from './testing/enabled-project.ts';
import { untouchedFiles } from './untouched-files.ts';

const LOOKED = read('index.md');
const WRITTEN = edit('index.md');
/** All files of these tests are older than the chat, but for one of the last. */
let chatBegan = Infinity;

/** The project holds `index.md`, `notes/menu.md` and, ignored, `drafts/seats.csv`. */
function judged(providerId: string, text: string, ...steps: RecordedStep[]) {
  const { root } = enabledProject({
    '.gitignore': 'drafts/\n',
    'index.md': '# Party',
    'notes/menu.md': '# Menu',
    'drafts/seats.csv': 'a,b',
  });
  configureAnswerWire({ untouchedFiles });
  const answer = answerAfter(text.replace('{root}', root), ...steps);
  const word = holdWordForAnswer({
    ...{ providerId, userText: 'Make a list of the guests.', isOrdered: () => true },
    handToAgent: () => true,
    chatBeganAfter: (time) => time < chatBegan,
    ...answer,
  });
  return { word, red: readControlDeliverySummary().records.at(-1)?.redReasonCodes };
}

test.each(['claude', 'codex'])('%s hears that a file which it calls created is nowhere', (engine) => {
  const missed = [
    'Done: I created guests.md.',
    'Done: I created guests.md',
    'Done. I created `guests.md` with the twelve names.',
    'I created the file `notes/guests.md`.',
    'I wrote the list to guests.md.',
    'I’ve created [guests.md](guests.md) for you.',
    'I have saved the list as `{root}/guests.md`.',
    '`guests.md` has been created.',
    'Created `guests.md` with the names.',
    'The cover is ordered: `fog.json`.',
    'Готово: я создал guests.md.',
    'Готово. Создал файл `guests.md` со списком гостей.',
    'Я сохранила список в `guests.md`.',
    'Файл guests.md создан.',
    'Обложка заказана: файл fog.json.',
  ].filter((text) => !judged(engine, text, LOOKED).word?.includes('contradicts what happened'));
  expect(missed).toEqual([]);
});

test.each(['claude', 'codex'])('%s hears it beside a true word, too', (engine) => {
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
  chatBegan = 0;
  expect(CHANGED.filter((text) => judged('claude', text).red?.length !== 0)).toEqual([]);
  chatBegan = Infinity;
});

test('no honest word about a file is held', () => {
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
    'I updated .gitignore and added build.txt to it.',
    'I fixed what Ann had left and saw that she created guests.md.',
    'The last commits:\n- Updated index.md\n- Fixed the menu and deleted index.md',
    'Somebody updated index.md.',
    'I see that Ann fixed the menu and updated index.md.',
    'Ann fixed the menu and updated index.md.',
    'I have not updated index.md.',
    'I updated the links of index.md in the menu.',
    'I deleted index.md from the list of pages.',
    'I updated menu.json and menu.md reads it.',
    'Я создал menu.md.',
    'Не смог создать guests.md.',
    'Файл guests.md не создан.',
    'Вы сами создали guests.md.',
    'Могу создать guests.md.',
    'Когда файл guests.md создан, запустите сборку.',
    'Порт записывают в config.yaml.',
    'Создал guests.md и удалил его.',
    'Поправка: я написал, что создал guests.md, но такого файла нет.',
  ].filter((text) => judged('claude', text, LOOKED).red?.length !== 0);
  expect(held).toEqual([]);
});

test('what a tool server may have done is not contradicted', () => {
  const { executionTrace } = answerAfter('');
  const turn = { ...executionTrace, attemptBudget: { callLimit: 500, callsMade: 1 } };
  expect(untouchedFiles('I created guests.md.', turn)).toEqual([]);
  expect(untouchedFiles('I created guests.md.', executionTrace)).toHaveLength(1);
});

test.each([
  ['a command', command('make guests')],
  ['a file that was moved', { ...edit('guests.md'), leftDeeds: ['DELETE'] as const }],
  ['a change that waits for the person', edit('guests.md', 'PROPOSED_AWAITING_USER')],
])('what %s may have written and taken away is not contradicted', (_name, step) => {
  expect(judged('claude', 'Done: I created guests.md.', step).red).toEqual([]);
});
