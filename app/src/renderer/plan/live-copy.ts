// A copy of a part of the page that follows its source. It has no behaviour: what is done to it is done to the source.
import { clickThroughCopy } from '../base/popup.ts';
import { sameKey } from '../base/same-key.ts';
import { docOf } from '../base/size-watch.ts';
import { emptySent } from '../base/undo-in-field.ts';

export const PLAN_MIRROR_MS = 300;

type Field = HTMLInputElement | HTMLTextAreaElement;
const FIELDS = ['textarea', 'input'];
export const TEXT_FIELDS = 'textarea, input:not([type="checkbox"], [type="radio"])';

const sources = new WeakMap<Node, Node>();
const isElement = (node: Node): node is HTMLElement => node.nodeType === Node.ELEMENT_NODE;

/** What a copied element stands for, as long as that is still in the page. */
export function sourceOf<T extends Element>(copy: T | null): T | undefined {
  const source = copy && sources.get(copy);
  return source?.isConnected ? (source as T) : undefined;
}

interface LiveCopy {
  /** Brings the copy in line with the source. Only what changed is touched. */
  update(): void;
  stop(): void;
}

/** Fills `root` with copies of the children of `source`. `onChange` says that an update is due. */
export function liveCopy(source: HTMLElement, root: HTMLElement, onChange: () => void): LiveCopy {
  const copies = new WeakMap<Node, Node>([[source, root]]);
  const changed = new Set<Node>([source]);
  // Known from their making: a long answer is not searched for them at every update.
  const fields = new Set<Field>();
  sources.set(root, source);

  const copyOf = (node: Node): Node => {
    const copy = node.cloneNode(false);
    copies.set(node, copy);
    sources.set(copy, node);
    if (isElement(copy)) copy.removeAttribute('id');
    if (isElement(copy) && FIELDS.includes(copy.localName)) fields.add(copy as Field);
    for (let child = node.firstChild; child; child = child.nextSibling) copy.appendChild(copyOf(child));
    return copy;
  };
  const arrange = (node: Node, copy: Node) => {
    const wanted = [...node.childNodes].map((child) => copies.get(child) ?? copyOf(child));
    const stays = new Set(wanted);
    for (const child of [...copy.childNodes]) if (!stays.has(child)) child.remove();
    let at = copy.firstChild;
    for (const child of wanted) {
      if (child === at) at = at.nextSibling;
      else copy.insertBefore(child, at);
    }
  };
  const note = (records: readonly MutationRecord[]) => {
    for (const { target, addedNodes } of records) {
      changed.add(target);
      // What comes back may have changed while it was away.
      for (const node of addedNodes) copies.delete(node);
    }
  };
  const observer = new MutationObserver((records) => {
    note(records);
    onChange();
  });
  observer.observe(source, { subtree: true, childList: true, characterData: true, attributes: true });

  const update = () => {
    note(observer.takeRecords());
    for (const node of changed) {
      const copy = copies.get(node);
      if (!copy || !source.contains(node)) continue;
      if (!isElement(node)) copy.nodeValue = node.nodeValue;
      else {
        if (node !== source) copyAttributes(node, copy as Element);
        arrange(node, copy);
      }
    }
    changed.clear();
    for (const field of fields) if (!root.contains(field)) fields.delete(field);
    copyFieldValues(fields);
  };
  update();
  return { update, stop: () => observer.disconnect() };
}

function copyAttributes(source: Element, copy: Element): void {
  for (const name of copy.getAttributeNames()) if (!source.hasAttribute(name)) copy.removeAttribute(name);
  for (const { name, value } of source.attributes) {
    if (name !== 'id' && copy.getAttribute(name) !== value) copy.setAttribute(name, value);
  }
}

/** No observer sees what a field holds. */
function copyFieldValues(fields: Iterable<Field>): void {
  for (const copy of fields) {
    const source = sourceOf(copy);
    if (!source || source.type === 'file') continue;
    if (copy.value && !source.value) emptySent(copy);
    else if (copy.value !== source.value) copy.value = source.value;
    if ('checked' in copy && 'checked' in source) copy.checked = source.checked;
  }
}

/** The element that takes a press: a drawing can't be clicked by itself. */
export function pressable(target: Element): HTMLElement | null {
  const around = target.closest('svg')?.parentElement ?? target;
  return (around.closest('button') ?? around) as HTMLElement;
}

/** Passes clicks and typing in a copy on to their sources. */
export function passOnInput(root: HTMLElement, afterwards: () => void): void {
  root.addEventListener('click', (event) => {
    const target = event.target as Element;
    if (target.closest(`${TEXT_FIELDS}, audio, video`)) return;
    const copy = pressable(target);
    const isSelecting = Boolean(docOf(root).getSelection()?.toString()) && !target.closest('button');
    event.stopPropagation();
    if (isSelecting) return;
    event.preventDefault();
    const source = sourceOf(copy);
    const focused = document.activeElement;
    if (source && copy) clickThroughCopy(source, copy, event.detail);
    afterwards();
    followFocus(root, focused);
  });
  root.addEventListener('input', (event) => {
    event.stopPropagation();
    pushText(event.target as Field);
  });
  root.addEventListener('keydown', (event) => {
    const field = (event.target as Element).closest<Field>(TEXT_FIELDS);
    if (!field || event.isComposing || !['Enter', 'Escape'].includes(event.key)) return;
    event.stopPropagation();
    // The real field alone decides between sending and a new line.
    if (pushText(field)?.dispatchEvent(sameKey(event)) === false) event.preventDefault();
    afterwards();
  });
}

/** A click that put the caret into a real field puts it into that field's copy. A button has to have got the focus by it. */
function followFocus(root: HTMLElement, before: Element | null): void {
  const isNew = document.activeElement !== before;
  for (const copy of root.querySelectorAll<HTMLElement>(isNew ? `button, ${TEXT_FIELDS}` : TEXT_FIELDS)) {
    if (sourceOf(copy) === document.activeElement) copy.focus();
  }
}

function pushText(copy: Field): Field | undefined {
  const source = sourceOf(copy);
  if (!source || source.value === copy.value) return source;
  source.value = copy.value;
  source.dispatchEvent(new Event('input', { bubbles: true }));
  return source;
}
