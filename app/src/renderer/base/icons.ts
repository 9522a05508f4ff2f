const SVG = 'http://www.w3.org/2000/svg';

type Shape = readonly [tag: string, attributes: Readonly<Record<string, string | number>>];

/** A fresh icon on a 24 grid, in the colour of the text around it. */
export function svgShapes(
  shapes: readonly Shape[],
  attributes: Readonly<Record<string, string>>,
): SVGSVGElement {
  const make = (tag: string, values: Readonly<Record<string, string | number>>) => {
    const element = document.createElementNS(SVG, tag);
    for (const [name, value] of Object.entries(values)) element.setAttribute(name, String(value));
    return element;
  };
  const icon = make('svg', { viewBox: '0 0 24 24', class: 'ic', 'aria-hidden': 'true', ...attributes });
  icon.append(...shapes.map(([tag, values]) => make(tag, values)));
  return icon as SVGSVGElement;
}

const ROUND = { 'stroke-linecap': 'round', 'stroke-linejoin': 'round' };

export const svgArrowUp = (): SVGSVGElement =>
  svgShapes(
    [
      ['line', { x1: 12, y1: 19, x2: 12, y2: 5 }],
      ['polyline', { points: '6 11 12 5 18 11' }],
    ],
    { fill: 'none', stroke: 'currentColor', 'stroke-width': '2.2', ...ROUND },
  );

export const svgStopSquare = (): SVGSVGElement =>
  svgShapes(
    [['rect', { x: 6, y: 6, width: 12, height: 12, rx: 2.5, fill: 'currentColor', stroke: 'none' }]],
    {},
  );
