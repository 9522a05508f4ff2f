/**
 * The browser keeps one list of edits for all fields of a window: once Ctrl+Z has undone all that was typed in the
 * chat's field, it would go on in the letter beside it, which is saved at once. Each edit waits for its own field here.
 */
export function keepUndoInField(page: Document): void {
  /** The fields whose old edits were passed over. A new edit anywhere ends what can be done again. */
  const sent = new Set<Element>();
  const refuseElsewhere = (event: InputEvent) => {
    const isUndo = event.inputType === 'historyUndo';
    if (!isUndo && event.inputType !== 'historyRedo') return sent.clear();
    if (event.target === page.activeElement) return;
    event.preventDefault();
    if ((event.target as Partial<HTMLTextAreaElement>).value === '') passSent(page, isUndo, sent);
  };
  page.addEventListener('beforeinput', refuseElsewhere, true);
}

const SILENCED = ['input', 'change', 'focus', 'blur', 'focusin', 'focusout'];

/**
 * The edits of a sent message stay in the list, above those of the letter that the person comes back to, though they
 * change nothing any more. They are passed over in silence. An edit that still counts elsewhere is put back, and ends it.
 */
function passSent(page: Document, isUndo: boolean, sent: Set<Element>): void {
  // In other fields the workspace replaces the text at times, and edits from before that would spoil it.
  const field = page.activeElement as HTMLElement | null;
  if (!field?.matches('.studio-edit')) return;
  const empty = [...page.querySelectorAll('textarea')].filter(({ value }) => !value);
  let edited: EventTarget | null = null;
  const hear = (event: Event) => {
    if (event.type === 'input') edited = event.target;
    if (event.type !== 'input' || edited !== field) event.stopImmediatePropagation();
  };
  const step = () => {
    edited = null;
    return page.execCommand(isUndo ? 'undo' : 'redo') && edited !== field;
  };
  for (const type of SILENCED) page.defaultView?.addEventListener(type, hear, true);
  while (step()) {
    const other = empty.find((area) => area === edited);
    const isSent = other && (!other.value || sent.has(other));
    if (isSent) {
      sent.add(other);
      // An old edit can bring back a piece of the message.
      other.value = '';
    } else page.execCommand(isUndo ? 'redo' : 'undo');
    field.focus({ preventScroll: true });
    if (!isSent) break;
  }
  for (const type of SILENCED) page.defaultView?.removeEventListener(type, hear, true);
}
