import type { Strings } from './entry.ts';

export const frameStrings: Strings = {
  'frame.folders': { ru: 'Папки проекта', en: 'Project folders', hy: 'Նախագծի պանակներ' },
  'frame.folderList': { ru: 'Папки', en: 'Folders', hy: 'Պանակներ' },
  'frame.projects': { ru: 'Проекты', en: 'Projects', hy: 'Նախագծեր' },
  'frame.empty': {
    ru: 'Здесь появятся окна агентов',
    en: 'Agent windows will appear here',
    hy: 'Այստեղ կհայտնվեն գործակալների պատուհանները',
  },
};
