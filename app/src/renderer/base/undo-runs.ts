/** Where the caret stands, as long as the text before it is the same. */
function placeIn(field: Element): string {
  if ('selectionStart' in field) {
    const { value, selectionStart, selectionEnd } = field as HTMLTextAreaElement;
    return `${value.length} ${selectionStart} ${selectionEnd} ${value.slice(0, selectionEnd ?? 0).slice(-20)}`;
  }
  const { anchorNode, anchorOffset = 0, isCollapsed } = field.ownerDocument.getSelection() ?? {};
  return `${field.textContent.length} ${isCollapsed} ${anchorNode?.textContent?.slice(0, anchorOffset)}`;
}

/**
 * Whatever is removed from a page ends the browser's run of typing, and where agents work that is all the time: Ctrl+Z
 * would take back single letters. It goes on here until the run began, and redo until it ended.
 */
export function undoWholeRuns(page: Document): void {
  /** The places between two letters that were typed one after the other. */
  const inRun = new WeakMap<Element, Set<string>>();
  let typed: { field: Element; place: string } | undefined;
  let isStepping = false;

  const onTyping = (event: InputEvent) => {
    const field = event.target as Element;
    if (event.inputType !== 'insertText' || typed?.field !== field || typed.place !== placeIn(field)) return;
    const places = inRun.get(field) ?? new Set();
    inRun.set(field, places.add(typed.place));
  };
  const onEdit = (event: Event) => {
    const field = event.target as Element;
    const { inputType = '' } = event as InputEvent;
    if (isStepping) return;
    typed = inputType === 'insertText' ? { field, place: placeIn(field) } : undefined;
    const step = { historyUndo: 'undo', historyRedo: 'redo' }[inputType];
    if (!step) return;
    isStepping = true;
    let before = '';
    for (
      let place = placeIn(field);
      place !== before && inRun.get(field)?.has(place);
      place = placeIn(field)
    ) {
      before = place;
      page.execCommand(step);
    }
    isStepping = false;
  };
  page.addEventListener('beforeinput', onTyping, true);
  page.addEventListener('input', onEdit, true);
}
