import type { PermissionCard } from '../../shared/channels/permissions.ts';
import { isKnown, plain, wordsOf } from '../../shared/says-only.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { getModelName } from '../composer/provider-settings.ts';
import { type CardHost, cardLine, detailBlock, hasReview, permBtn, rowsOf, withCode } from './card-parts.ts';

/** The person picks the model of a sub-agent; a costly one takes a second step. */
export function subagentCard(card: PermissionCard, { decide, queueMark }: CardHost): HTMLElement[] {
  const { label, detail, reviewText = '' } = card;
  const body = el('div', 'perm-body');
  const foot = el('div', 'perm-foot');

  function draw(lines: HTMLElement[], buttons: HTMLElement[]): void {
    const hadFocus = foot.contains(document.activeElement);
    body.replaceChildren(...(hasReview(card) ? [detailBlock(reviewText)] : []), ...lines);
    foot.replaceChildren(...buttons, queueMark);
    // On the last button, which agrees to nothing: a key that is held must not confirm.
    if (hadFocus) buttons.at(-1)?.focus();
  }

  function confirmStep(choice: string): void {
    const name = getModelName(choice);
    draw(
      [cardLine('perm-label', t('perm.card.subagent.confirmAsk', { name }))],
      [
        permBtn(t('perm.card.subagent.confirmYes', { name }), 'primary', () =>
          decide({ allow: true, choice }),
        ),
        permBtn(t('perm.card.subagent.back'), '', choiceStep),
      ],
    );
  }

  function choiceStep(): void {
    const models = rowsOf(card.choices).map(({ id, confirm }) =>
      permBtn(getModelName(id) + (confirm ? '…' : ''), '', () =>
        confirm ? confirmStep(id) : decide({ allow: true, choice: id }),
      ),
    );
    draw(
      [
        ...(label ? [cardLine('perm-label', label)] : []),
        ...(detail && detail !== label ? [withCode(detailBlock(detail, 'perm-prose'))] : []),
      ],
      [
        ...models,
        permBtn(t('perm.card.subagent.inherit'), 'primary', () => decide({ allow: true })),
        permBtn(t('perm.card.deny'), 'quiet', () => decide({ allow: false })),
      ],
    );
  }

  choiceStep();
  const title = el('span', 'perm-what', t('perm.card.subagent.title'));
  return [el('div', 'perm-head', title, el('span', 'perm-kind', t('perm.card.kind.subagent'))), body, foot];
}

/** The models as a Russian dictation writes them. */
const HEARD: readonly (readonly [heard: RegExp, name: string])[] = [
  [/хайку/, 'haiku'],
  [/сон+ет[а-я]*/, 'sonnet'],
  [/опус[а-я]*/, 'opus'],
  [/фабл[а-я]*|фейбл[а-я]*/, 'fable'],
];

/** "Пусть будет Хайку", "Use Haiku": what may stand before a choice. */
const CHOOSES =
  '(?:(?:пусть(?: будет)?|возьми|бери|выбираю|выбери|лучше|на|use|take|choose|pick|on|with|let it be|թող լինի|ընտրում եմ) )*';

const read = (text: string): string =>
  wordsOf(HEARD.reduce((said, [heard, name]) => said.replace(heard, name), plain(text))).join(' ');

/** The button that is meant by its name: "Как в чате", "Давай на Хайку", "Yes" to "Yes, use Opus 5.6". */
export function buttonSaid(card: HTMLElement, text: string): HTMLElement | undefined {
  const said = read(text);
  const meant = [...card.querySelectorAll<HTMLElement>('.perm-foot button')].filter((button) => {
    const name = read(button.textContent ?? '');
    // Nobody says the number of a model.
    const short = name.replace(/[\s\d]+$/, '');
    const beside = said.replace(new RegExp(`${CHOOSES}${short}[\\s\\d]*`), '.');
    return `${name} `.startsWith(`${said} `) || (beside !== said && isKnown(beside));
  });
  return meant.length === 1 ? meant[0] : undefined;
}
