import type { KeyInput, Modifier } from '../../core/device-types.ts';

const MODIFIER_BITS: Readonly<Record<Modifier, number>> = { alt: 1, control: 2, meta: 4, shift: 8 };

/** Each key's place on the keyboard and its virtual key code: without that number a key does nothing. */
const KEYS: Readonly<Record<string, readonly [code: string, number: number]>> = {
  Backspace: ['Backspace', 8],
  Tab: ['Tab', 9],
  Enter: ['Enter', 13],
  Escape: ['Escape', 27],
  Space: ['Space', 32],
  PageUp: ['PageUp', 33],
  PageDown: ['PageDown', 34],
  End: ['End', 35],
  Home: ['Home', 36],
  Left: ['ArrowLeft', 37],
  Up: ['ArrowUp', 38],
  Right: ['ArrowRight', 39],
  Down: ['ArrowDown', 40],
  Delete: ['Delete', 46],
  ';': ['Semicolon', 186],
  '=': ['Equal', 187],
  ',': ['Comma', 188],
  '-': ['Minus', 189],
  '.': ['Period', 190],
  '/': ['Slash', 191],
  '`': ['Backquote', 192],
  '[': ['BracketLeft', 219],
  '\\': ['Backslash', 220],
  ']': ['BracketRight', 221],
  "'": ['Quote', 222],
};
const BEFORE_F1 = 111;

function placeOf(name: string): readonly [code: string, number: number] {
  const upper = name.toUpperCase();
  if (/^[A-Z]$/.test(upper)) return [`Key${upper}`, upper.charCodeAt(0)];
  if (/^\d$/.test(name)) return [`Digit${name}`, name.charCodeAt(0)];
  if (/^F\d+$/.test(name)) return [name, BEFORE_F1 + Number(name.slice(1))];
  return KEYS[name] ?? ['', 0];
}

/** A key as the browser's control channel describes it. */
export function describeKey({ keyCode, modifiers = [] }: KeyInput) {
  const [code, windowsVirtualKeyCode] = placeOf(keyCode);
  const character = modifiers.includes('shift') ? keyCode.toUpperCase() : keyCode;
  const named = keyCode === 'Space' ? ' ' : code;
  return {
    key: keyCode.length === 1 ? character : named,
    code,
    windowsVirtualKeyCode,
    modifiers: modifiers.reduce((bits, held) => bits | MODIFIER_BITS[held], 0),
  };
}
