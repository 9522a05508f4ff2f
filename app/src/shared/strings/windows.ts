import type { Strings } from './entry.ts';

export const windowsStrings: Strings = {
  'windows.write': { ru: 'Напишите {agent}', en: 'Write to {agent}', hy: 'Գրեք {agent}-ին' },
};
