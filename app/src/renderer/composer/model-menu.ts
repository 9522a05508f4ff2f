/*
 * Puts a chip naming the current model and effort into the composer's bottom row and draws the
 * menu behind it. The owner's load() supplies the data for both, so chip and menu work from the
 * same kind of snapshot but each asks for its own. A choice in the menu runs the owner's callback,
 * closes the popover and repaints the chip from a new load. Handles are kept by instance id, so
 * that other code can ask for a repaint without holding the window.
 */
import { firstPress } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { makeSwitch } from '../base/elements.ts';
import { t } from '../base/i18n.ts';
import { choiceRow, leadingRow, menuNote, separator } from './menu-rows.ts';
import { closePopover, popoverAfter } from './popover.ts';

interface ModelChoice {
  readonly id: string;
  readonly name: string;
  /** What the model is good at. */
  readonly ru?: string;
  /** How much of the limits it uses. */
  readonly lim?: string;
  readonly price?: string;
}

export interface Switch {
  isOn(): boolean;
  toggle(): void;
}

/** What a window lists in its menu, read whenever the menu opens or the chip is painted. */
export interface ModelMenu {
  readonly models: readonly ModelChoice[];
  readonly current: string;
  pick(id: string): void;
  readonly autoModel?: Switch;
  readonly efforts?: readonly ModelChoice[];
  readonly effort?: string;
  pickEffort?(id: string): void;
  readonly autoEffort?: Switch;
  readonly recommended?: string;
  readonly access?: { words(): string; open(anchor: HTMLElement): void };
  readonly note?: string;
}

interface ModelMenuOwner {
  /**
   * Null leaves the chip as it was and keeps the menu from opening.
   */
  load(): ModelMenu | null | Promise<ModelMenu | null>;
}

interface ModelMenuHandle {
  paint(): Promise<void>;
  readonly chip: HTMLElement;
}

/** The chip of each window, by instance id. */
export const modelMenus = new Map<string, ModelMenuHandle>();

/**
 * An id without a chip is passed over, and nobody waits for the painting to end.
 */
export const repaintModelChip = (instanceId: string): void => void modelMenus.get(instanceId)?.paint();

/** The chip at the send button names the model; its menu changes it. */
export function wireModelMenu(col: HTMLElement, owner: ModelMenuOwner): ModelMenuHandle | undefined {
  const row = col.querySelector('.composer-bottom');
  if (!row) return undefined;
  const label = el('span', 'cut');
  const chip = el('button', 'cur-model', label);
  chip.title = t('composer.curModel');
  // Runs before the new chip goes in, so a second wiring of the same window leaves one chip rather
  // than two.
  row.querySelector('.cur-model')?.remove();
  // The selector finds whichever of these comes first in the row, so the chip stands before all of
  // them.
  row.querySelector('.mic-wave, .mic, .send')?.before(chip);

  let painted = 0;
  const paint = async () => {
    painted += 1;
    // Loads may end out of order. If paint 1 is still loading when paint 2 starts, `painted` is 2
    // and paint 1 returns without writing its older names over the newer ones.
    const mine = painted;
    const menu = await owner.load();
    if (!menu || mine !== painted) return;
    const names = [nameIn(menu.models, menu.current), nameIn(menu.efforts, menu.effort)];
    label.textContent = names.filter(Boolean).join(' ');
    // A narrow window cuts the name.
    label.title = `${chip.title}: ${label.textContent}`;
    // With neither a model nor an effort name found, there is nothing to show and the chip
    // disappears.
    chip.hidden = !label.textContent;
  };
  const open = popoverAfter(
    () => owner.load(),
    (menu, anchor) => drawMenu(menu, paint, anchor),
  );
  chip.addEventListener('click', () => open(chip));
  const handle = { paint, chip };
  modelMenus.set(col.dataset.instanceId ?? '', handle);
  void paint();
  return handle;
}

/**
 * A missing list or an unknown id gives an empty name, which the chip leaves out.
 */
const nameIn = (rows: readonly ModelChoice[] = [], id = ''): string =>
  rows.find((row) => row.id === id)?.name ?? '';

/** Makes a choice that also ends the menu. */
type Done = (choice: () => void) => () => void;

function drawMenu(menu: ModelMenu, paint: () => Promise<void>, anchor: HTMLElement): HTMLElement {
  const box = el('div', 'planpop');
  const { autoModel, efforts = [], access, note } = menu;
  // The choice comes before the repaint, which loads the menu data again and should find the new
  // state. The repaint isn't awaited, so the popover closes without waiting for it.
  const done: Done = (choice) => () => {
    choice();
    closePopover();
    void paint();
  };
  if (autoModel) box.append(modelMenuToggle(t('composer.model.autoRow'), autoModel, done));
  for (const { id, name, ru, lim, price } of menu.models) {
    const row = choiceRow(
      { name, sub: ru, tip: lim },
      id === menu.current,
      done(() => menu.pick(id)),
    );
    // Placed before the row's last child, so that child still ends the row.
    if (price) row.lastElementChild?.before(el('small', 'acc-sub', price));
    box.append(row);
  }
  if (menu.models.length === 0) box.append(menuNote(t('provider.modelsUnavailable')));
  if (efforts.length > 0) box.append(separator(), effortPart(menu, done));
  if (access) {
    // Doesn't go through `done`: opening the access list chooses nothing, so the chip needs no
    // repaint. This menu closes first, and the list then opens at the same anchor.
    const open = () => {
      closePopover();
      access.open(anchor);
    };
    box.append(separator(), leadingRow(t('composer.accessRow'), access.words(), open));
  }
  if (note) box.append(menuNote(note));
  return box;
}

/** The levels of thought unfold under their row. */
function effortPart(menu: ModelMenu, done: Done): HTMLElement {
  const { efforts = [], autoEffort } = menu;
  const levels = el('div', '', menuNote(t('composer.effort.about')));
  levels.hidden = true;
  if (autoEffort) levels.append(modelMenuToggle(t('composer.effort.autoRow'), autoEffort, done));
  for (const { id, name, ru, lim } of efforts) {
    const shown = id === menu.recommended ? `${name} ${t('composer.effort.recommended')}` : name;
    const pick = done(() => menu.pickEffort?.(id));
    levels.append(choiceRow({ name: shown, sub: lim, tip: ru }, id === menu.effort, pick));
  }
  // Only shows or hides the levels and leaves the popover open. While they are hidden, the
  // popover's arrow keys skip them.
  const unfold = () => {
    levels.hidden = !levels.hidden;
    row.ariaExpanded = String(!levels.hidden);
  };
  const row = leadingRow(t('composer.effort.level'), nameIn(efforts, menu.effort), firstPress(unfold));
  row.ariaExpanded = 'false';
  return el('div', '', row, levels);
}

function modelMenuToggle(label: string, value: Switch, done: Done): HTMLElement {
  // Wrapped in `done`, so flipping this switch closes the menu, unlike the web search row of the
  // plus menu.
  const change = done(() => value.toggle());
  const control = makeSwitch(value.isOn(), change);
  control.querySelector('input')?.setAttribute('aria-label', label);
  return el('div', 'menu-row', el('span', '', label), control);
}
