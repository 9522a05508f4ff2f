/*
 * Builds the body of a question card and turns what the person does there into a decision for the
 * host. A click on an option only marks it through choose; the decision leaves when send runs, for
 * instance from the button or from Enter. Both share the chosen option, the ticked marks, the text
 * of the field and a flag that tells whether that text was there before the click. Text left in
 * the field wins over a chosen option, so a path that wants the option to go has to empty the
 * field first.
 */
import type { PermissionCard } from '../../shared/channels/permissions.ts';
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
  rowsOf,
  scrolling,
  withCode,
  wordsField,
} from './card-parts.ts';
import { questionParts } from './question-parts.ts';
import { mayAccept, placeOfAccepted, placeOfSaid } from './said-to-question.ts';
import { forgetUnclear, keepUnclear, noteSaid, SAY_ACCEPT } from './unclear-words.ts';

type Option = NonNullable<PermissionCard['qOptions']>[number];

/** An agent's question: numbered options, an own answer, and for a result the list of what is accepted. */
export function questionCard(card: PermissionCard, { decide, queueMark }: CardHost): HTMLElement[] {
  // An item without a string id is dropped, since its id is the key of its mark in the reply.
  const checklist = rowsOf(card.checklist).filter((item) => typeof item?.id === 'string');
  const marks = new Map(checklist.map(({ id }) => [id, true]));
  let chosen: Option | undefined;
  /** Written before the click on an option: the agent reads both. */
  let isBeside = false;

  function send(): void {
    // Null when the card hears no words, because the field is then never put into the card. The
    // steps that need the element are skipped, and a chosen option still goes.
    const element = field.closest<HTMLElement>('.perm-card');
    if (element && chosen && isBeside) {
      noteSaid(element, field.value);
      field.value = '';
    }
    const isAgain = forgetUnclear(element, field);
    // The words are copied into "next" before chooseInWords empties the field; in the other order
    // they would be lost.
    const accepted = rowsOf(card.qOptions)[placeOfAccepted(card, field.value)];
    const next = accepted ? { next: field.value } : {};
    if (accepted) chooseInWords(accepted);
    const named = element && rowsOf(card.qOptions)[placeOfSaid(card, element, field.value)];
    // Words that may mean a yes but name no option decide nothing yet. They are handed over with
    // send itself, and a send for which isAgain holds gets past this check.
    if (element && !chosen && !named && !isAgain && mayAccept(card, field.value)) {
      keepUnclear(element, field, SAY_ACCEPT, send);
      return;
    }
    if (named) chooseInWords(named);
    if (field.value.trim()) decide({ allow: true, message: field.value });
    else if (chosen)
      decide({
        allow: true,
        choice: textOf(chosen.qid),
        label: chosen.label,
        ...(marks.size > 0 && { marks: Object.fromEntries(marks) }),
        ...next,
      });
  }

  // Options are compared by identity, and undefined releases them all. Send stays disabled while
  // nothing is chosen and the field holds only blanks.
  function choose(option: Option | undefined): void {
    chosen = option;
    for (const [each, row] of options) row.setAttribute('aria-pressed', String(each === option));
    sendButton.disabled = !option && !field.value.trim();
    field.placeholder = t(option ? 'perm.card.question.toSend' : 'perm.card.question.ownAnswer');
  }

  function chooseInWords(option: Option): void {
    choose(option);
    field.value = '';
  }

  const skip = () => decide({ allow: false });
  const field = wordsField(t('perm.card.question.ownAnswer'), '', send);
  if (card.qIsSecret) field.type = 'password';
  if (countOf(card.reviewInputMax)) field.maxLength = countOf(card.reviewInputMax);
  // Typing after a click takes the choice back, unless the field already had words at that click:
  // then the typing goes on with those.
  field.addEventListener('input', () => isBeside || choose(undefined));
  const options = new Map(
    rowsOf(card.qOptions).map((option, at) => [
      option,
      optionRow(option, at + 1, ({ detail }) => {
        // Emptied before isBeside is worked out, so a secret typed earlier is never passed on
        // beside the option.
        if (card.qIsSecret) field.value = '';
        isBeside = field.value.trim() !== '';
        choose(option);
        // Chosen with the mouse: Enter sends it from there, and words typed now are an answer of their own. Whoever has
        // marked points means no words in their place.
        if (detail > 0 && marks.size === 0)
          (card.hearsNoWords ? sendButton : field).focus({ preventScroll: true });
      }),
    ]),
  );
  // Enter once more on what is chosen sends it; a held one doesn't.
  for (const [option, row] of options)
    row.addEventListener('keydown', (event) => {
      // The first Enter falls through to the button's own click, which chooses. On the chosen
      // option the click is prevented and send runs instead.
      if (event.key !== 'Enter' || event.repeat || chosen !== option) return;
      event.preventDefault();
      send();
    });
  const sendButton = permBtn(t('composer.send'), 'primary', send);
  // This first call reads options, field and sendButton, so it must stand after all three
  // constants.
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
      card.hearsNoWords ? '' : el('label', 'field', field),
      el('div', 'perm-ends', queueMark, permBtn(t('perm.card.question.skip'), 'quiet', skip), sendButton),
    ),
  ];
}

function questionText({ label, detail, detailCut, reviewText, parts }: PermissionCard): HTMLElement[] {
  if (parts) return [questionParts(parts)];
  // A review text, even an empty one, keeps the detail out. A detail equal to the label is left
  // out too, so "Which?" isn't shown twice.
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
  // The number is for the eye and hidden from screen readers, which read the label and the
  // description.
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
