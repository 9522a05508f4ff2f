// A frame shows a cleaned page, so the file can't simply take the frame's markup. Each node of the frame is paired
// with its twin in the file's tree, and the file takes from the frame only what the person has typed.
import { pageFrame, sanitizeHtmlDoc } from '../base/page-sandbox.ts';
import { isBare } from './moved-words.ts';
import { pageText } from './page-parts.ts';
import { followText } from './typed-links.ts';
import { NO_WORDS } from './typed-words.ts';

/** Stands for a form, whose own tag the cleaning would take away. */
const FORM = 'vnt-form';
/** For the frame. An element without a box of its own is taken away by the browser with the first line pasted into it. */
export const FORM_LOOK = `:where(${FORM}){display:block}`;

const isElement = (node: Node): node is Element => node.nodeType === Node.ELEMENT_NODE;
const isText = (node: Node) => node.nodeType === Node.TEXT_NODE;
const isCut = ({ localName }: Element) => localName !== 'form' && sanitizeHtmlDoc(`<${localName}>`) === '';

/** The text for the frame. Its tree keeps the file's shape: an empty comment stands wherever something is cut. */
export function shownText(file: Document): string {
  const copy = file.cloneNode(true) as Document;
  const prepare = (node: ChildNode): void => {
    if (!isElement(node) || isCut(node)) {
      if (!isText(node)) node.replaceWith(copy.createComment(''));
      return;
    }
    for (const child of [...node.childNodes]) prepare(child);
    if (node.localName !== 'form') return;
    const standIn = copy.createElement(FORM);
    for (const name of ['id', 'class', 'style']) {
      const value = node.getAttribute(name);
      if (value) standIn.setAttribute(name, value);
    }
    standIn.append(...node.childNodes);
    node.replaceWith(standIn);
  };
  prepare(copy.body);
  return pageText(copy);
}

/** The frame in which the page's texts can be edited. */
export const editedFrame = (file: Document, name: string): HTMLIFrameElement =>
  pageFrame(shownText(file), name, { isEdited: true });

export interface Twin {
  readonly node: Node;
  /** What a text node showed before any typing. */
  readonly shown: string | null;
}

export type Twins = ReadonlyMap<Node, Twin>;

/** The frame's nodes by those of its file, typed ones, too. */
export const shownAs = new WeakMap<Node, ChildNode>();

/** By the frame's nodes. Nothing when the two trees differ after all. */
export function pairTwins(frame: Document, file: Document): Map<Node, Twin> | undefined {
  const twins = new Map<Node, Twin>();
  function pair(shown: Node, node: Node | undefined): boolean {
    if (!node) return false;
    twins.set(shown, { node, shown: shown.nodeValue });
    shownAs.set(node, shown as ChildNode);
    if (!isElement(shown)) return isText(shown) === isText(node);
    return (
      [node.nodeName.toLowerCase(), FORM].includes(shown.nodeName.toLowerCase()) &&
      shown.childNodes.length === node.childNodes.length &&
      [...shown.childNodes].every((child, at) => pair(child, node.childNodes[at]))
    );
  }
  return pair(frame.body, file.body) ? twins : undefined;
}

/** What the links of a file showed, and where they led, before any typing. */
const linksBefore = new WeakMap<Element, { readonly href: string; readonly text: string }>();
function linkBefore(link: Element) {
  const before = linksBefore.get(link) ?? { href: link.getAttribute('href') ?? '', text: link.textContent };
  linksBefore.set(link, before);
  return before;
}

/** Another program has changed it. */
export const forgetLink = (link: Element): void => void linksBefore.delete(link);

const HARD_SPACES = [/(?<=\S)\u00a0$/, /^\u00a0(?=\S)/, /(?<=\S)\u00a0(?=\S)/g, /^\u00a0$/];

/** In and beside a link the browser types a space that no line breaks at. Those that the page had there stay. */
const typedText = (text: string, before: string): string =>
  HARD_SPACES.reduce(
    (now, hard) => (before.search(hard) < 0 ? now.replace(hard, ' ') : now),
    before.includes(NO_WORDS) ? text : text.replaceAll(NO_WORDS, ''),
  );

/** What is copied in the frame has whole addresses, as if it stood in this window's own page. */
function shortenAddresses(element: Element, base: string): void {
  for (const name of ['href', 'src']) {
    const address = element.getAttribute(name);
    const folder = new URL('.', base).href;
    if (address?.startsWith(folder))
      element.setAttribute(name, address.replace(base.replace(/#.*/, ''), '').replace(folder, ''));
  }
}

const isBlock = (node: Node) => isElement(node) && !getComputedStyle(node).display.startsWith('inline');

/** The empty line that the browser leaves where a photo, or a line of a list, was taken out from among others. */
function isGap(element: Element): boolean {
  if (element.localName !== 'br') return false;
  const beside = [...(element.parentNode?.childNodes ?? [])].filter(
    (node) => !isText(node) || node.nodeValue?.trim(),
  );
  const at = beside.indexOf(element);
  return beside.length > 1 && [beside[at - 1], beside[at + 1]].every((node) => !node || isBlock(node));
}

function ancestorsOf(node: Node): Element[] {
  const parent = node.parentElement;
  return parent ? [parent, ...ancestorsOf(parent)] : [];
}

/** Brings the file's tree to what the frame shows now, and gives its text. */
export function takeTyping(frame: Document, file: Document, twins: Twins): string {
  const unseen = [...twins]
    .filter(([shown]) => !isText(shown) && (!isElement(shown) || shown.matches('style, template, noscript')))
    .map(([, { node }]) => ({ node, homes: ancestorsOf(node) }));

  const links = [...file.querySelectorAll('a')];
  function copyTarget(link: Element): void {
    const own = links
      .find((each) => each.getAttribute('href') === link.getAttribute('href'))
      ?.getAttribute('target');
    if (own) link.setAttribute('target', own);
    else link.removeAttribute('target');
  }

  function take(shown: Node): Node[] {
    const twin = twins.get(shown);
    if (!isElement(shown)) {
      if (twin?.shown === shown.nodeValue) return [twin.node];
      if (!isText(shown)) return [];
      const text = file.createTextNode(typedText(shown.nodeValue ?? '', twin?.shown ?? ''));
      shownAs.set(text, shown as Text);
      return [text];
    }
    const [only, ...more] = shown.childNodes;
    if (only && isText(only) && more.length === 0 && only.nodeValue?.trim() === NO_WORDS) return [];
    if (!twin && isGap(shown)) return [];
    const children = [...shown.childNodes].flatMap(take);
    if (!twin && (shown.localName === FORM || isBare(shown))) return children;
    const element = (twin?.node ?? file.importNode(shown, false)) as Element;
    shownAs.set(element, shown);
    // A new line copies the attributes of the old one, the window's own marks too.
    if (!twin) {
      for (const name of element.getAttributeNames())
        if (name.startsWith('data-vnt-')) element.removeAttribute(name);
      shortenAddresses(element, frame.baseURI);
    }
    // A link that it cuts in two has the frame's target.
    if (!twin && element.localName === 'a') copyTarget(element);
    const link = twin && element.localName === 'a' ? linkBefore(element) : undefined;
    element.replaceChildren(...children);
    if (link?.href) element.setAttribute('href', followText(link, element.textContent));
    return [element];
  }

  take(frame.body);
  // What the person could not see, they did not mean to delete.
  for (const { node, homes } of unseen)
    if (!node.isConnected) homes.find((home) => home.isConnected)?.append(node);
  return pageText(file);
}
