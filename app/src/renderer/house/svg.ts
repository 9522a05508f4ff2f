import type { Drawing, Figure } from '../../shared/house/drawings/figure.ts';
import { sizeOf } from '../../shared/house/geometry.ts';
import type { Box } from '../../shared/house/model.ts';

export function archSvg({ tag, attrs, kids }: Figure): SVGElement {
  const made = document.createElementNS('http://www.w3.org/2000/svg', tag);
  for (const [name, value] of Object.entries(attrs)) {
    if (value !== undefined && value !== '') made.setAttribute(name, String(value));
  }
  for (const kid of kids) made.append(typeof kid === 'string' ? kid : archSvg(kid));
  return made;
}

export const viewBoxOf = (box: Box): string => [box.x0, box.y0, ...sizeOf(box)].join(' ');

export const drawingSvg = ({ window, figures }: Drawing, look: string): SVGElement =>
  archSvg({ tag: 'svg', attrs: { class: look, viewBox: viewBoxOf(window) }, kids: figures });

/** A piece of a drawing: everything that its look depends on, and how to make it. */
export type Part = readonly [inputs: unknown, make: () => Figure];

export const fixed = (figures: readonly Figure[]): Part[] => figures.map((made) => [made, () => made]);

/** Keeps a drawing equal to a list of parts, and makes only those anew whose inputs have changed. */
export function partsKeeper(svg: SVGElement): (parts: readonly Part[]) => void {
  let drawn = new Map<string, SVGElement>();
  return (parts) => {
    const wanted = new Map<string, SVGElement>();
    for (const [inputs, make] of parts) {
      const key = JSON.stringify(inputs);
      wanted.set(key, drawn.get(key) ?? archSvg(make()));
    }
    for (const [key, node] of drawn) if (wanted.get(key) !== node) node.remove();
    let next = svg.firstChild;
    for (const node of wanted.values()) {
      if (node === next) next = node.nextSibling;
      else svg.insertBefore(node, next);
    }
    drawn = wanted;
  };
}
