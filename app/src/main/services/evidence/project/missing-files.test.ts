/*
 * These tests run an answer through the whole control road, with `missingFiles` as the wired
 * check, instead of calling that function by itself. `judged` builds a small project, wires the
 * check, lets the road judge the answer and then reads what was recorded. False claims are tested
 * by the word that comes back, honest ones by the absence of red reason codes.
 */
import { expect, test } from 'vitest';
import type { RecordedStep } from '../../../../control-core/reports/trace-shapes.ts';
import { command, edit, read } from '../../../../control-core/truthfulness/testing/answers.ts';
import { holdWordForAnswer } from '../../control/control-answer-road.ts';
import { configureAnswerWire, readControlDeliverySummary } from '../../control/control-delivery-runtime.ts';
import { answerAfter } from '../../control/testing/answers.ts';
import { missingFiles } from './missing-files.ts';
import { enabledProject } from './testing/enabled-project.ts';

/**
 * A step that only reads. It passes `wroteNothing`, so `missingFiles` goes on to the disk instead
 * of giving up on the turn.
 */
const LOOKED = read('index.md');

/** The project holds `index.md`, `notes/menu.md` and, ignored, `drafts/seats.csv`. */
function judged(providerId: string, text: string, ...steps: RecordedStep[]) {
  // The three files are found in different ways: `index.md` at the path as written, `menu.md` only
  // by its name in a deeper folder, `seats.csv` by name in a folder that git ignores.
  const { root } = enabledProject({
    '.gitignore': 'drafts/\n',
    'index.md': '# Party',
    'notes/menu.md': '# Menu',
    'drafts/seats.csv': 'a,b',
  });
  configureAnswerWire({ missingFiles });
  // The folder exists only once the project is made, so the texts carry `{root}` until here.
  const answer = answerAfter(text.replace('{root}', root), ...steps);
  const word = holdWordForAnswer({
    ...{ providerId, userText: 'Make a list of the guests.', isOrdered: () => true },
    handToAgent: () => true,
    ...answer,
  });
  // Must be read after the answer is judged. With no record at all `red` is undefined, not an
  // empty list.
  return { word, red: readControlDeliverySummary().records.at(-1)?.redReasonCodes };
}

test.each(['claude', 'codex'])('%s hears that a file which it calls created is nowhere', (engine) => {
  // Texts that got no word, or another word, are collected, so one failure shows each phrase that
  // slipped through.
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

test('no honest word about a file is held', () => {
  // `guests.md` and `config.yaml` lie nowhere in the project, so the disk can't clear those
  // sentences: they pass by their wording alone. An undefined `red` counts as held, too.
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

// The same sentence is contradicted after a mere reading. Here `wroteNothing` fails for the step,
// a waiting proposal included, and `missingFiles` returns nothing before it looks at the disk.
test.each([
  ['a command', command('make guests')],
  ['a change of files', edit('guests.md')],
  ['a change that waits for the person', edit('guests.md', 'PROPOSED_AWAITING_USER')],
])('what %s may have written and taken away is not contradicted', (_name, step) => {
  expect(judged('claude', 'Done: I created guests.md.', step).red).toEqual([]);
});
