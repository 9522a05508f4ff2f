// A key combination in words, such as "cmd+shift+z", as what the page is sent.
import type { EditCommand, KeyInput, Modifier } from '../../../core/device-types.ts';

const tableOf = <Value>(rows: Record<string, Value>) => new Map(Object.entries(rows));

const KEY_NAMES = tableOf({
  ...{ return: 'Enter', enter: 'Enter', tab: 'Tab', space: 'Space', escape: 'Escape', esc: 'Escape' },
  ...{ delete: 'Backspace', backspace: 'Backspace', forwarddelete: 'Delete' },
  ...{ home: 'Home', end: 'End', pageup: 'PageUp', pagedown: 'PageDown' },
  ...{ left: 'Left', right: 'Right', up: 'Up', down: 'Down' },
});
const MODS = tableOf<Modifier>({
  cmd: 'meta',
  command: 'meta',
  shift: 'shift',
  ctrl: 'control',
  control: 'control',
  alt: 'alt',
  option: 'alt',
});
/** Made-up key events don't reach the system's Edit menu, so these go as commands of the page. */
const EDIT_CMDS = tableOf<EditCommand>({
  a: 'selectAll',
  c: 'copy',
  x: 'cut',
  v: 'paste',
  z: 'undo',
  'shift+z': 'redo',
});

function keyName(word: string): string | undefined {
  if (/^f(?:[1-9]|1[0-2])$/.test(word)) return word.toUpperCase();
  return /^[a-z0-9`\-=[\];',./\\]$/.test(word) ? word : KEY_NAMES.get(word);
}

/** Nothing for a combination that isn't known. Outside macOS, Ctrl gives the edit commands too. */
export function keyActionOf(keys: string, platform: string): EditCommand | KeyInput[] | undefined {
  const words = keys
    .toLowerCase()
    .split('+')
    .map((word) => word.trim())
    .filter(Boolean);
  const key = words.pop() ?? '';
  if (!words.every((word) => MODS.has(word))) return undefined;
  const modifiers = [...new Set(words.flatMap((word) => MODS.get(word) ?? []))];
  const hasShift = modifiers.includes('shift');
  const others = modifiers.filter((held) => held !== 'shift').join();
  const isEditKey = others === 'meta' || (others === 'control' && platform !== 'darwin');
  const command = isEditKey ? EDIT_CMDS.get(hasShift ? `shift+${key}` : key) : undefined;
  const keyCode = keyName(key);
  if (command || !keyCode) return command;
  const character: KeyInput = {
    type: 'char',
    keyCode: hasShift ? keyCode.toUpperCase() : keyCode,
    modifiers,
  };
  return [
    { type: 'keyDown', keyCode, modifiers },
    ...(keyCode.length === 1 && !others ? [character] : []),
    { type: 'keyUp', keyCode, modifiers },
  ];
}
