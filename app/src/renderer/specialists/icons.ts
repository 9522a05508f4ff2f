/*
 * Turns a category or specialist key into a line icon. A key first passes through a small alias
 * map, then through the map of path data, and the result goes to `lineIcon`. A key that neither
 * map knows still gets a drawing, so callers can pass ids straight from a catalog without checking
 * them.
 */
import { ring } from '../base/icons.ts';
import { lineIcon } from '../base/setting-row.ts';

/**
 * The fallback drawing: `ring` supplies path data for the centre, and the eight short strokes are
 * joined to it in the same string.
 */
const SPARK = `${ring(12, 12, 3)}M12 3v3M12 18v3M3 12h3M18 12h3M6 6l2 2M16 16l2 2M6 18l2-2M16 8l2-2`;

/**
 * Each value is one path string, so parts made by `ring` can stand before or after plain commands.
 * A Map finds only the keys listed here, while a plain object would also answer to inherited names
 * such as `constructor`.
 */
const DRAWINGS = new Map(
  Object.entries({
    chevron: 'M9 6l6 6-6 6',
    docs: 'M6 3h8l4 4v14H6zM14 3v4h4M9 12h6M9 16h6',
    design: `M12 3a9 9 0 1 0 0 18c3 0 0-5 4-5h2c5 0 4-13-6-13z${ring(8, 12, 1)}${ring(13, 8, 1)}`,
    arch: 'M3 11l9-8 9 8M5 10v10h14V10M10 20v-6h4v6',
    photo: `M3 7h5l1-3h6l1 3h5v13H3z${ring(12, 13, 3.5)}`,
    video: 'M3 6h13v12H3zM16 10l5-3v10l-5-3',
    sound: 'M4 10v4M8 7v10M12 3v18M16 8v8M20 11v2',
    dev: 'M8 7l-5 5 5 5M16 7l5 5-5 5',
    cfo: 'M3 4v16h18M7 15l4-5 3 3 6-7',
    accountant: 'M5 3h14v18H5zM5 8h14M9 12h1M14 12h1M9 17h1M14 17h1',
    tax: `M5 19L19 5${ring(7, 7, 2.5)}${ring(17, 17, 2.5)}`,
    lawRealty: `${ring(8, 16, 4)}M11 13l9-9M16 8l3 3`,
    lawCorp: 'M3 8h18v12H3zM9 8V4h6v4M3 13h18',
    lawLabor: `${ring(12, 8, 4)}M4 21a8 7 0 0 1 16 0`,
    lawIt: `${ring(12, 12, 9)}M15 9a4 4 0 1 0 0 6`,
    lawAds: 'M4 9h5l10-5v15L9 14H4zM7 14l1 6',
    advocate: 'M12 3v18M8 21h8M5 7h14M5 7l-3 7h6zM19 7l-3 7h6z',
    uiDesigner: 'M3 4h18v16H3zM3 9h18M9 9v11',
    designer3d: 'M12 3l8 4v10l-8 4-8-4V7zM4 7l8 4 8-4M12 11v10',
    architect: 'M4 3v17h17zM8 13v3h3z',
    structural: 'M4 4h16v3h-6v10h6v3H4v-3h6V7H4z',
    mep: 'M13 3L5 14h6l-1 7 9-12h-6z',
    estimator: 'M6 3h12v18l-3-2-3 2-3-2-3 2zM9 8h6M9 12h4',
    finishing: 'M4 4h13v5H4zM17 6h3v6h-9v9',
    interior: 'M5 11V6h14v5M3 11h4v3h10v-3h4v7H3zM6 18v2M18 18v2',
    supply: `M2 6h12v10H2zM14 10h5l3 3v3h-8${ring(7, 18, 2)}${ring(17, 18, 2)}`,
    retoucher: 'M4 20L15 9M17 3v4M15 5h4M20 10v3M10 4v3',
    editor: `${ring(6, 7, 3)}${ring(6, 17, 3)}M8 9l13 9M8 15l13-9`,
    scriptwriter: 'M4 20l1-5L16 4l4 4L9 19zM14 6l4 4',
    soundEngineer: 'M4 14v-2a8 8 0 0 1 16 0v2M4 14h4v6H4zM16 14h4v6h-4z',
    programmer: 'M4 6l6 6-6 6M12 18h8',
    frontend: 'M12 4l9 4-9 4-9-4zM3 12l9 4 9-4M3 16l9 4 9-4',
    backend: 'M4 4h16v6H4zM4 14h16v6H4zM7 7h1M7 17h1',
    mobile: 'M7 3h10v18H7zM11 18h2',
    qa: `${ring(10, 10, 6)}M15 15l6 6`,
    devops: 'M2 12h5l3-7 4 14 3-7h5',
    security: 'M12 3l8 3v6c0 5-4 8-8 9-4-1-8-4-8-9V6zM9 12l2 2 4-4',
    leadership: `${ring(12, 12, 9)}M16 8l-2 6-6 2 2-6z`,
    internal: 'M14 4a5 5 0 0 0-3 6l-7 7 3 3 7-7a5 5 0 0 0 6-6l-3 3-3-3z',
  }),
);

/** Categories and profiles of the brain that share a drawing with the showcase. */
const SAME_AS = new Map(
  Object.entries({
    programming: 'dev',
    fullstack: 'dev',
    content: 'scriptwriter',
    business: 'lawCorp',
    research: 'qa',
    documents: 'docs',
    product: 'frontend',
  }),
);

/**
 * The alias is followed once, so its target must be a key of DRAWINGS itself. For example,
 * `programming` becomes `dev` and draws that, `tax` has no alias and is looked up as it is, and an
 * unknown key ends at SPARK.
 */
export const specSvg = (key: string): SVGSVGElement =>
  lineIcon(DRAWINGS.get(SAME_AS.get(key) ?? key) ?? SPARK);
