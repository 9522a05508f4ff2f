/*
 * Gives each settings tab its icon. The drawings are kept in one record as SVG path data, with
 * circles spliced in through `ring`, and `tabIcon` looks up a key and has `lineIcon` make the
 * element.
 */
import { ring } from '../base/icons.ts';
import { lineIcon } from '../base/setting-row.ts';
import type { SettingsTab } from '../state/settings.ts';

/**
 * The record type asks for an entry for every `SettingsTab`, so a new tab without a drawing
 * doesn't compile. `skills` and `back` are named beside the tabs.
 */
const SETTINGS_TAB_ICONS: Readonly<Record<SettingsTab | 'skills' | 'back', string>> = {
  back: 'M19 12H5.5M11 6.5L5.5 12l5.5 5.5',
  cabinet: `${ring(12, 8.5, 3.75)}M4.8 19.5a7.5 7.5 0 0 1 14.4 0`,
  common: `M4 6h9M17 6h3M4 12h3M11 12h9M4 18h7M15 18h5${ring(15, 6, 2)}${ring(9, 12, 2)}${ring(13, 18, 2)}`,
  memory: 'M12 4l8.5 4.5L12 13 3.5 8.5zM3.5 12.3L12 16.8l8.5-4.5M3.5 16L12 20.5l8.5-4.5',
  voice: 'M9 6.5a3 3 0 0 1 6 0v5a3 3 0 0 1-6 0zM5.5 11.5a6.5 6.5 0 0 0 13 0M12 18v2.5',
  appearance: 'M19.5 14.2A7.9 7.9 0 0 1 9.8 4.5a7.9 7.9 0 1 0 9.7 9.7z',
  ai: 'M10 3.5l1.8 4.7 4.7 1.8-4.7 1.8-1.8 4.7-1.8-4.7L3.5 10l4.7-1.8zM17.5 14.5l.9 2.1 2.1.9-2.1.9-.9 2.1-.9-2.1-2.1-.9 2.1-.9z',
  connections: 'M9 3.5v4M15 3.5v4M6.5 7.5h11V11a5.5 5.5 0 0 1-11 0zM12 16.5v4',
  pult: 'M9.5 3.5h5A2.5 2.5 0 0 1 17 6v12a2.5 2.5 0 0 1-2.5 2.5h-5A2.5 2.5 0 0 1 7 18V6a2.5 2.5 0 0 1 2.5-2.5zM11 17.3h2',
  specialists: `${ring(9.5, 8.5, 3.5)}M3 19.5a6.7 6.7 0 0 1 13 0M16 11l1.8 1.8 3.5-3.8`,
  schedule: `${ring(12, 12, 8.25)}M12 7.5V12l3 2`,
  feedback: 'M6.5 5h11A2.5 2.5 0 0 1 20 7.5v6a2.5 2.5 0 0 1-2.5 2.5H9l-5 4V7.5A2.5 2.5 0 0 1 6.5 5z',
  skills: `${ring(12, 12, 4)}M12 3.5V6M12 18v2.5M3.5 12H6M18 12h2.5M6 6l1.8 1.8M16.2 16.2L18 18M6 18l1.8-1.8M16.2 7.8L18 6`,
};

/**
 * Takes the keys of the record, so `back` and `skills` work too.
 */
export const tabIcon = (id: keyof typeof SETTINGS_TAB_ICONS): SVGSVGElement =>
  lineIcon(SETTINGS_TAB_ICONS[id]);
