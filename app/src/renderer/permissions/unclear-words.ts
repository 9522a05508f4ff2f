// Words that may be a yes stand on their card until the person decides. With the yes they go to the agent.
import { saysOnly } from '../../shared/says-only.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { permBtn } from './card-parts.ts';

export const SAY_ACCEPT = 'perm.card.sayAccept';

type Field = HTMLInputElement | HTMLTextAreaElement;

/** What was said again, or still stands in the card's field when an option is chosen, counts once. */
export const noteSaid = ({ dataset }: HTMLElement, words: string): void => {
  const lines = [dataset.said ?? '', words.trim()].join('\n').split('\n');
  dataset.said = [...new Set(lines)].filter(Boolean).join('\n');
};

/** Whether something was said to this card that didn't decide it. */
export const wasTold = ({ dataset }: HTMLElement): boolean => dataset.said !== undefined;

/** What was said to it and may tell the agent something. */
export const saidBeside = (card: HTMLElement | null): string =>
  (card?.dataset.said ?? '')
    .split('\n')
    .filter((line) => !saysOnly(line, 'yes', 'good', 'go', 'allow'))
    .join('\n');

/** Chooses an option of a question and sends it. */
export function sendOption(card: HTMLElement, place: number): void {
  card.querySelectorAll<HTMLElement>('.perm-option')[place]?.click();
  card.querySelector<HTMLElement>('.perm-foot .primary')?.click();
}

/**
 * They stay, selected: whatever is typed or dictated next takes their place, and sent again they change or refuse. A plan and a
 * result have no button that decides at once, so the note has them.
 */
export function keepUnclear(card: HTMLElement, input: Field, hint: string, sendAgain: () => void): void {
  const words = el('span', '', t(hint));
  words.setAttribute('role', 'status');
  const note = el('div', 'perm-note perm-unclear', words);
  if (hint === SAY_ACCEPT)
    note.append(
      permBtn(t('ep.accept'), 'primary', () => sendOption(card, 0)),
      permBtn(t('perm.card.changeFirst'), '', sendAgain),
    );
  card.append(note);
  noteSaid(card, input.value);
  note.scrollIntoView({ block: 'nearest' });
  input.dataset.unclear = '';
  input.addEventListener('input', () => forgetUnclear(card, input), { once: true });
  input.select();
}

/** Answers whether this card held them already. */
export function forgetUnclear(card: HTMLElement | null, input: Field): boolean {
  const note = card?.querySelector('.perm-unclear');
  // A dictation that began since has put others into the field.
  const areSame = input.dataset.unclear !== undefined;
  delete input.dataset.unclear;
  note?.remove();
  return Boolean(note) && areSame;
}
