import './media-kit.css';
import { el } from '../base/el.ts';

/** Below one percent the ring turns: no progress is known yet. */
export function mediaRingSet<Ring extends HTMLElement>(ring: Ring, share: number): Ring {
  const part = Math.min(1, Math.max(0, share || 0));
  ring.style.setProperty('--part', `${Math.round(part * 100)}%`);
  ring.ariaValueNow = String(Math.round(part * 100));
  ring.classList.toggle('is-waiting', part < 0.01);
  return ring;
}

/** `is-big` makes it 44 pixels wide. */
export function mediaRing(className = ''): HTMLElement {
  const ring = el('span', `media-ring ${className}`.trim());
  ring.role = 'progressbar';
  return mediaRingSet(ring, 0);
}
