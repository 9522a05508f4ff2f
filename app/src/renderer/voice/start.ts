import { sundrel } from '../base/sundrel.ts';
import { offer } from '../state/calls/index.ts';
import type { VoiceCalls } from '../state/calls/voice.ts';
import { addAgentSection, addSettingsTab } from '../state/settings.ts';
import { createDictation } from './dictation.ts';
import { endReading, followReading, speakAnswer, stopAllSpeech, stopReading } from './read-aloud.ts';

/** Before the first agent window is drawn: each gets its microphone button. */
export function startVoice(): void {
  const speak: VoiceCalls['speakAnswer'] = (...answer) => void speakAnswer(...answer);
  offer({ ...createDictation(), speakAnswer: speak, followReading, stopReading, endReading });
  sundrel().onMenuFixWord((selection) => {
    void import('./fix-word.ts').then(({ openFixFromMenu }) => openFixFromMenu(selection));
  });
  addSettingsTab('voice', async (place) =>
    (await import('./settings/voice-tab.ts')).buildSettingsVoiceTab(place),
  );
  addAgentSection('eleven', async () =>
    (await import('./settings/eleven-section.ts')).buildElevenVoiceSection(),
  );
  window.addEventListener('pagehide', stopAllSpeech);
  // The system takes seconds to list its voices, and begins only when it is asked.
  requestIdleCallback(() => window.speechSynthesis?.getVoices());
}
