// The right side shows a clip's Properties, the studio's chat, or nothing.
import { button } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { focusKey } from '../media-kit/keep-focus.ts';
import { mediaMenuCheck } from '../media-kit/menu.ts';
import { studioWide } from '../studio/studio-window.ts';
import { isHeld } from './panel-hold.ts';
import { binFx } from './properties/column.ts';
import { repaintPane } from './properties/rows.ts';
import { videoSplitApply } from './video-split.ts';
import { type VideoHost, type VideoState, videoParts } from './video-state.ts';

const VIDEO_SIDES = ['props', 'ai'] as const;
const REST_MS = 200;

declare module './video-state.ts' {
  interface VideoState {
    /** Where the playhead stood when the Properties were built, and the wait for it to rest. */
    sideAt?: number;
    sideTimer?: number;
  }
}

declare module '../studio/studio-state.ts' {
  interface StudioState {
    /** The Video section put the chat away, and not the person. */
    wideByVideo?: boolean;
  }
}

export function videoWide({ S }: VideoHost, wanted: boolean): void {
  if (wanted ? S.wide : !S.wideByVideo) return;
  S.wideByVideo = wanted;
  if (S.wide !== wanted) studioWide(S, wanted, false);
}

/** Only the side `ai` leaves the chat its room. */
export const videoSideApply = (H: VideoHost): void =>
  videoWide(H, !!videoParts(H) && (H.V.sideOff || H.V.side === 'props'));

export function videoPaintSide(H: VideoHost): void {
  const [{ V }, side] = [H, videoParts(H)?.side];
  if (!side || V.endDrag || isHeld(side, () => videoPaintSide(H))) return;
  V.sideAt = V.prog.T;
  videoSideApply(H);
  videoSplitApply(H);
  if (V.sideOff || V.side !== 'props') return void side.replaceChildren();
  if (!side.firstChild) side.append(el('div', 'pane-body vid-props'));
  Object.assign(side, { role: 'region', ariaLabel: t('mvideo.side.title') });
  repaintPane(side, () => side.firstElementChild?.replaceChildren(...binFx(H)));
  mediaMenuCheck(H.S);
}

/** Keyed values, and without a selection the clip, go by the playhead: they follow once it has come to rest. */
export function videoSideFollow(H: VideoHost): void {
  const { V } = H;
  window.clearTimeout(V.sideTimer);
  V.sideTimer = window.setTimeout(() => {
    // A control that is rebuilt under the hand loses its press or its menu.
    const isInUse = H.S.mediaMenu || videoParts(H)?.side.matches(':active');
    if (V.prog.playing || V.prog.shuttle || isInUse) videoSideFollow(H);
    else if (V.sideAt !== V.prog.T) videoPaintSide(H);
  }, REST_MS);
}

/** With `toggle`, asking for the open side folds it. */
export function videoSide(H: VideoHost, side: VideoState['side'], toggle = false): void {
  const isOpen = H.V.side === side && !H.V.sideOff;
  if (isOpen && !toggle) return;
  Object.assign(H.V, { side, sideOff: isOpen });
  H.videoSavePrefs();
  H.mediaPaintHead();
  videoPaintSide(H);
}

export function videoSideSwitch(H: VideoHost): HTMLElement {
  const buttons = VIDEO_SIDES.map((side) => {
    const made = focusKey(
      button('', () => videoSide(H, side, true), t(`mvideo.side.${side}`)),
      `side-${side}`,
    );
    made.ariaPressed = String(H.V.side === side && !H.V.sideOff);
    return Object.assign(made, { title: t('mvideo.side.foldHint') });
  });
  return el('div', 'pick small vid-sides', ...buttons);
}
