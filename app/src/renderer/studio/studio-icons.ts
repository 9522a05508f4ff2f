/*
 * Holds the studio's signs as SVG path data, a list of strings for each, and assigns one to every
 * document kind. `as const` keeps the keys literal, so studio-head.ts can derive its `Sign` type
 * from them. Its `tool` also builds class names and focus keys from these keys, so renaming one
 * changes those too.
 */
import type { StudioKind } from '../../shared/studio-docs.ts';

/** Paths for `svgIcon`. */
export const STUDIO_ICON = {
  studio: ['M4 6a2 2 0 0 1 2-2h12a2 2 0 0 1 2 2v12a2 2 0 0 1-2 2H6a2 2 0 0 1-2-2z', 'M14.5 4v16'],
  doc: ['M14 3.5H7.5a2 2 0 0 0-2 2v13a2 2 0 0 0 2 2h9a2 2 0 0 0 2-2V8z', 'M14 3.5V8h4.5M9 13h6M9 16.5h4'],
  design: ['M5 5h6v6H5zM5 14h6v6H5zM14 14h6v6h-6z', 'M17 4.5a3.2 3.2 0 1 0 0 6.5 3.2 3.2 0 0 0 0-6.5z'],
  page: ['M3.5 7a2 2 0 0 1 2-2h13a2 2 0 0 1 2 2v10a2 2 0 0 1-2 2h-13a2 2 0 0 1-2-2z', 'M3.5 9.5h17'],
  house: ['M4 11l8-7 8 7', 'M6 9.5V20h12V9.5M10 20v-5.5h4V20'],
  prev: ['M14 7l-5 5 5 5'],
  next: ['M10 7l5 5-5 5'],
  edit: ['M4.5 19.5l1-4L16 5a2.1 2.1 0 0 1 3 3L8.5 18.5z', 'M14 7l3 3'],
  wide: ['M14 4.5h5.5V10M19.5 4.5L14 10', 'M10 19.5H4.5V14M4.5 19.5L10 14'],
  phone: ['M7 5.5a2 2 0 0 1 2-2h6a2 2 0 0 1 2 2v13a2 2 0 0 1-2 2H9a2 2 0 0 1-2-2z', 'M11 17.5h2'],
  undo: ['M8.5 5.5l-4 4 4 4', 'M4.5 9.5H15a4.5 4.5 0 0 1 0 9h-4'],
  pick: ['M5 4.5l5.5 15 2.5-6.5 6.5-2.5z'],
  download: ['M12 4v11M7.5 10.5L12 15l4.5-4.5', 'M5 19.5h14'],
  trash: ['M5 7h14M10 7V4.5h4V7', 'M7 7l.8 12.5h8.4L17 7M10.5 11v5M13.5 11v5'],
  note: ['M5 6.5a2 2 0 0 1 2-2h10a2 2 0 0 1 2 2v7a2 2 0 0 1-2 2h-6l-4 4v-4a2 2 0 0 1-2-2z'],
} as const;

/**
 * Typed over `StudioKind`, so a new kind doesn't compile until it has a sign. Kinds aren't keys of
 * `STUDIO_ICON`: `arch` takes `house`.
 */
export const STUDIO_KIND_ICON: Readonly<Record<StudioKind, readonly string[]>> = {
  doc: STUDIO_ICON.doc,
  design: STUDIO_ICON.design,
  page: STUDIO_ICON.page,
  arch: STUDIO_ICON.house,
};
