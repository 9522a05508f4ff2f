import { appZoom } from '../base/elements.ts';
import { docOf } from '../base/size-watch.ts';

export const CONTROLS = 'button, select, input, textarea, [contenteditable], [draggable=true]';

/**
 * Binds a pointer drag. `onMove` gets the way from the press in the page's own pixels, at most once a frame.
 * A title bar has the cursor "grabbing"; in a separate window the system moves it.
 */
export function planDrag(
  handle: HTMLElement,
  cursor: string,
  onStart: (press: PointerEvent) => void,
  onMove: (dx: number, dy: number) => void,
  onEnd?: () => void,
): void {
  handle.addEventListener('pointerdown', (press) => {
    const stage = handle.closest('.plan-stage');
    const control = (press.target as Element).closest(CONTROLS);
    if (press.button !== 0 || (control && control !== handle && handle.contains(control))) return;
    if (cursor === 'grabbing' && stage?.classList.contains('is-detached')) return;
    press.preventDefault();
    handle.setPointerCapture(press.pointerId);
    const view = docOf(handle).defaultView ?? window;
    const zoom = appZoom();
    const listeners = new AbortController();
    let last = press;
    let frame: number | undefined;
    const move = () => {
      frame = undefined;
      onMove((last.clientX - press.clientX) / zoom, (last.clientY - press.clientY) / zoom);
    };
    const end = () => {
      listeners.abort();
      if (frame !== undefined) {
        view.cancelAnimationFrame(frame);
        move();
      }
      stage?.classList.remove('is-dragging');
      handle.style.cursor = '';
      onEnd?.();
    };
    const follow = (event: PointerEvent) => {
      // Over the top bar macOS swallows the release.
      if ((event.buttons & 1) === 0) return end();
      last = event;
      frame ??= view.requestAnimationFrame(move);
    };
    handle.addEventListener('pointermove', follow, { signal: listeners.signal });
    for (const name of ['pointerup', 'pointercancel', 'lostpointercapture'])
      handle.addEventListener(name, end, { signal: listeners.signal });
    stage?.classList.add('is-dragging');
    // The element that holds the pointer gives the cursor everywhere; on the body it would restyle every chat.
    handle.style.cursor = cursor;
    onStart(press);
  });
}
