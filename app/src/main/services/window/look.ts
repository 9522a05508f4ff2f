/** The page's own ground in its dark look: no window begins white. */
export const DARK_GROUND = '#0e0f11';
