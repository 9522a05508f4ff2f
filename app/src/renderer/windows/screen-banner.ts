import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { stopColumn } from '../send/stop.ts';
import type { PendingClaude } from '../state/turns.ts';
import { agentLabel } from './agents.ts';
import { colOfInstance, feedOf } from './lookups.ts';

type Turn = Pick<PendingClaude, 'instanceId'>;

/** Each turn's own banner. A turn whose banner was hidden keeps it, out of the page. */
const banners = new WeakMap<Turn, HTMLElement>();

/** Tells above the feed that the agent drives the person's screen. */
export function showScreenBanner(turn: Turn): void {
  const col = colOfInstance(turn.instanceId);
  if (!col || banners.has(turn)) return;
  const button = (className: string, label: string, act: () => void) => {
    const made = el('button', `btn small ${className}`, label);
    made.type = 'button';
    made.addEventListener('click', () => {
      banner.remove();
      act();
    });
    return made;
  };
  const banner = el(
    'div',
    'notice screen-banner',
    el('i', 'dot'),
    el('span', '', t('chat.screenBanner', { name: agentLabel(col.dataset.agent ?? '') })),
    button('quiet', t('chat.screenHide'), () => {}),
    button('screen-stop', t('chat.screenStop'), () => stopColumn(col)),
  );
  banner.role = 'status';
  banners.set(turn, banner);
  col.querySelector(':scope > .screen-banner')?.remove();
  feedOf(col)?.before(banner);
}

export const hideScreenBanner = (turn: Turn): void => banners.get(turn)?.remove();
