// @vitest-environment happy-dom

import { beforeEach, expect, test } from 'vitest';
import type { Answer } from '../../shared/said-words.ts';
import {
  ask,
  besides,
  close,
  col,
  one,
  openCards,
  press,
  replies,
  say,
  speak,
  textOf,
  type,
} from './fixture.ts';
import { answerOpenQuestion } from './permission-center.ts';

/**
 * Kept outside the tests for the one that has to look at what was submitted through the bridge. It
 * is filled just before a test runs, so the tables, which are built while the file loads, can't
 * use it.
 */
let page: ReturnType<typeof openCards>;
// The tests compare the list of replies as a whole, often with a single entry, so none may begin
// with a page on which something was already answered.
beforeEach(() => {
  page = openCards();
});

// The first words contain a yes next to something that may take it back, such as "Принимаю. Дата
// неправильная.", or are none that the card can be sure of. The card then has to ask instead of
// guessing. The last column is the second answer, and may be chatty itself, as long as the word is
// in it.
test.each([
  ['result', 'Хотела дату поменять, а впрочем, нет. Принимаю, спасибо.', 'Да уж принимаю, сижу и любуюсь'],
  ['result', 'Принимаю документ, больше ничего не нужно.', 'Принимаю.'],
  ['result', 'Ну вот, фамилия написана правильно', 'Принимаю.'],
  ['result', 'Принимаю. Дата неправильная.', 'Принимаю.'],
  ['result', 'Ну, вот сейчас да', 'Принимаю.'],
  ['result', 'Разрешаю', 'Принимаю.'],
  ['plan', 'Исправь дату, принимаю', 'Принимаю.'],
  ['plan', 'Принимаю, секунду', 'Принимаю.'],
  ['plan', 'Ой, как много. Хотела ещё телефон, а впрочем, нет. Принимаю, спасибо.', 'Тьфу ты, принимаю'],
] as const)(
  'words around "Принимаю" keep the card of a %s, which asks for that word alone',
  (said, words, again) => {
    speak('ru');
    const qOptions = [{ qid: '0', label: 'Принять', description: '', said }] as const;
    ask('Готово?', { kind: 'question', qOptions });
    const input = one<HTMLTextAreaElement>('.input');
    // This stands in for the fixture's `say` within this test. It sets off the input event, as
    // typing with the card in view would, and returns the choices of all replies so far. A reply
    // in the person's own words would appear there as undefined, so an empty list proves that
    // nothing was sent at all.
    const say = (told: string) => {
      input.value = told;
      input.dispatchEvent(new Event('input'));
      answerOpenQuestion(col(), told, input);
      return replies.map(({ choice }) => choice);
    };
    // The array is evaluated from left to right, so the status is read after the words were said.
    // Reversed, it would show the card before it had asked.
    expect([say(words), textOf('.perm-card [role="status"]')]).toEqual([
      [],
      expect.stringContaining('Вы принимаете?'),
    ]);
    // The list covers both attempts, so a single "0" also proves that the first words weren't sent
    // late along with the second.
    expect(say(again)).toEqual(['0']);
  },
);

// A result may be accepted in the same breath in which the next wish is made. The yes has to be
// whole: "Принимаю только первое." accepts a part, and "Принимаю, но теперь исправь дату" ties the
// wish to the result itself. Both are then an answer to the card in the person's own words.
test.each([
  ['Супер, принимаю. Теперь давай письмо директору', true],
  ['I accept. Now the letter, please.', true],
  ['Принято, следующее: письмо', true],
  ['Не принято. Теперь исправь дату', false],
  ['Ой, прямо заслушаешься! Принимаю. А теперь прочитайте мне газетную вслух', true],
  ['Не принимаю. Теперь исправь дату', false],
  ['Принимаю только первое. Теперь исправь дату', false],
  ['Good. Now the tests fail.', false],
  ['Принимаю, умница. А теперь скажи, сколько у меня всего колонок набралось?', true],
  ['Принимаю, но теперь исправь дату', false],
  ['Принимаю, если исправишь дату. А теперь скажи, сколько колонок', false],
])('whoever accepts a result and has the next wish says both at once: %s', (words, isAccepted) => {
  const qOptions = [{ qid: '0', label: 'Accept the marked', description: '', said: 'result' }] as const;
  ask('Done?', { kind: 'question', qOptions });
  // What isn't taken by the card goes on as a message.
  expect(answerOpenQuestion(col(), words, one<HTMLTextAreaElement>('.input'))).toBe(!isAccepted);
  // Together with the returned value this tells where the words went. Accepted, the card gets just
  // the choice and the false above leaves the text to be sent as a message. Otherwise the text
  // itself is the reply and is used up. The list must have one entry, so the words can't arrive
  // twice.
  expect(replies).toMatchObject([isAccepted ? { choice: '0' } : { message: words }]);
});

test('so does whoever writes that into the field of the card', async () => {
  const qOptions = [{ qid: '0', label: 'Accept the marked', description: '', said: 'result' }] as const;
  ask('Done?', { kind: 'question', qOptions });
  type('Accepted. Now the letter, please.');
  press('Send');
  expect(replies).toMatchObject([{ choice: '0' }]);
  // Submitting takes place after the press has returned, hence the polling. The message is the
  // full text with "Accepted." still in front, not just the wish cut out of it.
  await expect
    .poll(() => page.bridge.submitted)
    .toMatchObject([{ text: 'Accepted. Now the letter, please.' }]);
});

// Several of these open with thanks or a yes and then name a fault. Asking "do you accept?" would
// be a detour here, so the first try must already bring a reply.
test.each([
  'Спасибо. В третьем абзаце ошибка',
  'Да, шрифт мелкий',
  'Да там же ошибка в дате',
  'Хорошо, поменяй дату',
  'Не очень хорошо',
  'Сделано криво',
])('what is still wrong with a result reaches the agent at once: %s', (words) => {
  const qOptions = [{ qid: '0', label: 'Принять', description: '', said: 'result' }] as const;
  ask('Готово?', { kind: 'question', qOptions });
  answerOpenQuestion(col(), words, one<HTMLTextAreaElement>('.input'));
  expect(replies).toMatchObject([{ message: words }]);
});

test('praise that was begun before the card of a result came accepts it when it is sent again', () => {
  const input = one<HTMLTextAreaElement>('.input');
  // The field is filled before the card is opened, so the words may have been meant for something
  // else. This order is the point of the test: with the two steps swapped it would be ordinary
  // praise for a result in view.
  input.value = 'Very nice';
  const qOptions = [{ qid: '0', label: 'Accept', description: '', said: 'result' }] as const;
  ask('Done?', { kind: 'question', qOptions });
  // `say` returns true although no reply was made. True means that the card has dealt with the
  // words, here by asking back, and not that it was answered.
  expect([say('Very nice'), replies, textOf('.perm-card [role="status"]')]).toEqual([
    true,
    [],
    expect.stringContaining('Do you accept?'),
  ]);
  // Sending the same words once more, now with the question in sight, settles what they were meant
  // for.
  say('Very nice');
  expect(replies).toMatchObject([{ choice: '0' }]);
});

// People count from one and the options from zero, so "2" picks the option at index 1, whose qid
// is "1". For "How many rows?" the same "2" is the answer itself, and taking it for a place in the
// list would choose something the person never meant.
test("a number chooses the answer that stands under it, unless the agent's question is about a number", () => {
  const qOptions = ['Below the books', 'Above the books'].map((label, at) => ({
    ...{ qid: String(at), label, description: '' },
  }));
  for (const label of ['Where does the price go?', 'How many rows?']) {
    ask('', { kind: 'question', label, qOptions });
    answerOpenQuestion(col(), '2', one<HTMLTextAreaElement>('.input'));
  }
  // The replies of both cards are in one list, in the order of the questions. The first card is
  // answered before the second is opened, so a number can't reach the wrong one.
  expect(replies).toMatchObject([{ choice: '1' }, { message: '2' }]);
});

// The pairs turn on small words: "Хорошо, делайте уже." urges and agrees, "Давай уже потом." puts
// off. "Выполняй план" carries the plan out, and "измени план" changes it.
test.each([
  ['Да, я согласна с этим планом.', true],
  ['Да, сохраните.', false],
  ['Да, план меня устраивает.', true],
  ['Да-да, всё так.', true],
  ['Ой, да, записывайте, пожалуйста.', true],
  ['Да, Claude, начинайте.', true],
  ['Да, убирайте.', false],
  ['Всё правильно поняли, записывайте.', true],
  ['Норм, погнали.', true],
  ['Ага, супер, принимаю, побежали.', true],
  ['Короче, да.', true],
  ['Господи, да. Пишите уже.', true],
  ['Хорошо, делайте уже.', true],
  ['Давай уже потом.', false],
  ['Господи, как можно!', false],
  ['Ага. Ну да, всё верно, делайте.', true],
  ['Так, хорошо, ну конечно, записывайте.', true],
  ['Ну я же сказала, да, делайте.', true],
  ['Я же сказала.', false],
  ['Да, ну его.', false],
  ['Сделайте, ну, красиво.', false],
  ['Сделайте, ну красиво.', false],
  ['Да, ну нет.', false],
  ['Давай короче.', false],
  ['Делай круто.', false],
  ['Да, выполняй план.', true],
  ['Хорошо, давай этот план.', true],
  ['Да, измени план.', false],
  ['Да, удали этот план.', false],
  ['как это сделать', false],
  ['Как правильно начать', false],
  ['Меняй всё.', false],
  ['Добавь этот файл.', false],
  ['Уберите.', false],
  ['Хорошо, меняй план.', false],
  ['Да, подождите.', false],
  ['Да, только короче.', false],
  ['Нет, меняй план.', false],
  ['Мне план не нравится.', false],
  ['Всё хорошо?', false],
])('to a plan «%s» is a yes: %s', (words, isYes) => {
  speak('ru');
  ask('План', {
    kind: 'question',
    qOptions: [{ qid: '0', label: 'Принять', description: '', said: 'plan' }],
  });
  const answer = () => answerOpenQuestion(col(), words, one<HTMLTextAreaElement>('.input'));
  answer();
  // Words that are unclear bring no reply at first, so they are sent a second time, as a person
  // would. The table therefore gives the verdict in the end and doesn't say whether the card asked
  // before. A second call after a reply would speak to a card that is already answered, hence the
  // condition.
  if (replies.length === 0) answer();
  expect(replies).toMatchObject([isYes ? { choice: '0' } : { message: words }]);
});

/**
 * The plan has to name something that the answers below don't repeat, so that none of them agrees
 * by quoting it. The label is in English because the tests press the button by that text.
 */
const PLAN = {
  kind: 'question',
  qOptions: [{ qid: '0', label: 'Accept', description: '', said: 'plan' }],
  parts: [{ look: 'main', values: ['Order the hats'] }],
} as const;

// One test goes through all the ways in which an unclear yes can be settled, with a new card for
// each. Replies and the words passed on beside them add up over the test, so the steps depend on
// their order, and the later checks count on the earlier entries.
test.each([
  'Yes, go with twenty of them then',
  'Yes, but shorter',
  'Да, бери двадцать тогда',
  'Ну давай, только побыстрее',
  'Да, вперёд, и пораньше закончи',
  'Ну полетели',
  'Хорошо, только не тяни до вечера',
  'Ладно уж, валяй, три так три',
  'Мне нравится, но побыстрее',
  'Ой, ну начинайте, голубчик, а я пока чай поставлю',
  'Отлично придумано',
  'Да, вот теперь верно, начинайте, а я пока чаю попью.',
  'Да, добавь карту',
  'Լավ, բայց արագ',
])('an unclear yes to a plan costs one word more, and the agent reads it, too: %s', (words) => {
  const accept = { decision: 'allow', choice: '0' };
  ask('', PLAN);
  expect([say(words), replies, textOf('.perm-card [role="status"]')?.includes('Do you accept?')]).toEqual([
    true,
    [],
    true,
  ]);
  // The plain yes settles the card, and the words held back until now are passed on beside it.
  // Were they dropped, the agent would start without knowing of "but shorter".
  say('Да');
  expect([replies, besides]).toMatchObject([[accept], [words]]);
  // Chosen on the card.
  ask('', PLAN);
  say(words);
  press('Accept');
  press('Send');
  // The message field has to be empty as well. Left in it, the words would look unsent after they
  // had already gone along with the choice.
  expect([replies, besides, one<HTMLTextAreaElement>('.input').value]).toMatchObject([
    [accept, accept],
    [words, words],
    '',
  ]);
  // Said in the card's own field, and sent again as a wish.
  ask('', PLAN);
  type(words);
  press('Send');
  // Still the two replies from before: the first press only made the card ask, also in its own
  // field.
  expect(replies).toHaveLength(2);
  press('Send');
  // The words are now the reply, so they aren't passed on a second time beside it, and that list
  // stays at two.
  expect([replies[2], besides]).toMatchObject([{ message: words }, [words, words]]);
  // Said there, and then the option is chosen beside it.
  ask('', PLAN);
  type(words);
  press('Send');
  press('Accept');
  press('Send');
  // Words typed into the card and a choice made afterwards belong together: the choice answers,
  // and the words become the third entry beside it.
  expect([replies[3], besides]).toMatchObject([accept, [words, words, words]]);
  // Under the words that were not sent, each answer is one press away.
  for (const answer of ['Change it first', 'Accept']) {
    ask('', PLAN);
    say(words);
    [...document.querySelectorAll<HTMLElement>('.perm-unclear button')]
      .find(({ textContent }) => textContent === answer)
      ?.click();
  }
  // The first four replies were checked above. "Change it first" sends the words as the reply, and
  // "Accept" sends the choice with the words beside it, so the two presses add two replies but one
  // entry beside them. A button that wasn't found would leave a reply out here, since the click is
  // optional.
  expect([replies.slice(4), besides]).toMatchObject([
    [{ message: words }, accept],
    [words, words, words, words],
  ]);
});

const THOUGHTS = 'Семнадцать центов, это сколько, рублей пятнадцать? Дешевле булочки!';
// The place of the question decides. Before the yes it is thinking aloud, behind it, as in
// "Принимаю. А это сколько?", it is a question that wants an answer. A command is stricter: the
// same musing that a plan or a result tolerates leaves it unclear, and so does a long run of
// exclamations.
test.each([
  ['plan', `${THOUGHTS} Принимаю.`, 'allow'],
  ['plan', `${THOUGHTS} ${'Ого. '.repeat(25)} Только без спешки. Принимаю.`, 'unclear'],
  ['plan', 'Принимаю. А это сколько?', 'own words'],
  ['plan', 'Принимаю? Объясните мне, что это значит', 'own words'],
  ['result', `${THOUGHTS} Принимаю.`, 'allow'],
  ['command', `${THOUGHTS} Разрешаю.`, 'unclear'],
  ['command', `${'Ого. '.repeat(25)} Разрешаю.`, 'unclear'],
] as const)('who asks and wonders aloud before the yes to a %s has said it: %s', (said, words, meant) => {
  const qOptions = [{ qid: '0', label: 'Принять', description: '', said: said as Answer }];
  ask('make', said === 'command' ? {} : { kind: 'question', qOptions });
  expect(say(words)).toBe(true);
  const [reply] = replies;
  // No reply at all means that the card asked back. For a command any reply would give another
  // word than "unclear", so those rows also prove that nothing was allowed.
  expect(reply?.choice ? 'allow' : reply ? 'own words' : 'unclear').toBe(meant);
  expect(besides).toEqual(meant === 'allow' ? [words] : []);
});

// Here is no yes to be asked about, so one call must be enough. Nothing may stand beside the
// reply, which already is the wish.
test.each([
  'Make it three days',
  'Пусть поход будет на три дня',
  'Сколько это стоит?',
  'No, only 2025',
  'нет, сделай график',
])('a wish without a yes in it goes to the agent at once: %s', (words) => {
  ask('', PLAN);
  say(words);
  expect([replies, besides]).toMatchObject([[{ message: words }], []]);
});

test('thanks accept a result and no plan, and praise takes nothing back', () => {
  speak('ru');
  // Tries words on a card of their own and closes it, so that many can follow in one test. The
  // result is "0" only if the card took the words whole and accepted. Undefined stands for the
  // other outcomes alike: unclear, answered in own words, or left over as a message.
  const choice = (said: Answer, words: string) => {
    const qOptions = [{ qid: '0', label: 'Принять', description: '', said }];
    const permId = ask('Готово?', { kind: 'question', qOptions });
    const isWhole = answerOpenQuestion(col(), words, one<HTMLTextAreaElement>('.input'));
    close(permId, 'stop');
    return isWhole ? replies.pop()?.choice : undefined;
  };
  expect(choice('accept', 'Спасибо большое!')).toBeUndefined();
  expect(choice('result', 'Спасибо большое!')).toBe('0');
  expect(choice('result', 'Очень красиво получилось, спасибо тебе большое!')).toBe('0');
  expect(choice('result', 'Ой, как хорошо! Спасибо вам.')).toBe('0');
  expect(choice('result', 'Как красиво получилось!')).toBe('0');
  expect(choice('result', 'Ой, как хорошо-то получилось. Ну спасибо вам.')).toBe('0');
  expect(choice('result', 'Очень большое получилось.')).toBeUndefined();
  expect(choice('result', 'Как хорошо было раньше.')).toBeUndefined();
  expect(choice('accept', 'Не очень. Вот и всё.')).toBeUndefined();
  const kept = [
    'Ну хорошо, давайте так, спасибо.',
    'Пусть так и будет',
    'Хорошо, милый, так и оставим.',
    'Очень хорошо написал, спасибо',
    'Да, голубчик',
    'Принимаю, красота какая',
    'Принимаю. Спасибо, Claude, ты молодец.',
    'Ну, сойдёт.',
    'Вот теперь всё верно.',
    'Вот теперь да.',
    'Да, правильно, теперь верно.',
    'Вот это другое дело!',
    "That's right now.",
    'Принимаю, спасибо, всё, до завтра!',
    'Всё прекрасно, принимаю, большое спасибо, вы мне очень помогли!',
    'Принимаю отмеченное, спасибо.',
    'Ընդունում եմ, շնորհակալություն, ցտեսություն։',
    'Leave it like that, thanks.',
    'Отличная работа, принимаю.',
    'Спасибо за работу!',
    // Nor is it the next wish, which would be a message.
    'Принимаю, теперь всё на месте.',
  ];
  // Each of these is close to one that is kept, but adds a change or says too little: "Leave it
  // like that, thanks." accepts, and a bare "Leave it" may mean that the thing should be left
  // alone.
  const changed = [
    'Давайте так, но короче',
    'Давай так везде',
    'Оставь так, а дату поменяй',
    'Очень хорошо написал, теперь напиши сыну',
    'Ну спасибо, голубчик',
    'Голубчик',
    'Leave it',
  ];
  expect([...kept, ...changed].filter((words) => choice('result', words) === '0')).toEqual(kept);
  expect(choice('result', 'Хорошо, теперь эту страницу.')).toBeUndefined();
  expect(choice('result', 'Отлично! Теперь план.')).toBeUndefined();
  expect(choice('result', 'Да, это то, что нужно.')).toBe('0');
  // Undoing takes something away, so being pleased, or even "Да, принимаю работу.", says nothing
  // about it. Only the last line below, whose words name the undoing, gets through.
  expect(choice('undo', 'Всё отлично, спасибо!')).toBeUndefined();
  expect(choice('result', 'Да, исправь.')).toBeUndefined();
  expect(choice('undo', 'Да, принимаю работу.')).toBeUndefined();
  expect(choice('undo', 'Да, всё работает.')).toBeUndefined();
  expect(choice('undo', 'Да, всё в порядке, спасибо.')).toBeUndefined();
  expect(choice('undo', 'Да, откати, спасибо.')).toBe('0');
});

// The same addition weighs differently after the card has asked: "Да, принимаю, добавь карту"
// contains the word it wanted and counts, while "Да, полетели" still lacks it. A condition, as in
// "если без карты", holds the yes back even then.
test.each([
  ['Ага, конечно, принимаю, полетели', '0'],
  ['Да, полетели', undefined],
  ['Да, принимаю, добавь карту', '0'],
  ['Да, принимаю, вход 50 рублей', '0'],
  ['Да, принимаю, вход пятьдесят рублей', '0'],
  ['Принимаю, если без карты', undefined],
])('once a plan has asked for its word, other words beside it change nothing: %s', (words, choice) => {
  ask('План', {
    kind: 'question',
    qOptions: [{ qid: '0', label: 'Принять', description: '', said: 'plan' }],
  });
  const input = one<HTMLTextAreaElement>('.input');
  // The first words are a slangy yes that makes the card ask, and the row's words come second. The
  // input event is repeated for both, so that the second text counts as newly typed.
  for (const said of ['Да, шуруй', words]) {
    input.value = said;
    input.dispatchEvent(new Event('input'));
    answerOpenQuestion(col(), said, input);
  }
  // The last reply is what counts. Undefined covers both no reply and one in own words, so those
  // rows claim no more than that the plan wasn't accepted.
  expect(replies.pop()?.choice).toBe(choice);
});
