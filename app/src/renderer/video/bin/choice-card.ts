import { button } from '../../base/buttons.ts';
import { el } from '../../base/el.ts';
import { focusKey } from '../../media-kit/keep-focus.ts';

/** One of a tab's ready-made choices: its name, a note at the name's end, and what it does. */
export function choiceCard(
  id: string,
  [name, about, note]: readonly [name: string, about?: string, note?: string],
  isOn: boolean | null,
  onPress: () => void,
): HTMLButtonElement {
  const head = el('span', 'bin-card-head', el('b', '', name), note ? el('span', 'side-note', note) : '');
  const card = focusKey(button('bin-card', onPress, head, about ? el('span', 'side-note', about) : ''), id);
  if (isOn !== null) card.ariaPressed = String(isOn);
  return card;
}
