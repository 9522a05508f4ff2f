// A committed field redraws its panel while the focus or a press is on its way to the next control.
// So a panel is built afresh, but the controls that it had before stay in the page and take the new state.

/** A kept element keeps its listeners, so its key must name whatever those hold. */
export function keyed<T extends HTMLElement>(element: T, key: string): T {
  element.dataset.key = key;
  return element;
}

const identity = (node: Node): string => {
  const element = node as Partial<HTMLElement>;
  return `${node.nodeName} ${element.dataset?.key ?? element.getAttribute?.('class')}`;
};

function update(old: Node, fresh: Node): void {
  if (old.nodeType !== Node.ELEMENT_NODE) {
    if (old.nodeValue !== fresh.nodeValue) old.nodeValue = fresh.nodeValue;
    return;
  }
  const [kept, wanted] = [old as HTMLInputElement, fresh as HTMLInputElement];
  const { value, checked } = wanted;
  for (const name of kept.getAttributeNames()) if (!wanted.hasAttribute(name)) kept.removeAttribute(name);
  for (const { name, value: text } of wanted.attributes)
    if (kept.getAttribute(name) !== text) kept.setAttribute(name, text);
  refill(kept, [...wanted.childNodes]);
  if (kept.matches('input, select') && kept.value !== value) kept.value = value;
  if (kept.type === 'checkbox') kept.checked = checked;
}

export function refill(parent: Element, children: readonly Node[]): void {
  const left: Node[] = [...parent.childNodes];
  for (const fresh of children) {
    const wanted = identity(fresh);
    const at = left.findIndex((old) => identity(old) === wanted);
    const passed = left.splice(0, at + 1);
    const kept = passed.pop();
    for (const old of passed) parent.removeChild(old);
    if (kept) update(kept, fresh);
    else parent.insertBefore(fresh, left[0] ?? null);
  }
  for (const old of left) parent.removeChild(old);
}
