/*
 * Builds a settings section with a select for the ElevenLabs voice and starts loading its list at
 * once. One load fills the options, the status line and `shown`, the list in which a changed
 * selection is looked up before it is handed on. The refresh button runs the same load again.
 */
import type { ElevenVoice } from '../../../shared/channels/read-aloud.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { makeSetRow, messageLine, setCard, setSection, workButton } from '../../base/setting-row.ts';
import { getElevenVoice, setElevenVoice } from '../../state/media-modes.ts';
import { askElevenVoices, elevenLabel, groupElevenVoicesByGender } from './eleven-voices.ts';
import { option } from './voice-rows.ts';

/** On the page of the ElevenLabs agent. Reading aloud speaks with the same choice. */
export function buildElevenVoiceSection(): HTMLElement {
  const select = el('select', '');
  const status = messageLine();
  let shown: readonly ElevenVoice[] = [];
  // A value that matches no loaded voice, such as the default entry's, hands on undefined as the
  // choice.
  select.addEventListener('change', () => setElevenVoice(shown.find(({ id }) => id === select.value)));

  async function load(): Promise<void> {
    status.say(t('eleven.voice.loading'));
    const { voices, error } = await askElevenVoices();
    // Leaving here keeps the options and `shown` from the last good load, so a failed refresh
    // takes no voice away.
    if (voices.length === 0) return status.fail(error ?? t('eleven.voice.failed'));
    shown = voices;
    const groups = groupElevenVoicesByGender(voices).map((group) => {
      const options = group.voices.map((voice) => option(voice.id, elevenLabel(voice)));
      return Object.assign(el('optgroup', '', ...options), { label: t(group.titleKey) });
    });
    select.replaceChildren(option('', t('eleven.voice.default')), ...groups);
    // Needs the new options in place first. A chosen voice that is no longer listed shows as the
    // default entry, but the stored choice stays, since setting the value by script fires no
    // change event.
    select.value = voices.find(({ id }) => id === getElevenVoice()?.id)?.id ?? '';
    status.say(t('eleven.voice.count', { n: voices.length }));
  }

  const refresh = workButton(t('eleven.voice.refresh'), load);
  refresh.click();
  const field = el('label', 'field small select', select);
  const row = makeSetRow(t('eleven.voice.title'), t('eleven.voice.hint'), field, refresh, status.line);
  return setSection(t('eleven.mode.tts.name'), setCard(row));
}
