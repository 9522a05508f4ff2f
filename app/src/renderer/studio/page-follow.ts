// While somebody types in a page, it also shows what another program changes there. Only in the words that hold the cursor it
// waits until they are left, so that nothing moves under the person's hands and Ctrl+Z finds its letters.
import { changedPieces } from '../../shared/changed-pieces.ts';
import { pageText, parsePage } from './page-parts.ts';
import { editedFrame, forgetLink, pairTwins, shownAs, type Twin } from './page-twin.ts';

const isText = (node?: Node): node is Text => node?.nodeType === Node.TEXT_NODE;
const isElement = (node?: Node): node is Element => node?.nodeType === Node.ELEMENT_NODE;
const within = (node: Node): Node[] => [node, ...[...node.childNodes].flatMap(within)];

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

/**
 * Brings the frame, and the file's tree that it was made from, to the text that stands in the file now. Tells whether the
 * frame shows all of it.
 */
export function followPage(frame: Document, file: Document, twins: Map<Node, Twin>, text: string): boolean {
  const next = parsePage(text);
  const wanted = pageText(next);
  const page = parsePage(editedFrame(next, '').srcdoc);
  const coming = pairTwins(page, next);
  if (!coming) return false;
  const {
    anchorNode = null,
    anchorOffset = 0,
    focusNode = null,
    focusOffset = 0,
  } = frame.getSelection() ?? {};

  /** Nodes that give way to others, or the node before which others come in. */
  interface Step {
    readonly go: readonly ChildNode[];
    readonly come: readonly ChildNode[];
    readonly end?: ChildNode | undefined;
  }

  const mayGo = ({ go, end }: Step) =>
    (!end || shownAs.has(end)) &&
    go.every((node) => {
      const shown = shownAs.get(node);
      return shown && !shown.contains(anchorNode) && !shown.contains(focusNode);
    });

  function take(parent: Element, { go, come, end }: Step): void {
    const place = go[0] ?? end;
    for (const node of come) {
      const shown = shownAs.get(node) as ChildNode;
      for (const each of within(shown)) twins.set(each, coming?.get(each) as Twin);
      if (place) shownAs.get(place)?.before(shown);
      else shownAs.get(parent)?.appendChild(shown);
      parent.insertBefore(node, place ?? null);
    }
    for (const node of go) {
      const shown = shownAs.get(node) as ChildNode;
      for (const each of within(shown)) twins.delete(each);
      shown.remove();
      node.remove();
    }
  }

  /** Changes only the words that differ, so that the cursor stays where it is; false when it stands among them. */
  function changeWords(text: Text, other: Text): boolean {
    const shown = shownAs.get(text);
    if (!isText(shown) || twins.get(shown)?.shown !== shown.data) return false;
    const shorter = Math.min(text.length, other.length);
    let start = 0;
    while (start < shorter && text.data[start] === other.data[start]) start += 1;
    let same = 0;
    while (same < shorter - start && text.data.at(-1 - same) === other.data.at(-1 - same)) same += 1;
    const end = text.length - same;
    const isAmong = (node: Node | null, at: number) => node === shown && at > start && at < end;
    if (isAmong(anchorNode, anchorOffset) || isAmong(focusNode, focusOffset)) return false;
    shown.replaceData(start, end - start, other.data.slice(start, other.length - same));
    text.data = other.data;
    twins.set(shown, { node: text, shown: shown.data });
    return true;
  }

  function change(element: Element, other: Element): void {
    forgetLink(element);
    const [drawn, shown] = [shownAs.get(other), shownAs.get(element)];
    if (isElement(drawn) && isElement(shown) && !element.cloneNode().isEqualNode(other.cloneNode())) {
      copyAttributes(drawn, shown);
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
          if (isSame && isElement(shownAs.get(one))) change(one, two);
          else if (!isText(one) || !isText(two) || unit.length > 1 || !changeWords(one, two))
            steps.push({ go: unit, come: fresh[n] ?? [] });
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
    frame.head.prepend(...page.head.childNodes);
    for (const node of old) node.remove();
    file.head.replaceWith(next.head);
  }
  return pageText(file) === wanted;
}
