import { el } from './el.ts';

/** A file that opens at a press, as in an answer. `path` is what the main process is asked for. */
export function fileLink(name: string, path = name): HTMLElement {
  const link = Object.assign(el('code', 'md-file', name), { title: path, tabIndex: 0 });
  link.setAttribute('role', 'link');
  return link;
}
