// An element may be moved into a separate window, where an observer of the main window no longer sees it.

export interface SizeWatch {
  observe(element: Element): void;
  disconnect(): void;
}

interface Watch {
  readonly report: ResizeObserverCallback;
  readonly elements: Set<Element>;
  readonly observers: Map<Window, ResizeObserver>;
}

const watches = new Set<Watch>();

/** The document that holds the element: focus, selection and presses are to be asked there. */
export const docOf = (element?: Node | null): Document => element?.ownerDocument ?? document;

/** A size observer that watches each element from the window in which it lives. */
export function sizeWatch(report: ResizeObserverCallback): SizeWatch {
  for (const old of watches) {
    if (old.elements.size > 0 && ![...old.elements].some((element) => element.isConnected)) drop(old);
  }
  const watch: Watch = { report, elements: new Set(), observers: new Map() };
  watches.add(watch);
  return { observe: (element) => hook(watch, element), disconnect: () => drop(watch) };
}

/** Called whenever elements have changed windows. */
export function sizeWatchMove(): void {
  for (const watch of watches) {
    unhook(watch);
    for (const element of watch.elements) hook(watch, element);
  }
}

function hook(watch: Watch, element: Element): void {
  watches.add(watch);
  watch.elements.add(element);
  const view = docOf(element).defaultView ?? window;
  const observer = watch.observers.get(view) ?? new view.ResizeObserver(watch.report);
  watch.observers.set(view, observer);
  observer.observe(element);
}

function unhook({ observers }: Watch): void {
  for (const observer of observers.values()) {
    // The element's window may have closed.
    try {
      observer.disconnect();
    } catch {}
  }
  observers.clear();
}

function drop(watch: Watch): void {
  watches.delete(watch);
  unhook(watch);
  watch.elements.clear();
}
