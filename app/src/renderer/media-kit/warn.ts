import type { Imported } from '../../shared/media/runs.ts';
import { t } from '../base/i18n.ts';
import { flashDismiss } from '../base/toast.ts';
import type { StudioState } from '../studio/studio-state.ts';

/** A run may fail after minutes, and may have been charged: who misses that orders it again. So the words stay. */
export const mediaWarn = ({ sheet }: StudioState, text: string): void =>
  void flashDismiss(text, undefined, t('common.close'), sheet.isConnected ? sheet : undefined);

/** Whoever adds many files at once would miss that some did not come. */
export function warnNotTaken(studio: StudioState, answer: Imported): void {
  if (answer.ok && answer.notTaken) mediaWarn(studio, answer.notTaken);
}
