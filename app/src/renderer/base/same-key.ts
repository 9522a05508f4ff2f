/** The same key press, to be raised somewhere else. It still tells in which window it was made. */
export function sameKey(event: KeyboardEvent, view = event.view): KeyboardEvent {
  const { key, code, shiftKey, metaKey, ctrlKey, altKey, repeat } = event;
  const keys = { view, key, code, shiftKey, metaKey, ctrlKey, altKey, repeat };
  return new KeyboardEvent('keydown', { ...keys, bubbles: true, cancelable: true });
}
