// The keys that take a document a step back, as "undo" in its head does, and forward again.
import { t } from '../base/i18n.ts';
import { isShortcut, shortcutLabel } from '../base/shortcuts.ts';
import { docOf } from '../base/size-watch.ts';
import { flashStatus } from '../base/toast.ts';
import { studioCanUndo, studioRedo, studioUndo } from './studio-save.ts';
import { openStudios, type StudioState } from './studio-state.ts';
import { studioRender } from './studio-window.ts';
import { undoneWords } from './undone-words.ts';

/** The fields that have edits of their own, which the browser brings back. */
const typed = new WeakSet<EventTarget>();
const noteTyping = ({ target }: Event) => target && typed.add(target);

/** `was`: the document's text before. What has changed may be out of sight. */
export function tellUndone({ sheet, file }: StudioState, was: string): void {
  const words = file ? undoneWords(file.kind, was, file.text) : '';
  const keys = shortcutLabel('redoDocument');
  flashStatus(t(words ? 'studio.undoneWords' : 'studio.undone', { keys, words }), sheet);
}

function undo(studio: StudioState): boolean {
  // Letters that were just typed in a page are the latest step.
  void studio.file?.flush?.();
  if (!studioCanUndo(studio)) return false;
  const was = studio.file?.text ?? '';
  studioUndo(studio);
  tellUndone(studio, was);
  return true;
}

function stepOf(event: KeyboardEvent): typeof undo | undefined {
  if (event.defaultPrevented) return undefined;
  if (isShortcut(event, 'redoDocument') || isShortcut(event, 'redoDocumentToo')) return studioRedo;
  return isShortcut(event, 'undoDocument') ? undo : undefined;
}

function stepByKey(studio: StudioState, event: KeyboardEvent): void {
  // A house has keys of its own.
  if (studio.view !== 'docs' || studio.file?.kind === 'arch') return;
  if (!stepOf(event)?.(studio)) return;
  event.preventDefault();
  if (!docOf(studio.sheet).activeElement?.matches('.studio-edit')) return;
  // The text that comes takes the caret, as after a press in the head, and at once: the next letters are meant for it.
  studio.stage.querySelector<HTMLElement>('.studio-edit-btn')?.focus();
  studioRender(studio);
}

/** For the frame of a page, which keeps its keys to itself. A form in it has edits of its own, too. */
export function undoKeysInPage(studio: StudioState, page: Document): void {
  page.addEventListener('input', noteTyping);
  page.addEventListener('keydown', (event) => {
    if (!event.target || !typed.has(event.target)) stepByKey(studio, event);
  });
}

function onKey(event: KeyboardEvent): void {
  if (!stepOf(event)) return;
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
  if (studio) stepByKey(studio, event);
}

/** Call it as often as you like. */
export function undoKeysOn({ stage }: StudioState): void {
  stage.addEventListener('input', noteTyping);
  // A separate window keeps the keys of its fields to itself.
  for (const place of [stage, document]) place.addEventListener('keydown', onKey as EventListener);
}
