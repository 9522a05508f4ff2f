/*
 * Puts a translated request about the house into the chat. For prices, the estimate's rows without
 * a price are appended, except those of stages that are off.
 */
import { archEstimate } from '../../shared/house/estimate/estimate.ts';
import { archItemName } from '../../shared/house/item-names.ts';
import { t } from '../base/i18n.ts';
import { studioBeginRequest } from '../studio/own-chat.ts';
import type { ArchSheetState } from './sheet-state.ts';

/**
 * Only undefined counts as missing: a price of 0 is not listed.
 */
const unpriced = ({ m }: ArchSheetState): string =>
  archEstimate(m)
    .stages.flatMap(({ off, rows }) => (off ? [] : rows.filter(({ price }) => price === undefined)))
    .map(({ key, unit }) => `${key} (${archItemName(m, key)}, ${t(`arch.unit.${unit}`)})`)
    .join('; ');

/** Writes a request into the chat's field. The person reads it and sends it. */
export function archAsk(sheet: ArchSheetState, kind: 'help' | 'prices'): void {
  const { studio } = sheet;
  studioBeginRequest(
    studio,
    t(`arch.prompt.${kind}`, { name: studio.file?.name ?? '' }) + (kind === 'prices' ? unpriced(sheet) : ''),
  );
}
