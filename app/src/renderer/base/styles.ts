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

/** A sheet that would have to be loaded is written out: on a busy machine that takes seconds, with bare text meanwhile. */
function copyOf(sheet: Element): Node {
  if (!(sheet instanceof HTMLLinkElement) || !sheet.sheet) return sheet.cloneNode(true);
  const rules = [...sheet.sheet.cssRules].map(({ cssText }) => cssText).join('\n');
  const textContent = rules.replace(
    /url\("([^"]+)"/g,
    (_, address) => `url("${new URL(address, sheet.href)}"`,
  );
  return Object.assign(document.createElement('style'), { textContent });
}

/** Gives a separate window the page's styles: those it has now, and those of rooms that load later. */
export function shareStyles(view: Window): void {
  if (separateWindows.has(view)) return;
  for (const sheet of document.head.querySelectorAll('link[rel="stylesheet"], style'))
    view.document.head.append(copyOf(sheet));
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
