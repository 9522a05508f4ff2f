// The chip above the composer, the badge on a sent message, and the weight that both can show.
import { formatTokens } from '../../shared/utils-text.ts';
import { button, iconButton } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { effectiveSkillsForDisplay } from '../brain/brain-catalog.ts';
import { isShowTokenCostOn } from '../brain/brain-selections.ts';
import { inputOf } from './send-button.ts';
import './route-chip.css';

/**
 * The optional look becomes a CSS class beside `btn small`; without it the button keeps just those
 * two.
 */
export type Choice = readonly [label: string, act: () => void, look?: 'primary' | 'quiet'];

/**
 * Holds an entry for a column just while its chip is open. The stored function takes away the key
 * listener, the chip and the entry itself, so a second call finds nothing to do.
 */
const cleanUps = new WeakMap<HTMLElement, () => void>();

export function removeRouteSuggest(col: HTMLElement | null): void {
  if (col) cleanUps.get(col)?.();
}

/** False for a window without a composer. */
export function showChip(
  col: HTMLElement,
  words: readonly (Node | string)[],
  choices: readonly Choice[],
): boolean {
  const row = col.querySelector('.composer-row:not(.composer-ghost)');
  if (!row) return false;
  // An open chip must go before the new one registers: `cleanUps.set` would overwrite its entry,
  // and its listener and element would stay behind.
  removeRouteSuggest(col);
  const close = () => {
    removeRouteSuggest(col);
    inputOf(col)?.focus({ preventScroll: true });
  };
  const onKey = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return;
    // Keeps the key press from handlers further up the tree, so Escape here closes the chip and
    // nothing around it.
    event.stopPropagation();
    close();
  };
  const buttons = choices.map(([label, act, look = '']) => {
    const choose = () => {
      // Closing comes first because `act` may open the next chip in this column; closing
      // afterwards would remove that one.
      close();
      act();
    };
    return button(`btn small ${look}`.trim(), choose, label);
  });
  const text = el('p', 'route-text', ...words);
  text.role = 'status';
  const cross = iconButton('close', t('common.close'), close, 'iconbtn small');
  const chip = el('div', 'route-suggest', text, cross, el('div', 'route-btns', ...buttons));
  col.addEventListener('keydown', onKey);
  cleanUps.set(col, () => {
    col.removeEventListener('keydown', onKey);
    chip.remove();
    cleanUps.delete(col);
  });
  row.prepend(chip);
  return true;
}

/**
 * Estimates a token as four characters and subtracts the text without the profiles from the text
 * with them: 4100 and 3999 characters give 1025 - 1000 = 25. A missing text, or a difference of
 * zero or less, gives null.
 */
async function bundleWeightTokens(agent: string, profileIds: readonly string[]): Promise<number | null> {
  const [heavy, light] = await Promise.all([
    effectiveSkillsForDisplay(agent, profileIds),
    effectiveSkillsForDisplay(agent),
  ]);
  const tokens = heavy && light ? Math.ceil(heavy.length / 4) - Math.ceil(light.length / 4) : 0;
  return tokens > 0 ? tokens : null;
}

/** What the bundle adds to the rules. Nobody waits for the figure, and without one the element goes. */
export function bundleWeight(
  col: HTMLElement,
  profileIds: readonly string[],
  className: string,
): Node | string {
  if (!isShowTokenCostOn()) return '';
  const element = el('span', className);
  // The empty span is returned at once and filled when the figure arrives, so the caller can place
  // it without waiting.
  void bundleWeightTokens(col.dataset.agent ?? '', profileIds).then((n) => {
    if (n === null) return element.remove();
    element.textContent = `≈${formatTokens(n)} ${t('route.unit.tok')}`;
    element.title = t('route.weight.title', { n });
  });
  return element;
}

export function showAutoConnectBadge(
  row: Element | undefined,
  roles: readonly string[],
  cost: Node | string,
): void {
  const [first, ...others] = roles;
  // Three roles A, B and C read "A (+2)"; the tooltip lists them in full.
  const name = others.length > 0 ? `${first} (+${others.length})` : first;
  const badge = el('div', 'auto-badge', el('span', 'cut', t('route.badge.connected', { name })), cost);
  badge.title = t('route.badge.title', { roles: roles.join(', ') });
  row?.querySelector('.bubble')?.prepend(badge);
}
