export const CONTROL =
  'button, a[href], input, select, textarea, summary, [contenteditable="true"], [tabindex]';

export const isSeen = (element: Element): boolean =>
  element.checkVisibility({ opacityProperty: true, visibilityProperty: true });

/** What has a place on the page and lies behind no dialog. A drawing counts as one thing. */
export const shownIn = (root: Element): Element[] =>
  [root, ...root.querySelectorAll('*')].filter(
    (element) =>
      element.checkVisibility({ visibilityProperty: true }) && !element.closest('[inert], svg *, .xterm'),
  );

export const textNodes = (element: Element): Node[] =>
  [...element.childNodes].filter((node) => node.nodeType === Node.TEXT_NODE && node.textContent?.trim());

export const ownText = (element: Element): string =>
  textNodes(element)
    .map((node) => node.textContent)
    .join('')
    .trim();

const shortName = ({ id, localName, classList }: Element) =>
  id && !/\d/.test(id) ? `#${id}` : [localName, ...[...classList].slice(0, 3)].join('.');

/** The same for all rows of a list, so that a fault is told once. */
export const nameOf = (element: Element): string =>
  `${shortName(element.parentElement?.closest('[class], [id]') ?? element)} ${shortName(element)}`;

export function* lineOf(element: Element): Generator<Element> {
  for (let step: Element | null = element; step; step = step.parentElement) yield step;
}
