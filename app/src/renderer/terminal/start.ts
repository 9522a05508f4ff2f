import './terminal.css';
import { firstPress } from '../base/buttons.ts';
import { isShortcut } from '../base/shortcuts.ts';
import { createTermPanel } from './term-panel.ts';

export function startTerminal(): void {
  const place = document.getElementById('term-place');
  const opener = document.getElementById('toggle-term');
  if (!place || !opener) return;
  const { toggle } = createTermPanel(place);
  opener.addEventListener('click', firstPress(toggle));
  // Whoever types in the terminal sees it over a studio: a press that took the focus would lay it behind.
  opener.addEventListener('mousedown', (event) => event.preventDefault());
  const onShortcut = (event: KeyboardEvent) => {
    if (!isShortcut(event, 'terminal')) return;
    event.preventDefault();
    event.stopPropagation();
    // Behind a dialog it could take no letter, and the next command would go elsewhere.
    if (!place.closest('[inert]')) toggle();
  };
  window.addEventListener('keydown', onShortcut, true);
}
