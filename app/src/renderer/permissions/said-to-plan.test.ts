// @vitest-environment happy-dom

import { beforeEach, expect, test } from 'vitest';
import { t } from '../base/i18n.ts';
import { ask, close, col, one, openCards, replies, speak } from './fixture.ts';
import { answerOpenQuestion } from './permission-center.ts';
import { placeOfNamed } from './said-to-question.ts';

// The hook gives Vitest nothing back, because a function returned from beforeEach would be run as
// a cleanup. `void` therefore drops whatever openCards returns. Where a test here needs the opened
// page, it reaches it through `col`, `one` and `replies` from the fixture.
beforeEach(() => void openCards());

/** Whether the words agree to a plan, whose card shows the person's request. */
function isYesToPlan(words: string, objective = '', request = ''): boolean {
  // The label is looked up at the call and not once for the file, so it follows the language that
  // a test has set with `speak` before. `as const` keeps "plan" a literal type instead of a plain
  // string.
  const qOptions = [{ qid: '0', label: t('ep.accept'), description: '', said: 'plan' }] as const;
  // This card is a plain object that is not opened with `ask`, so no reply comes of it and a test
  // can try many words in a row without closing anything. Label and detail are empty, which leaves
  // the two parts below as the source of what the plan says.
  const card = { permId: 'p', instanceId: 'claude-1', kind: 'question', label: '', detail: '' } as const;
  // Both parts are present even when a test gives no request or no objective: the value is then an
  // empty string, not a missing part. The request comes first here, while it is the last parameter
  // of this function.
  const parts = [
    { look: 'words', values: [request] },
    { look: 'main', values: [objective] },
  ] as const;
  // Zero is the place of the single option above. The comparison has to be with 0 itself, since 0
  // is falsy and a mere truth test would turn the yes into a no. Whatever else comes back counts
  // as no, so a false doesn't tell a refusal from words that are only unclear.
  return placeOfNamed({ ...card, parts, qOptions }, words) === 0;
}

// A row is one test: a language, the verdict, and several answers that share it. The plan is a
// single verb, "move" in the row's language. So "Да, перенеси их." agrees, as it repeats the verb
// with a mere pronoun, while "Да, переносите в другую папку." doesn't, as it adds a place that the
// plan lacks. A new answer belongs in a row whose language and verdict both fit it.
test.each([
  ['ru', true, ['Да, переносите.', 'Да, перенеси, пожалуйста.', 'Хорошо, переносите.']],
  ['ru', true, ['Да, хочу.', 'Да-да, перенеси!', 'ok go', 'давай', 'Ладно, давай.', 'Ну ладно, переноси.']],
  ['ru', true, ['Да переноси конечно', 'Давай, переноси.', 'Переносите.', 'Да, перенеси их.', 'Да)']],
  ['ru', false, ['Хорошо, удали этот файл.', 'Ладно, отправь мне.', 'Переносите план.']],
  ['ru', false, ['Сделай, пожалуйста, красиво.', 'Сделай, как я хотела.', 'Давай удали']],
  ['ru', false, ['Да нет, не надо.', 'Давай потом.', 'Да, но сначала переведи.', 'Да, озвучивайте?']],
  [
    'ru',
    false,
    ['Озвучивайте.', 'Да, озвучивайте.', 'Да, переводи план.', 'Да, озвучь красиво.', 'Ладно, не переноси.'],
  ],
  ['ru', false, ['Может, да.', 'Отлично, исправь.', 'Да, переносите в другую папку.', 'Ладно, потом.']],
  ['en', true, ['ok go', 'Go for it!', 'Sure, do it.', 'Yes, move them.', 'Alright, move it.']],
  ['en', true, ['go ahead, move it', 'Looks good to me.']],
  ['en', false, ['Ok, now delete it.', 'Alright, fix it.', 'Ok, send it.']],
  ['en', false, ['Ok, but first translate it.', 'No go.', 'Ok, go?', 'Go slower.', 'Copy it.']],
  ['en', true, ['Correct.', 'Yes, correct, thanks.']],
  [
    'en',
    false,
    ['Great, now this file.', 'Correct this file.', 'Please correct this file.', 'Now please correct.'],
  ],
  ['en', false, ["Ok, don't move it.", 'Sure, later.', 'Not sure.', 'Yes, move it elsewhere.']],
  ['hy', true, ['Այո, տեղափոխիր։', 'Լավ, տեղափոխեք։', 'Հա', 'ok']],
  // A wish that the plan doesn't name would be lost behind the yes.
  ['ru', false, ['Да, сократи.', 'Да, перепиши.', 'Да, исправь это.', 'Да, удали их.', 'Да, опубликуй.']],
  [
    'en',
    false,
    ['Yes, shorten it.', 'Yes, fix that, then go ahead.', 'Yes, delete them all.', 'Yes, deploy.'],
  ],
  ['hy', false, ['Այո, կրճատիր։', 'Այո, ջնջեք։']],
  ['ru', false, ['Давай я.', 'Можно я это', 'Хорошо, пиши мне.', 'Ладно, всё.', 'Разрешаю отменить.']],
  ['hy', false, ['Թարգմանեք։', 'Լավ, ջնջիր այս ֆայլը։', 'Ոչ, պետք չէ։', 'Այո, բայց հետո։']],
])('what was offered is agreed to in the words of the offer, in %s: %s %j', (lang, isYes, answers) => {
  // This has to come before the filter below, because isYesToPlan asks for the label of its option
  // anew at each call.
  speak(lang);
  // A row in a language without an entry here would get undefined, and isYesToPlan would then fall
  // back to its empty objective. The answers would be judged against a plan that says nothing, so
  // a new language needs its verb here first.
  const plan = { ru: 'Перенести', en: 'Move', hy: 'Տեղափոխել' }[lang];
  // The filter keeps the answers that were taken for a yes. They must be the whole row or none of
  // it, and a failure lists exactly the answers that went the wrong way, which a plain true or
  // false would hide.
  expect(answers.filter((words) => isYesToPlan(words, plan))).toEqual(isYes ? answers : []);
});

// The answers of a language stand in one string, a sentence apiece. They start with or contain a
// word of consent, but are doubtful, as "Скорее да.", talk about something else, as "Да, этот
// файл.", or mean the opposite, as "Да, ладно" does once it becomes "Ой, да ладно."
test.each([
  [
    'ru',
    'Ну да, ну да. Ага, ага. Вот это да! Ой, да ладно. Хорошо тебе. Ладно тебе. Скорее да. Да, этот файл. Всё так же.',
  ],
  ['en', "Sure, sure. Oh sure. Yes, just that. Ok, that's all. Yes, stop. Is it ok. Great, just great."],
])(
  'what only begins like a yes or is bitter agrees neither to a plan nor to a change, in %s',
  (lang, answers) => {
    speak(lang);
    // The same words are tried twice: as an answer to an open card for an edit, and against a
    // plan. The two ask for consent in different ways, and a sentence fails the test if either of
    // them takes it.
    const isYes = (words: string) => {
      // A new card is opened for each sentence. Its id is kept so that it can be closed again
      // before the next one is tried.
      const permId = ask('/p/a.md', { kind: 'edit' });
      answerOpenQuestion(col(), words, one<HTMLTextAreaElement>('.input'));
      // Without this the cards would pile up, and a later sentence could be taken for the answer
      // to an earlier card.
      close(permId, 'stop');
      // A reply of whatever kind counts here, not just an approval, so the edit card must have
      // stayed silent. Replies remain in the list, so one sentence that slips through there makes
      // those after it fail too: the first one reported is the cause. The plan has "stop" among
      // its words on purpose for "Yes, stop.", which must not pass as a repetition of it.
      return replies.length > 0 || isYesToPlan(words, 'Fix the stop button');
    };
    // The split is at a space behind a full stop or an exclamation mark. The lookbehind leaves the
    // mark on its sentence, "Sure, sure. Oh sure." giving "Sure, sure." and "Oh sure.", because
    // the mark is part of what is judged. A sentence added above must not have such a mark
    // followed by a space inside it.
    expect(answers.split(/(?<=[.!]) /).filter(isYes)).toEqual([]);
  },
);

/** What people say to a plan, each beside what sounds nearly the same and is none. */
const YES_OR_NOT: readonly (readonly [lang: string, yes: string, not: string])[] = [
  ['ru', 'Да.', 'Да нет.'],
  ['ru', 'Да, ладно.', 'Да ладно!'],
  ['ru', 'Да, пожалуйста.', 'Да, но короче, пожалуйста.'],
  ['ru', 'Да, печатайте.', 'Не печатайте.'],
  ['ru', 'Да, напечатайте.', 'Да, напечатайте два.'],
  ['ru', 'Да, готовьте.', 'Да, готовьте другой.'],
  ['ru', 'Да, удаляйте.', 'Да, удаляйте остальное.'],
  ['ru', 'Всё верно, удаляйте.', 'Да, всё, кроме писем, удаляйте.'],
  ['ru', 'Разрешаю удалить.', 'Разрешаю посмотреть.'],
  ['ru', 'Да, добавляйте.', 'Да, и ещё добавьте дату.'],
  ['ru', 'Да, конечно, делайте.', 'Да, если это бесплатно, делайте.'],
  ['ru', 'Верно.', 'Верно ли?'],
  ['ru', 'Верно, правьте.', 'Верно переведите.'],
  ['ru', 'Правильно. Печатайте.', 'Правильно ли печатать.'],
  ['ru', 'Совершенно верно.', 'Совершенно неверно.'],
  ['ru', 'Абсолютно точно.', 'Абсолютно не то.'],
  ['ru', 'Полностью согласна.', 'Не полностью согласна.'],
  ['ru', 'Вполне подходит.', 'Вполне можно и без этого.'],
  ['ru', 'Вы всё правильно поняли.', 'Вы всё неправильно поняли.'],
  ['ru', 'Да, вы правильно поняли.', 'Вы правильно поняли?'],
  ['ru', 'Ты всё правильно понял.', 'Ты хороший.'],
  ['ru', 'Ну создавайте уже.', 'Уже создали?'],
  ['ru', 'Пишите уже, пожалуйста.', 'Уже хорошо.'],
  ['ru', 'Создавайте.', 'Создавайте, только без картинок.'],
  ['ru', 'Угу, давай.', 'Давай не сейчас.'],
  ['ru', 'Ну давайте.', 'Давайте сначала обсудим.'],
  ['ru', 'Ок, дальше.', 'Ок, дальше?'],
  ['ru', 'Ладно, дальше.', 'Ладно, дальше я.'],
  ['ru', 'Давай дальше.', 'Дальше.'],
  ['ru', 'Хорошо, давай дальше.', 'Хорошо, что дальше?'],
  ['ru', 'Всё так.', 'Всё так плохо.'],
  ['ru', 'Всё так, пишите.', 'Всё не так, пишите.'],
  ['ru', 'Да, всё верно, записывайте.', 'Верно всё, кроме второго.'],
  ['ru', 'Можете приступать.', 'Можете показать.'],
  ['ru', 'Приступайте.', 'Сначала покажи.'],
  ['ru', 'Естественно.', 'Естественно, нет.'],
  ['ru', 'Само собой, делайте.', 'Само собой не получится.'],
  ['ru', 'Я за.', 'Я за другой план.'],
  ['ru', 'Поддерживаю.', 'Поддерживаю, но позже.'],
  ['ru', 'Ладно, пишите.', 'Ладно, забудьте.'],
  ['ru', 'Принимается.', 'Не принимается.'],
  ['ru', 'Да, делай всё.', 'Да, делай всё иначе.'],
  ['ru', 'Давай.', 'Ну всё, давай.'],
  ['ru', 'Делай, дорогой.', 'Давай, дорогой.'],
  ['ru', 'Хорошо, делай уже.', 'Всё уже хорошо.'],
  ['ru', 'Да, так и надо.', 'Да, надо же!'],
  ['ru', 'Даю добро.', 'Не даю добро.'],
  ['ru', 'Да, этот план.', 'Да, это…'],
  ['en', 'Aye, go on then.', 'Yes, the'],
  ['en', 'Great.', 'Yes, "great".'],
  ['en', 'Yes.', 'Yes and no.'],
  ['en', 'Yes, please do.', 'Yes, but not now.'],
  ['en', 'Yes, go on.', 'Go on about the garden.'],
  ['en', 'Ok, carry on.', 'Carry on with the old plan.'],
  ['en', 'Yes, print it.', 'Yes, print it twice.'],
  ['en', "That's exactly right.", "That's not right."],
  ['en', 'Exactly right.', 'Not exactly right.'],
  ['en', 'That is fine.', 'That is not fine.'],
  ['en', 'That’s right, go ahead.', 'That’s all.'],
  ['en', 'Absolutely right, go ahead.', 'Absolutely not.'],
  ['en', 'Definitely.', 'Definitely not.'],
  ['en', 'Sure thing.', 'Sure, later.'],
  ['en', 'Great, go ahead.', 'All wrong, start again.'],
  ['en', "Yes, let's do that.", "Let's do that later."],
  ['en', 'Yes, do it all.', 'Yes, do it all again.'],
  ['en', 'Do it.', 'Do it without pictures.'],
  ['en', 'Yes, delete it.', 'Yes, and also delete the old file.'],
  ['ru', 'Давай, переноси.', 'Давай завтра.'],
  ['ru', 'А давайте.', 'А давайте потом.'],
  ['ru', 'Давай так и сделаем.', 'Так и не понял.'],
  ['ru', 'Понятно, делай.', 'Понятно.'],
  ['ru', 'Делай как написано.', 'Делай не как написано.'],
  ['ru', 'Мне всё нравится.', 'Мне не всё нравится.'],
  ['ru', 'Да, это то, что я просила.', 'Сделай всё, как я просила.'],
  ['en', 'Go ahead with the plan.', 'Go ahead with the other plan.'],
  ['en', 'I like it.', 'I like the first one.'],
  ['en', 'That works for me.', 'That works for him.'],
  ['ru', 'Да, дописывайте.', 'Да, дописывайте, только без картинок.'],
  ['ru', 'Да, печатайте их.', 'Нет, везде.'],
  ['ru', 'да допиши', 'да план допиши'],
  ['ru', 'хорошо выкладывай', 'хорошо останавливай'],
  ['ru', 'Ладно, можете публиковать.', 'Да, можно поменять.'],
  ['ru', 'Отличный план, поехали.', 'Красиво сделай.'],
  ['ru', 'Да, переложи.', 'Да, отложи.'],
  ['en', 'Good plan.', 'Good plan?'],
  ['en', 'The plan looks good, go ahead.', 'The plan needs work.'],
  ['en', 'Yes, rename them all.', 'Yes, change the plan.'],
  ['en', 'yes thats right', 'Yeah, right.'],
  ['en', 'Right, carry on.', 'Do it the right way.'],
  ['en', 'Sure, why not.', 'Why not.'],
  ['en', 'Sounds good, thanks.', 'Sounds good, just not the last step.'],
  ['hy', 'Այո, տպիր։', 'Այո, չեղարկիր։'],
  ['hy', 'Սկսի՛ր։', 'Սկսե՞լ։'],
  ['hy', 'Եղավ։', 'Չեղավ։'],
  ['hy', 'Առաջ։', 'Առաջ, բայց հետո։'],
  ['en', '👍🏽', '👎'],
  ['en', '+', '+ a copy'],
  ['ru', 'Да 👍', '👍, но короче'],
  // The plan says it in another word.
  ['en', 'Yes, remove them.', 'Yes, replace them.'],
  ['ru', 'Да, перенеси.', 'Да, отправь.'],
  // The workspace is in another language than the person's words.
  ['en', 'Да, переносите.', 'Да, но сначала сделайте копию.'],
  ['hy', 'Yes, move them.', 'Yes, move them to the archive.'],
  // An answer of any length is judged at once.
  ['ru', 'Да, так и делай! '.repeat(100), `${'Да, так и делай! '.repeat(100)}Но позже.`],
];

// A pair is tested together, so that whoever loosens a rule for the left side sees at once whether
// its neighbour on the right slips through. Often a comma, a question mark or one more word is the
// entire difference, as in "Да, ладно." and "Да ладно!".
test.each(YES_OR_NOT)('in %s, «%s» agrees to a plan, and «%s» does not', (lang, yes, not) => {
  speak(lang);
  // All rows share these plans, since a row names none of its own. A yes that uses a verb needs a
  // plan here that means the same: "Yes, remove them." is carried by "Delete", while "Да,
  // отправь." must fail because none of them sends something. Adding a plan can therefore turn a
  // right side into a yes.
  const plans =
    'Переложить, Удалить, Дописать, Напечатать, Подготовить, Исправить, Опубликовать, Print, Rename, Move, Delete, Տպել'.split(
      ', ',
    );
  // For the left side one fitting plan is enough. For the right side the same `some` is the strict
  // direction: a single plan that lets the words pass makes the test fail.
  const isYes = (words: string) => plans.some((plan) => isYesToPlan(words, plan));
  // `map` also passes an index, which isYes ignores. Given directly to `map`, isYesToPlan would
  // take that index for its objective. Both verdicts are compared at once, so a failure shows
  // which half of the pair is wrong.
  expect([yes, not].map(isYes)).toEqual([true, false]);
});

// A row holds a plan, the words that agree to it and those that don't. The patterns of withWordsOf
// show the distinctions at stake. In "Удалить черновики и письма", "черновики" alone is no place
// to end, because "и" follows, so "удаляй черновики" covers a part only. In "Вставить семь
// фотографий", the number before the noun turns its ending into a plural one: "фотографии" matches
// and "фотографию" doesn't. An empty list of agreeing words is meant: to a plan that keeps or
// forbids something, repeating its verb is no clear yes.
test.each([
  [
    'Поменять местами главы «Берёзовка» и «Покровское»',
    ['Да, меняй местами', 'Да, поменяйте их местами.', 'да меняй главы местами пожалуйста'],
    [
      'Да, меняй местами, но потом',
      'Да, меняй местами заголовки',
      'Да, меняй местами красиво',
      'Меняй местами?',
    ],
  ],
  [
    'Вставить семь фотографий в документ «Деревни»',
    ['Да, вставляй фотографии', 'Да, вставляй эти фотографии'],
    [
      'Да, удаляй фотографии',
      'Да, вставляй документ',
      'Да, вставляй фотографию',
      'Да, вставляй фотографии в этот файл',
    ],
  ],
  // Agreeing to a part is no yes to the rest.
  ['Удалить черновики и письма', ['Да, удаляй'], ['Да, удаляй черновики', 'Да, удаляй письма']],
  [
    'Удалить черновики папки «Письма»',
    ['Да, удаляй черновики'],
    ['Да, удаляй папку Письма', 'Да, удаляй всё, кроме писем'],
  ],
  [
    'Order a picture of a coffee cup',
    ['Yes, order it', 'Да, заказывай'],
    ['Yes, order two', 'Order it later'],
  ],
  ['Заменить фото на видео', ['Да, замени фото'], ['Да, замени фото на это', 'Да, замени видео']],
  ['Поменять даты похода', ['Меняй, говорю.'], ['Я говорю', 'Меняй, говорю, заголовки']],
  ['Исправить дату', ['Да, поправь'], ['Да, замени', 'Да, не исправь дату']],
  ['Убрать номера глав на странице', ['Убирай', 'Да, стирай'], ['Собирай', 'Убери картинки']],
  ['Собрать письма в один файл', ['Собирайте'], ['Стирай']],
  [
    'Insert the seven photos into the text',
    ['Yes, insert the photos'],
    ['Yes, delete the photos', 'Yes, insert the text'],
  ],
  ['Delete the folder icons', ['Yes, delete the folder icons'], ['Yes, delete the other icons']],
  // Behind a clear yes any verb counts that is the plan's own, and none that only resembles it.
  [
    'Вернуть водокачку',
    ['Да, возвращай, голубчик, возвращай.', 'Да, верни водокачку'],
    ['Да, верни как было', 'Да, возвращай главы'],
  ],
  ['Подобрать фотографии', ['Да, подбирай', 'Да, подбери'], ['Да, разбирай', 'Да, подбирай другие']],
  ['Набрать текст', ['Да, набирай'], ['Да, собери']],
  ['Закрыть страницу', ['Да, закрывай'], ['Да, открывай', 'Закрой']],
  // "Wait", "Stop it" and "Sorry" share only some letters with the plan.
  ['Поставить фотографии', ['Да, поставьте'], ['Постой', 'Да постой ты']],
  ['Переставить главы', ['Да, переставляй'], ['Перестань', 'Простите']],
  ['Послать письмо', [], ['Послушайте']],
  ['Отменить бронь', [], ['Да, меняй']],
  ['Отправить письма', ['Отправляй'], ['Да, правь']],
  ['Убрать повторы', ['Убирай'], ['Да бери, бери']],
  ['Удлинить текст', ['Да, удлини'], ['Да, удаляй']],
  ['Publish the page', ['Yes, post it'], ['Yes, postpone it']],
  ['Հավաքել լուսանկարները', ['Այո, հավաքիր'], ['Այո, հանիր']],
  ['Отклеить надпись', ['Да, отклеивай'], ['Да, приклеивай']],
  ['Оставить четыре главы', [], ['Да, оставь', 'Да, так и оставь', 'Оставляй']],
  ['Не показывать даты', [], ['Да, показывай']],
  ['Check the dates', ['Yes, check them', 'Yes, check the dates'], ['Yes, check the letters']],
  ['Keep four chapters', [], ['Yes, keep it']],
  ['Delete everything except the reports', [], ['Yes, delete the reports', 'Yes, delete everything']],
  ['Ավելացնել լուսանկարները տեքստում', ['Այո, ավելացրու լուսանկարները։'], ['Այո, ջնջիր լուսանկարները։']],
])('a yes in words of the plan itself agrees to “%s”', (objective, yes, not) => {
  // No language is set here, so Russian, English and Armenian words are judged in whatever
  // language the page opens with. The words decide, not the language of the workspace.
  const agreed = [...yes, ...not].filter((words) => isYesToPlan(words, objective));
  // The filter preserves order, so one comparison finds both a yes that was missed and a no that
  // was let through. The agreeing words have to come first in the joined list for this to work.
  expect(agreed).toEqual(yes);
});

// Here the plan is judged together with the request that it answers. Details of the plan may be
// repeated if they keep their role: for a meeting moved from 5 to 7 May, "Да, на 7 мая" agrees,
// and "Да, на 5 мая" names the old day as the new one and doesn't. Likewise "на 23 августа" is
// just the end of the range 21–23 and would change the plan.
test.each([
  [
    [
      'Дополни путеводитель.',
      'Вставить фотографии в путеводитель по смыслу',
      'Пять фотографий стоят в тексте',
    ],
    ['Да, давай быстрее', 'Ладно, вставляй.', 'Да, по смыслу', 'Ну наконец-то, да!'],
    ['Вставляй шесть.', 'Вставляй 1', 'Да, вставляй фотографию', 'Да, по одной', 'Да, быстрее покажи'],
  ],
  [
    ['Поход перенесли. Поменяй даты везде, и на странице.', 'Перенести поход на 21–23 августа', ''],
    ['Да, меняй даты', 'Да, я же сказала, не тяни', 'Хорошо, жду'],
    [
      'Да, на 23 августа',
      'Да, меняй страницу',
      'Я же сказала',
      'Да сколько можно!',
      'Быстрее',
      'Ага, конечно',
      'Хорошо, я сама',
    ],
  ],
  // Another order, and talk that may be for somebody else in the room, agree to nothing.
  [
    ['Напиши тёте Вере.', 'Написать письмо тёте Вере, остальное не менять', ''],
    [
      'Да, пиши письмо',
      'Пиши, милая, мне некогда',
      'Да пиши же наконец',
      'Разрешаю написать',
      'Ну что же, дружочек, пиши',
    ],
    [
      'Да, сокращай',
      'Да, меняй',
      'Хорошо, исправляй',
      'Да, пиши. Печатай.',
      'Разрешаю удалить',
      'Да, милая',
      'Да, мой хороший',
      'Так и оставь',
      'Да что же это',
      'Да, мне некогда',
      'Давай подожду',
      'Пиши просто',
      'Да блин!',
    ],
  ],
  [
    ['Поменяй даты похода и сбора на странице.', 'Перенести поход на 21–23 августа', ''],
    ['Да, меняй даты похода'],
    ['Да, меняй даты сбора', 'Да, меняй страницу'],
  ],
  [
    ['Перенеси встречу.', 'Перенести встречу с 5 мая на 7 мая', ''],
    ['Да, на 7 мая'],
    ['Да, 5 мая', 'Да, на 5 мая', 'Да, переноси файлы'],
  ],
  [
    ['Разбери папку.', 'Разложить письма по годам, ничего не удалять', ''],
    ['Что ж, раскладывай', 'Да, по годам'],
    ['Да, удаляй', 'Удаляй', 'Да что ж'],
  ],
  // Whoever repeats what was asked for refuses a plan that does something else.
  [
    ['Покажи файлы. Сделай копию.', 'Удалить старые файлы', ''],
    ['Да, удаляй'],
    ['Покажи', 'Да, покажи файлы', 'Сделай копию', 'Да, копию'],
  ],
  [
    ['Show me the photos', 'Sort the photos', ''],
    ['Yes, sort them'],
    ['Yes, show them', 'Show the photos', 'Sort of'],
  ],
  // The agent may have put it in other words, or in another language.
  [
    ['Rename the photos by date', 'Give each photo its date as a name', ''],
    ['Yes, rename them', 'Rename the photos'],
    ['Sort them', 'Rename it back'],
  ],
  [
    ['Переименуй фотографии', 'Rename the photos', ''],
    ['Да, переименуй фотографии', 'Переименовывай'],
    ['Сортируй'],
  ],
  [['Наведи порядок', 'Отсортировать строки', ''], ['Да, сортируй'], ['Да, переименовывай']],
  // A request that tells what is wrong orders nothing.
  [
    ['Сохранение сломалось. Запись пропала', 'Починить меню', ''],
    ['Да, чини'],
    ['Да, сломалось', 'Да, пропала'],
  ],
  // What can't be taken back is agreed to only where the plan names it.
  [
    ['Change the dates.', 'Move the hike to 21–23 August', ''],
    ['Yes, hurry up', 'Change them', 'Да, пиши'],
    ['Yes, to the 23rd', 'Hurry up', 'Change the page', 'Да, удаляй', 'Хорошо, отправляй'],
  ],
] as const)('a chatty yes that brings nothing new agrees to the plan that answers %j', (card, yes, not) => {
  // The rows tell the story in the order in which it happens, the request before the plan.
  // isYesToPlan takes them the other way round, so swapping the two names here would test the
  // request as if it were the plan.
  const [request, plan] = card;
  const isYes = (words: string) => isYesToPlan(words, plan, request);
  // Both lists go through the same filter and the result must be the first one unchanged, so a
  // chatty yes that is refused shows up as well as a wish that is swallowed.
  expect([...yes, ...not].filter(isYes)).toEqual(yes);
});

// These rows work the other way round from those above: the orders tried are the same for all, and
// a row tells which of them its plan and request let through. A row with an empty list has a
// request that mentions removing and forbids changing, and neither may count as something the
// person ordered.
test.each([
  ['Перенести отчёты в архив', '', ['перенеси', 'переноси', 'перемести']],
  ['Озвучка рассказа', '', ['озвучь', 'озвучивай']],
  ['Удаление старых блюд', '', ['удали', 'удаляй']],
  ['Fix the links', '', ['исправь', 'fix it', 'fix them']],
  ['Թարգմանել նամակը', '', ['թարգմանիր', 'թարգմանեք']],
  // What the person asked for counts as well, and not what they forbade.
  ['Поход 21–23 августа', 'Поход перенесли. Поменяй даты везде, и на странице.', ['меняй']],
  ['Путеводитель', 'Пожалуйста, вставьте фотографии и исправьте ошибки', ['исправь', 'fix it', 'fix them']],
  ['Оглавление', 'Напиши, как удалить старое. Не меняй заголовки!', []],
])('who repeats what the plan is about agrees to it: %s %s', (objective, request, orders) => {
  // The expected lists above must keep the order of this one, because the filter does. "перемести"
  // stands behind "исправь" here, and for that reason last in its row. A verb added here is tried
  // against all rows, so it has to be added to those that it fits.
  const known =
    'перенеси, переноси, озвучь, озвучивай, удали, удаляй, меняй, исправь, перемести, fix it, fix them, թարգմանիր, թարգմանեք';
  // The orders come bare, with no "yes" in front, so the agreement rests on the verb alone. It may
  // come from another language than the plan: "исправь" agrees to "Fix the links".
  const agreed = known.split(', ').filter((order) => isYesToPlan(order, objective, request));
  expect(agreed).toEqual(orders);
});

// The spreads merely group the words; the table is one flat list, and a word is a test of its own.
// They refuse, doubt, hesitate or correct, some in languages other than those of the workspace.
test.each([
  ...[
    'Nope',
    'Nah',
    'Wrong',
    'Wrong file!',
    'Still wrong',
    'Too dark',
    'Hold on',
    'Why',
    'None of that',
    'Almost',
  ],
  ...['Only May!', 'Maybe', 'Go back', 'Revert', 'Later', 'Dont', 'Nein', 'Non', 'Nie', 'Falsch', 'Halt'],
  ...['Неа', 'Отбой', 'Опять', 'Блин', 'Неверный файл', 'Другой файл', 'Правый столбец', 'Только май'],
])('“%s” agrees to no plan, also where the request began with it', (words) => {
  // What a request orders may be repeated as a yes, and an order often stands at its start. So the
  // word is put in that very place, once with a comma and once without: "Nope, that was my
  // mistake." and "Nope that was my mistake". Repeating it must still not count as repeating an
  // order.
  const requests = [`${words}, that was my mistake. Put the amount back`, `${words} that was my mistake`];
  // The second plan itself begins with "Wrong", so that for this word both the request and the
  // plan contain what the person says. The two plans with the two requests make four checks for a
  // word.
  for (const plan of ['Mark every member as not paid', 'Wrong amounts: mark them'])
    expect(requests.filter((request) => isYesToPlan(words, plan, request))).toEqual([]);
});
