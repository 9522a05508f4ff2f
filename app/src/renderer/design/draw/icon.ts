import { DS_VIEWBOX, isPath, isViewBox } from '../../../shared/design/form.ts';
import { listOf } from '../../../shared/values.ts';
import { svgShapes } from '../../base/icons.ts';

export const viewBoxOf = (value: unknown): string => (isViewBox(value) ? value : DS_VIEWBOX);

/** An outline in the colour of the text. What is no sound path is skipped. */
export const dsIconSvg = (paths: unknown, viewBox: unknown, stroke: string | number): SVGSVGElement =>
  svgShapes(
    listOf(paths)
      .filter(isPath)
      .map((d) => ['path', { d }]),
    { class: 'ds-icon', viewBox: viewBoxOf(viewBox), 'stroke-width': String(stroke) },
  );
