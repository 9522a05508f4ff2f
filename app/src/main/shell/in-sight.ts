import type { Rectangle } from '../core/shell-types.ts';

const between = (least: number, value: number, most: number) => Math.max(least, Math.min(value, most));

/** The nearest place and size at which the whole window lies in the free area of its screen. */
export function inSight(window: Rectangle, screen: Rectangle): Rectangle {
  const width = Math.min(window.width, screen.width);
  const height = Math.min(window.height, screen.height);
  return {
    x: between(screen.x, window.x, screen.x + screen.width - width),
    y: between(screen.y, window.y, screen.y + screen.height - height),
    width,
    height,
  };
}
