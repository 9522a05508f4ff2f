import type { Imported } from '../../shared/media/runs.ts';
import { t } from '../base/i18n.ts';
import { flashDismiss } from '../base/toast.ts';
import { openStudios, type StudioState } from '../studio/studio-state.ts';

/** A run may fail after minutes, and may have been charged: who misses that orders it again. So the words stay. */
export function mediaWarn(studio: StudioState, text: string): HTMLElement {
  // It may have been closed since, and opened again in a window of its own.
  const isSame = ({ folder, sheet }: StudioState) => folder === studio.folder && sheet.isConnected;
  const shown = [studio, ...openStudios()].find(isSame);
  return flashDismiss(text, undefined, t('common.close'), shown?.sheet);
}

const NAME_MAX = 60;

/** `what` was ordered minutes ago, and the person may be in another chat by now. */
export function mediaFailed(studio: StudioState, what: string, error: string | undefined): void {
  const name = what.length > NAME_MAX ? `${what.slice(0, NAME_MAX).trim()}…` : what;
  mediaWarn(studio, [name, error || t('improve.failed')].filter(Boolean).join(': '));
}

/** Whoever adds many files at once would miss that some did not come. */
export function warnNotTaken(studio: StudioState, answer: Imported): void {
  if (answer.ok && answer.notTaken) mediaWarn(studio, answer.notTaken);
}
