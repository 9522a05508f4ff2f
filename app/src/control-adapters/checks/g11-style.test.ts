/*
 * Feeds short texts to `styleMeasures` and compares the codes that fire with an expected string.
 * The first table sits on the edges of the limits and of the word matching, with rows that must
 * fire beside near misses that must not. The second holds whole answers in Russian and English
 * that must pass without a note. Sizes come from the same JSON of limits that the measures read,
 * so most edges move with it when a limit changes.
 */
import { describe, expect, it } from 'vitest';
import words from '../../../data/control/g11-style-words.json' with { type: 'json' };
import { styleMeasures } from './g11-style.ts';

const { limits } = words;
/**
 * Cuts each code down to its middle and joins them, so an empty string means that nothing fired.
 * The `g` flag is needed because prefix and suffix are two separate matches in one code.
 */
const measures = (text: string) =>
  styleMeasures(text)
    .map((code) => code.replace(/^REASON-G11-STYLE-|-WARNING$/g, ''))
    .join(' ');
/**
 * Only the repeated lines count towards the longest block: the opening fence leaves the counter at
 * 0 and the closing one resets it. So `fenced(12)` is a block of 12.
 */
const fenced = (lines: number, line = 'run();') => `\`\`\`ts\n${`${line}\n`.repeat(lines)}\`\`\``;
/**
 * One repeat is 199 × 5 + 5 = 1000 bytes, all ASCII, so slicing by characters is slicing by bytes.
 * A line feed in every 1000 bytes keeps the line count and the line length low while the total
 * size is tested.
 */
const ofBytes = (bytes: number) => `${'word '.repeat(199)}word\n`.repeat(bytes).slice(0, bytes);
const names = (count: number) => 'loadUser '.repeat(count);

// Bulk and line length fire above their limit, names and block lines already at it; hence the "one
// too few" rows. `'a\n'` repeated n times splits into n + 1 lines. `'я '` takes three bytes
// against two for `'a '`, so as many letters overrun the line limit. English jargon counts only
// where Cyrillic letters outnumber Latin ones: 16 against 10 in the Middleware row.
describe('the measures of style', () => {
  it.each([
    ['a text of exactly the bulk', ofBytes(limits.bulkBytes), ''],
    ['one byte more', ofBytes(limits.bulkBytes + 1), 'EXCESSIVE-BULK'],
    ['exactly the lines', `${'a\n'.repeat(limits.bulkLines - 1)}a`, ''],
    ['a last line feed, which counts as a line', 'a\n'.repeat(limits.bulkLines), 'EXCESSIVE-BULK'],
    ['a line of exactly the limit', 'a '.repeat(limits.lineBytes / 2), ''],
    ['as many letters in Russian', 'я '.repeat(limits.lineBytes / 2), 'READABILITY'],
    ['a long word, also inside a block', fenced(1, 'x'.repeat(limits.wordChars + 1)), 'UNEXPLAINED-TERM'],
    ['a Russian name in an address', `![Пристань](${encodeURI('Медиатека проекта/Медиа/пристань')}.jpg)`, ''],
    ['one name too few', names(limits.identifiers - 1), ''],
    [
      'names of every form',
      `${names(limits.identifiers - 3)} UserStore max_size src/a/user.test.ts`,
      'IDENTIFIER',
    ],
    ['the names of well-known products', 'GitHub TypeScript '.repeat(limits.identifiers), ''],
    ['names and line numbers inside a block', `1. ${fenced(2, `${names(limits.identifiers)} a.ts:12`)}`, ''],
    ['a block that is left open', `\`\`\`\n${'a.ts:12\n'.repeat(limits.codeBlockLines)}`, 'CODE-CHUNK'],
    [
      'a drawing, which is seen as a picture',
      `The bars are lighter now.\n\n\`\`\`svg\n${'<rect width="9"/>'.repeat(200)}\n${'<g/>\n'.repeat(200)}\`\`\``,
      '',
    ],
    ['two blocks just short of the limit', `${fenced(limits.codeBlockLines - 1)}\n${fenced(5)}`, ''],
    ['the link to a place in a file', 'The fault is in `src/cart.ts:41`.', ''],
    ['a line beside its file', 'The total in `cart.ts` (line 41) is wrong.', 'LINE-NUMBER'],
    ['lines before their file', 'I changed lines 12–20 of `src/cart.ts`.', 'LINE-NUMBER'],
    [
      'a bus line',
      '`Line_7.md` is written. Line 7 carried 3,006 people; on lines 2 and 4 nothing changed.',
      '',
    ],
    ['a line in Russian', 'Ошибка в строке 41.', 'LINE-NUMBER'],
    [
      'a port, and paths inside addresses',
      'Open https://shop.sh:8080/my_cart/a.html '.repeat(limits.identifiers),
      '',
    ],
    ['jargon with an ending', 'Я поправил пайплайны.', 'UNEXPLAINED-TERM'],
    ['jargon with its translation', 'Я поправил пайплайны  (цепочки шагов).', ''],
    ['jargon after its translation', 'Я поправил цепочку шагов ( Пайплайн).', ''],
    ['a bracket only on the next line', 'Я поправил пайплайн\n(цепочку шагов).', 'UNEXPLAINED-TERM'],
    [
      'ordinary words that begin like jargon',
      'Логика, ретроспектива, ретранслятор, мокрый прокат, инстинкт, промысел.',
      '',
    ],
    ['English jargon among English words', 'I fixed the middleware.', ''],
    ['English jargon among Russian words', 'Я поправил вам этот Middleware.', 'UNEXPLAINED-TERM'],
  ])('%s', (_name, text, fired) => {
    // The whole string is compared, so a row also fails when a second measure fires beside the
    // expected one.
    expect(measures(text)).toBe(fired);
  });

  // These guard against false alarms: names, ports, counts of lines and moderate code blocks all
  // occur here, but below the limits or in forms that no pattern takes. `%#` puts the index of the
  // row in the title, as the answers are too long for one.
  it.each([
    'Готово: кнопка «Оплатить» теперь блокируется, пока заказ отправляется.\n\nПричина была в `src/cart/checkout.ts`: функция `submitOrder` не ждала ответа сервера, поэтому двойной щелчок создавал два заказа. Я добавил признак `isSending` и тест на двойной щелчок.\n\nВсе 42 теста проходят. Проверить можно на http://localhost:5173/cart.',
    `Я переименовал \`getUser\` в \`loadUser\` в трёх файлах:\n\n- \`src/api/users.ts\`\n- \`src/pages/Profile.tsx\`\n- \`src/api/users.test.ts\`\n\n${fenced(12)}\n\nСборка проходит. Коммит я не делал: скажите, если он нужен.`,
    'Два теста всё ещё падают: оба ждут дату в старом виде. Логика расчёта верна, устарели ожидания. Советую обновить тесты, а формат не трогать: его уже читает отчёт в Excel. Лог ошибки лежит в папке проекта.',
    'Добавил эндпоинт `GET /api/orders`; права проверяет `src/middleware/auth.ts`. Линтер больше не ругается.',
    'Чтобы запустить проект, выполните `npm install`, затем `npm run dev`. Настройки лежат в файле `.env`: укажите там `DATABASE_URL` и `API_PORT`. Репозиторий на GitHub уже подключён.',
    `The login form now rejects an empty password.\n\nThe check lives in \`validateLogin\` (\`src/auth/validate.ts\`), and \`LoginForm\` shows its message under the field.\n\n${fenced(25)}\n\nI ran the tests: 118 pass. I did not try it in Safari.`,
    'The page was slow because each row asked the endpoint for its own price. `load_prices` now asks once for all of them, which took the list from 4 s to 0.3 s. I changed 3 files and about 60 lines.',
  ])('leaves an ordinary answer about code without a note: %#', (answer) => {
    expect(measures(answer)).toBe('');
  });
});
