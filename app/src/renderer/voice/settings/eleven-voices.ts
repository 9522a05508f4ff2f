// The voices of the person's ElevenLabs account, for the voice tab and for that agent's page.
import type { ElevenVoice } from '../../../shared/channels/read-aloud.ts';
import { t } from '../../base/i18n.ts';
import { answerOf } from '../../base/setting-row.ts';
import { sundrel } from '../../base/sundrel.ts';

const GROUPS = {
  female: 'voice.read.groupFemale',
  male: 'voice.read.groupMale',
  '': 'voice.read.groupOther',
};

export const groupElevenVoicesByGender = (voices: readonly ElevenVoice[]) =>
  Object.entries(GROUPS)
    .map(([gender, titleKey]) => ({ titleKey, voices: voices.filter((voice) => voice.gender === gender) }))
    .filter((group) => group.voices.length > 0);

export const elevenLabel = ({ name, langs }: ElevenVoice): string =>
  langs.includes('ru') ? name + t('eleven.voice.ruSuffix') : name;

/** A failure is no voices, and says why. */
export async function askElevenVoices(): Promise<{ voices: readonly ElevenVoice[]; error?: string }> {
  const answer = await answerOf(() => sundrel().elevenVoices());
  return answer?.ok ? answer : { voices: [], error: answer?.error || t('eleven.voice.failed') };
}
