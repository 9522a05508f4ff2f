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
