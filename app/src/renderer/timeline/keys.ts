// The timeline's shortcuts. Letters are read by their place on the keyboard, so every layout works.
import { cutStopNext } from '../../shared/montage/edits.ts';
import { cutLayout } from '../../shared/montage/layout.ts';
import { isRange } from '../../shared/montage/range.ts';
import { vtlSelAll } from '../../shared/montage/selection.ts';
import { clamp } from '../../shared/video/numbers.ts';
import { docOf } from '../base/size-watch.ts';
import { openStudios, type StudioState, studioLive } from '../studio/studio-state.ts';
import * as act from './actions.ts';
import { videoAiTellAgain } from './agent.ts';
import type { TimelineHost } from './host.ts';
import { vtlSourceVideo, vtlToggle } from './listen.ts';
import { vtlRangeExtract } from './range-bar.ts';
import { vtlMark, vtlMarkClear } from './range-marks.ts';
import { seek, viewOf } from './view.ts';
import { vtlShow, vtlZoomBy } from './zoom.ts';

/** An action by key; false where its condition fails, and the key goes on to the page. */
type Shortcuts = Readonly<Record<string, (() => unknown) | false>>;

function commandKeys(host: TimelineHost, shift: boolean): Shortcuts {
  const { film } = host;
  const selected = vtlSelAll(film).length > 0;
  return {
    z: () => act.vtlUndo(host, shift),
    c: selected && (() => act.vtlCopy(host)),
    v: viewOf(host).clipboard.length > 0 && (() => act.vtlPaste(host, film.prog.T)),
    d: selected && (() => act.vtlDuplicate(host)),
    a: () => act.vtlSelEverything(host),
    g: () => act.vtlGroup(host, !shift),
    l: !!film.sel && (() => act.vtlLinkSel(host)),
    Equal: () => vtlZoomBy(host, 1.4),
    Minus: () => vtlZoomBy(host, 1 / 1.4),
  };
}

function plainKeys(host: TimelineHost, shift: boolean): Shortcuts {
  const { film } = host;
  const frame = 1 / film.cut.fps;
  const player = vtlSourceVideo(host);
  const now = player ? player.currentTime : film.prog.T;
  const jump = (time: number) => {
    seek(host, Math.max(0, time));
    vtlShow(host, film.prog.T);
  };
  const goTo = (time: number) => {
    if (player) player.currentTime = clamp(time, 0, player.duration || 0);
    else jump(time);
  };
  const remove = isRange(film.range)
    ? () => vtlRangeExtract(host)
    : !!film.sel && (() => act.vtlRemoveSel(host, shift));
  const select = () => act.vtlTool(host, 'select');
  return {
    Space: () => (film.prog.shuttle ? host.progPause() : vtlToggle(host)),
    j: () => host.vtlShuttle(-1),
    k: () => host.vtlShuttle(0),
    l: () => host.vtlShuttle(1),
    ArrowLeft: () => goTo(now - (shift ? 1 : frame)),
    ArrowRight: () => goTo(now + (shift ? 1 : frame)),
    ArrowUp: () => jump(cutStopNext(film, film.prog.T, -1)),
    ArrowDown: () => jump(cutStopNext(film, film.prog.T, 1)),
    Home: () => goTo(0),
    End: () => goTo((player ? player.duration || 0 : cutLayout(film).total) - frame),
    e: shift && !!film.sel && (() => act.vtlOffSel(host)),
    v: select,
    b: () => act.vtlTool(host, 'blade'),
    r: () => act.vtlTool(host, 'range'),
    a: () => act.vtlTool(host, shift ? 'fwd1' : 'fwd'),
    t: () => act.vtlTool(host, 'trim'),
    s: () => act.vtlSplitSel(host),
    m: () => act.vtlMarkToggle(host),
    q: () => act.vtlTrimToHead(host, 'l'),
    w: () => act.vtlTrimToHead(host, 'r'),
    i: () => vtlMark(host, 'in'),
    o: () => vtlMark(host, 'out'),
    Escape: film.tool !== 'select' ? select : !!(film.range || film.srcIO) && (() => vtlMarkClear(host)),
    Delete: remove,
    Backspace: remove,
  };
}

function keyName({ code, key }: KeyboardEvent): string {
  if (/^Key[A-Z]$/.test(code)) return code.slice(3).toLowerCase();
  // A letter that lies on no letter's place is no shortcut.
  return ['Space', 'Equal', 'Minus'].includes(code) ? code : key.length > 1 ? key : '';
}

/** Whether the keys belong to the element: a field, an open menu, or a slider of the Properties. */
export function vtlKeyTyping(element: Element | null): boolean {
  if (!element?.matches) return false;
  if (element.matches('input[type="range"]')) return element.matches('.vid-slide-range');
  return (
    (element as HTMLElement).isContentEditable || !!element.closest('input, textarea, select, [role="menu"]')
  );
}

function counts(host: TimelineHost, event: KeyboardEvent): boolean {
  const container = host.container();
  if (!container?.isConnected || !container.checkVisibility() || !host.live()) return false;
  const page = docOf(container);
  // A separate window passes its keys on as copies; a key pressed in the main window is not for it.
  if (page !== document && event.isTrusted) return false;
  if (
    container.closest('[inert]') ||
    host.studio.sheet.querySelector('[role="dialog"]') ||
    page.querySelector('[aria-modal="true"], dialog[open]')?.checkVisibility()
  )
    return false;
  return !event.isComposing && !event.altKey && !vtlKeyTyping(page.activeElement);
}

export function vtlKey(host: TimelineHost, event: KeyboardEvent): void {
  const command = event.ctrlKey || event.metaKey;
  // The window cancels some keys with Ctrl before the page sees them, to keep them from the browser.
  if ((event.defaultPrevented && !command) || !counts(host, event)) return;
  const { cancelDrag } = viewOf(host);
  const action = (command ? commandKeys : plainKeys)(host, event.shiftKey)[keyName(event)];
  if (!action && !(cancelDrag && event.key === 'Escape')) return;
  event.preventDefault();
  // An edit in the middle of a drag would mix with it; Escape takes the drag back.
  if (action && !cancelDrag) action();
  else if (event.key === 'Escape') cancelDrag?.();
}

const hosts = new WeakMap<StudioState, TimelineHost>();
/** The open studios, the one in which the person pressed last at the end. */
let pressed: StudioState[] = [];

function notePress(studio: StudioState): void {
  pressed = [...pressed.filter((other) => other !== studio && isOpen(other)), studio];
}

const isOpen = (studio: StudioState) => hosts.get(studio)?.live() ?? studioLive(studio);

function onPointer({ target }: Event): void {
  const studio = [...pressed, ...openStudios()].find(({ stage, sheet }) =>
    [stage, sheet].some((area) => area.contains(target as Node)),
  );
  if (!studio) return;
  notePress(studio);
  const host = hosts.get(studio);
  if (host) videoAiTellAgain(host);
}

function onKey(event: KeyboardEvent): void {
  const studio = pressed.findLast(isOpen);
  const host = studio && hosts.get(studio);
  if (host) vtlKey(host, event);
}

/** The keys act in the studio in which the person pressed last. One that was just opened counts as pressed. */
export function vtlKeysOn(host: TimelineHost): void {
  const { studio } = host;
  if (!hosts.has(studio)) notePress(studio);
  hosts.set(studio, host);
  // A studio may have moved into a window of its own.
  docOf(studio.sheet).addEventListener('pointerdown', onPointer, { capture: true });
  document.addEventListener('keydown', onKey);
}
