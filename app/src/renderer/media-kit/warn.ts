import { t } from '../base/i18n.ts';
import { flashDismiss } from '../base/toast.ts';
import { type StudioState, studioLive } from '../studio/studio-state.ts';

/** A run may fail after minutes, and may have been charged: who misses that orders it again. So the words stay. */
export const mediaWarn = (S: StudioState, text: string): void =>
  void flashDismiss(text, undefined, t('common.close'), studioLive(S) ? S.sheet : undefined);
