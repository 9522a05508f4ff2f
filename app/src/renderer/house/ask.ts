import { archEstimate } from '../../shared/house/estimate/estimate.ts';
import { t } from '../base/i18n.ts';
import { showStudioChat } from '../studio/own-chat.ts';
import { studioWide } from '../studio/studio-window.ts';
import { beginRequest, focusInput } from '../windows/lookups.ts';
import { archItemName } from './names.ts';
import type { ArchSheetState } from './sheet-state.ts';

const unpriced = ({ m }: ArchSheetState): string =>
  archEstimate(m)
    .stages.flatMap(({ off, rows }) => (off ? [] : rows.filter(({ price }) => price === undefined)))
    .map(({ key, unit }) => `${key} (${archItemName(m, key)}, ${t(`arch.unit.${unit}`)})`)
    .join('; ');

/** Writes a request into the chat's field. The person reads it and sends it. */
export function archAsk(sheet: ArchSheetState, kind: 'help' | 'prices'): void {
  const { studio } = sheet;
  showStudioChat(studio);
  beginRequest(
    studio.col,
    t(`arch.prompt.${kind}`, { name: studio.file?.name ?? '' }) + (kind === 'prices' ? unpriced(sheet) : ''),
  );
  // While the chat is folded away, its field lies under the studio.
  if (studio.wide) studioWide(studio, false);
  focusInput(studio.col);
  // In a separate window it is the field's copy that takes the typing.
  if (studio.stage._detach) focusInput(studio.stage);
}
