// The keys that take back a step which "undo" in a document's head took.
import { isShortcut } from '../base/shortcuts.ts';
import { docOf } from '../base/size-watch.ts';
import { studioRedo } from './studio-save.ts';
import { openStudios, type StudioState } from './studio-state.ts';
import { studioRender } from './studio-window.ts';

/** The fields that have edits of their own, which the browser brings back. */
const typed = new WeakSet<EventTarget>();
const noteTyping = ({ target }: Event) => target && typed.add(target);

const isRedo = (event: KeyboardEvent) =>
  !event.defaultPrevented && (isShortcut(event, 'redoDocument') || isShortcut(event, 'redoDocumentToo'));

function redoByKey(studio: StudioState, event: KeyboardEvent): void {
  // A house has keys of its own.
  if (!isRedo(event) || studio.view !== 'docs' || studio.file?.kind === 'arch') return;
  if (!studioRedo(studio)) return;
  event.preventDefault();
  if (!docOf(studio.sheet).activeElement?.matches('.studio-edit')) return;
  // The text that comes takes the caret, as after a press in the head, and at once: the next letters are meant for it.
  studio.stage.querySelector<HTMLElement>('.studio-edit-btn')?.focus();
  studioRender(studio);
}

/** For the frame of a page, which keeps its keys to itself. A form in it has edits of its own, too. */
export function redoKeysInPage(studio: StudioState, page: Document): void {
  page.addEventListener('input', noteTyping);
  page.addEventListener('keydown', (event) => {
    if (!event.target || !typed.has(event.target)) redoByKey(studio, event);
  });
}

function onKey(event: KeyboardEvent): void {
  if (!isRedo(event)) return;
  // A separate window passes its keys on as copies.
  const page = event.view?.document ?? document;
  const focused = page.activeElement ?? page.body;
  if (typed.has(focused) || focused.closest('.plan-stage-chat')) return;
  // Where nothing has the focus, the studio in front is meant, unless the chat behind it was pressed since.
  const isInFront = ({ stage, sheet, col }: StudioState) =>
    docOf(stage) === page &&
    (page !== document || 'behind' in col.dataset) &&
    !stage.inert &&
    sheet.checkVisibility();
  const isMeant = (studio: StudioState) =>
    focused === page.body ? isInFront(studio) : studio.stage.contains(focused);
  const studio = openStudios().findLast(isMeant);
  if (studio) redoByKey(studio, event);
}

/** Call it as often as you like. */
export function redoKeysOn({ stage }: StudioState): void {
  stage.addEventListener('input', noteTyping);
  // A separate window keeps the keys of its fields to itself.
  for (const place of [stage, document]) place.addEventListener('keydown', onKey as EventListener);
}
