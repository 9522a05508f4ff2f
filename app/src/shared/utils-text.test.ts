import { afterEach, expect, test } from 'vitest';
import { cleanRepeats, dropIfSilent, parseDict } from './dictation-text.ts';
import { setCurrentLang } from './ui-lang.ts';
import {
  chatTitleFrom,
  fmtBytes,
  fmtVerDate,
  fmtVerDateShort,
  formatTokens,
  gitStatusLabel,
  hexToRgb,
  NEW_CHAT_SENTINEL,
} from './utils-text.ts';

afterEach(() => void setCurrentLang('ru'));

test('sizes in the language of the interface', () => {
  const sizes = [0, 'x', -1, 1023, 1024, 1536, 1_048_575, 5 * 2 ** 40].map(fmtBytes);
  expect(sizes).toEqual(['0 Б', '0 Б', '0 Б', '1023 Б', '1 КБ', '1,5 КБ', '1024 КБ', '5120 ГБ']);
  setCurrentLang('en');
  expect(fmtBytes(2048)).toBe('2 KB');
});

test('compact counts', () => {
  expect([0, 999, 5234, 99_960, 120_400, 999_700, 1_340_000].map(formatTokens)).toEqual([
    '0',
    '999',
    '5,2k',
    '100k',
    '120k',
    '1M',
    '1,3M',
  ]);
});

test.each([
  ['  \n# Почини   письма\nи ещё', 'Почини письма'],
  ['', NEW_CHAT_SENTINEL],
  ['***', NEW_CHAT_SENTINEL],
  ['Здравствуйте. Мне нужна книга', 'Мне нужна книга'],
  ['Добрый день, Клод!\nСоставь план', 'Составь план'],
  ['Привет!', 'Привет!'],
  ['Good afternoon. Would you please draw a chart for the council', 'Draw a chart for the council'],
  ['can you sort my table by flat?', 'sort my table by flat?'],
  ['Would you buy this house?', 'Would you buy this house?'],
  ['Не могли бы вы проверить смету', 'Проверить смету'],
  ['Напиши в студии текст: памятка для родителей', 'Памятка для родителей'],
  ['Make a site in the Studio. What it is about, and for whom: bees', 'Bees'],
  ['Спроектируй в студии дом: 10 на 12', 'Спроектируй в студии дом: 10 на 12'],
  ['Так, мне нужна страница. Часы работы', 'Мне нужна страница. Часы работы'],
  ['Добрый день! Так, слушайте, нужен план', 'Нужен план'],
  ['Так назови кота', 'Так назови кота'],
  [
    'Добрый день, будьте добры, помогите мне, пожалуйста, сделать страничку для музея.',
    'Сделать страничку для музея.',
  ],
  ['Здравствуйте мне нужно письмо', 'Мне нужно письмо'],
  ['Ой, здравствуйте, Кодекс! Я Тамара, у меня сад', 'Я Тамара, у меня сад'],
  [
    'Здравствуйте. Меня зовут Вера Павловна, я учительница на пенсии. Помогите мне, пожалуйста, составить план',
    'Составить план',
  ],
  ['Меня зовут Вера. Я хотела бы сайт. О пчёлах', 'Я хотела бы сайт. О пчёлах'],
  ["Hello! My name is Ann Lee and I'm a nurse. I need a page", 'I need a page'],
  ['My name is wrong, correct it', 'My name is wrong, correct it'],
  ['Բարև։ Իմ անունը Անի է, ես բժիշկ եմ։ Կազմիր ցուցակ', 'Կազմիր ցուցակ'],
  ['Oh, hello there. A page, please', 'A page, please'],
  ['Помогите мне, пожалуйста, с письмом', 'Помогите мне, пожалуйста, с письмом'],
  ['Помогите мне со сметой', 'Помогите мне со сметой'],
  ['Please help me with a letter', 'Help me with a letter'],
  ['Help me, please, with a letter', 'Help me, please, with a letter'],
  ['Help me to write a letter', 'Help me to write a letter'],
  ['Меня зовут Анна, и я хочу сайт', 'Я хочу сайт'],
  ['Please help me name a cat', 'Name a cat'],
  ['Hello world in Rust', 'Hello world in Rust'],
  ['`till` and `cart` are plain JavaScript', 'till and cart are plain JavaScript'],
  ['Отверстие 10 мм', 'Отверстие 10 мм'],
  ['Здравствуйте. Мне надо, эээ, сделать план', 'Мне надо сделать план'],
  ['Мне нужен план, ну, для собрания, значит, с датами', 'Мне нужен план для собрания с датами'],
  ['Ну, это значит, что всё готово', 'Это значит, что всё готово'],
  ['Ээ, здравствуй. Я хочу написать хронику', 'Я хочу написать хронику'],
  ['Так, ну, привет, составь список гостей', 'Составь список гостей'],
  ['Hello, world in Rust', 'Hello, world in Rust'],
  ['Um, trim the names, hmm, in all bookings', 'Trim the names in all bookings'],
  ['Нужен очерк о Волге:\n- детство', 'Нужен очерк о Волге'],
  ['varnolt://chat/claude/c17 Go on from there', 'Go on from there'],
  [
    'Посмотри, почему письма о заказе уходят дважды, и почини это',
    'Посмотри, почему письма о заказе уходят дважды, и почини это',
  ],
  [
    'Посмотри, почему письма о заказе уходят дважды, и почини это сегодня',
    'Посмотри, почему письма о заказе уходят дважды, и почини это…',
  ],
  [`${'😀'.repeat(40)}a`, `${'😀'.repeat(30)}…`],
])('the title of %j', (text, title) => expect(chatTitleFrom(text)).toBe(title));

test('dates, git words and colours', () => {
  expect([fmtVerDate('2025-12-31T18:40:00'), fmtVerDateShort('2025-12-31T18:40:00')]).toEqual([
    '31.12.2025 18:40',
    '31.12 18:40',
  ]);
  expect([fmtVerDate('x'), fmtVerDateShort(undefined)]).toEqual(['', '']);
  setCurrentLang('en');
  expect(fmtVerDate('2025-12-31T18:40:00')).toMatch(/^12\/31\/2025 06:40\sPM$/);
  setCurrentLang('ru');
  expect(['M', '??', ' D', 'UU', 'R100'].map(gitStatusLabel)).toEqual([
    'изменён',
    'новый',
    'удалён',
    'конфликт',
    'переименован',
  ]);
  expect(hexToRgb('#6cc27a')).toEqual([108, 194, 122]);
});

test('silence is dropped whole, speech comes back as it was', () => {
  const speech = new Float32Array([0, -0.0057]);
  expect(dropIfSilent(speech)).toBe(speech);
  expect(dropIfSilent(new Float32Array([0.0056]))).toHaveLength(0);
});

test.each([
  ['Да, да,  ДА, нет', 'Да, нет'],
  ['да,да,\nнет', 'да, да, нет'],
  ['ждали, ждали, ждали, и вот', 'ждали, ждали, ждали, и вот'],
  ['мы ждали, мы ждали, мы ждали, и вот', 'мы ждали, и вот'],
  [',,,, a', ', , , , a'],
  ['4,5 м, 4,5 м,  4,5 м,10', '4,5 м, 4,5 м, 4,5 м, 10'],
  [undefined, undefined],
  [null, null],
])('repeats in %j', (text, clean) => expect(cleanRepeats(text)).toBe(clean));

test('the term dictionary skips what is no entry', () => {
  expect(parseDict('Слова\nVS Code: вс код , в с код,\nGit:\n: x\nA: b: c')).toEqual([
    { to: 'VS Code', from: ['вс код', 'в с код'] },
    { to: 'A', from: ['b: c'] },
  ]);
});
