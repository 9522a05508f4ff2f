// Whose voice a voice-over has.
import { t } from '../base/i18n.ts';

interface Sound {
  readonly kind?: string;
  readonly own?: boolean;
  readonly voice?: string;
  readonly voiceName?: string;
}

/**
 * Gives '' for a sound that isn't speech; own voice comes before voiceName, and voiceName before
 * the dictionary's word.
 */
export function speakerOf({ kind, own, voice, voiceName }: Sound): string {
  if (kind !== 'speech') return '';
  return own ? t('msound.g.own') : voiceName || (voice ? t(`msound.vn.${voice}`) : '');
}
