/**
 * Words that are typed in the settings and not saved outlive a reload of the page, such as a change of language needs.
 * Closed, the settings forget them as before.
 */
export function keepOverReload(
  name: string,
  input: HTMLTextAreaElement,
  { onClose }: { onClose(stop: () => void): void },
): void {
  const key = `sundrel.typed.${name}`;
  const saved = input.value;
  input.value = sessionStorage.getItem(key) ?? saved;
  sessionStorage.removeItem(key);
  const keep = () => {
    if (input.value !== saved) sessionStorage.setItem(key, input.value);
  };
  window.addEventListener('pagehide', keep);
  onClose(() => window.removeEventListener('pagehide', keep));
}
