import type { PermissionCard } from '../../shared/channels/permissions.ts';
import { ALLOWED_ORDER, ANY_ORDER, ORDER_TO_GO_ON, wordsFor } from '../../shared/said-words.ts';
import { countOf, textOf } from '../../shared/values.ts';
import { button, named } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import {
  type CardHost,
  cardLine,
  detailBlock,
  ownTitleOf,
  permBtn,
  scrolling,
  withCode,
  wordsField,
} from './card-parts.ts';
import { questionParts } from './question-parts.ts';

type Option = NonNullable<PermissionCard['qOptions']>[number];

const rowsOf = <Row>(list: readonly Row[] | undefined): readonly Row[] => (Array.isArray(list) ? list : []);

/** The polite form of a Russian order is the plain one with two more letters: "делайте". */
const plain = (text: string) =>
  text
    .toLowerCase()
    .replaceAll('ё', 'е')
    .replaceAll('’', "'")
    .replace(/(?<=^|[.,!] |i (?:like|love) |with )(?:the|this|that|your) plan/g, 'that')
    .replace(/th(?:at|is) is|thats/g, "that's")
    .replace(/(?<![a-z])lets/g, "let's")
    .replace(/(?:(?:it|this|that|all) )?(?:looks|seems|sounds) (?=good|great|fine|ok)/g, '')
    .replace(/(?<=[йиь])те(?![а-я])/g, '');

const listed = (known: string) => plain(known).split(', ');

/** In words. */
const LONGEST_PHRASE = 6;

// An engine may set a comma in a phrase: "То, что нужно".
const anyOf = (phrases: readonly string[]) => `(?:${phrases.join('|').replaceAll(' ', '[\\s,]+')})`;

/** Phrase by phrase: one pattern for a long text would try out its readings for minutes. */
function isMadeOf(text: string, phrases: readonly string[]): boolean {
  const phrase = new RegExp(`^${anyOf(phrases)}$`);
  const words = text.split(/[\s.,!։:)–—-]+/).filter(Boolean);
  const ends = new Set([0]);
  for (const start of ends)
    for (let end = start + 1; end <= Math.min(start + LONGEST_PHRASE, words.length); end++)
      if (phrase.test(words.slice(start, end).join(' '))) ends.add(end);
  return words.length > 0 && ends.has(words.length);
}

/** "Хорошо, теперь эту страницу" is the next wish, "Да, теперь это то, что нужно" is a yes. */
const NEXT_WISH =
  /(?:^|[.,!]\s+)(?:теперь|тогда|now|then) (?:план|файлы?|везде|это|его|их|эт(?:от|у|и) [а-я]+|th(?:is|at)(?: file)?|the plan)[.!]*$/;

/**
 * "Сделай красиво", "Сделай, как я хотел" and "Да, озвучь красиво" ask for something better, "Сделай план" and "Да,
 * меняй этот план" for another plan. "Делай, хорошо" and "Выполняй план" are a yes.
 */
function wantsOther(said: string, besides: readonly string[]): boolean {
  const order = anyOf(listed(wordsFor('goOn')));
  const change = anyOf([ANY_ORDER, ORDER_TO_GO_ON, ...listed(wordsFor('change'))]);
  // "Да меняй конечно" is a yes.
  const praise = anyOf(listed(wordsFor('accept')).filter((word) => !listed(wordsFor('yes')).includes(word)));
  const between = `\\s+(?:${anyOf(besides)}\\s+)*`;
  const wishes = [
    `(?:${order}|${change})${between}${praise}`,
    `(?:${order}|${change}),\\s+(?:как|пожалуйста,\\s+${praise})`,
    `(?!выполн|нач|сохран)${order}${between}план`,
    `${change}${between}(?:(?:этот план|план|the plan)|все(?=[.,!]|$))`,
    `(?:все|(?<!хороший |отличный )план)${between}${change}`,
    // The person takes over, or wants to have it: "Давай я", "Пиши мне".
    '(?:теперь|тогда|дальше|давай|можно) я(?: его| их| это)?[.!]*$',
    `(?:${order}|${change}),?\\s+(?:(?:его|их|это)\\s+)?мне`,
    // Disbelief, unlike "Да, ладно".
    '^(?:да ладно|ладно,? все|yeah,? right)[.!]*$',
    // "Верно переведите" and "Красиво сделай" say how.
    `^(?:верно|правильно|точно|нормально|красиво|классно|круто|здорово|идеально) (?:${order}|${change})`,
  ].join('|');
  return NEXT_WISH.test(said) || new RegExp(`(?:^|[\\s.,!։])(?:${wishes})(?:[\\s.,!։]|$)`).test(said);
}

/**
 * Whether a text is nothing but these words, one after the other: "Yes, that's right, go on, please." On the card of a
 * single step "Yes, fix it" means that step. Said to a plan that fixes nothing, it asks for another plan.
 */
export function saysOnly(text: string, known: string, isStep = false): boolean {
  const phrases = listed(known);
  const said = plain(text.trim())
    .replace(/(?<=как [а-я]+о)-то(?![а-я])/, '')
    // "Ага, ну да" and "Хорошо. Ну конечно, делай" are a yes as well, "Да, ну его" is none.
    .replace(new RegExp(`(?:,|(?<=[.!]))\\s+ну\\s+(?=${anyOf(phrases)}(?![а-я]))`, 'g'), ' ')
    // "Ну, давай", "Короче, да" and "Ой, как хорошо" are a yes, "Да ну", "Давай короче" and "Как это сделать" are none.
    .replace(
      /^(?:(?:well(?! done)|right|ну|ой|вау|блин|господи|короче(?=,)|как(?= (?!правильно|можно)[а-я]+о(?: получилось)?(?:[.,!]|$)))[\s,]+)+/,
      '',
    )
    .replace(/^не(?:-?а)?(?=[.,!]|$)/, 'нет')
    .replace(
      /(?<!не )(?:совершенно|абсолютно|полностью|вполне) (?=верно|правильно|точно|соглас|устраивает|подходит)/,
      '',
    )
    // "Вы всё правильно поняли" is a yes, "Ты хороший" is none.
    .replace(/(?<![а-я])(?:ты|вы) (?=(?:[а-я]+ ){0,2}понял)/, '')
    // "Создавайте уже" hurries the agent, "Уже хорошо" needs no work.
    .replace(/(?<=(?:[аеу]й|[иь])) уже(?![а-я])/, '')
    .replace(/(?<=(?:good|great|nice|excellent|perfect|fine)) (?:plan|idea)/, '')
    // "Correct" is a yes, "Please correct" and "Correct this file" are another wish.
    .replace(/(?<=please )correct|correct(?= this)/, 'fix')
    // "Разрешаю скопировать" names what the card asks for, "Разрешаю посмотреть" and "Разрешаю отменить" do not.
    .replace(ALLOWED_ORDER, 'это');
  const isOffer = listed(wordsFor('goOn')).every((order) => phrases.includes(order));
  const takesBack = listed(wordsFor('undo')).every((order) => phrases.includes(order));
  const polite = [
    ...listed(wordsFor('please', 'thanks')),
    ...(takesBack ? [] : listed(wordsFor('praise'))),
  ].filter((phrase) => !phrases.includes(phrase));
  return (
    isMadeOf(said, [...phrases, ...polite, ...(isOffer ? ordersAfter(said, phrases, isStep) : [])]) &&
    (isMadeOf(said, phrases) || !isMadeOf(said, polite)) &&
    !wantsOther(said, polite)
  );
}

/** What may follow a yes to an offer and repeats it: an order to go on, and to a step behind a clear "Да" any order. */
function ordersAfter(said: string, phrases: readonly string[], isStep: boolean): readonly string[] {
  const begins = (yes: readonly string[]) => new RegExp(`^(?:все )?${anyOf(yes)}[\\s.,!։-]`).test(said);
  if (isStep && begins([...listed(wordsFor('yes')), 'верно', 'правильно']))
    return [ANY_ORDER, ORDER_TO_GO_ON];
  return begins(phrases) ? [ORDER_TO_GO_ON] : [];
}

/** The place of the option that is meant by its own name, or the name's beginning, as it is said: "Accept." */
export function placeOfNamed({ qOptions }: PermissionCard, words: string): number {
  // The number counts only for the workspace's own options: to an agent's question "2" may be the answer itself.
  const meant = rowsOf(qOptions).findIndex(
    (option, at) => option.said && saysOnly(words, `${option.said}, ${at + 1}`),
  );
  if (meant >= 0) return meant;
  const said = words
    .trim()
    .replace(/[.!։]$/, '')
    .toLowerCase();
  const labels = rowsOf(qOptions).map(({ label }) => label.toLowerCase());
  const whole = labels.indexOf(said);
  const begun = labels.filter((label) => label.startsWith(`${said} `));
  return whole >= 0 || begun.length !== 1 ? whole : labels.indexOf(begun[0] ?? '');
}

/** An agent's question: numbered options, an own answer, and for a result the list of what is accepted. */
export function questionCard(card: PermissionCard, { decide, queueMark }: CardHost): HTMLElement[] {
  const checklist = rowsOf(card.checklist).filter((item) => typeof item?.id === 'string');
  const marks = new Map(checklist.map(({ id }) => [id, true]));
  let chosen: Option | undefined;

  function send(): void {
    const named = rowsOf(card.qOptions)[placeOfNamed(card, field.value)];
    if (named) choose(named);
    if (field.value.trim()) decide({ allow: true, message: field.value });
    else if (chosen)
      decide({
        allow: true,
        choice: textOf(chosen.qid),
        label: chosen.label,
        ...(marks.size > 0 && { marks: Object.fromEntries(marks) }),
      });
  }

  function choose(option: Option | undefined): void {
    chosen = option;
    if (option) field.value = '';
    for (const [each, row] of options) row.setAttribute('aria-pressed', String(each === option));
    sendButton.disabled = !option && !field.value.trim();
  }

  const skip = () => decide({ allow: false });
  const field = wordsField(t('perm.card.question.ownAnswer'), t('perm.card.question.ownAnswer'), send);
  if (card.qIsSecret) field.type = 'password';
  if (countOf(card.reviewInputMax)) field.maxLength = countOf(card.reviewInputMax);
  field.addEventListener('input', () => choose(undefined));
  const options = new Map(
    rowsOf(card.qOptions).map((option, at) => [
      option,
      optionRow(option, at + 1, ({ detail }) => {
        choose(option);
        // Chosen with the mouse: Enter sends it from there, and words typed now are an answer of their own.
        if (detail > 0) field.focus({ preventScroll: true });
      }),
    ]),
  );
  const sendButton = permBtn(t('composer.send'), 'primary', send);
  choose(undefined);

  const ticks = checklist.map(({ id, label }) => tickRow(label || id, (isOn) => marks.set(id, isOn)));
  const close = named(button('t-x', skip, '×'), t('common.close'));
  return [
    el('div', 'perm-head', cardLine('perm-what', ownTitleOf(card) || t('perm.card.question.title')), close),
    // The text scrolls by itself: what the person answers with stays in sight.
    scrolling(el('div', 'perm-body', ...questionText(card))),
    ...(ticks.length > 0
      ? [el('div', 'perm-checklist', el('div', 'perm-hint', t('perm.card.checklist.hint')), ...ticks)]
      : []),
    el('div', 'perm-options', ...options.values()),
    el(
      'div',
      'perm-foot',
      el('label', 'field', field),
      el('div', 'perm-ends', queueMark, permBtn(t('perm.card.question.skip'), 'quiet', skip), sendButton),
    ),
  ];
}

function questionText({ label, detail, detailCut, reviewText, parts }: PermissionCard): HTMLElement[] {
  if (parts) return [questionParts(parts)];
  const text = reviewText ?? (detail && detail !== label ? detail + (detailCut ? '…' : '') : '');
  return [
    ...(label && !reviewText ? [withCode(cardLine('perm-label', label))] : []),
    ...(text ? [withCode(detailBlock(text, 'perm-prose'))] : []),
  ];
}

function optionRow(
  { label, description }: Option,
  number: number,
  onChoose: (press: MouseEvent) => void,
): HTMLElement {
  const words = el(
    'span',
    '',
    withCode(cardLine('', label)),
    ...(description ? [withCode(cardLine('perm-hint', description))] : []),
  );
  const place = Object.assign(el('span', 'perm-number', String(number)), { ariaHidden: 'true' });
  return button('perm-option', onChoose, place, words);
}

/** Every box starts ticked: the person takes the tick from what they don't accept. */
function tickRow(label: string, onChange: (isOn: boolean) => void): HTMLElement {
  const box = el('input', '');
  box.type = 'checkbox';
  box.checked = true;
  box.addEventListener('change', () => onChange(box.checked));
  return el('label', 'perm-tick', box, withCode(cardLine('', label)));
}
