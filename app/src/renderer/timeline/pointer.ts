// Follows a pressed pointer in the timeline's own window, and shows a tip beside it.
import { el } from '../base/el.ts';
import { appZoom } from '../base/elements.ts';
import { docOf } from '../base/size-watch.ts';
import type { TimelineHost } from './host.ts';
import { VTL_PAD, viewOf } from './view.ts';

export const zoomOf = (host: TimelineHost): number => appZoom(docOf(host.studio.sheet));

/** The second under the pointer; left of the film it is negative. */
export function pointerSecond(host: TimelineHost, { clientX }: MouseEvent): number {
  const left = viewOf(host).parts?.lanes.getBoundingClientRect().left ?? 0;
  return ((clientX - left) / zoomOf(host) - VTL_PAD) / host.film.pps;
}

export const pointerTime = (host: TimelineHost, event: MouseEvent): number =>
  Math.max(0, pointerSecond(host, event));

interface Follower {
  /** A text that it answers is shown beside the pointer. */
  move?(event: PointerEvent): unknown;
  end?(cancelled: boolean): void;
}

export function follow(host: TimelineHost, press: PointerEvent, { move, end }: Follower): void {
  const view = viewOf(host);
  const page = docOf(host.studio.sheet);
  const listeners = new AbortController();
  // In the body, because inside a sizing container a fixed place would count from that container.
  const tip = el('div', 'app-tooltip tl-tip');
  const finish = (cancelled: boolean) => {
    listeners.abort();
    tip.remove();
    view.cancelDrag = null;
    end?.(cancelled);
  };
  const on = (type: 'pointermove' | 'pointerup' | 'pointercancel', handle: (event: PointerEvent) => void) =>
    page.addEventListener(type, (event) => event.pointerId === press.pointerId && handle(event), {
      capture: true,
      signal: listeners.signal,
    });
  view.cancelDrag?.();
  view.cancelDrag = () => finish(true);
  host.studio.signal.addEventListener('abort', () => finish(true), { signal: listeners.signal });
  on('pointerup', () => finish(false));
  on('pointercancel', () => finish(true));
  on('pointermove', (event) => {
    // The release happened where this window couldn't see it.
    if (event.buttons === 0) return finish(false);
    const zoom = zoomOf(host);
    const text = move?.(event);
    if (typeof text !== 'string' || listeners.signal.aborted) return;
    tip.textContent = text;
    tip.style.cssText = `--x: ${event.clientX / zoom + 12}px; top: ${event.clientY / zoom - 34}px`;
    if (!tip.isConnected) page.body.append(tip);
  });
}
