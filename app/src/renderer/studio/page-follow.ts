// While somebody types in a page, it also shows what another program changes there. Only what they have typed, and the words
// that hold the cursor, wait until they leave the page: so nothing moves under their hands, and Ctrl+Z finds its letters.
import { changedPieces } from '../../shared/changed-pieces.ts';
import { pageText, parsePage } from './page-parts.ts';
import { editedFrame, forgetLink, pairTwins, type Twin } from './page-twin.ts';

const isText = (node?: Node): node is Text => node?.nodeType === Node.TEXT_NODE;
const isElement = (node?: Node): node is Element => node?.nodeType === Node.ELEMENT_NODE;
const within = (node: Node): Node[] => [node, ...[...node.childNodes].flatMap(within)];
const byFileNode = (twins: ReadonlyMap<Node, Twin>) =>
  new Map([...twins].map(([shown, { node }]) => [node, shown as ChildNode]));

/** Typing leaves several texts side by side, which are one in the file. */
function unitsOf(parent: Node): ChildNode[][] {
  const units: ChildNode[][] = [];
  for (const node of parent.childNodes) {
    const last = units.at(-1);
    if (isText(node) && isText(last?.[0])) last.push(node);
    else if (!isText(node) || node.data) units.push([node]);
  }
  return units;
}

const markupOf = (unit: readonly ChildNode[]): string =>
  unit[0]?.nodeName + unit.map((node) => (isElement(node) ? node.outerHTML : node.nodeValue)).join('');

function copyAttributes(from: Element, to: Element): void {
  for (const name of to.getAttributeNames())
    if (!from.hasAttribute(name) && !name.startsWith('data-vnt-')) to.removeAttribute(name);
  for (const attribute of from.attributes) to.setAttributeNode(attribute.cloneNode() as Attr);
}

/** What holds the cursor, or something that was typed. */
function heldIn(frame: Document, twins: ReadonlyMap<Node, Twin>): ReadonlySet<Node> {
  const held = new Set<Node>();
  const hold = (node: Node | null | undefined): void => {
    if (!node || held.has(node)) return;
    held.add(node);
    hold(node.parentNode);
  };
  const selection = frame.getSelection();
  hold(selection?.anchorNode);
  hold(selection?.focusNode);
  for (const node of within(frame.body)) {
    const twin = twins.get(node);
    if (!twin || twin.shown !== node.nodeValue) hold(node);
  }
  return held;
}

/**
 * Brings the frame, and the file's tree that it was made from, to the text that stands in the file now. Tells whether the
 * frame shows all of it.
 */
export function followPage(frame: Document, file: Document, twins: Map<Node, Twin>, text: string): boolean {
  const next = parsePage(text);
  const wanted = pageText(next);
  const drawn = parsePage(editedFrame(next, '').srcdoc);
  const coming = pairTwins(drawn, next);
  if (!coming) return false;
  const held = heldIn(frame, twins);
  const [shownOf, drawnOf] = [byFileNode(twins), byFileNode(coming)];

  /** Nodes that give way to others, or the node before which others come in. */
  interface Step {
    readonly go: readonly ChildNode[];
    readonly come: readonly ChildNode[];
    readonly end?: ChildNode | undefined;
  }

  const mayGo = ({ go, end }: Step) =>
    go.every((node) => shownOf.has(node) && !held.has(shownOf.get(node) as Node)) &&
    (!end || shownOf.has(end));

  function take(parent: Element, { go, come, end }: Step): void {
    const place = go[0] ?? end ?? null;
    for (const node of come) {
      const shown = drawnOf.get(node) as ChildNode;
      for (const each of within(shown)) twins.set(each, coming?.get(each) as Twin);
      shownOf.get(parent)?.insertBefore(shown, (place && shownOf.get(place)) ?? null);
      parent.insertBefore(node, place);
    }
    for (const node of go) {
      const shown = shownOf.get(node) as ChildNode;
      for (const each of within(shown)) twins.delete(each);
      shown.remove();
      node.remove();
    }
  }

  function change(element: Element, other: Element): void {
    forgetLink(element);
    const [wantedAs, shownAs] = [drawnOf.get(other), shownOf.get(element)];
    if (isElement(wantedAs) && isElement(shownAs) && !element.cloneNode().isEqualNode(other.cloneNode())) {
      copyAttributes(wantedAs, shownAs);
      copyAttributes(other, element);
    }
    const [units, others] = [unitsOf(element), unitsOf(other)];
    const steps: Step[] = [];
    let more = 0;
    for (const { at, go, come } of changedPieces(units.map(markupOf), others.map(markupOf))) {
      const [end, from] = [at + go.length, at + more];
      const [old, fresh] = [units.slice(at, end), others.slice(from, from + come.length)];
      more += come.length - go.length;
      if (old.length !== fresh.length)
        steps.push({ go: old.flat(), come: fresh.flat(), end: units[end]?.[0] });
      else
        for (const [n, unit] of old.entries()) {
          const [one, two] = [unit[0], fresh[n]?.[0]];
          const isSame = isElement(one) && isElement(two) && one.localName === two.localName;
          if (isSame && isElement(shownOf.get(one))) change(one, two);
          else steps.push({ go: unit, come: fresh[n] ?? [] });
        }
    }
    // One without the others could show a line twice.
    if (steps.every(mayGo)) for (const step of steps) take(element, step);
  }

  change(file.body, next.body);
  copyAttributes(next.documentElement, file.documentElement);
  if (!file.head.isEqualNode(next.head)) {
    // Behind the page's own styles stand those of the window.
    const { length } = parsePage(editedFrame(file, '').srcdoc).head.childNodes;
    const old = [...frame.head.childNodes].slice(0, length);
    frame.head.prepend(...drawn.head.childNodes);
    for (const node of old) node.remove();
    file.head.replaceWith(next.head);
  }
  return pageText(file) === wanted;
}
