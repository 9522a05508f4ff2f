/*
 * Draws a round gauge that is also a button, with a tooltip on hover or keyboard focus and a
 * popover on press. The numbers given to show() go into one fill object, which the popover
 * receives when it opens. If there are limits, a timer and the popover load them through the same
 * function, so either way the ring's warning colour is refreshed. The poll sets its own next
 * timer, so the owner has to call end() to stop it.
 */
import { button } from '../../base/buttons.ts';
import { el } from '../../base/el.ts';
import { appZoom, clampPopupToViewport } from '../../base/elements.ts';
import { svgShapes } from '../../base/icons.ts';
import { togglePopover } from '../popover.ts';
import { drawRingPopover, type RingActions, type RingFill } from './ring-popover.ts';

const CIRCLE = { cx: 12, cy: 12, r: 9 };
const LENGTH = 2 * Math.PI * CIRCLE.r;
const FIRST_POLL_MS = 1500;
const POLL_MS = 120_000;
const GAP = 8;

interface RingOptions extends RingActions {
  readonly ariaLabel: string;
  /** The line of the tooltip at the moment it shows. */
  hoverTip(): string;
}

export interface CtxRing {
  readonly ring: HTMLButtonElement;
  /** A window of 0 means that the size of the model's memory isn't known. */
  show(used: number, win: number, line: string): void;
  /** Ends its timers and its tooltip. */
  end(): void;
}

/** The ring that shows how full a chat is. Its colour speaks of the plan's limits, never of the fill. */
export function createCtxRing(options: RingOptions): CtxRing {
  // Changed in place and never replaced: an open popover holds the same object and reads the
  // current share from it.
  const fill: RingFill = { frac: 0 };
  const length = LENGTH.toFixed(2);
  const picture = svgShapes(
    [
      ['circle', { class: 'ring-bg', ...CIRCLE }],
      ['circle', { class: 'ring-fg', ...CIRCLE, 'stroke-dasharray': length, 'stroke-dashoffset': length }],
    ],
    { class: '' },
  );
  const open = () => {
    tip.remove();
    togglePopover(ring, () => drawRingPopover(fill, { ...options, limits: options.limits && loadLimits }));
  };
  const ring = button('ctx-ring', open, picture);
  ring.ariaLabel = options.ariaLabel;
  const tip = wireTooltip(ring, options);

  async function loadLimits() {
    // A failed request counts as no limits, which also takes both warning classes off.
    const panel = await options.limits?.().catch(() => undefined);
    ring.classList.toggle('ctx-ring--limit-warn', panel?.level === 'warn');
    ring.classList.toggle('ctx-ring--limit-bad', panel?.level === 'bad');
    return panel;
  }
  const poll = () => {
    // While the ring is out of the page nothing is loaded, but the timer goes on, so polling
    // resumes once it is back.
    if (ring.isConnected) void loadLimits();
    timer = setTimeout(poll, POLL_MS);
  };
  let timer = options.limits && setTimeout(poll, FIRST_POLL_MS);

  return {
    ring,
    show(used, win, line) {
      fill.numbers = win > 0 ? { used: Math.max(0, used), win } : undefined;
      fill.frac = shareOf(used, win);
      // The offset hides the unfilled part of the stroke. With 50,000 of 200,000 used the share is
      // 0.25, and 42.41 of the length of 56.55 stay hidden.
      picture.lastElementChild?.setAttribute('stroke-dashoffset', (LENGTH * (1 - fill.frac)).toFixed(2));
      ring.ariaLabel = line;
      if (tip.isConnected) tip.textContent = options.hoverTip();
    },
    end() {
      clearTimeout(timer);
      tip.remove();
    },
  };
}

/**
 * Kept between 0 and 1, so an overfull chat shows a full ring; an unknown window or a NaN gives 0.
 */
export const shareOf = (used: number, win: number): number =>
  win > 0 ? Math.max(0, Math.min(1, used / win || 0)) : 0;

/** Shows at once, unlike the browser's own hint, and also for the keyboard. */
function wireTooltip(ring: HTMLElement, { hoverTip, canCompact }: RingOptions): HTMLElement {
  const tip = el('div', 'app-tooltip');
  const show = () => {
    ring.style.cursor = canCompact?.() === false ? 'default' : 'pointer';
    // No tooltip over the ring's own open popover.
    if (ring.ariaExpanded === 'true') return;
    const page = ring.ownerDocument;
    tip.textContent = hoverTip();
    // Back to the left edge before measuring, so that the place from the last time can't narrow
    // the tip. It must also be in the page first, or its size would read as 0.
    tip.style.left = '0';
    page.body.append(tip);
    const zoom = appZoom(page);
    const { left, top, width } = ring.getBoundingClientRect();
    tip.style.top = `${Math.round(top / zoom - GAP - tip.offsetHeight)}px`;
    tip.style.left = `${Math.round((left + width / 2) / zoom - tip.offsetWidth / 2)}px`;
    clampPopupToViewport(tip);
  };
  ring.addEventListener('mouseenter', show);
  // A focus that comes from a mouse press shows nothing here.
  ring.addEventListener('focus', () => ring.matches(':focus-visible') && show());
  for (const type of ['mouseleave', 'blur']) ring.addEventListener(type, () => tip.remove());
  return tip;
}
