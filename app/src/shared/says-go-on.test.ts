import { expect, test } from 'vitest';
import { saysGoOn } from './says-go-on.ts';

test.each([
  ['Go on, the page is still missing', 'Go on, delete what is still missing'],
  ['The picture is there, go on', 'The picture is there, go on with the titles'],
  ['Готова, ставь', 'Ставь'],
  ['Картинка готова. Вставляй её!', 'Готова, ставь под датой'],
  ["It's ready, put it in", 'Put it in'],
  ['The photo is ready. Now put it there', "It's ready, put it in blue"],
  ['Նկարը պատրաստ է, դիր', 'Պատրաստ է, դիր վերջում'],
  ['Картинка готова, продолжай', 'Картинка готова, поставь её в конец'],
  ['Фото уже есть. Продолжай!', 'Фото уже есть'],
  ['Նկարը պատրաստ է, շարունակիր', 'Նկարը պատրաստ է, դիր այն վերջում'],
  ['I freed up some space, go on', 'I freed up some space for a gallery'],
  ["There's enough room now. Continue", "There's enough room now for two columns. Continue"],
  ['The internet is back, please go on', 'The old title is back, change it'],
  ["I've signed in again, try again", 'Go on, I signed in as Ann in the letter'],
  ['Освободил, продолжай', 'Освободил, но продолжай без тестов'],
  ['Я освободила место на диске, продолжай', 'Я освободила место для цен, продолжай'],
  ['Интернет снова появился. Продолжай', 'Интернет появился, проверь цены'],
  ['Տեղ ազատեցի, շարունակիր', 'Տեղ ազատեցի նկարի համար'],
  ['Sorry, go on', 'Sorry, yes'],
  ['Try again', 'Try again in blue'],
  ['You stopped. Please finish it.', "Don't try again"],
  ['Continue where you left off', 'Continue with the prices'],
  ['Продолжай, страницы всё ещё нет', 'Продолжай, добавь то, чего ещё нет'],
  ['Простите, продолжайте', 'Простите, не надо'],
  ['Попробуй ещё раз', 'Попробуй ещё раз, но без тестов'],
  ['Ты не закончила, продолжай с того же места', 'Повтори заголовок внизу'],
  ['Շարունակիր, էջը դեռ չկա', 'Շարունակիր, գինն ավելացրու'],
  ['Կներես, շարունակիր', 'Կներես, ոչ'],
  ['Նորից փորձիր', 'Նորից փորձիր առանց թեստերի'],
])('%j only goes on, and %j says more', (goesOn, saysMore) => {
  expect([saysGoOn(goesOn), saysGoOn(saysMore)]).toEqual([true, false]);
});
