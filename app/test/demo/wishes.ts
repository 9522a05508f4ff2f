// What the demo's models can do. A wish is known by a word of it, in English or in Russian.
import { relative } from 'node:path';
import { type Hands, Stuck, type Work } from '../day/hands.ts';
import { asTask } from '../day/jobs.ts';
import type { Said, Tongue } from '../day/projects.ts';
import { SAMPLE_HOUSE } from '../doubles/sample-house.ts';
import { FAIR_PLAN } from '../films/pottery.ts';
import { inLanguage } from '../films/words.ts';
import { BUG, shopPage } from './sample.ts';

/**
 * Holds the jobs that the demo's models can play, each as a suggested line, a pattern that knows
 * it and a generator that does the work. A scene brings the hands, the tongue and perhaps a
 * studio. The generators pass the hands' steps on with `yield*` and return the closing answer in
 * the scene's tongue. The bug is fixed in the project itself; the other wishes share one maker and
 * write a document into the studio.
 */
export interface Scene {
  readonly hands: Hands;
  readonly tongue: Tongue;
  /** The chat's studio folder, once the window has told of it. */
  readonly studio: string | undefined;
}

export interface Wish {
  /** The message that the demo suggests. */
  readonly line: Said;
  /**
   * In JavaScript `\b` knows only ASCII letters, so it can't bound a Russian word. The house uses
   * lookarounds instead: `дом` and `домик` match, `домен` doesn't, because a letter follows.
   */
  readonly words: RegExp;
  work(scene: Scene): Work<string>;
}

/**
 * `inTongue('ru')('Vase', 'Ваза')` gives `Ваза`. Both texts are built before one is picked.
 */
export const inTongue = (tongue: Tongue) => (en: string, ru: string) => ({ en, ru })[tongue];

function* fixBug({ hands, tongue }: Scene): Work<string> {
  const say = inTongue(tongue);
  yield* hands.read('test/cart.test.js');
  // A repaired cart has `pieces >= BULK_FROM`, which doesn't contain `pieces > BULK_FROM`, so a
  // second request ends here instead of attempting an edit whose text is gone.
  if (!(yield* hands.read(BUG.file)).includes(BUG.from))
    return say(
      `The bug is no longer in \`${BUG.file}\`. To play it again, put \`${BUG.from}\` back into its last line.`,
      `Ошибки в \`${BUG.file}\` уже нет. Чтобы сыграть ещё раз, верните в последнюю строку \`${BUG.from}\`.`,
    );
  const goal = say('Give the discount from the tenth piece on', 'Давать скидку начиная с десятого изделия');
  const proof = say('The tests of the cart pass', 'Тесты корзины проходят');
  // The task names its file and its kind of run up front; the edit and the test inside keep to
  // them.
  return yield* asTask(hands, { goal, proof, edits: [BUG.file], runs: ['TEST'] }, function* () {
    yield* hands.edit(BUG);
    const { passed, failed } = yield* hands.test({
      tests: { argv: ['node', '--test', '--test-reporter=tap'], line: '' },
    });
    const cause = say(
      `I changed one sign in \`${BUG.file}\`: the discount began at eleven pieces, not at ten.`,
      `Я поправил один знак в \`${BUG.file}\`: скидка начиналась с одиннадцати изделий, а не с десяти.`,
    );
    // On the untouched sample the edit leaves three passing tests. The other branch is for a
    // project that the person has changed in the meantime.
    return failed > 0
      ? `${cause} ${say(`Still, ${failed} tests fail.`, `Но падают тесты: ${failed}.`)}`
      : `${cause} ${say(`All ${passed} tests pass.`, `Все тесты проходят (${passed}).`)}`;
  });
}

/** A first file in a folder may be held for two reasons in turn: to show what lies there, and whose area it is. */
function* create(hands: Hands, file: string, content: string): Work {
  try {
    yield* hands.create(file, content);
  } catch (error) {
    // Only this one hold earns a second attempt. Any other error goes on to the caller, and so
    // does whatever the second attempt throws.
    if (!(error instanceof Stuck && error.message.includes('Know the area'))) throw error;
    yield* hands.create(file, content);
  }
}

/**
 * Returns a wish's `work`. `content` is a function so that the text is made only after the checks
 * for a studio and for an existing file.
 */
const document = (name: Said, content: (tongue: Tongue) => string, next: Said) =>
  function* ({ hands, tongue, studio }: Scene): Work<string> {
    const say = inTongue(tongue);
    if (!studio)
      return say(
        'That goes into a studio. Send `/studio` in a chat of the project, then ask again there.',
        'Для этого нужна студия. Отправьте `/студия` в чате проекта и попросите там ещё раз.',
      );
    // The task and the hands get the path relative to the project: with the project at `/p` and
    // the studio at `/p/s`, `shop.html` becomes `s/shop.html`.
    const file = relative(hands.at('.'), `${studio}/${name[tongue]}`);
    // The name depends on the tongue, so a document made in the other tongue doesn't count as
    // present.
    if ((yield* hands.list(studio)).includes(name[tongue]))
      return `${say(`\`${name.en}\` is in the studio already.`, `\`${name.ru}\` уже лежит в студии.`)} ${next[tongue]}`;
    const goal = say(`Write ${name.en}`, `Написать ${name.ru}`);
    const proof = say('It shows in the studio', 'Документ виден в студии');
    return yield* asTask(hands, { goal, proof, edits: [], creates: [file] }, function* () {
      yield* create(hands, file, content(tongue));
      return `${say(`I created \`${name.en}\` in the studio.`, `Я создал в студии \`${name.ru}\`.`)} ${next[tongue]}`;
    });
  };

/**
 * `satisfies` checks the entries against Wish but keeps the keys, so `WISHES.bug` is known to
 * exist. Each suggested line has to match its own pattern, in both tongues.
 */
export const WISHES = {
  bug: {
    line: { en: 'Fix the bug in the cart', ru: 'Исправь ошибку в корзине' },
    words: /\b(fix|bug)|исправ|почин|ошибк|баг/i,
    work: fixBug,
  },
  house: {
    line: { en: 'Draw a house', ru: 'Нарисуй дом' },
    words: /\bhouse|(?<![а-я])дом(а|ик)?(?![а-я])/i,
    work: document(
      { en: 'orchard.arch.json', ru: 'у-сада.arch.json' },
      (tongue) => inLanguage(tongue).tell(JSON.stringify(SAMPLE_HOUSE)),
      {
        en: 'Move a wall, then look at 3D and the estimate.',
        ru: 'Подвиньте стену, потом загляните в 3D и в смету.',
      },
    ),
  },
  page: {
    line: { en: 'Make a page for the shop', ru: 'Сделай страницу магазина' },
    words: /\b(page|landing|site)|страниц|лендинг|сайт/i,
    work: document({ en: 'shop.html', ru: 'магазин.html' }, shopPage, {
      en: 'The list beside it moves its parts, and lets you type in the page.',
      ru: 'Список рядом двигает её части и даёт править текст прямо на странице.',
    }),
  },
  plan: {
    line: { en: 'Write a plan for the fair', ru: 'Напиши план ярмарки' },
    words: /\bplan|план/i,
    work: document(
      { en: 'spring-fair.md', ru: 'ярмарка.md' },
      (tongue) => inLanguage(tongue).tell(FAIR_PLAN),
      { en: 'Tick an item, or add your own.', ru: 'Отметьте пункт или добавьте свой.' },
    ),
  },
} satisfies Record<string, Wish>;
