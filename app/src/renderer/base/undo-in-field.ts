/**
 * The browser keeps one list of edits for all fields of a window: once Ctrl+Z has undone all that was typed in the
 * chat's field, it would go on in the letter beside it, which is saved at once. Each edit waits for its own field here.
 */
export function keepUndoInField(page: Document): void {
  const refuseElsewhere = (event: InputEvent) => {
    const isHistory = event.inputType === 'historyUndo' || event.inputType === 'historyRedo';
    if (isHistory && event.target !== page.activeElement) event.preventDefault();
  };
  page.addEventListener('beforeinput', refuseElsewhere, true);
}

/** Unlike a removal, the move keeps focus, scrolling and animations. Not every DOM can do it. */
type Parent = Element & { moveBefore?(node: Element, next: Node | null): void };

/**
 * Empties a field whose words were sent. Their edits would stay in that list: Ctrl+Z would stop at them in the letter
 * beside it, and bring the words back here. The list drops the edits of whatever is moved, even to its own place.
 */
export function emptySent(field: HTMLTextAreaElement | HTMLInputElement): void {
  field.value = '';
  // The whole row: a copy of the composer would take a moved field for a new one.
  const part = field.closest('.composer-row') ?? field;
  (part.parentElement as Parent | null)?.moveBefore?.(part, part.nextSibling);
}
