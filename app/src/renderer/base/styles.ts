const separateWindows = new Set<Window>();

/** The page and those of the separate windows. */
export const openPages = (): Document[] =>
  [window, ...separateWindows].filter((view) => !view.closed).map((view) => view.document);

/** Puts a room's style sheet into the page and into every separate window. The build calls it for each `import './x.css'`. */
export function addStyle(name: string, css: string): void {
  const style = document.createElement('style');
  style.dataset.sheet = name;
  style.textContent = css;
  document.head.append(style);
  for (const view of separateWindows) {
    if (view.closed) separateWindows.delete(view);
    else view.document.head.append(style.cloneNode(true));
  }
}

/** Gives a separate window the page's styles: those it has now, and those of rooms that load later. */
export function shareStyles(view: Window): void {
  if (separateWindows.has(view)) return;
  for (const sheet of document.head.querySelectorAll('link[rel="stylesheet"], style')) {
    const copy = sheet.cloneNode(true);
    // An empty window has no address of its own to go by.
    if (sheet instanceof HTMLLinkElement) (copy as HTMLLinkElement).href = sheet.href;
    view.document.head.append(copy);
  }
  separateWindows.add(view);
  view.addEventListener('pagehide', () => separateWindows.delete(view), { once: true });
}

/** A sheet whose text changes while the page lives, in separate windows too. An empty text takes it away. */
export function setLiveStyle(id: string, css: string): void {
  for (const page of openPages()) {
    const style = page.getElementById(id) ?? Object.assign(page.createElement('style'), { id });
    style.textContent = css;
    if (css) page.head.append(style);
    else style.remove();
  }
}
