import type { Strings } from './entry.ts';

/**
 * The unit texts carry neither a number nor a space, so whoever joins them to a size has to add
 * both. In 'sources.footnoteFallback' the number goes in through {n}.
 */
export const baseStrings: Strings = {
  'md.viz.done': { ru: 'Рисунок', en: 'Drawing', hy: 'Նկար' },
  'md.viz.pending': { ru: 'Рисую…', en: 'Drawing…', hy: 'Նկարում եմ…' },
  'unit.bytes': { ru: 'Б', en: 'B', hy: 'Բ' },
  'unit.kb': { ru: 'КБ', en: 'KB', hy: 'ԿԲ' },
  'unit.mb': { ru: 'МБ', en: 'MB', hy: 'ՄԲ' },
  'unit.gb': { ru: 'ГБ', en: 'GB', hy: 'ԳԲ' },
  'changes.added': { ru: 'новый', en: 'new', hy: 'նոր' },
  'changes.conflict': { ru: 'конфликт', en: 'conflict', hy: 'հակասություն' },
  'changes.copied': { ru: 'скопирован', en: 'copied', hy: 'պատճենված' },
  'changes.deleted': { ru: 'удалён', en: 'deleted', hy: 'ջնջված' },
  'changes.modified': { ru: 'изменён', en: 'changed', hy: 'փոփոխված' },
  'changes.renamed': { ru: 'переименован', en: 'renamed', hy: 'վերանվանված' },
  'sources.footnoteFallback': { ru: 'источник {n}', en: 'source {n}', hy: 'աղբյուր {n}' },
};
