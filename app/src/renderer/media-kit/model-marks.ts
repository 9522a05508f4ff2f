// A mark for each family of models: plain shapes of our own, told apart by form and hue.
import './media-kit.css';
import { el } from '../base/el.ts';
import { svgIcon } from '../base/icons.ts';

export interface ModelItem {
  readonly id: string;
  readonly label: string;
  readonly vendor?: string;
}

/**
 * The first start that fits the id wins, and it is tried before the vendor. Each key needs its row
 * in MARKS, or the model shows a letter. A longer start such as 'minimax-h' leaves that vendor's
 * other models to the vendor's own mark.
 */
const FAMILIES: readonly (readonly [start: string, key: string])[] = [
  ['nano-banana', 'nanobanana'],
  ['lyria', 'deepmind'],
  ['hailuo', 'hailuo'],
  ['minimax-h', 'hailuo'],
  ['qwen', 'qwen'],
  ['sora', 'sora'],
];

/**
 * Path data by name. MARKS can name only these keys, so a misspelt shape doesn't compile.
 */
const SHAPES = {
  ring: 'M12 4.5a7.5 7.5 0 1 0 0 15 7.5 7.5 0 0 0 0-15z',
  square: 'M5.5 5.5h13v13h-13z',
  diamond: 'M12 3.5l8.5 8.5-8.5 8.5L3.5 12z',
  house: 'M12 4l8 6-3 9.5H7L4 10z',
  drop: 'M12 4c4 5 6 7.5 6 10a6 6 0 0 1-12 0c0-2.5 2-5 6-10z',
  arch: 'M5.5 19v-7a6.5 6.5 0 0 1 13 0v7z',
  bowl: 'M4 9h16a8 8 0 0 1-16 0z',
  steps: 'M4.5 19.5v-5h5v-5h5v-5h5v15z',
  leaf: 'M5 19C5 9 9 5 19 5c0 10-4 14-14 14z',
  flag: 'M6 20V5h13l-3.5 4.5L19 14H6',
  hourglass: 'M6 4.5h12l-12 15h12z',
} as const;

/** Key, the vendor that has it, shape, and hue; one without a hue has the text's colour. */
const MARKS: readonly (readonly [key: string, vendor: string, shape: keyof typeof SHAPES, hue?: number])[] = [
  ['nanobanana', '', 'arch', 85],
  ['deepmind', '', 'bowl', 250],
  ['hailuo', '', 'steps', 335],
  ['qwen', '', 'flag', 292],
  ['sora', '', 'hourglass', 230],
  ['gemini', 'google', 'house', 250],
  ['openai', 'openai', 'square'],
  ['bytedance', 'bytedance', 'leaf', 200],
  ['midjourney', 'midjourney', 'arch'],
  ['flux', 'black-forest-labs', 'drop'],
  ['kling', 'kwaivgi', 'diamond', 160],
  ['alibabacloud', 'alibaba', 'steps', 58],
  ['ideogram', 'ideogram-ai', 'flag'],
  ['grok', 'x-ai', 'house'],
  ['briaai', 'bria', 'ring', 310],
  ['suno', 'suno', 'bowl'],
  ['minimax', 'minimax', 'square', 15],
  ['lightricks', 'lightricks', 'hourglass'],
  ['pixverse', 'pixverse', 'drop', 310],
  ['runway', 'runwayml', 'steps'],
  ['vidu', 'vidu', 'ring', 215],
  ['mureka', 'mureka-ai', 'leaf', 292],
  ['elevenlabs', 'elevenlabs', 'diamond'],
  ['wavespeed', 'wavespeed-ai', 'ring'],
  ['mirelo', 'mirelo-ai', 'leaf'],
  ['luma', 'luma', 'bowl', 160],
];

/** Empty for a model that neither its family nor its vendor makes known. */
export const mediaModelIconKey = ({ id, vendor }: ModelItem): string =>
  FAMILIES.find(([start]) => id.startsWith(start))?.[1] ??
  MARKS.find(([, owner]) => owner && owner === vendor)?.[0] ??
  '';

export function mediaModelIcon(model: ModelItem, small = false): HTMLElement {
  const wanted = mediaModelIconKey(model);
  // The empty list stands for a key without a row; shape and hue are then undefined.
  const [, , shape, hue] = MARKS.find(([key]) => key === wanted) ?? [];
  // Spreading the label splits it by code points, so a first character outside the basic plane is
  // not cut in half. 'Zeta' gives Z, and an empty label a question mark.
  const picture = shape ? svgIcon([SHAPES[shape]]) : ([...model.label][0] ?? '?');
  const mark = el('span', `model-mark${small ? ' small' : ''}`, picture);
  // The mark is decoration, so screen readers skip it and whoever places it has to give the
  // model's name as text.
  mark.ariaHidden = 'true';
  // Compared with undefined, because 0 is a hue as well. Lightness and chroma come from the
  // `--tone` variable, so the marks differ in hue alone.
  if (hue !== undefined) mark.style.color = `oklch(var(--tone) ${hue})`;
  return mark;
}
