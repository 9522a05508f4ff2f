/*
 * Joins the first `max` names and, when some are left over, appends their translated count.
 */
import { t } from './i18n.ts';

/** "a.md, b.md, c.md and 5 more" */
export function firstNames(names: readonly string[], max: number): string {
  const n = names.length - max;
  return names.slice(0, max).join(', ') + (n > 0 ? ` ${t('main.control.afterRunMore', { n })}` : '');
}
