import './terminal.css';
import { createTermPanel } from './term-panel.ts';

export function startTerminal(): void {
  const place = document.getElementById('term-place');
  if (!place) return;
  const { toggle } = createTermPanel(place);
  document.getElementById('toggle-term')?.addEventListener('click', toggle);
  const onShortcut = (event: KeyboardEvent) => {
    // By the key's place: it works in every layout.
    if (event.code !== 'Backquote' || !event.ctrlKey || event.metaKey || event.altKey) return;
    event.preventDefault();
    event.stopPropagation();
    // Behind a dialog it could take no letter, and the next command would go elsewhere.
    if (!place.closest('[inert]')) toggle();
  };
  window.addEventListener('keydown', onShortcut, true);
}
