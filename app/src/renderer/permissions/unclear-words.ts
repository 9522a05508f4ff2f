// Words that may be a yes stand on their card until the person decides. With the yes they go to the agent.
import { saysOnly } from '../../shared/says-only.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';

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

/** They stay, selected: whatever is typed or dictated next takes their place, and sent again they change or refuse. */
export function keepUnclear(card: HTMLElement, input: Field, hint: string): void {
  const note = el('div', 'perm-note perm-unclear', t(hint));
  note.setAttribute('role', 'status');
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
