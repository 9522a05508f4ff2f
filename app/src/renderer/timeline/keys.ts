// When a key is the timeline's, and which. Letters are read by their place on the keyboard, so every layout works.
import { pressNames } from '../base/shortcuts.ts';
import { docOf } from '../base/size-watch.ts';
import { openStudios, type StudioState, studioLive } from '../studio/studio-state.ts';
import { videoAiSync } from './agent.ts';
import type { TimelineHost } from './host.ts';
import { notePress, pressedLast } from './pressed.ts';
import { SHORTCUTS, type Shortcut } from './shortcuts.ts';
import { viewOf } from './view.ts';

function keyName({ code, key }: KeyboardEvent): string {
  if (/^Key[A-Z]$/.test(code)) return code.slice(3);
  if (['Space', 'Equal', 'Minus'].includes(code)) return code;
  if (key === 'Backspace') return 'Delete';
  // A letter that lies on no letter's place is no shortcut.
  return key.length > 1 ? key : '';
}

function shortcutOf(host: TimelineHost, event: KeyboardEvent): Shortcut | undefined {
  const names = pressNames(event, keyName(event));
  const all: Shortcut[] = Object.values(SHORTCUTS);
  return all.find(({ key, when }) => names.includes(key) && (!when || when(host)));
}

/** Whether the keys belong to the element: a field, an open menu, or a slider of the Properties. */
export function vtlKeyTyping(element: Element | null): boolean {
  if (!element?.matches) return false;
  if (element.matches('input[type="range"]')) return element.matches('.vid-slide-range');
  return (
    (element as HTMLElement).isContentEditable || !!element.closest('input, textarea, select, [role="menu"]')
  );
}

const isCommand = ({ ctrlKey, metaKey }: KeyboardEvent) => ctrlKey || metaKey;

function counts(host: TimelineHost, event: KeyboardEvent): boolean {
  const container = host.container();
  if (!container?.isConnected || !container.checkVisibility() || !host.live()) return false;
  const page = docOf(container);
  if (
    container.closest('[inert]') ||
    host.studio.sheet.querySelector('[role="dialog"]') ||
    page.querySelector('[aria-modal="true"], dialog[open]')?.checkVisibility()
  )
    return false;
  const focused = page.activeElement;
  // A slider has no use for an undo, except in the middle of a drag.
  const isFree = isCommand(event) && focused?.matches('input[type="range"]') && !host.film.endDrag;
  return !event.isComposing && !event.altKey && (isFree || !vtlKeyTyping(focused));
}

function vtlKey(host: TimelineHost, event: KeyboardEvent): void {
  // The window cancels some keys with Ctrl before the page sees them, to keep them from the browser.
  if ((event.defaultPrevented && !isCommand(event)) || !counts(host, event)) return;
  const { cancelDrag } = viewOf(host);
  const shortcut = shortcutOf(host, event);
  if (!shortcut && !(cancelDrag && event.key === 'Escape')) return;
  event.preventDefault();
  // Held a little long, it would take the marked range out behind the selected item.
  if (event.repeat && shortcut?.key.endsWith('Delete')) return;
  // An edit in the middle of a drag would mix with it; Escape takes the drag back.
  if (shortcut && !cancelDrag) shortcut.run(host);
  else if (event.key === 'Escape') cancelDrag?.();
}

const hosts = new WeakMap<StudioState, TimelineHost>();
const isOpen = (studio: StudioState) => hosts.get(studio)?.live() ?? studioLive(studio);

function onPointer({ target }: Event): void {
  const isUnder = ({ stage, sheet }: StudioState) =>
    [stage, sheet].some((area) => area.contains(target as Node));
  const studio = pressedLast(isUnder) ?? openStudios().find(isUnder);
  if (!studio) return;
  notePress(studio);
  const host = hosts.get(studio);
  if (host) videoAiSync(host);
}

function onKey(event: KeyboardEvent): void {
  // A separate window passes its keys on as copies. They are for what stands in that window alone.
  const page = event.view?.document ?? document;
  const studio = pressedLast((each) => isOpen(each) && docOf(each.sheet) === page);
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
