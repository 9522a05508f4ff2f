import type { Imported } from '../../shared/media/runs.ts';
import { shortened } from '../../shared/utils-text.ts';
import { t } from '../base/i18n.ts';
import { dropWarnings, flashDismiss } from '../base/toast.ts';
import { openStudios, type StudioState } from '../studio/studio-state.ts';

/** The studio may have been closed since, and opened again in a window of its own. */
function sheetOf(studio: StudioState): HTMLElement | undefined {
  const isSame = ({ folder, sheet }: StudioState) => folder === studio.folder && sheet.isConnected;
  return [studio, ...openStudios()].find(isSame)?.sheet;
}

/** A run may fail after minutes, and may have been charged: who misses that orders it again. So the words stay. */
export const mediaWarn = (studio: StudioState, text: string): HTMLElement =>
  flashDismiss(text, undefined, t('common.close'), sheetOf(studio));

const NAME_MAX = 60;

const nameOf = (what: string) => shortened(what, NAME_MAX);

/** `what` was ordered minutes ago, and the person may be in another chat by now. */
export function mediaFailed(studio: StudioState, what: string, error: string | undefined): void {
  mediaWarn(studio, [nameOf(what), error || t('improve.failed')].filter(Boolean).join(': '));
}

/** The same is being made again: the word that it had failed goes. */
export function mediaTriesAgain(studio: StudioState, what: string): void {
  if (what) dropWarnings(`${nameOf(what)}: `, sheetOf(studio));
}

/**
 * Files take a while to come. Whoever looks away meanwhile would miss that some did not, or none. Once others are taken, the
 * word on the last ones goes.
 */
export function warnNotTaken(studio: StudioState, answer: Imported): HTMLElement | undefined {
  const [beginning = ''] = t('main.mstudio.notTaken', { names: '\n', why: '' }).split('\n');
  if (answer.ok) dropWarnings(beginning, sheetOf(studio));
  const why = answer.ok ? answer.notTaken : answer.error;
  return why ? mediaWarn(studio, why) : undefined;
}

/** What became of a file that the person has thrown away. */
export const trashedWords = ({ isGone }: { readonly isGone?: true }, name: string): string =>
  isGone ? t('mstudio.fileGone') : t('mstudio.fileTrashed', { name });
