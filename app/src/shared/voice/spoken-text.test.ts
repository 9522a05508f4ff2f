import { expect, test } from 'vitest';
import { normVoiceLang, voiceDefaultLang } from './languages.ts';
import { applySelfCorrections, collapseRepeatedWords } from './self-corrections.ts';
import { applyVoiceCommands } from './spoken-commands.ts';

test.each([
  ['ru', 'ru', 'привет запятая как дела вопросительный  знак', 'привет, как дела?'],
  ['ru', 'ru', 'открыть кавычки да закрыть кавычки точка', '«да».'],
  ['ru', 'ru', 'Дом, скобка открывается, старый, скобка закрывается.', 'Дом (старый).'],
  ['ru', 'ru', 'раз тире два точками Точка с запятой новая строка', 'раз — два точками;\n'],
  ['ru', 'ru', 'Точка входа в main.ts, точка.', 'Точка входа в main.ts.'],
  ['ru', 'ru', 'Сайт клуба, весло точка ру. Точка. Рубль', 'Сайт клуба, весло.ру. Рубль'],
  ['ru', 'ru', 'Это отправная точка', 'Это отправная точка'],
  ['ru', 'ru', 'Это самая важная точка. Точка.', 'Это самая важная точка.'],
  ['ru', 'ru', 'Эта задача простая точка Дальше', 'Эта задача простая. Дальше'],
  ['ru', 'ru', 'Темно. Новая строка, тире, ты куда, вопросительный знак.', 'Темно.\n— Ты куда?'],
  ['ru', 'ru', 'Стемнело, новый абзац, мы ушли', 'Стемнело\n\nМы ушли'],
  ['ru', 'ru', 'Я сказала ей, двоеточие, новая строка, тире, садись', 'Я сказала ей:\n— Садись'],
  ['ru', 'ru', 'Новая строка, тире, пора, тире, говорила она.', '\n— пора, — говорила она.'],
  ['ru', 'ru', 'Купить, двоеточие, новая строка, тире, хлеб', 'Купить:\n— хлеб'],
  ['ru', 'ru', 'И в конце многоточие.', 'И в конце многоточие.'],
  ['ru', 'ru', 'Это была новая строка в биографии.', 'Это была новая строка в биографии.'],
  ['ru', 'ru', 'Там должна быть точка, а не запятая.', 'Там должна быть точка, а не запятая.'],
  ['ru', 'ru', 'Двоеточие после слова план убери.', 'Двоеточие после слова план убери.'],
  ['ru', 'ru', 'Цену напиши с новой строки.', 'Цену напиши с новой строки.'],
  ['ru', 'ru', 'Первая точка маршрута у реки. И точка.', 'Первая точка маршрута у реки. И точка.'],
  ['ru', 'ru', 'Мы стояли там запятая и ждали.', 'Мы стояли там, и ждали.'],
  ['ru', 'ru', 'В конце зимы двоеточие ярмарка.', 'В конце зимы: ярмарка.'],
  ['ru', 'ru', 'Дела такие, двоеточие. Если успеем', 'Дела такие: если успеем'],
  ['ru', 'ru', 'Сказала, двоеточие, открыть кавычки, не спеши', 'Сказала: «Не спеши'],
  ['en', 'en', 'There is no comma in it.', 'There is no comma in it.'],
  ['en', 'en', 'Add a trial period, period.', 'Add a trial period.'],
  ['en', 'en', 'A comma-separated list, comma, sorted.', 'A comma-separated list, sorted.'],
  ['en', 'ru', 'hello comma world period new line next', 'hello, world.\nnext'],
  ['auto', 'ru', 'a period of time', 'a period of time'],
  ['auto', 'en', 'a period of time', 'a. of time'],
  ['auto', 'en', 'да запятая period', 'да, period'],
])('spoken signs in %s, interface %s: «%s»', (lang, ui, said, written) => {
  expect(applyVoiceCommands(said, lang, ui)).toBe(written);
});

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
  ['Парту не дадим, дадим фотографию парты', 'Парту не дадим, дадим фотографию парты'],
  ['Не надо, не надо, я не очень очень хочу', 'Не надо, я не очень хочу'],
])('repeats in «%s»', (said, left) => {
  expect(collapseRepeatedWords(said)).toBe(left);
});

test('an unknown language is the default of the interface', () => {
  expect(['en', 'hy', 'ru'].map((ui) => normVoiceLang('xx', voiceDefaultLang(ui)))).toEqual([
    'en',
    'auto',
    'ru',
  ]);
  expect([normVoiceLang('auto', 'en'), normVoiceLang('xx', 'yy')]).toEqual(['auto', 'ru']);
});
