// Words that are moved or pasted into another line of a page take its look. The browser would write that of their old line into the file.

/** What it writes there. The size and the frame of a photo are none of it. */
const LOOK = /^(?:color|background-color|font-|letter-spacing|line-height|text-|white-space|orphans|widows)/;
/** Stands on an element that only held such a look. */
const BARE = 'data-vnt-bare';

export const isBare = (element: Element): boolean => element.hasAttribute(BARE);

const styledIn = (page: Document) => page.querySelectorAll<HTMLElement>('[style]');
const rulesOf = ({ style }: HTMLElement) =>
  [...style].map((name) => ({ name, rule: `${name}:${style.getPropertyValue(name)}` }));

/** `page`: a page whose texts are being edited. Call what it gives when another program has changed the page. */
export function takeNewLook(page: Document): () => void {
  const chosen = new WeakSet<HTMLElement>();
  const own = new Set<string>();
  const keepLooks = () => {
    for (const each of styledIn(page)) {
      chosen.add(each);
      for (const { rule } of rulesOf(each)) own.add(rule);
    }
  };
  keepLooks();
  const drop = (event: Event) => {
    for (const each of styledIn(page)) {
      // Such as bold letters, which the person switched off in a heading.
      if (/^format/.test((event as InputEvent).inputType)) chosen.add(each);
      if (chosen.has(each)) continue;
      for (const { name, rule } of rulesOf(each))
        if (LOOK.test(name) && !own.has(rule)) each.style.removeProperty(name);
      if (each.style.length > 0) continue;
      each.removeAttribute('style');
      if (each.matches('span') && each.attributes.length === 0) each.setAttribute(BARE, '');
    }
  };
  page.addEventListener('input', drop, true);
  return keepLooks;
}
