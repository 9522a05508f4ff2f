// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest';
import { addSpoken } from '../../shared/voice/self-corrections.ts';
import { postprocessVoiceText } from './recognition.ts';

// Nothing that one case leaves in the window's storage may colour the next.
beforeEach(() => localStorage.clear());

/** What the engine heard, with a slash for each pause, and what is to stand in the field. */
const AS_HEARD = Symbol('as heard');
// Many rows come in pairs that mark the border between a command and plain text: "Scratch that."
// takes back what was said before it, while "Scratch that old plan." stays as spoken. Likewise
// "very very" loses a word, but repeated number words keep theirs. Two commands in a row take back
// two sentences, which leaves an empty field. The marker is a symbol, so it can't be confused with
// that empty string. It suits only rows without a pause, because the slashes would otherwise be
// expected in the result.
test.each([
  ['en', 'port eight zero eight zero', AS_HEARD],
  ['ru', 'код семь семь два', AS_HEARD],
  ['en', 'seven, seven, seven', AS_HEARD],
  ['en', 'very very good', 'very good'],
  ['ru', 'Привет, запятая, как дела, вопросительный знак.', 'Привет, как дела?'],
  ['en', 'Open the file. New paragraph. Then close it.', 'Open the file.\n\nThen close it.'],
  ['ru', 'Купи молоко / запятая хлеб', 'Купи молоко, хлеб'],
  ['en', 'first line / new paragraph / second line', 'first line\n\nsecond line'],

  ['en', 'open ten dot zero dot zero dot one port three thousand', AS_HEARD],
  ['ru', 'Открой 127 точка 0 точка 0 точка 1, двоеточие, 8080.', 'Открой 127.0.0.1:8080.'],
  [
    'en',
    'http colon slash slash w w w dot site and C plus plus',
    'http: slash slash w w w dot site and C plus plus',
  ],
  ['ru', 'Звони восемь девятьсот двенадцать, три три три, сорок пять, сорок пять.', AS_HEARD],
  ['en', 'Call 555, hyphen, 0199, hyphen, 0199, period.', 'Call 555-0199-0199.'],
  [
    'ru',
    'Купи, двоеточие. / Новая строка, дефис, молоко. / Новая строка. Дефис, хлеб.',
    'Купи:\n- молоко.\n- хлеб.',
  ],
  ['en', 'Dear John, comma. / New line. / Thank you, / exclamation mark.', 'Dear John,\nThank you!'],
  [
    'ru',
    'Он спросил, двоеточие, открыть кавычки, как / дела? / Закрыть кавычки. Точка.',
    'Он спросил: «Как дела?».',
  ],
  ['ru', 'Первое. / Новый абзац. Второе. / Новый абзац. / Третье.', 'Первое.\n\nВторое.\n\nТретье.'],
  ['en', 'Is it done, question mark, exclamation mark. / It is.', 'Is it done?! It is.'],

  [
    'ru',
    'Едем в среду. В семь. / Нет, не так. Сотри последнее предложение. / В восемь.',
    'Едем в среду. В восемь.',
  ],
  ['ru', 'Едем в среду / Зачеркни. / четверг', 'Едем в четверг'],
  ['ru', 'Едем в среду. / Зачеркни. / Четверг.', 'Едем в четверг.'],
  ['ru', 'Он сказал, открыть кавычки. / Приду. / Закрыть кавычки.', 'Он сказал «Приду».'],
  ['ru', 'Едем утром. Зачеркни. / В семь / С Анной.', 'Едем в семь с Анной.'],
  ['ru', 'Сотри последнее предложение. / Раз.', 'Раз.'],
  ['en', 'It starts at one. / At two. / Scratch that. / Scratch that.', ''],
  [
    'en',
    'it starts at one / and ends at two / delete last sentence / and ends at three',
    'it starts at one and ends at three',
  ],
  ['en', 'Scratch that old plan.', AS_HEARD],

  [
    'ru',
    'Новый абзац. Тире. Вы к нам надолго? Тире. Спросил он. / Новая строка. Тире, до субботы. / Тире, сказал я.',
    '— Вы к нам надолго? — спросил он.\n— До субботы, — сказал я.',
  ],
  [
    'ru',
    'Пушкин писал, двоеточие, кавычки открываются. Унылая пора. Кавычки закрываются. Точка.',
    'Пушкин писал: «Унылая пора».',
  ],
  [
    'ru',
    'Откройте кран. / На пол-оборота. / Нет, зачеркни это. / Ждите минуту.',
    'Откройте кран. Ждите минуту.',
  ],
  ['ru', 'Вода горячая. Ой, нет, это зачеркни. / Вода холодная.', 'Вода холодная.'],
  ['ru', 'Приходите в эту среду. / Зачеркни. / В эту пятницу.', 'Приходите в эту пятницу.'],
  [
    'ru',
    'Ждём вас в / в пятницу. / Это холодная точка росы.',
    'Ждём вас в пятницу. Это холодная точка росы.',
  ],
  ['en', 'One. Two. No, scratch that.', 'One.'],
  ['ru', 'Раз. Два. / Последнее предложение зачеркни. / Три.', 'Раз. Три.'],
  ['ru', 'Видели лису. / Ну нет, это не надо, зачеркни это, пожалуйста. / Видели волка.', 'Видели волка.'],
  [
    'ru',
    'Дошли. С красной строки. Высшая точка перевала, 2100 метров.',
    'Дошли.\n\nВысшая точка перевала, 2100 метров.',
  ],
  ['ru', 'Каждую главу начинай с красной строки.', AS_HEARD],
  ['ru', 'Добавь в конец ещё один новый абзац о маяке, а реплики начинай с новой строки.', AS_HEARD],
  ['ru', 'Замени в первой строке дефис на тире и убери двоеточие. Точка в названиях не нужна.', AS_HEARD],
  ['en', 'Add a new paragraph about the harbour, and replace the hyphen with a dash.', AS_HEARD],
])('in %s «%s»', (lang, heard, wanted) => {
  // Each chunk is processed by itself, as if the others weren't there. Whatever reaches across a
  // pause is thus left to `addSpoken`, such as the doubled word in «Ждём вас в / в пятницу.»,
  // whose halves lie in two chunks. The spaces belong to the separator, and a row without one
  // gives a single chunk.
  const said = heard.split(' / ').map((chunk) => postprocessVoiceText(chunk, lang));
  // The field starts out empty and takes all chunks in one call, so a command can still reach the
  // chunks before it.
  expect(addSpoken('', said)).toBe(wanted === AS_HEARD ? heard : wanted);
});

// Here the field already holds text. What was typed keeps its odd spacing, as the first row shows,
// and only its end gives way to a command: a spoken comma replaces the full stop and the space
// after «молоко», while the double space further in stays. Taking back a sentence also reaches
// into the field and leaves "Typed." standing. A new line adds a break after "One.", but none at
// the start of an empty field.
test.each([
  ['Typed ,  so \n', 'next', 'Typed ,  so \nnext'],
  ['Купи  молоко. ', 'Запятая, хлеб.', 'Купи  молоко, хлеб.'],
  ['One.', 'New line.', 'One.\n'],
  ['', 'Новая строка. Раз', 'Раз'],
  ['Typed. And dictated before.', 'Сотри последнее предложение.', 'Typed.'],
])('behind %j «%s» leaves %j', (field, heard, wanted) => {
  // The rows mix English and Russian without naming either, so the commands have to be recognised
  // under `auto` in both.
  expect(addSpoken(field, [postprocessVoiceText(heard, 'auto')])).toBe(wanted);
});
