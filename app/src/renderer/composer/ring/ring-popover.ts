/*
 * Builds the content of the ring's popover: the fill as text and bar, a button to make room, and a
 * box for the plan's limits. Text, bar and the button's disabled state are fixed at the drawing,
 * while a press on the button reads the shared fill and asks canCompact again. The limits arrive
 * later and replace their loading line by themselves.
 */
import type { LimitLevel } from '../../../shared/limit-levels.ts';
import { numberText } from '../../../shared/ui-lang.ts';
import { button } from '../../base/buttons.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { closePopover } from '../popover.ts';

/** From this share of the model's memory a chat may be compacted. */
const COMPACT_FROM = 0.5;

interface LimitPanel {
  readonly title: string;
  readonly node: HTMLElement;
  /**
   * Not drawn here; the ring takes its warning class from it.
   */
  readonly level: LimitLevel;
}

export interface RingFill {
  frac: number;
  numbers?: { readonly used: number; readonly win: number } | undefined;
}

export interface RingActions {
  onCompact?(): unknown;
  /** Asked at each use: GPT changes between key and subscription without a reload. */
  canCompact?(): boolean;
  /** The limits of the plan; nothing when there are none. */
  limits?: (() => Promise<LimitPanel | undefined>) | undefined;
}

/** 999, 518.8k, 1M. */
export function fmtCtx(tokens: number): string {
  const count = Math.max(0, Math.round(tokens));
  if (count < 1000) return String(count);
  // 999,949 still gives 999.9k, but 999,960 would round to 1000k, so the larger unit takes over
  // just before the million and shows 1M.
  const [unit, suffix] = count < 999_950 ? [1000, 'k'] : [1_000_000, 'M'];
  return `${numberText(Number((count / unit).toFixed(1)))}${suffix}`;
}

/** The fill in numbers, the way to make room, and the limits of the plan. */
export function drawRingPopover(fill: RingFill, actions: RingActions): HTMLElement {
  const { frac, numbers } = fill;
  const pct = Math.round(frac * 100);
  // Without a known window there are no numbers, and the head falls back to the bare percentage.
  const share = numbers && t('ctx.pop.used', { used: fmtCtx(numbers.used), win: fmtCtx(numbers.win), pct });
  const head = el(
    'div',
    'usage-head',
    el('span', '', t('ctx.pop.window')),
    el('small', '', share ?? `${pct}%`),
  );
  const bar = el('div', 'level', el('i', ''));
  // A fill of 1% is drawn as 2% so that it can be seen; one that rounds to 0 stays empty.
  bar.style.setProperty('--part', `${pct > 0 ? Math.max(2, pct) : 0}%`);
  // What is left until half the window is full: with 60,000 of 200,000 used, 40k.
  const left = numbers && frac < COMPACT_FROM && fmtCtx(numbers.win * COMPACT_FROM - numbers.used);
  const foot = el('div', 'ctx-foot', el('span', '', left ? t('ctx.pop.untilCompact', { left }) : ''));
  if (mayCompact(actions)) foot.append(compactButton(fill, actions));
  const box = el('div', 'ctx-pop', head, bar, foot);
  box.role = 'dialog';
  box.ariaLabel = t('ctx.ring.aria');
  if (actions.limits) box.append(limitsBox(actions.limits()));
  return box;
}

/**
 * A missing canCompact counts as a yes; only a plain false forbids it.
 */
const mayCompact = ({ onCompact, canCompact }: RingActions): boolean =>
  onCompact !== undefined && canCompact?.() !== false;

function compactButton(fill: RingFill, actions: RingActions): HTMLElement {
  const compact = () => {
    closePopover();
    // Checked anew, because the fill or the permission may have changed while the popover stood
    // open.
    if (mayCompact(actions) && fill.frac >= COMPACT_FROM) actions.onCompact?.();
  };
  const made = button('btn', compact, t('ctx.ring.compactBtn'));
  made.disabled = fill.frac < COMPACT_FROM;
  if (made.disabled) made.title = t('ctx.ring.compactFrom50');
  return made;
}

function limitsBox(asked: Promise<LimitPanel | undefined>): HTMLElement {
  const box = el('div', 'ctx-limits', el('div', 'ctx-limits-title', t('limits.loading')));
  // With no limits to show, the whole box goes, loading line included.
  void asked.then((panel) =>
    panel ? box.replaceChildren(el('div', 'ctx-limits-title', panel.title), panel.node) : box.remove(),
  );
  return box;
}
