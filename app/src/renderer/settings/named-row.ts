import { t } from '../base/i18n.ts';
import { makeSetRow } from '../base/setting-row.ts';

/** A row whose two texts stand under `appset.`, its key, and `.title` or `.sub`. */
export const namedRow = (key: string, ...controls: Element[]): HTMLElement =>
  makeSetRow(t(`appset.${key}.title`), t(`appset.${key}.sub`), ...controls);
