/*
 * Draws, updates or removes the single limit banner of a window, for whichever agent's code calls
 * it with a notice. The element is kept between draws, and its dataset carries the position and
 * sub of the warning it shows now.
 */
import { type LimitLevel, limitUsedLevel } from '../../shared/limit-levels.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { calls } from '../state/calls/index.ts';
import { focusInput } from '../windows/lookups.ts';
import { closeBanner } from './closed-banners.ts';
import './limits.css';

interface LimitNotice {
  readonly text: string | readonly (string | Node)[];
  readonly position: string;
  readonly sub: string;
  readonly level: LimitLevel;
  readonly usedPercent: number;
}

/** One line above the window's input; nothing to say takes it away. */
export function drawLimitBanner(
  col: HTMLElement,
  notice: LimitNotice | undefined,
  onClose: () => void,
): void {
  const row = col.querySelector('.composer-row');
  const known = row?.querySelector<HTMLElement>(':scope > .limit-banner');
  if (!notice || !row) {
    known?.remove();
    return;
  }
  const banner = known ?? makeBanner(col.dataset.agent ?? '', onClose);
  if (!known) row.prepend(banner);
  const { position, sub, text, level, usedPercent } = notice;
  Object.assign(banner.dataset, { position, sub });
  banner.className = `notice limit-banner ${level} used-${limitUsedLevel(usedPercent)}`;
  // Held between 0 and 100, so a share of 120 gives 100%.
  banner.style.setProperty('--part', `${Math.max(0, Math.min(100, usedPercent))}%`);
  const line = el('span', '', ...[text].flat());
  const shown = banner.querySelector(':scope > span');
  // Written anew only when it says something else: it is read aloud.
  if (shown?.textContent !== line.textContent) shown?.replaceWith(line);
}

function makeBanner(agent: string, onClose: () => void): HTMLElement {
  const close = el('button', 't-x', '✕');
  close.type = 'button';
  close.title = t('limit.closeTitle');
  const banner = el('div', 'notice limit-banner', el('span', ''), close);
  banner.role = 'status';
  close.addEventListener('click', () => {
    // Read at the click, not when the banner is made: the listener is bound once, while later
    // draws may put another warning into the same banner.
    const { position, sub = '' } = banner.dataset;
    if (position) closeBanner(agent, position, sub);
    // This has to come before onClose, whose redraw may remove the banner; once detached, it would
    // find no window around it.
    focusInput(banner.closest('.agent-col'));
    onClose();
  });
  const link = el('button', 'linkbtn', t('limit.link'));
  link.type = 'button';
  link.title = t(agent === 'codex' ? 'codex.limit.linkTitle' : 'limit.linkTitle');
  link.addEventListener('click', (event) => calls.openAppSettings(event, { tab: 'ai', agent }));
  close.before(link);
  return banner;
}
