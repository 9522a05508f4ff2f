// The right side shows a clip's Properties, the studio's chat, or nothing.
import { button } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { PRESSED } from '../base/press-over.ts';
import { focusKey } from '../media-kit/keep-focus.ts';
import { mediaMenuCheck } from '../media-kit/menu.ts';
import { planIsDetached } from '../plan/plan-stage.ts';
import type { StudioState } from '../studio/studio-state.ts';
import { setStudioWide } from '../studio/studio-window.ts';
import { focusInput } from '../windows/lookups.ts';
import { isLookBehind } from './bin/look-tabs.ts';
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
    /** Whether the other sections cover the chat, while this one decides for itself. */
    wideElsewhere?: boolean | undefined;
  }
}

function setWide(studio: StudioState, wanted: boolean): void {
  if (studio.wide !== wanted) setStudioWide(studio, wanted);
}

/** Only the side `ai` leaves the chat its room. */
export function videoSideApply(host: VideoHost): void {
  const { studio, film } = host;
  if (videoParts(host)) {
    studio.wideElsewhere ??= studio.wide;
    setWide(studio, film.sideOff || film.side === 'props');
  } else videoSideLeave(host);
}

export function videoSideLeave({ studio }: VideoHost): void {
  setWide(studio, studio.wideElsewhere ?? studio.wide);
  studio.wideElsewhere = undefined;
}

export function videoPaintSide(host: VideoHost): void {
  const { film } = host;
  const side = videoParts(host)?.side;
  if (!side || film.endDrag || isHeld(side, () => videoPaintSide(host))) return;
  film.sideAt = film.prog.T;
  videoSideApply(host);
  videoSplitApply(host);
  if (film.sideOff || film.side !== 'props') return void side.replaceChildren();
  if (!side.firstChild) side.append(el('div', 'pane-body vid-props'));
  Object.assign(side, { role: 'region', ariaLabel: t('mvideo.side.title') });
  repaintPane(side, () => side.firstElementChild?.replaceChildren(...binFx(host)));
  mediaMenuCheck(host.studio);
}

/** Keyed values, and without a selection the clip, go by the playhead: they follow once it has come to rest. */
export function videoSideFollow(host: VideoHost): void {
  const { film } = host;
  window.clearTimeout(film.sideTimer);
  film.sideTimer = window.setTimeout(() => {
    // A control that is rebuilt under the hand loses its press or its menu.
    const isInUse = host.studio.mediaMenu || videoParts(host)?.side.matches(PRESSED);
    // A look that is chosen while the film plays is meant for the clip that is seen.
    if (!isInUse && isLookBehind(film)) host.videoPaintPanel();
    if (film.prog.playing || film.prog.shuttle || isInUse) videoSideFollow(host);
    else if (film.sideAt !== film.prog.T) videoPaintSide(host);
  }, REST_MS);
}

/** With `toggle`, asking for the open side folds it. */
export function videoSide(host: VideoHost, side: VideoState['side'], toggle = false): void {
  const isOpen = host.film.side === side && !host.film.sideOff;
  if (isOpen && !toggle) return;
  Object.assign(host.film, { side, sideOff: isOpen });
  host.videoSavePrefs();
  host.mediaPaintHead();
  videoPaintSide(host);
}

/** The row stands far down, where nobody would look for it. */
export function videoPickLayer(host: VideoHost): void {
  host.film.open['mvideo.fx.gTime'] = true;
  videoSide(host, 'props');
  videoPaintSide(host);
  const choice = videoParts(host)?.side.querySelector<HTMLElement>('[data-row="mvideo.fx.pip"] button');
  choice?.scrollIntoView({ block: 'center' });
  choice?.click();
}

export function videoSideSwitch(host: VideoHost): HTMLElement {
  const { stage } = host.studio;
  const buttons = VIDEO_SIDES.map((side) => {
    const press = () => {
      videoSide(host, side, true);
      // Whoever opens the chat is about to write. Anywhere else a letter is a key that cuts the film.
      const isChatOpen = side === 'ai' && !host.film.sideOff;
      if (isChatOpen) focusInput(planIsDetached(stage) ? stage.querySelector('.composer-ghost') : stage._col);
    };
    const made = focusKey(
      button(side === 'ai' ? 'opens-chat' : '', press, t(`mvideo.side.${side}`)),
      `side-${side}`,
    );
    made.ariaPressed = String(host.film.side === side && !host.film.sideOff);
    return Object.assign(made, { title: t('mvideo.side.foldHint') });
  });
  return el('div', 'pick small vid-sides', ...buttons);
}
