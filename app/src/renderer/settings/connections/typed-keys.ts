// A key or code that was typed in the settings and not saved is saved when they close, instead of being lost.

/** Without what surrounded it where it was copied. */
export const bareKey = (pasted: string): string =>
  pasted.replace(/^[\s"'`]*(?:Bearer\s+)?["'`]*|[\s"'`]+$/gi, '');

const unsaved = new WeakMap<Element, () => Promise<boolean>>();

/**
 * Gives what saves the key in this field. `save` answers whether it is stored now, and runs once at a time: whoever
 * closes the settings in the meantime waits for its answer.
 */
export function savedAtClose(input: HTMLInputElement, save: (isClosing: boolean) => Promise<boolean>) {
  let saving: Promise<boolean> | undefined;
  const run = (isClosing: boolean) => {
    saving ??= save(isClosing).finally(() => {
      saving = undefined;
      unsaved.delete(input);
    });
    return saving;
  };
  input.addEventListener('input', () => {
    if (bareKey(input.value)) unsaved.set(input, () => run(true));
    else unsaved.delete(input);
  });
  return () => run(false);
}

/** Bubbles from a field whose key is being saved: a tab that hides it comes to the front, since the reason of a refusal stands there. */
export const SHOW_KEY = 'showkey';

/** Saves the keys that were typed within `place` and not saved. Each answers whether it is stored now. */
export const saveTypedKeys = (place: Element): Promise<boolean>[] =>
  [...place.querySelectorAll('.set-key input')].flatMap((input) => {
    const save = unsaved.get(input);
    if (save) input.dispatchEvent(new Event(SHOW_KEY, { bubbles: true }));
    return save?.() ?? [];
  });
