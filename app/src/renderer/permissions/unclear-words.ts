// Words that may be a yes, or a message to the agent: the card holds them once, and says what to do.
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';

type Field = HTMLInputElement | HTMLTextAreaElement;

/** They stay, selected: whatever is typed or dictated next takes their place, and sent again they go as a message. */
export function keepUnclear(card: HTMLElement, input: Field, hint: string): void {
  const note = el('div', 'perm-note perm-unclear', t(hint));
  note.setAttribute('role', 'status');
  card.append(note);
  card.dataset.told = '';
  note.scrollIntoView({ block: 'nearest' });
  input.dataset.unclear = '';
  input.addEventListener('input', () => forgetUnclear(card, input), { once: true });
  input.select();
}

/** Whether this card has said by which word it is answered. */
export const wasTold = (card: HTMLElement): boolean => card.dataset.told !== undefined;

/** Answers whether they were held already. */
export function forgetUnclear(card: HTMLElement | null, input: Field): boolean {
  const wasHeld = input.dataset.unclear !== undefined;
  delete input.dataset.unclear;
  card?.querySelector('.perm-unclear')?.remove();
  return wasHeld;
}
