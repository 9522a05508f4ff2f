// @vitest-environment happy-dom

import { beforeEach, expect, test } from 'vitest';
import type { PermissionCard } from '../../shared/channels/permissions.ts';
import { t } from '../base/i18n.ts';
import { newChat } from '../send/fixture.ts';
import { type PendingClaude, pending } from '../state/turns.ts';
import { cInst } from '../state/windows.ts';
import {
  ask,
  besides,
  buttonOf,
  close,
  col,
  one,
  openCards,
  press,
  replies,
  say,
  speak,
  textOf,
} from './fixture.ts';
import { answerOpenQuestion } from './permission-center.ts';

// The void makes the hook return undefined. Vitest takes a function returned from beforeEach for a
// teardown and waits for a returned promise, so whatever openCards gives back must not leak out of
// the arrow.
beforeEach(() => void openCards());

// Three cards come in a row. The words settle the first, which asks to create a folder, with a
// plain allow. The second is then expected as allowed by class, since the words gave that leave,
// and the protected third gets no reply.
test.each([
  ['en', 'Allow such actions in this answer.'],
  ['en', 'Allow such actions.'],
  ['ru', 'Разрешать такие действия'],
  ['ru', 'Да, разрешаю все такие действия.'],
  ['hy', 'Թույլատրել նման գործողությունները։'],
  ['ru', 'Разреши и остальные такие же.'],
  ['en', 'Allow the others like this too.'],
  ['hy', 'Թույլատրիր նաև մնացած նմանները։'],
])(
  'who says the words of the link that allows a class of actions has pressed it, in %s: %s',
  (lang, words) => {
    speak(lang);
    const input = one<HTMLTextAreaElement>('.input');
    const first = ask('/p/Sound', { kind: 'edit', creates: 'folder', bulkSafe: true });
    // This guards the setup: if the card did not offer the choice, the words below would name
    // something that the person cannot see.
    expect(buttonOf(t('perm.card.allowRun'))).toBeTruthy();
    answerOpenQuestion(col(), words, input);
    const second = ask('/p/a.md', { kind: 'edit', bulkSafe: true });
    // No such choice stands on this card.
    ask('/p/.env', { kind: 'edit', isProtected: true });
    // True means that the words were taken as an answer to the card, not that they allowed it. The
    // list of replies below has no third entry, so the protected card is still undecided.
    expect(answerOpenQuestion(col(), words, input)).toBe(true);
    // toEqual ignores only undefined fields, so a byClass: true on the first reply would fail
    // here. That keeps the two ways of allowing apart: by the person's words, and by the class
    // they opened.
    expect(replies).toEqual([
      { permId: first, decision: 'allow' },
      { permId: second, decision: 'allow', byClass: true },
    ]);
  },
);

// The third column has four outcomes. "allow" and "deny" are replies, "unclear" means that the
// card took the words but sent no reply, and undefined means that the words were no answer at all.
// The kind matters as much as the words: "И это тоже разрешаю, чего уж там." allows an edit but is
// unclear for a command.
test.each([
  ['edit', 'Yes, I allow it.', 'allow'],
  ['edit', 'Thanks, looks good.', 'allow'],
  ['edit', 'Yes go ahead', 'allow'],
  ['edit', 'Go on with the tests', undefined],
  ['edit', 'No.', 'deny'],
  ['edit', 'Nope.', 'deny'],
  ['edit', 'Better not', 'deny'],
  ['command', 'Пока не надо', 'deny'],
  ['edit', "no don't", 'deny'],
  ['edit', 'Нет, всё хорошо.', 'unclear'],
  ['edit', 'Не спрашивай, а делай.', 'unclear'],
  ['edit', 'Yes, but shorter.', 'unclear'],
  ['edit', 'И это тоже разрешаю, чего уж там.', 'allow'],
  ['edit', 'Разрешаю и это, ставь на место.', 'allow'],
  ['edit', 'Разрешаю и это, ставь только пять.', 'unclear'],
  ['edit', 'Разрешаю, ага, держи карман шире', 'unclear'],
  ['edit', 'Сделай копию. Разрешаю.', 'unclear'],
  ['edit', 'Allow. Scratch that.', 'unclear'],
  ['edit', 'My boss said, allow', 'unclear'],
  ['command', 'И это тоже разрешаю, чего уж там.', 'unclear'],
  ['command', 'Yes, allow.', 'allow'],
  ['command', 'Yes, run it.', 'allow'],
  ['command', 'Да, запускай.', 'allow'],
  ['command', 'Разрешаю эту команду.', 'allow'],
  ['command', "Don't allow.", 'deny'],
  ['command', "I don't allow it.", 'deny'],
  ['command', 'Я не разрешаю.', 'deny'],
  ['command', 'Я против.', 'deny'],
  ['edit', 'Я не против.', 'allow'],
  ['command', 'Да, разрешаю скопировать.', 'allow'],
  ['command', 'Можно Разрешаю', 'allow'],
  ['command', 'Да, можно.', 'allow'],
  ['command', 'Можно?', undefined],
  ['command', 'Можно позже.', 'unclear'],
  ['command', 'Так, э-э, разрешаю, мм.', 'allow'],
  ['command', 'Эм... Нет.', 'deny'],
  ['command', 'Um, allow.', 'allow'],
  ['edit', 'Эмм, да ладно!', 'unclear'],
  ['command', 'Разрешаю выполнить эту команду.', 'allow'],
  ['command', 'Разрешаю скопировать, но не сюда.', 'unclear'],
  ['command', 'Не разрешаю копировать.', 'deny'],
] as const)('to the card of a %s the words %j mean %s', (kind, words, decision) => {
  speak(/[а-я]/.test(words) ? 'ru' : 'en');
  ask(kind === 'command' ? 'cp a.md b.md' : '/p/a.md', { kind });
  // The three-way result comes from two signals. For "Можно?" say() is false, which gives
  // undefined. For "Можно позже." it is true with no reply, so the fallback gives "unclear".
  // Without that fallback the two cases would look the same.
  expect(say(words) ? (replies[0]?.decision ?? 'unclear') : undefined).toBe(decision);
});

// The left column is a list of messages sent one after another to the same card, because choosing
// a model can take two steps. "Opus" alone is not enough and needs "Да." after it, "Назад" leaves
// that step so that "Хайку" can be chosen, and undefined means that no reply went out.
test.each([
  [['Как в чате.'], { decision: 'allow' }],
  [['Разрешаю.'], { decision: 'allow' }],
  [['Да, запускай.'], { decision: 'allow' }],
  [['Давай на Хайку.'], { decision: 'allow', choice: 'Haiku 5.5' }],
  [['Пусть будет как в чате'], { decision: 'allow' }],
  [['Лучше возьми Хайку.'], { decision: 'allow', choice: 'Haiku 5.5' }],
  [['Opus', 'Да.'], { decision: 'allow', choice: 'Opus 5.6' }],
  [['Опус 5.6, пожалуйста', 'Разрешаю'], { decision: 'allow', choice: 'Opus 5.6' }],
  [['Опус', 'Назад', 'Хайку'], { decision: 'allow', choice: 'Haiku 5.5' }],
  [['Нет.'], { decision: 'deny' }],
  // A mere yes may be for something else, and what is no answer goes to the agent.
  [['Да.'], undefined],
  [['Не Опус'], undefined],
  [['Не бери Хайку.'], undefined],
  [['Хайку он не понимает, пусть возьмёт план из папки'], undefined],
])('the card of a helper is answered by %j', (said, answer) => {
  speak('ru');
  // The confirm flag is what makes Opus need a second word, while Haiku is allowed at once. The as
  // const keeps the flag's type at the literal true instead of widening it to boolean.
  const choices = [{ id: 'Opus 5.6', confirm: true } as const, { id: 'Haiku 5.5' }];
  ask('Read it', { kind: 'subagent', choices });
  for (const words of said) say(words);
  // The outer array is compared exactly, so a second reply would fail. The object inside is
  // matched loosely: a row that expects a bare allow does not prove that the reply has no choice
  // in it.
  expect(replies).toEqual(answer ? [expect.objectContaining(answer)] : []);
});

test('a mere yes runs no command and is no message, which would take back the plan', () => {
  ask('make', { kind: 'command' });
  const input = one<HTMLTextAreaElement>('.input');
  input.value = 'Yes.';
  // Both halves matter. True keeps "Yes." from going out as a message, and the empty list shows
  // that the command was not let through.
  expect([answerOpenQuestion(col(), input.value, input), replies]).toEqual([true, []]);
  expect(textOf('.perm-card [role="status"]')).toContain('say “Allow”');
  // Setting value from a script fires no input event, so typing has to be imitated by hand. The
  // hint goes away on that event, not on the next answer.
  input.dispatchEvent(new Event('input'));
  expect(one('.perm-card [role="status"]')).toBeNull();
  // The same yes now passes because the word that the card asked for stands beside it.
  answerOpenQuestion(col(), 'Yes. Allow.', input);
  expect(replies).toMatchObject([{ decision: 'allow' }]);
});

// An undefined decision means only that no reply was sent. The return value of answerOpenQuestion
// is not looked at here, so these rows do not tell held words from an ordinary message. Near pairs
// mark the border: "Да, вставь их все туда." allows the change, "Да, вставь туда дату." does not.
test.each([
  ['en', 'Please.', undefined],
  ['en', 'Yes, write it, please.', 'allow'],
  ['en', 'Change it.', undefined],
  ['en', 'Yes, change it.', 'allow'],
  ['ru', 'Да ну!', undefined],
  ['ru', 'Ну, давай.', 'allow'],
  ['ru', 'Пожалуйста.', undefined],
  ['ru', 'Спасибо, пожалуйста.', undefined],
  ['ru', 'Да, создавай, пожалуйста.', 'allow'],
  ['ru', 'Ага, так и делай.', 'allow'],
  ['ru', 'Да, создай.', 'allow'],
  ['ru', 'Да, это то, что нужно!', 'allow'],
  ['ru', 'Я согласен, начни.', 'allow'],
  ['ru', 'Да, разрешаю создать.', 'allow'],
  ['ru', 'Меняйте, пожалуйста.', 'allow'],
  ['ru', 'Не сохраняйте.', 'deny'],
  ['ru', 'Не, подожди.', 'deny'],
  ['ru', 'Постойте!', 'deny'],
  ['ru', 'Сделай хороший план.', undefined],
  ['ru', 'Хорошо, тогда сделай план.', undefined],
  ['ru', 'Меняй план.', undefined],
  ['ru', 'Сделай всё красиво.', undefined],
  ['ru', 'Создай класс.', undefined],
  ['ru', 'Можно, конечно. Делай, всё хорошо.', 'allow'],
  ['ru', 'Я не согласен.', 'deny'],
  ['ru', 'Вот так.', undefined],
  ['ru', 'И так хорошо.', undefined],
  ['ru', 'Можешь не делать.', undefined],
  ['ru', 'Нет, спасибо.', 'deny'],
  ['ru', 'Отмена. Не создавай этот файл.', 'deny'],
  ['hy', 'Խնդրում եմ։', undefined],
  ['hy', 'Այո, խնդրում եմ։', 'allow'],
  // Several cards may come, and the person speaks of all of them.
  ['ru', 'Да, ставь все.', 'allow'],
  ['ru', 'Да, всё меняйте, пожалуйста.', 'allow'],
  ['ru', 'Да, вставь их все туда.', 'allow'],
  ['ru', 'Да, удаляй все.', undefined],
  ['ru', 'Да, отправь всё.', undefined],
  ['ru', 'Да, оставь все.', undefined],
  ['ru', 'Да, переставь все.', undefined],
  ['ru', 'Да, вставь туда дату.', undefined],
  ['ru', 'Да, вставь все красиво.', undefined],
  ['ru', 'Вставь все.', undefined],
  ['en', 'Yes, put them all in.', 'allow'],
  ['en', 'Yes, change all of them.', 'allow'],
  ['en', 'Yes to all.', 'allow'],
  ['en', 'Yes, delete all of them.', undefined],
  ['en', 'Yes, put them in the other file.', undefined],
  ['en', 'Yes, put it off.', undefined],
  ['hy', 'Այո, բոլորը ավելացրու։', 'allow'],
])('a yes has many forms, and a polite word alone decides nothing, in %s: %j', (lang, words, decision) => {
  speak(lang);
  ask('/p/a.md', { kind: 'edit' });
  answerOpenQuestion(col(), words, one<HTMLTextAreaElement>('.input'));
  expect(replies).toEqual(decision ? [expect.objectContaining({ decision })] : []);
});

// Every row contains a word of consent, but ties it to a condition or withdraws it. The words must
// be held without a reply and still reach the agent once the card is decided.
test.each([
  'Разрешаю. Ой, отмена.',
  'Когда сделаешь копию, разрешаю',
  'When the tests pass, allow.',
  'Allow. Cancel that.',
  'При условии, что есть копия, разрешаю',
  'As long as it costs nothing, allow.',
  'Երբ պատճենես, թույլատրում եմ։',
])('a yes that is put off or taken back in the same breath allows nothing: %s', (words) => {
  ask('make');
  // This yes decides nothing and is not kept either: after the card is allowed, besides holds the
  // row's words alone.
  say('Да');
  expect([say(words), replies]).toEqual([true, []]);
  say('Хватит спрашивать, разрешаю!');
  // The held words travel beside the allow, in their own list, and the sentence that finally
  // allowed the card is not added to it.
  expect([replies, besides]).toMatchObject([[{ decision: 'allow' }], [words]]);
  // A press on "Deny" hands them on as well.
  ask('make');
  say(words);
  press('Deny');
  // Replies pile up through the test, so the second card's reply is at index 1. A denial carries
  // the held words in its own message, which is why besides still has the single entry from the
  // first card.
  expect([replies[1], besides]).toMatchObject([{ decision: 'deny', message: words }, [words]]);
});

// Money asks for more than a yes. "Yes." and "Да, рисуй." are held, while words that name the
// ordering itself are enough. A changed quantity or a condition, as in "Yes, order two." or
// "Рисуй, если дешевле.", holds the card again.
test.each([
  ['Yes, order it.', 'allow'],
  ['Place the order, please.', 'allow'],
  ['Да, заказывайте.', 'allow'],
  ['Да, сделай этот заказ.', 'allow'],
  ['Այո, պատվիրեք։', 'allow'],
  ['Yes.', 'unclear'],
  ['Да, рисуй.', 'unclear'],
  ['Yes, order two.', 'unclear'],
  ['Да, закажи ещё.', 'unclear'],
  ['Да, но закажи другую.', 'unclear'],
  ['Заказывай, голубчик, плачу.', 'allow'],
  ['Разрешаю, мой хороший.', 'allow'],
  ['Да, голубчик.', 'unclear'],
  ['Ну да, рисуй, я же сказала.', 'unclear'],
  ['Озвучивай, голубчик, куда деваться', 'unclear'],
  ['Да конечно рисуй я же тебе уже три раза это сказала', 'unclear'],
  ['Да, заказывай, шесть центов не деньги!', 'unclear'],
  ['Да, заказывай, только не эту', 'unclear'],
  ['Рисуй, если дешевле.', 'unclear'],
  ['Да, и напиши письмо сыну.', 'unclear'],
  ['The order looks good', 'unclear'],
  ['Сижу и плачу', 'unclear'],
  ['Плачу', 'unclear'],
  ['Это разрешено', 'unclear'],
  ['Сколько это стоит?', undefined],
  ['Перечитай ещё вторую главу', undefined],
  ['Не заказывай.', 'deny'],
  ["No, don't order it.", 'deny'],
])('to the card of a paid order %j means %s', (words, meant) => {
  // The card is given both creates and movedFrom. The heading checked below shows that the order
  // wins, so a paid step is not presented as a mere move. The language is not switched here, and
  // Russian and Armenian answers must work on the English card.
  ask('/p/cup.json', { kind: 'edit', label: 'cup.json', creates: 'order', movedFrom: '/p/notes.json' });
  expect(textOf('.perm-what')).toBe('Place this order?');
  const isAnswer = answerOpenQuestion(col(), words, one<HTMLTextAreaElement>('.input'));
  expect(isAnswer ? (replies[0]?.decision ?? 'unclear') : undefined).toBe(meant);
});

// Rows are grouped by outcome, and "message" stands for words that are not taken as an answer.
// Length counts too: the last template is 4 + 20 × 12 = 244 characters and goes out as a message
// although it begins with "Да.".
test.each([
  [
    'allow',
    [
      'Дописывай',
      'Да, вносите.',
      'Ставь.',
      'Вставляйте',
      'Добавляй',
      'Исправляй',
      'Да, создавай, и больше не спрашивай.',
    ],
  ],
  [
    'allow',
    [
      'Да разрешаю я, разрешаю',
      'Да, разрешаю, и всё на сегодня, спасибо',
      'Разрешай',
      'Разреши',
      'Разрешаю, только не спрашивай каждый раз',
      "Yes, and don't ask me again.",
    ],
  ],
  ['unclear', ['Ничего не поняла, но разрешаю', "I don't know, but go ahead"]],
  ['unclear', ['Разрешаю, и пойду отменю', "Allow, and I'm off to undo it"]],
  ['unclear', ['Да, создавайте, конечно, только я в этих значках ничего не понимаю.', 'Да, а я пойду']],
  ['unclear', ['Да всё, всё', 'Теперь исправляй этот файл', 'Теперь меняй эту страницу']],
  ['deny', ['Не разрешай', 'Не меняй', 'Стоп']],
  // Nobody knows all that people say for yes: it costs them a word, not the plan.
  ['unclear', ['Да, удали файл', 'Да, отправляй', 'Yes, delete it', 'Давай, запускай']],
  [
    'unclear',
    [
      'Удаляй',
      'Отправляй.',
      'Да, рисуй кота',
      'Разрешаю всё это безобразие',
      'Разреши и остальные письма',
      'Allow the other letters like this',
      'Да, шуруй',
      'Fix it',
    ],
  ],
  // Nor whether "only faster" or "shorter" takes the yes back.
  ['unclear', ['Разрешаю, но короче', 'Да, только побыстрее', 'Да, сначала прочти', 'Да, и про цену']],
  ['unclear', ['Да, только я хочу короче', 'Yes, but I want it shorter', 'Да, только я сначала прочту']],
  ['unclear', ['Ладно, на сегодня всё', 'Давай, всё на сегодня', 'Ставь, но в конец', 'Yes, later']],
  // Few words may be a yes that nobody has thought of.
  ['unclear', ['Ну полетели', 'Не спрашивай', 'Спасибо', 'Поставь красиво', 'Перечитай главу']],
  [
    'message',
    ['Что это?', 'Да, а это что?', 'Перечитай ещё вторую главу', `Да. ${'Ещё письмо. '.repeat(20)}`],
  ],
])('said to the card of a change, this is taken as %s: %j', (meant, answers) => {
  const input = one<HTMLTextAreaElement>('.input');
  const taken = answers.map((words) => {
    // All the answers of a row share one test, so each gets a fresh card, and the field is emptied
    // and its input event fired before the next one. Otherwise held words or an open card would
    // colour the following result.
    const permId = ask('/p/a.md', { kind: 'edit' });
    input.value = words;
    const isAnswer = answerOpenQuestion(col(), words, input);
    input.value = '';
    input.dispatchEvent(new Event('input'));
    close(permId, 'stop');
    // pop removes the reply it reads. If it stayed in the list, a later unclear answer would find
    // it and be reported with that old decision. Closing with "stop" must add no reply of its own,
    // or the unclear rows could not come out as they do.
    return [words, isAnswer ? (replies.pop()?.decision ?? 'unclear') : 'message'];
  });
  // Words and outcome are compared as pairs, so a failure shows which sentence was misread and not
  // merely that one was.
  expect(taken).toEqual(answers.map((words) => [words, meant]));
});

// The verb has to fit what the card does. Both sentences go to the same card, and the numbers are
// the running count of replies: still 0 after "create it", then 1 after "delete it".
test('"delete it" allows the card that asks to delete a file, and "create it" does not', () => {
  ask('/p/a.csv', { kind: 'edit', label: 'a.csv', deletes: true });
  const answers = ['Yes, create it', 'Yes, delete it'].map((words) => {
    say(words);
    return replies.length;
  });
  expect(answers).toEqual([0, 1]);
});

test('an order that the person gave before allows the change that it led to', () => {
  const chat = Object.assign(newChat('c1'), { messages: [{ role: 'user', text: 'Убери второй абзац' }] });
  cInst('claude-1').chat = chat;
  const timelineEl = document.createElement('div');
  // The double cast lets three fields pass for a whole turn. A test that reaches further into the
  // turn has to supply more of them.
  const turn = { instanceId: 'claude-1', chat, timelineEl } as unknown as PendingClaude;
  ask('/p/a.md', { kind: 'edit' });
  const answer = (words: string) => {
    say(words);
    return replies.length;
  };
  // This is the control: with no turn pending, the earlier message does not count, and the same
  // words that succeed below leave the card open.
  expect(answer('Да, убирай.')).toBe(0);
  pending.set('turn', turn);
  try {
    // The calls run from left to right against one card, so the order matters. "отправляй" was not
    // asked for in the chat and sends nothing, while "убирай" matches the earlier "Убери" and
    // brings the count to 1.
    expect([answer('Да, отправляй.'), answer('Да, убирай.')]).toEqual([0, 1]);
  } finally {
    // The pending map is shared by the module, so a turn left in it after a failed expectation
    // would change what later tests mean by a yes.
    pending.delete('turn');
  }
});

// The second group has no plain "no" in it: putting a fact right, as in "It was not the farm but
// the mill.", also refuses the step as it stands. The message must be the whole sentence, since it
// tells the agent what to do instead.
test.each([
  ...['Не дописывай.', 'Не ставь', "Don't add it.", 'Не вставляй, сначала допиши.', 'Մի ավելացրու։'],
  ...['Поле было не совхозное, а колхозное Остальное можно писать', 'It was not the farm but the mill.'],
])('who forbids or corrects a step denies it, and the agent reads how: %s', (words) => {
  ask('/p/a.md', { kind: 'edit' });
  expect(answerOpenQuestion(col(), words, one<HTMLTextAreaElement>('.input'))).toBe(true);
  expect(replies).toMatchObject([{ decision: 'deny', message: words }]);
});

// Such words lean on an earlier yes, so the helper can first open a card and press a button on it,
// then ask for a second one and report how the words were taken there.
test('"this one too" is a yes to the change that is asked for right after another yes', () => {
  const turn = { instanceId: 'claude-1' } as PendingClaude;
  pending.set('turn', turn);
  const input = one<HTMLTextAreaElement>('.input');
  const meaning = (words: string, first?: string, more: Partial<PermissionCard> = { kind: 'edit' }) => {
    if (first) {
      ask('/p/a.md', { kind: 'edit' });
      press(first);
    }
    // The reply to the first card is dropped so that replies[0] can only belong to the second. The
    // array is emptied in place because an imported binding cannot be assigned, and the fixture
    // has to go on filling the same array.
    replies.length = 0;
    const permId = ask('/p/b.md', more);
    input.value = words;
    const isAnswer = answerOpenQuestion(col(), words, input);
    close(permId, 'stop');
    input.value = '';
    input.dispatchEvent(new Event('input'));
    return isAnswer ? (replies[0]?.decision ?? 'unclear') : 'message';
  };
  try {
    const yes = ['И это тоже.', 'Это тоже', 'И этот', 'Тоже да', 'This one too.', 'And that', 'Սա էլ։'];
    // Filtering down to the offenders makes a failure list the sentences that were misread,
    // instead of a bare false.
    expect(yes.filter((words) => meaning(words, 'Allow') !== 'allow')).toEqual([]);
    const others = [
      'Запиши это тоже',
      'И это тоже удали',
      'Это тоже?',
      'Это тоже неправильно',
      'And that title',
    ];
    expect(others.filter((words) => meaning(words, 'Allow') === 'allow')).toEqual([]);
    // After a denial there is no yes to repeat, so "too" stays unclear.
    expect(meaning('Это тоже', 'Deny')).toBe('unclear');
    // The earlier yes was given to an edit, and it does not stretch to a command.
    expect(meaning('Это тоже', 'Allow', { kind: 'command' })).toBe('unclear');
    // The copy has the same contents but is another object, as a new turn would be. No first card
    // is pressed this time, so the yes from the old turn must not carry over.
    pending.set('turn', { ...turn });
    expect(meaning('Это тоже')).toBe('unclear');
  } finally {
    pending.delete('turn');
  }
});

// The helper returns whether the words were taken, what the field still shows and how many replies
// have gone out in total. The count runs on across both cards, which is why the second one starts
// at 1.
test('an unclear answer to a step stays in the field with its card, and goes to the agent with the decision', () => {
  const input = one<HTMLTextAreaElement>('.input');
  const answer = (words: string) => [say(words), input.value, replies.length];
  ask('make');
  expect(answer('Да, только побыстрее')).toEqual([true, 'Да, только побыстрее', 0]);
  // The held words are left selected, so whatever is typed next replaces them.
  expect(input.value.slice(input.selectionStart, input.selectionEnd)).toBe('Да, только побыстрее');
  // A mere yes tells the agent nothing, however often it is sent.
  expect([answer('Да'), answer('Да')]).toEqual([
    [true, 'Да', 0],
    [true, 'Да', 0],
  ]);
  press('Allow');
  expect([input.value, replies, besides]).toMatchObject([
    '',
    [{ decision: 'allow' }],
    ['Да, только побыстрее'],
  ]);
  ask('make');
  // Saying the same unclear words again settles the card: the first time they are held, the second
  // time they go out as a denial with the words as its message and the field is cleared. A mere
  // "Да" repeated above does not do this.
  expect([answer('Да, но короче'), answer('Да, но короче')]).toEqual([
    [true, 'Да, но короче', 1],
    [true, '', 2],
  ]);
  expect([replies[1], besides.length]).toMatchObject([{ decision: 'deny', message: 'Да, но короче' }, 1]);
});

test.each([
  ['a new file', { creates: 'file' }, 'Да, удаляй.'],
  ['a move', { movedFrom: '/p/b.md' }, 'Yes, delete it.'],
  ['a command', { kind: 'command' }, 'Да, перезапусти.'],
  ['a command to copy', { kind: 'command', detail: 'cp a.md b.md' }, 'Разрешаю удалить.'],
] as const)('an order to do something else lets nothing happen: %s', (_, card, words) => {
  // The row is spread after kind: 'edit', so a row with its own kind turns the card into a command
  // and the others stay edits.
  ask('/p/a.md', { kind: 'edit', ...card });
  answerOpenQuestion(col(), words, one<HTMLTextAreaElement>('.input'));
  expect(replies).toEqual([]);
});

// Each card hears all three orders, nine pairs in all, and just the one whose verb fits the card
// may allow it.
test.each([
  ['a change', {}, 'Да, меняй все.'],
  ['a move', { movedFrom: '/p/b.md' }, 'Да, переноси все.'],
  ['a command', { kind: 'command' }, 'Да, запускай все.'],
] as const)('an order about "all" agrees only to the card that does as it says: %s', (_, card, agreed) => {
  for (const words of ['Да, меняй все.', 'Да, переноси все.', 'Да, запускай все.']) {
    const permId = ask('/p/a.md', { kind: 'edit', ...card });
    answerOpenQuestion(col(), words, one<HTMLTextAreaElement>('.input'));
    // splice(0) returns the replies and empties the list in one step, so each round is judged on
    // its own.
    expect(replies.splice(0)).toEqual(words === agreed ? [{ permId, decision: 'allow' }] : []);
    close(permId, 'stop');
  }
});

// The correction has to leave at once as the message of a denial. If it waited for the turn to end
// while the turn waited for the card, neither could move.
test('a correction reaches a model by key with its card: as a message it would wait for the turn, and the turn for the card', () => {
  col().dataset.agent = 'deepseek';
  const words = 'The entry costs 50, and children pay nothing';
  ask('/p/a.md', { kind: 'edit' });
  expect(say(words)).toBe(true);
  ask('/p/b.md', { kind: 'edit' });
  // The same words are said twice. In the first round nothing is added to the earlier denial, and
  // in the second they go out as a denial of their own.
  for (const held of [[], [{ decision: 'deny', message: 'Да, шуруй' }]]) {
    say('Да, шуруй');
    expect(replies).toMatchObject([{ decision: 'deny', message: words }, ...held]);
  }
});

// The number is how many replies are expected: 1 if the second sentence allows the change, 0 if it
// is still held. A sigh or "Теперь" before the word is harmless, but a condition, an amount, a
// doubt or another person's word keeps the card open.
test.each([
  ['Тьфу ты. Разрешаю', 1],
  ['Ёлки-палки, да разрешаю я!', 1],
  ['Теперь разрешаю.', 1],
  ['Теперь разрешаю удалить', 0],
  ['Now I allow it.', 1],
  ['Oh for goodness sake. Allow.', 1],
  ['Если без даты, разрешаю', 0],
  ['Вход 50 рублей, разрешаю', 0],
  ['Двадцать штук, разрешаю', 0],
  ['Разрешаю удалить', 0],
  ['Разрешаю. Ой, ошиблась окном.', 0],
  ['Разрешаю, минутку', 0],
  ['Никогда. Разрешаю', 0],
  ['Сомневаюсь! Разрешаю', 0],
  ['Allow, and take it back', 0],
  ['Муж сказал, разрешаю', 0],
  ['Let me think. Allow.', 0],
  ['Maybe. Allow.', 0],
])('once the card has told its word, a sigh before that word changes nothing: %s', (words, allowed) => {
  ask('/p/a.md', { kind: 'edit' });
  const input = one<HTMLTextAreaElement>('.input');
  // "Да, шуруй" goes first because it is unclear, which makes the card name the word it wants.
  // Only then does the row's sentence count as an answer to that request.
  for (const said of ['Да, шуруй', words]) {
    input.value = said;
    input.dispatchEvent(new Event('input'));
    answerOpenQuestion(col(), said, input);
  }
  expect(replies).toHaveLength(allowed);
});

// A leading "No" is not enough to refuse: "No idea" is held without a reply. The second sentence
// does refuse, and it is passed on whole, not cut down to the "No".
test('a No with more words refuses a command, and the agent reads them', () => {
  ask('make', { kind: 'command' });
  expect([say('No idea'), replies]).toEqual([true, []]);
  say('No, wait. I read it first.');
  expect(replies).toMatchObject([{ decision: 'deny', message: 'No, wait. I read it first.' }]);
});

// Some of these sentences would do elsewhere: "Thanks, looks good." allows a plain edit. What
// holds them back here is the cost, the protected place or the command.
test.each([
  ['an order that costs money', '/p/order.json', { kind: 'edit', creates: 'order' }],
  ['a change to a protected place', '/p/.env', { kind: 'edit', isProtected: true }],
  ['a command', 'make', { kind: 'command' }],
] as const)('a yes to something else is no consent to %s', (_, label, card) => {
  ask(label, card);
  for (const words of [
    'Thanks, looks good.',
    'Yes',
    'Yes, fix it',
    'Да, выполняй план.',
    'Разрешаю прочесть',
  ])
    say(words);
  expect(replies).toEqual([]);
  say('I allow it');
  // One reply after the plain consent shows that the five sentences before it left the card open,
  // and that it could still be allowed.
  expect(replies).toHaveLength(1);
});
