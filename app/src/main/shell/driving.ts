import type { KeyInput, Point } from '../core/device-types.ts';

/** For the world beside the page, where no page script can bend the answer. */
export function insideExpression(selector: string, point: Point | undefined): string {
  const element = point
    ? `document.elementFromPoint(${Number(point.x)}, ${Number(point.y)})`
    : 'document.activeElement';
  return `Boolean(${element}?.closest(${JSON.stringify(selector)}))`;
}

const TYPED: Readonly<Record<string, string>> = { Enter: '\r', Space: ' ' };

/** Enter and Space act through the character that a real keyboard sends after the press. */
export function characterAfter({ type, keyCode, modifiers = [] }: KeyInput): string | undefined {
  return type === 'keyDown' && modifiers.every((held) => held === 'shift') ? TYPED[keyCode] : undefined;
}
