import { undoWholeRuns } from './undo-runs.ts';

const textIn = (field: Element): string | null =>
  'value' in field ? (field as HTMLTextAreaElement).value : field.textContent;

/**
 * The browser keeps one list of edits for all fields of a window: once Ctrl+Z has undone all that was typed in the
 * chat's field, it would go on in the letter beside it, which is saved at once. Each edit waits for its own field here.
 * An unsent message doesn't hold back the letter's: its words stay, and the list drops their edits.
 */
export function keepUndoInField(page: Document): void {
  /** What each field held before anything was typed in it. */
  const begun = new WeakMap<Element, string | null>();
  const onEdit = (event: InputEvent) => {
    const edited = event.target as Element;
    const { activeElement: field } = page;
    if (!event.inputType.startsWith('history')) {
      if (!begun.has(edited)) begun.set(edited, textIn(edited));
      return;
    }
    if (edited === field) return;
    event.preventDefault();
    const isDraft = edited.matches('.composer-row textarea') && textIn(edited);
    const hasMore = field && begun.has(field) && begun.get(field) !== textIn(field);
    if (event.inputType !== 'historyUndo' || !isDraft || !hasMore) return;
    dropEdits(edited);
    page.execCommand('undo');
  };
  page.addEventListener('beforeinput', onEdit, true);
  undoWholeRuns(page);
}

/** Unlike a removal, the move keeps focus, scrolling and animations. Not every DOM can do it. */
type Parent = Element & { moveBefore?(node: Element, next: Node | null): void };

/** The list drops the edits of whatever is moved, even to its own place. */
function dropEdits(field: Element): void {
  // The whole row: a copy of the composer would take a moved field for a new one.
  const part = field.closest('.composer-row') ?? field;
  (part.parentElement as Parent | null)?.moveBefore?.(part, part.nextSibling);
}

/**
 * Empties a field whose words were sent. Their edits would stay in that list: Ctrl+Z would stop at them in the letter
 * beside it, and bring the words back here.
 */
export function emptySent(field: HTMLTextAreaElement | HTMLInputElement): void {
  field.value = '';
  dropEdits(field);
}
