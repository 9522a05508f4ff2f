/**
 * Draws small SVG icons as live DOM elements. svgShapes builds the root and its children from
 * pairs of tag and attributes; the icon functions only hand it shapes and paint settings, so size
 * grid and class are set in one place. Each call builds new nodes, because a DOM node can stand in
 * only one place at a time.
 */
const SVG = 'http://www.w3.org/2000/svg';

export type Shape = readonly [tag: string, attributes: Readonly<Record<string, string | number>>];

/** A fresh icon on a 24 grid, in the colour of the text around it. */
export function svgShapes(
  shapes: readonly Shape[],
  attributes: Readonly<Record<string, string>>,
): SVGSVGElement {
  const make = (tag: string, values: Readonly<Record<string, string | number>>) => {
    // createElement would make an unknown HTML element that is never painted; the namespace makes
    // it a shape.
    const element = document.createElementNS(SVG, tag);
    for (const [name, value] of Object.entries(values)) element.setAttribute(name, String(value));
    return element;
  };
  // Spread last, the caller's attributes win: a `class` passed in replaces `ic` instead of joining
  // it.
  const icon = make('svg', { viewBox: '0 0 24 24', class: 'ic', 'aria-hidden': 'true', ...attributes });
  icon.append(...shapes.map(([tag, values]) => make(tag, values)));
  return icon as SVGSVGElement;
}

/** Part of an outline on the same grid. */
export const ring = (x: number, y: number, r: number) =>
  `M${x - r} ${y}a${r} ${r} 0 1 0 ${2 * r} 0a${r} ${r} 0 1 0 ${-2 * r} 0`;

const ROUND = { 'stroke-linecap': 'round', 'stroke-linejoin': 'round' };

export const svgArrowUp = (): SVGSVGElement =>
  svgShapes(
    [
      ['line', { x1: 12, y1: 19, x2: 12, y2: 5 }],
      ['polyline', { points: '6 11 12 5 18 11' }],
    ],
    { fill: 'none', stroke: 'currentColor', 'stroke-width': '2.2', ...ROUND },
  );

/**
 * The paint sits on the rect, as the root gets none. From 6 to 18, it leaves 6 units free on each
 * side.
 */
export const svgStopSquare = (): SVGSVGElement =>
  svgShapes(
    [['rect', { x: 6, y: 6, width: 12, height: 12, rx: 2.5, fill: 'currentColor', stroke: 'none' }]],
    {},
  );

export const svgCopy = (): SVGSVGElement =>
  svgShapes(
    [
      ['rect', { x: 8.5, y: 8.5, width: 11.5, height: 11.5, rx: 2.5 }],
      ['path', { d: 'M15.5 5.3A1.8 1.8 0 0 0 13.7 4H6a2 2 0 0 0-2 2v7.7a1.8 1.8 0 0 0 1.3 1.8' }],
    ],
    { fill: 'none', stroke: 'currentColor', 'stroke-width': '1.8', ...ROUND },
  );

/** An outline icon from the data of its paths. */
export const svgIcon = (paths: readonly string[]): SVGSVGElement =>
  svgShapes(
    paths.map((d) => ['path', { d }]),
    { fill: 'none', stroke: 'currentColor', 'stroke-width': '1.8', ...ROUND },
  );
