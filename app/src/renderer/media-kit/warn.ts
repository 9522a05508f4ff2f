import { t } from '../base/i18n.ts';
import { flashDismiss } from '../base/toast.ts';
import type { StudioState } from '../studio/studio-state.ts';

/** A run may fail after minutes, and may have been charged: who misses that orders it again. So the words stay. */
export const mediaWarn = ({ sheet }: StudioState, text: string): void =>
  void flashDismiss(text, undefined, t('common.close'), sheet.isConnected ? sheet : undefined);
