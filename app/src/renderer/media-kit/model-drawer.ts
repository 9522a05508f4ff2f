// Wherever a model is chosen, the same drawer opens.
import { button } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import type { StudioState } from '../studio/studio-state.ts';
import { mediaMenu } from './menu.ts';
import { type ModelItem, mediaModelIcon } from './model-marks.ts';

export interface ModelChoice<Model extends ModelItem> {
  readonly items: readonly Model[];
  /**
   * The id of the current model. If no item has it, no row is checked and the menu focuses its
   * first control.
   */
  readonly on: string;
  readonly head: string;
  hint?(model: Model): string;
  price(model: Model): string;
  pick(id: string): void;
}

/** Gives the drawer, or nothing when this press closed it. */
export function mediaModelMenu<Model extends ModelItem>(
  studio: StudioState,
  anchor: HTMLElement,
  choice: ModelChoice<Model>,
  repaint: () => void,
): HTMLElement | null {
  // The rows are added before the menu is placed, because its position depends on its measured
  // size.
  return mediaMenu(studio, anchor, (menu, close) => {
    menu.classList.add('model-drawer');
    menu.append(el('div', 'plan-title', choice.head));
    for (const model of choice.items) {
      const isOn = model.id === choice.on;
      // The pick comes first, so that the repaint shows it. The menu closes before the repaint,
      // which may replace its button: closing gives the focus back to that button, and an open
      // menu could be opened again on the new one.
      const choose = () => {
        choice.pick(model.id);
        close();
        repaint();
      };
      const name = el('b', '', isOn ? `${model.label} ✓` : model.label);
      const words = el('span', 'model-words', name, el('span', 'side-note', choice.hint?.(model) ?? ''));
      const row = button(
        'menu-row',
        choose,
        mediaModelIcon(model),
        words,
        el('span', 'side-note', choice.price(model)),
      );
      row.role = 'menuitemradio';
      // The menu looks for this mark when it opens and puts the focus on the checked row.
      row.ariaChecked = String(isOn);
      menu.append(row);
    }
  });
}
