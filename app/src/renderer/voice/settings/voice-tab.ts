// Every choice here is stored at once, and holds from the next dictation or reading on.
import { STRINGS } from '../../../shared/strings-dict.ts';
import { VOICE_LANGS } from '../../../shared/voice/languages.ts';
import { el } from '../../base/el.ts';
import { makeSwitch } from '../../base/elements.ts';
import { t } from '../../base/i18n.ts';
import { buildLookPick } from '../../base/look-picks.ts';
import { setCard, setSection } from '../../base/setting-row.ts';
import type { SettingsPlace } from '../../state/settings.ts';
import * as settings from '../voice-settings.ts';
import { microphoneRows } from './microphone-rows.ts';
import { myWordsSection, termDictionarySection } from './my-words.ts';
import { readAloudSection } from './read-section.ts';
import { slider, voiceRow } from './voice-rows.ts';
import './voice-tab.css';

/**
 * The slider and the switches take their stored values once, while the tab is drawn. They don't
 * follow a value that is changed elsewhere later, so the tab has to be built anew to show it.
 */
export function buildSettingsVoiceTab(place: SettingsPlace): HTMLElement {
  // The default sensitivity of 0.01 lies on this grid: 0.004 plus three steps of 0.002.
  const sensitivity = slider({ min: 0.004, max: 0.04, step: 0.002 }, settings.getVoiceSensitivity());
  sensitivity.addEventListener('change', () => settings.setVoiceSensitivity(sensitivity.value));
  const microphone = setCard(
    ...microphoneRows(place),
    voiceRow('sensitivity', sensitivity),
    switchRow('noise', settings.getNoiseSuppress()),
  );
  const recognition = setCard(
    voiceRow('speechLang', languagePick()),
    switchRow('aiEditor', settings.getAiEditorAllowed()),
    switchRow('repeats', settings.getRemoveRepeats()),
    switchRow('fixwords', settings.getFixWords()),
  );
  return el(
    'div',
    'set-slot',
    setSection(t('voice.mic.title'), microphone),
    setSection(t('voice.recog.title'), recognition),
    readAloudSection(place),
    myWordsSection(),
    termDictionarySection(),
  );
}

/**
 * The key does double duty: it names the row, and with `voice:` before it the stored flag, so
 * 'noise' writes `voice:noise` as '1' or '0'. A new key has to be a flag in voice-settings.ts too.
 */
const switchRow = (key: 'noise' | 'aiEditor' | 'repeats' | 'fixwords', isOn: boolean): HTMLElement =>
  voiceRow(
    key,
    makeSwitch(isOn, (on) => settings.setVoiceFlag(`voice:${key}`, on)),
  );

function languagePick(): HTMLElement {
  // A language without a string of its own in the dictionary shows the name from its list entry.
  const items = VOICE_LANGS.map(({ code, name }) => ({
    value: code,
    name: `voice.lang.${code}` in STRINGS ? t(`voice.lang.${code}`) : name,
  }));
  const pick = buildLookPick(items, settings.getVoiceLang(), settings.setVoiceLang);
  // Options and languages are matched by position alone, so the pick must keep one child for each
  // language, in the same order.
  for (const [at, { noteKey }] of VOICE_LANGS.entries())
    if (noteKey) pick.children[at]?.setAttribute('title', t(noteKey));
  return pick;
}
