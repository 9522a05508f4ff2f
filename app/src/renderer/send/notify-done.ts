import { t } from '../base/i18n.ts';
import { readStored, writeStored } from '../base/stored.ts';
import { openPages } from '../base/styles.ts';

const NOTIFY_DONE = 'ui:notifyDone';

export const isNotifyDoneOn = (): boolean => readStored(NOTIFY_DONE) === '1';
export const setNotifyDone = (on: boolean): void => writeStored(NOTIFY_DONE, on ? '1' : null);

/** Announces a finished turn to a person who is in another application. */
export function notifyTurnDone(): void {
  if (!isNotifyDoneOn() || openPages().some((page) => page.hasFocus())) return;
  showDoneNotification();
  playDoneBeep();
}

// A notice never disturbs the end of a turn: both kinds swallow their failures.
function showDoneNotification(): void {
  try {
    new Notification(t('appset.notifyBanner.title'), { body: t('appset.notifyBanner.body'), silent: true });
  } catch {}
}

function playDoneBeep(): void {
  try {
    const audio = new AudioContext();
    const tone = new OscillatorNode(audio, { type: 'sine', frequency: 880 });
    tone.connect(new GainNode(audio, { gain: 0.05 })).connect(audio.destination);
    tone.addEventListener('ended', () => void audio.close().catch(() => undefined));
    tone.start();
    tone.stop(audio.currentTime + 0.15);
  } catch {}
}
