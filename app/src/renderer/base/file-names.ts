import { el } from './el.ts';

/** Where the end of a long name begins: with its last words, or the last signs before its ending. */
const END = /(?:(?<=[\s_-])[^\s_-].{0,11}|\S{0,5}\.\w{1,8}|.{5})$/u;

/** Names of reports often differ only at their end, so a long one loses its middle. */
export function fileName(className: string, name: string): HTMLElement {
  const end = name.length > 20 ? name.search(END) : name.length;
  const start = el('span', 'cut', name.slice(0, end));
  return el('span', `cut-inside ${className}`.trim(), start, name.slice(end));
}

/** A file that opens at a press, as in an answer. `path` is what the main process is asked for. */
export function fileLink(name: string, path = name): HTMLElement {
  const link = Object.assign(el('code', 'md-file', name), { title: path, tabIndex: 0 });
  link.setAttribute('role', 'link');
  return link;
}
