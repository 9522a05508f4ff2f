/*
 * Tables of what is said and what must be written pin down how dictated text is cleaned: names of
 * signs become punctuation, spoken corrections remove words, stuttered repeats collapse, and an
 * unknown language falls back to a default. The results are compared exactly, so spaces, capitals
 * and line breaks count. Tables that demand a change stand beside rows where the same words must
 * survive, so a rule widened for one row is held back by another.
 */
import { expect, test } from 'vitest';
import { normVoiceLang, voiceDefaultLang } from './languages.ts';
import { applySelfCorrections, collapseRepeatedWords } from './self-corrections.ts';
import { applyVoiceCommands } from './spoken-commands.ts';

// The columns are the voice language, the interface language, the speech and the text. Many rows
// carry the recogniser's own punctuation, which has to merge with the spoken sign: "запятая,"
// gives one comma. The last rows show how "auto" is settled: "a period of time" is untouched under
// a Russian interface and becomes "a. of time" under an English one, yet "да запятая period" obeys
// Russian signs even there.
test.each([
  ['ru', 'ru', 'привет запятая как дела вопросительный  знак', 'привет, как дела?'],
  ['ru', 'ru', 'открыть кавычки да закрыть кавычки точка', '«да».'],
  ['ru', 'ru', 'Дом, скобка открывается, старый, скобка закрывается.', 'Дом (старый).'],
  ['ru', 'ru', 'раз тире два точками Точка с запятой новая строка', 'раз — два точками;\n'],
  ['ru', 'ru', 'Здравствуйте запятая Анна точка новая строка', 'Здравствуйте, Анна.\n'],
  ['ru', 'ru', 'Здравствуйте запятая Анна точка. Новая строка. Пора точка.', 'Здравствуйте, Анна.\nПора.'],
  ['ru', 'ru', 'Купить хлеб запятая, молоко запятая, сыр точка.', 'Купить хлеб, молоко, сыр.'],
  ['ru', 'ru', 'Мы приехали вчера точка.', 'Мы приехали вчера.'],
  ['ru', 'ru', 'Погода хорошая точка Едем завтра точка', 'Погода хорошая. Едем завтра.'],
  ['ru', 'ru', 'Мы стояли там запятая и ждали точка.', 'Мы стояли там, и ждали.'],
  ['ru', 'ru', 'Точка входа в main.ts, точка.', 'Точка входа в main.ts.'],
  ['ru', 'ru', 'Сайт клуба, весло точка ру. Точка. Рубль', 'Сайт клуба, весло.ру. Рубль'],
  ['ru', 'ru', 'Это самая важная точка. Точка.', 'Это самая важная точка.'],
  ['ru', 'ru', 'Темно. Новая строка, тире, ты куда, вопросительный знак.', 'Темно.\n— Ты куда?'],
  ['ru', 'ru', 'Стемнело, новый абзац, мы ушли', 'Стемнело\n\nМы ушли'],
  ['ru', 'ru', 'Я сказала ей, двоеточие, новая строка, тире, садись', 'Я сказала ей:\n— Садись'],
  ['ru', 'ru', 'Новая строка, тире, пора, тире, говорила она.', '\n— пора, — говорила она.'],
  ['ru', 'ru', 'Купить, двоеточие, новая строка, тире, хлеб', 'Купить:\n— хлеб'],
  ['ru', 'ru', 'Она такая, запятая, как мама, точка.', 'Она такая, как мама.'],
  ['ru', 'ru', 'Дела такие, двоеточие. Если успеем', 'Дела такие: если успеем'],
  ['ru', 'ru', 'Сказала, двоеточие, открыть кавычки, не спеши', 'Сказала: «Не спеши'],
  ['en', 'en', 'Add a trial period, period.', 'Add a trial period.'],
  ['en', 'en', 'A comma-separated list, comma, sorted.', 'A comma-separated list, sorted.'],
  ['en', 'en', 'Hello comma Anna period.', 'Hello, Anna.'],
  ['en', 'ru', 'hello comma world period new line next', 'hello, world.\nnext'],
  ['auto', 'ru', 'a period of time', 'a period of time'],
  ['auto', 'en', 'a period of time', 'a. of time'],
  ['auto', 'en', 'да запятая period', 'да, period'],
])('spoken signs in %s, interface %s: «%s»', (lang, ui, said, written) => {
  expect(applyVoiceCommands(said, lang, ui)).toBe(written);
});

// Here the name of a sign is an ordinary noun, so the output must equal the input. A new rule for
// the table above has to leave these rows alone.
test.each([
  'Каждый стручок как запятая. А по грядке с морковкой многоточие: это Барсик прошёлся.',
  'И новая строка в моей тетрадке: перекопать под чеснок.',
  'Это была новая строка в биографии.',
  'Говорит: это что за запятая на листе? А это не запятая!',
  'Это что, запятая?',
  'Там точка или запятая?',
  'Точка, точка, запятая, вышла рожица смешная.',
  'В первом пункте точка, во втором запятая.',
  'Там должна быть точка, а не запятая.',
  'Первая точка маршрута у реки. И точка.',
  'Это отправная точка',
  'Здесь нужна точка.',
  'И в конце многоточие.',
  'Двоеточие после слова план убери.',
  'Замени двоеточие на тире в третьем пункте.',
  'Дорожный знак, восклицательный знак в треугольнике, упал.',
  'Цену напиши с новой строки.',
  'There is no comma in it.',
  'The trial period ends on Monday, so please cancel it.',
  'We opened a new line of products, and it sells well.',
  'What is this, a comma?',
  'Please add a new line and a comma.',
])('a sign that is spoken about stays a word: «%s»', (said) => {
  // The interface language follows the row's own script, so each sentence meets the commands that
  // could spoil it.
  expect(applyVoiceCommands(said, 'auto', /[а-я]/.test(said) ? 'ru' : 'en')).toBe(said);
});

// How much goes depends on what stands before: "One. Two three scratch that" loses everything
// after "One.", while "hello world scratch that" loses one word. A command counts only at the end,
// so "scratch that and go on" stays whole.
test.each([
  ['en', 'hello world scratch that', 'hello'],
  ['en', 'One. Two three scratch that', 'One.'],
  ['en', 'One. Two. Scratch that.', 'One.'],
  ['en', "I don't scratch that", "I don't scratch that"],
  ['en', 'I like it delete last sentence', 'I like it'],
  ['en', 'hello delete last word', 'hello'],
  ['en', 'scratch that and go on', 'scratch that and go on'],
  ['ru', 'Первое. Второе третье зачеркни последнее предложение', 'Первое.'],
  ['ru', 'Первое\nВторое отставить!', 'Первое\n'],
  ['ru', 'Привет мир зачеркни', 'Привет'],
  ['ru', 'Раз два сотри это слово.', 'Раз'],
  ['ru', 'зачеркни последнее предложение', ''],
  ['ru', 'удали последнее слово', 'удали последнее слово'],
  ['ru', 'этот файл надо удалить', 'этот файл надо удалить'],
  ['ru', 'Лишние файлы удали.', 'Лишние файлы удали.'],
])('a self-correction in %s: «%s»', (lang, said, left) => {
  expect(applySelfCorrections(said, lang)).toBe(left);
});

// A single word said twice collapses, but a phrase may be meant: "раз два раз два" stays. Three
// "яблоки" before an exclamation mark stay too, and four become one. Numbers and repeats across a
// line break are kept.
test.each([
  ['Да, да, да', 'Да'],
  ['very very very very good', 'very good'],
  ['так и так и так и быть', 'так и быть'],
  ['раз два раз два', 'раз два раз два'],
  ['the theory', 'the theory'],
  ['потому что что-то то то же', 'потому что что-то то же'],
  ['да\nда 10 10', 'да\nда 10 10'],
  ['Поправьте и там и там, и в том и в том', 'Поправьте и там и там, и в том и в том'],
  ['и пошли и пошли дальше', 'и пошли дальше'],
  ['И яблоки, яблоки, яблоки! Антоновка', 'И яблоки, яблоки, яблоки! Антоновка'],
  ['яблоки, яблоки, яблоки, яблоки', 'яблоки'],
  ['Парту не дадим, дадим фотографию парты', 'Парту не дадим, дадим фотографию парты'],
  ['Не надо, не надо, я не очень очень хочу', 'Не надо, я не очень хочу'],
])('repeats in «%s»', (said, left) => {
  expect(collapseRepeatedWords(said)).toBe(left);
});

test('an unknown language is the default of the interface', () => {
  // "xx" is no known language, so the second argument decides; an interface in "hy" has no voice
  // default of its own and gives "auto".
  expect(['en', 'hy', 'ru'].map((ui) => normVoiceLang('xx', voiceDefaultLang(ui)))).toEqual([
    'en',
    'auto',
    'ru',
  ]);
  // "auto" is itself a valid choice and isn't replaced by "en". When the default is unknown as
  // well, "ru" is the last resort.
  expect([normVoiceLang('auto', 'en'), normVoiceLang('xx', 'yy')]).toEqual(['auto', 'ru']);
});
