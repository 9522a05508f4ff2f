/*
 * Checks how Markdown becomes text for a speech engine and which system voices are offered to read
 * it. Markdown goes through cleanForSpeech, which yields lines that end in punctuation, and
 * splitIntoSpeechChunks then cuts those into utterances. The megabyte inputs run both steps in a
 * row. The voice checks share one list and stand apart from the text.
 */
import { expect, test } from 'vitest';
import { cleanForSpeech, splitIntoSpeechChunks } from './speakable.ts';
import { bestVoice, curateReadVoices } from './system-voices.ts';

// Each row holds the Markdown and the exact speech. In "1-2-3 (а) ... и" both hyphens between
// digits become blanks, the brackets go, three dots shrink to one that closes up to "а", and the
// line gains its final dot.
test.each([
  ['```js\nrm(x)\n```\nГотово', 'код.\nГотово.'],
  ['|a|b|\n|-|-|\nмежду\n  |c|', 'таблица.\nмежду.\nтаблица.'],
  ['# Итог\n\nСписок:\n- кто-то - там\n2. **да** — нет → всё', 'Итог.\nСписок:\nкто-то, там.\nда, нет, всё.'],
  ['1-2-3 (а) ... и', '1 2 3 а. и.'],
  ['[сайт](https://a.example) и https://b.example/x_(y)', 'сайт и ссылка.'],
  ['Сайт https://a.example, там чеки.', 'Сайт ссылка, там чеки.'],
  ['🇦🇲 it\'s "done" ✅️ ─── a\\b', "it's done ab."],
  ['— Ты куда? — спросила она.\n\n— На реку!', 'Ты куда? спросила она. На реку!'],
  ['Не горн, а чайник[^3].\n\n[^3]: Подарил Павел.', 'Не горн, а чайник.\nПодарил Павел.'],
  ['👍', ''],
  ['- [x] тесты\n- [ ] сборка\n1) [X] выпуск', 'тесты.\nсборка.\nвыпуск.'],
  ['До\n~~~sh\nrm -rf x\n~~~\n````md\n```js\nx\n```\n````\nпосле ~~нет~~', 'До.\nкод.\nкод.\nпосле нет.'],
  [
    '```\na = "```"\n``` js\nb\n```\n> ```\n> c\n> ```\nЭто ```d```, и:\n```\ne',
    'код.\nкод.\nЭто d, и:\nкод.',
  ],
  [
    '<details><summary>Итог</summary>H<sub>2</sub>O<br>и <b>всё</b></details><!-- x -->',
    'Итог.\nH2O.\nи всё.',
  ],
  [
    '1998. Осень.\n1. <figure><img src="a.jpg"><figcaption>Причал</figcaption></figure>',
    '1998. Осень.\nПричал.',
  ],
  ['тег `<br>` в Map<string, number>', 'тег br в Map string, number.'],
  ['В `/home/anna/Дом/План дома.md` и `src/fare/total.ts:42`.', 'В План дома.md и total.ts:42.'],
  ['[/home/anna/План.md](/home/anna/План.md): `cat /home/anna/a.md`', 'План.md: cat /home/anna/a.md.'],
  ['Чайник ![](/home/anna/Фото/чайник.png) ![кот](data:image/png;base64,AAAA)', 'Чайник кот.'],
])('«%s» is read as «%s»', (markdown, spoken) => {
  expect(cleanForSpeech(markdown)).toBe(spoken);
});

test('an utterance is a sentence or a line, and never a long one', () => {
  // The dot in "1.5" has no blank behind it, so it ends nothing. The line with a lone dot holds no
  // letter or digit and is dropped.
  expect(splitIntoSpeechChunks('Раз. Two 1.5!\n.\nТри:')).toEqual(['Раз.', 'Two 1.5!', 'Три:']);
  const address = 'Адрес: ул. А. С. Пушкина, т. е. у реки.';
  expect(splitIntoSpeechChunks(`${address} Ждём!`)).toEqual([address, 'Ждём!']);
  // Without a sentence end only the length limit cuts: four chunks of 50 words, 299 characters
  // each, then the unbroken run as 300, 300 and 100.
  const long = `${'слово '.repeat(200)}${'x'.repeat(700)}`;
  const chunks = splitIntoSpeechChunks(long);
  expect(Math.max(...chunks.map(({ length }) => length))).toBe(300);
  // Cuts between words drop the blank there, so blanks are left out when checking that nothing
  // else is lost.
  expect(chunks.join('').replaceAll(' ', '')).toBe(long.replaceAll(' ', ''));
});

// Each would take hours under a pattern that steps back.
test.each([' ', '( ', '😀 ', '\n', '| \n', '1', ', ', '`', '[', '*a ', '<!--', '<p ', 'x\n~~~\n'])(
  'a megabyte of %j ends',
  (piece) => {
    const spoken = splitIntoSpeechChunks(
      cleanForSpeech(`a ${piece.repeat(2 ** 20 / piece.length)}\n\nконец`),
    );
    expect(spoken.at(-1)).toContain('конец');
  },
);

/**
 * The plain "Милена" stands before its improved version, so taking the first match would fail.
 */
const VOICES = [
  ['Russian (Latvia) espeak-ng', 'ru-LV'],
  ['Russian espeak-ng', 'ru'],
  ['Милена', 'ru-RU'],
  ['Катя', 'ru-RU'],
  ['Милена (улучшенный)', 'ru-RU'],
  ['Alex', 'en-US'],
  ['English (Caribbean) espeak-ng', 'en-029'],
  ['English (Great Britain) espeak-ng', 'en-GB'],
  ['Anna (Premium)', 'de-DE'],
].map(([name = '', lang = '']) => ({ name, lang }));

test('each allowed voice is offered once, in its best version', () => {
  const lists = Object.values(curateReadVoices(VOICES)).map((list) => list.map(({ name }) => name));
  expect(lists).toEqual([
    ['Милена (улучшенный)', 'Катя'],
    ['Russian espeak-ng'],
    [],
    ['English (Great Britain) espeak-ng'],
  ]);
  // No voice here has the language "hy", hence the undefined.
  const best = ['ru', 'en', 'hy'].map((lang) => bestVoice(VOICES, lang)?.name);
  expect(best).toEqual(['Милена (улучшенный)', 'English (Great Britain) espeak-ng', undefined]);
});
