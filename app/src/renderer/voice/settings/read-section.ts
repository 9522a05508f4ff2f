/*
 * Builds the settings section for reading aloud: the engine, a voice picker for each engine, and
 * the rate of the system voices. The rows of both engines exist from the start, and `showEngine`
 * hides those not in use. Choices are written to the settings at once, and the rows read them back
 * from there to show them. Closing the settings stops a sample that still sounds.
 */
import type { ElevenVoice } from '../../../shared/channels/read-aloud.ts';
import { curateReadVoices, isReadVoiceAllowed } from '../../../shared/voice/system-voices.ts';
import { el } from '../../base/el.ts';
import { t, uiNumberLocale } from '../../base/i18n.ts';
import { buildLookPick } from '../../base/look-picks.ts';
import { answerOf, messageLine, setCard, setSection, workButton } from '../../base/setting-row.ts';
import { sundrel } from '../../base/sundrel.ts';
import { flashStatus } from '../../base/toast.ts';
import { getElevenVoice, setElevenVoice } from '../../state/media-modes.ts';
import type { SettingsPlace } from '../../state/settings.ts';
import { previewElevenVoice, previewReadVoice, stopPreview } from '../read-aloud.ts';
import * as settings from '../read-settings.ts';
import { safeGetVoices } from '../system-speech.ts';
import { askElevenVoices, elevenLabel, groupElevenVoicesByGender } from './eleven-voices.ts';
import { createVoicePicker, type VoiceGroup } from './voice-picker.ts';
import { slider, voiceRow } from './voice-rows.ts';

const ENGINES: readonly settings.ReadEngine[] = ['system', 'eleven'];

export function readAloudSection(place: SettingsPlace): HTMLElement {
  const eleven = elevenVoiceRow(place);
  const systemRows = [systemVoiceRow(place), rateRow()];

  function showEngine(): void {
    const isEleven = settings.getReadEngine() === 'eleven';
    eleven.row.hidden = !isEleven;
    for (const row of systemRows) row.hidden = isEleven;
    // Runs on building as well as on a switch, so the account's voices are asked for only once
    // their engine is in use.
    if (isEleven) eleven.load();
  }

  async function onPickEngine(engine: settings.ReadEngine): Promise<void> {
    // Picking the current engine again would stop a sample and load the voices anew for nothing.
    if (engine === settings.getReadEngine()) return;
    // A sample of the engine being left may still sound, and its button is about to be hidden.
    stopPreview();
    settings.setReadEngine(engine);
    showEngine();
    if (engine !== 'eleven') return;
    // The switch is already stored by now. A missing key brings a note but doesn't switch back, so
    // the key can be added afterwards.
    const key = await answerOf(() => sundrel().providerKeyStatus('elevenlabs'));
    if (!key?.ok) flashStatus(t('voice.read.needKey'));
  }

  const items = ENGINES.map((value) => ({ value, name: t(`voice.read.engine.${value}`) }));
  const pick = buildLookPick(items, settings.getReadEngine(), (engine) => void onPickEngine(engine));
  showEngine();
  place.onClose(stopPreview);
  return setSection(t('voice.read.title'), setCard(voiceRow('read.engine', pick), eleven.row, ...systemRows));
}

function systemGroups(): VoiceGroup[] {
  // Browsers may load their voices late and give an empty list at first. That says nothing about
  // the stored name, so it is dropped only when there is a list.
  const listed = safeGetVoices();
  // A stored voice that no list shows could never be changed back to.
  if (listed.length > 0 && !isReadVoiceAllowed(settings.getReadVoiceName())) settings.setReadVoiceName('');
  return Object.entries(curateReadVoices(listed)).map(([group, voices]) => {
    // Chooses the language of the sample text: groups whose name starts with `ru` get the Russian
    // one, the others the English one.
    const lang = group.startsWith('ru') ? 'ru' : 'en';
    // The title key takes the group's name with its first letter raised: a group `ru` would give
    // `voice.read.groupRu`.
    return {
      titleKey: `voice.read.group${group.replace(/^./, (first) => first.toUpperCase())}`,
      voices: voices.map(({ name, lang: tag }) => ({
        value: name,
        label: lang === 'en' ? `${name} · ${tag}` : name,
        preview: (hooks) => previewReadVoice(name, lang, hooks),
      })),
    };
  });
}

function systemVoiceRow(place: SettingsPlace): HTMLElement {
  const picker = createVoicePicker(place, {
    label: t('voice.read.voice.name'),
    noChoice: t('voice.read.voiceAuto'),
    groups: systemGroups,
    emptyText: () => t('voiceread.noVoices'),
    // With nothing stored both are empty, which the picker shows as its first entry.
    chosen: () => ({ value: settings.getReadVoiceName(), name: settings.getReadVoiceName() }),
    choose: settings.setReadVoiceName,
  });
  // Fills in voices that arrive after the section was built. Removing the listener needs the very
  // same function, so `picker.refresh` is passed itself and not wrapped.
  window.speechSynthesis?.addEventListener('voiceschanged', picker.refresh);
  place.onClose(() => window.speechSynthesis?.removeEventListener('voiceschanged', picker.refresh));
  return voiceRow('read.voice', picker.control);
}

/**
 * The three variables below are shared by the picker and the refresh button: loading writes them,
 * and the picker's callbacks read them whenever it draws.
 */
function elevenVoiceRow(place: SettingsPlace) {
  const status = messageLine();
  let cached: readonly ElevenVoice[] = [];
  let isLoading = false;
  let hasFailed = false;
  const picker = createVoicePicker(place, {
    label: t('voice.read.elevenVoice.name'),
    noChoice: t('eleven.voice.default'),
    groups: () =>
      groupElevenVoicesByGender(cached).map(({ titleKey, voices }) => ({
        titleKey,
        voices: voices.map((voice) => ({
          value: voice.id,
          label: elevenLabel(voice),
          preview: (hooks) => previewElevenVoice(voice.id, hooks),
        })),
      })),
    emptyText: () => t(isLoading ? 'eleven.voice.loading' : 'voice.read.elevenEmpty'),
    // The name comes from the stored choice, not from `cached`, so the control can show it before
    // the list has loaded.
    chosen() {
      const voice = getElevenVoice();
      return voice && { value: voice.id, name: voice.name };
    },
    // The whole voice is handed on, since its name is needed later. The empty value of the first
    // entry finds none and hands on undefined, which means no choice.
    choose: (id) => setElevenVoice(cached.find((voice) => voice.id === id)),
  });

  const refresh = workButton(t('eleven.voice.refresh'), async () => {
    isLoading = true;
    status.say(t('eleven.voice.loading'));
    // Redraws before the wait, so that an open list without voices says it is loading. Voices from
    // an earlier load stay in it meanwhile.
    picker.refresh();
    const { voices, error } = await askElevenVoices();
    // All three are set before the picker is refreshed below, as it reads them. A failure empties
    // the list, and `hasFailed` makes the next showing of the tab try again.
    [cached, isLoading, hasFailed] = [voices, false, Boolean(error)];
    if (error) status.fail(error);
    else
      status.say(
        voices.length > 0 ? t('eleven.voice.count', { n: voices.length }) : t('voice.read.elevenEmpty'),
      );
    picker.refresh();
  });
  // The agent's page keeps the same choice, and the missing key may have been saved meanwhile.
  place.onShow('voice', () => (hasFailed ? refresh.click() : picker.refresh()));
  return {
    row: voiceRow('read.elevenVoice', picker.control, refresh, status.line),
    // Goes through the button, so a load started by the engine switch runs the same way as a
    // press.
    load: () => refresh.click(),
  };
}

function rateRow(): HTMLElement {
  // The slider has the limits that the setting itself is held to, so each of its positions can be
  // stored as it is.
  const range = { min: settings.READ_RATE_MIN, max: settings.READ_RATE_MAX, step: 0.1 };
  const rate = slider(range, settings.getReadRate());
  const figure = el('span', 'set-sub');
  const show = () => {
    // Shows the stored rate, not the slider's raw value, with at least one decimal: 1 appears as
    // ×1.0, or ×1,0 where the comma is used. So the rate must be stored before `show` is called.
    figure.textContent = `×${settings.getReadRate().toLocaleString(uiNumberLocale(), { minimumFractionDigits: 1 })}`;
  };
  rate.addEventListener('input', () => {
    settings.setReadRate(Number(rate.value));
    show();
  });
  show();
  return voiceRow('read.rate', figure, rate);
}
