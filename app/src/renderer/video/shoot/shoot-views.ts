// What is seen of a camera or screen recording: its live picture, and then its last frame while it is saved.
import { button } from '../../base/buttons.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { mediaRing, mediaRingSet } from '../../media-kit/ring.ts';
import type { VideoState } from '../video-state.ts';

export type ShootMode = 'camera' | 'screen' | 'both';

export interface ShootRecord {
  readonly mode: ShootMode;
  /** The playhead's second when it began. */
  readonly at: number;
  readonly view: HTMLElement;
  /** The main process's key of the open file. */
  readonly token: string;
  /** The picture is H.264 already. */
  readonly copy: boolean;
  /** Whole seconds by the clock. */
  sec: number;
  /** Bytes handed over, and the chain of their deliveries. */
  size: number;
  sent: Promise<void>;
  stop(): void;
}

export interface ShootSaving {
  /** The id of the recording's progress events. */
  readonly id: string;
  readonly view: HTMLElement;
  /** The recording's block on V1. */
  readonly ghost: HTMLElement;
  /** `words` stand in place of the share. */
  show(pct: number, words?: string): void;
}

declare module '../video-state.ts' {
  interface VideoState {
    shoot?: ShootRecord | null;
    saving?: ShootSaving | null;
  }
}

/** What covers the monitor. */
export const vtlShootView = ({ shoot, saving }: VideoState): HTMLElement[] =>
  [shoot?.view ?? saving?.view].filter((view) => !!view);

export function shootLive(picture: MediaStream, stop: () => void) {
  const video = Object.assign(el('video', ''), { muted: true, playsInline: true, autoplay: true });
  video.srcObject = picture;
  const label = el('span', 'vid-shoot-label', t('mvideo.shoot.on'));
  const stopButton = button('btn small primary', stop, t('mvideo.shoot.stop'));
  stopButton.title = t('mvideo.shoot.stopHint');
  return { video, label, view: el('div', 'vid-shoot', video, label, stopButton) };
}

export function shootStill(live: HTMLVideoElement): HTMLCanvasElement {
  const still = Object.assign(el('canvas', ''), {
    width: live.videoWidth || 16,
    height: live.videoHeight || 9,
  });
  if (live.videoWidth) still.getContext('2d')?.drawImage(live, 0, 0);
  return still;
}

const shootSavingText = (pct: number) =>
  t('mvideo.shoot.saving') + (pct >= 0.01 ? ` ${Math.round(100 * pct)} %` : '');

export function shootSaving(still: HTMLCanvasElement, { at, sec }: ShootRecord): ShootSaving {
  const big = mediaRing('is-big');
  const small = mediaRing();
  const text = el('span', '');
  const caption = el('span', 'cut');
  const view = el('div', 'vid-shoot', still, el('div', 'vid-shoot-wait', big, text));
  const ghost = el('div', 'tl-clip vid-shoot-ghost', small, caption);
  ghost.style.cssText = `--at: ${at}; --len: ${sec}`;
  const show = (pct: number, words = shootSavingText(pct)) => {
    for (const ring of [big, small]) mediaRingSet(ring, pct);
    for (const place of [text, caption]) place.textContent = words;
  };
  show(0);
  return { id: `rec-${Date.now().toString(36)}`, view, ghost, show };
}
