// The window's shortcuts: look here before you take a key. The timeline's stand in `timeline/shortcuts.ts`.

/** `Mod` is Command or Control. Shift may be held with each that doesn't name it. */
const SHORTCUTS = {
  // In the whole window. The button of the terminal tells its key in a text of its own.
  settings: 'Mod+,',
  terminal: 'Ctrl+`',
  print: 'Mod+P',
  // In the terminal
  copyOutput: 'Ctrl+Shift+C',
  pasteInput: 'Ctrl+V',
  // In an open file
  saveFile: 'Mod+S',
  // In a document of a studio, and in a house
  undoDocument: 'Mod+Z',
  redoDocument: 'Mod+Shift+Z',
  redoDocumentToo: 'Mod+Y',
  selectText: 'Mod+A',
  // In the description of a new picture
  makePicture: 'Mod+Enter',
} as const;

type Shortcut = keyof typeof SHORTCUTS;

/** Their places count, too: a Russian or an Armenian layout has letters there. */
const SIGNS: Readonly<Record<string, string>> = { Comma: ',', Backquote: '`' };

/** A Latin letter is itself wherever it lies; any other counts as its place. */
function keyName({ key, code }: KeyboardEvent): string {
  if (SIGNS[code] || key.length > 1) return SIGNS[code] ?? key;
  return (/[!-~]/.test(key) ? key : code.replace(/^Key/, '')).toUpperCase();
}

/** All that a press of `key` may be called in a list of shortcuts. */
export function pressNames({ ctrlKey, metaKey, shiftKey, altKey }: KeyboardEvent, key: string): string[] {
  if (altKey) return [];
  const names = shiftKey ? [key, `Shift+${key}`] : [key];
  if (!ctrlKey && !metaKey) return names;
  const commands = metaKey ? ['Mod'] : ['Mod', 'Ctrl'];
  return commands.flatMap((command) => names.map((name) => `${command}+${name}`));
}

export const isShortcut = (event: KeyboardEvent, name: Shortcut): boolean =>
  pressNames(event, keyName(event)).includes(SHORTCUTS[name]);

export const isMac = (): boolean => /mac/i.test(navigator.platform);

/** A key of a list of shortcuts, as this computer's keyboard names it. */
export function keyLabel(key: string): string {
  if (!isMac() || !key.startsWith('Mod+')) return key.replace('Mod', 'Ctrl');
  return key.replace('Mod+Shift+', '⇧⌘').replace('Mod+', '⌘');
}

export const shortcutLabel = (name: Shortcut): string => keyLabel(SHORTCUTS[name]);
