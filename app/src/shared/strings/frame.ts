import type { Strings } from './entry.ts';

export const frameStrings: Strings = {
  'frame.folders': { ru: 'Папки проекта', en: 'Project folders', hy: 'Նախագծի պանակներ' },
  'frame.folderList': { ru: 'Папки', en: 'Folders', hy: 'Պանակներ' },
  'frame.projects': { ru: 'Проекты', en: 'Projects', hy: 'Նախագծեր' },
};
