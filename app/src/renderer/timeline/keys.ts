// The timeline's shortcuts. Letters are read by their place on the keyboard, so every layout works.
import { cutStopNext } from '../../shared/montage/edits.ts';
import { cutLayout } from '../../shared/montage/layout.ts';
import { isRange } from '../../shared/montage/range.ts';
import { vtlSelAll } from '../../shared/montage/selection.ts';
import { clamp } from '../../shared/video/numbers.ts';
import { docOf } from '../base/size-watch.ts';
import * as act from './actions.ts';
import type { TimelineHost } from './host.ts';
import { vtlSourceVideo, vtlToggle } from './listen.ts';
import { vtlRangeExtract } from './range-bar.ts';
import { vtlMark, vtlMarkClear } from './range-marks.ts';
import { seek, viewOf } from './view.ts';
import { vtlShow, vtlZoomBy } from './zoom.ts';

/** An action by key; false where its condition fails, and the key goes on to the page. */
type Shortcuts = Readonly<Record<string, (() => unknown) | false>>;

function commandKeys(H: TimelineHost, shift: boolean): Shortcuts {
  const { V } = H;
  const selected = vtlSelAll(V).length > 0;
  return {
    z: () => act.vtlUndo(H, shift),
    c: selected && (() => act.vtlCopy(H)),
    v: viewOf(H).clipboard.length > 0 && (() => act.vtlPaste(H, V.prog.T)),
    d: selected && (() => act.vtlDuplicate(H)),
    a: () => act.vtlSelEverything(H),
    g: () => act.vtlGroup(H, !shift),
    l: !!V.sel && (() => act.vtlLinkSel(H)),
    Equal: () => vtlZoomBy(H, 1.4),
    Minus: () => vtlZoomBy(H, 1 / 1.4),
  };
}

function plainKeys(H: TimelineHost, shift: boolean): Shortcuts {
  const { V } = H;
  const frame = 1 / V.cut.fps;
  const player = vtlSourceVideo(H);
  const now = player ? player.currentTime : V.prog.T;
  const jump = (T: number) => {
    seek(H, Math.max(0, T));
    vtlShow(H, V.prog.T);
  };
  const goTo = (T: number) => {
    if (player) player.currentTime = clamp(T, 0, player.duration || 0);
    else jump(T);
  };
  const remove = isRange(V.range) ? () => vtlRangeExtract(H) : !!V.sel && (() => act.vtlRemoveSel(H, shift));
  const select = () => act.vtlTool(H, 'select');
  return {
    Space: () => (V.prog.shuttle ? H.progPause() : vtlToggle(H)),
    j: () => H.vtlShuttle(-1),
    k: () => H.vtlShuttle(0),
    l: () => H.vtlShuttle(1),
    ArrowLeft: () => goTo(now - (shift ? 1 : frame)),
    ArrowRight: () => goTo(now + (shift ? 1 : frame)),
    ArrowUp: () => jump(cutStopNext(V, V.prog.T, -1)),
    ArrowDown: () => jump(cutStopNext(V, V.prog.T, 1)),
    Home: () => goTo(0),
    End: () => goTo((player ? player.duration || 0 : cutLayout(V).total) - frame),
    e: shift && !!V.sel && (() => act.vtlOffSel(H)),
    v: select,
    b: () => act.vtlTool(H, 'blade'),
    r: () => act.vtlTool(H, 'range'),
    a: () => act.vtlTool(H, shift ? 'fwd1' : 'fwd'),
    t: () => act.vtlTool(H, 'trim'),
    s: () => act.vtlSplitSel(H),
    m: () => act.vtlMarkToggle(H),
    q: () => act.vtlTrimToHead(H, 'l'),
    w: () => act.vtlTrimToHead(H, 'r'),
    i: () => vtlMark(H, 'in'),
    o: () => vtlMark(H, 'out'),
    Escape: V.tool !== 'select' ? select : !!(V.range || V.srcIO) && (() => vtlMarkClear(H)),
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

function counts(H: TimelineHost, event: KeyboardEvent): boolean {
  const container = H.container();
  if (!container?.isConnected || !container.checkVisibility() || !H.live()) return false;
  const page = docOf(container);
  // A separate window passes its keys on as copies; a key pressed in the main window is not for it.
  if (page !== document && event.isTrusted) return false;
  if (
    container.closest('[inert]') ||
    H.S.sheet.querySelector('[role="dialog"]') ||
    page.querySelector('[aria-modal="true"], dialog[open]')?.checkVisibility()
  )
    return false;
  return !event.isComposing && !event.altKey && !vtlKeyTyping(page.activeElement);
}

export function vtlKey(H: TimelineHost, event: KeyboardEvent): void {
  const command = event.ctrlKey || event.metaKey;
  // The window cancels some keys with Ctrl before the page sees them, to keep them from the browser.
  if ((event.defaultPrevented && !command) || !counts(H, event)) return;
  const { cancelDrag } = viewOf(H);
  const action = (command ? commandKeys : plainKeys)(H, event.shiftKey)[keyName(event)];
  if (!action && !(cancelDrag && event.key === 'Escape')) return;
  event.preventDefault();
  // An edit in the middle of a drag would mix with it; Escape takes the drag back.
  if (action && !cancelDrag) action();
  else if (event.key === 'Escape') cancelDrag?.();
}

const keyboard: { host?: TimelineHost | undefined; listener?: (event: KeyboardEvent) => void } = {};

/** The keys act on the timeline that was painted last. */
export function vtlKeysOn(H: TimelineHost): void {
  keyboard.host = H;
  keyboard.listener ??= (event) => keyboard.host && vtlKey(keyboard.host, event);
  document.addEventListener('keydown', keyboard.listener);
}
