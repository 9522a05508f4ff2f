/*
 * Builds two settings rows: the choice of the microphone, and a test that shows its level as a
 * moving bar. A test lives as long as its AbortController: a second press or the closing of the
 * settings aborts it, and the abort listener puts meter, stream and button back. The device list
 * is read when the rows are built and again after a test, when names may have become available.
 */
import { button } from '../../base/buttons.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { answerOf, messageLine } from '../../base/setting-row.ts';
import type { SettingsPlace } from '../../state/settings.ts';
import { closeStream, ensureMicAccess, getMicId, micAudioConstraints, setMicId } from '../voice-settings.ts';
import { option, voiceRow } from './voice-rows.ts';

const METER_WINDOW = 512;
const METER_GAIN = 320;

/** The choice of the microphone, and its test. */
export function microphoneRows(place: SettingsPlace): HTMLElement[] {
  const select = el('select', '', option('', t('voice.mic.default')));
  select.addEventListener('change', () => setMicId(select.value));

  async function loadMics(): Promise<void> {
    const devices = await answerOf(() => navigator.mediaDevices.enumerateDevices());
    // Without an answer the select keeps the entries it has.
    if (!devices) return;
    // Filtering comes before numbering, so cameras and outputs don't count: an unnamed second
    // microphone gets the number 2 wherever it stands among the devices.
    const inputs = devices
      .filter(({ kind }) => kind === 'audioinput')
      .map(({ deviceId, label }, at) => option(deviceId, label || t('voice.mic.numbered', { n: at + 1 })));
    select.replaceChildren(option('', t('voice.mic.default')), ...inputs);
    // Replacing the options dropped the selection, so it is set again, once its option exists.
    select.value = getMicId();
  }

  void loadMics();
  // Devices tell their names only once access has been given.
  return [voiceRow('mic.device', el('label', 'field small select', select)), testRow(place, loadMics)];
}

function testRow(place: SettingsPlace, afterTest: () => Promise<void>): HTMLElement {
  const fill = el('i', '');
  const message = messageLine();
  const toggle = button('btn small', () => void press(), t('voice.mic.test'));
  let test: AbortController | undefined;
  // True from a press until the microphone has opened or been refused; `test` is already set
  // during that time.
  let isOpening = false;

  function show(isTesting: boolean): void {
    toggle.textContent = t(isTesting ? 'voice.mic.stopTest' : 'voice.mic.test');
    toggle.classList.toggle('primary', isTesting);
  }

  // Gives the note for the person if the test can't start. Undefined means that it runs, or that
  // it was stopped while opening.
  async function startMicTest(stopped: AbortSignal): Promise<string | undefined> {
    if ((await ensureMicAccess()) === 'denied') return t('voice.micDenied');
    const stream = await answerOf(() =>
      navigator.mediaDevices.getUserMedia({ audio: micAudioConstraints() }),
    );
    if (!stream) return t('voice.mic.noAccess');
    // The settings may have closed while the microphone was opening.
    if (stopped.aborted) return void closeStream(stream);
    const stopMeter = startMeter(stream, fill);
    show(true);
    // The one place where a running test is undone, whoever aborts it.
    stopped.addEventListener('abort', () => {
      stopMeter();
      closeStream(stream);
      show(false);
      void afterTest();
    });
    return undefined;
  }

  function stop(): void {
    test?.abort();
    test = undefined;
  }

  async function press(): Promise<void> {
    // Without this, a second press during the opening would find `test` set and abort a test that
    // has not yet begun to show.
    if (isOpening) return;
    if (test) return stop();
    test = new AbortController();
    isOpening = true;
    const refusal = await startMicTest(test.signal);
    isOpening = false;
    message.fail(refusal ?? '');
    // Clears `test`, so that the next press tries again instead of stopping a test that never ran.
    if (refusal) stop();
  }

  place.onClose(stop);
  return voiceRow('mic.level', el('span', 'mic-meter', fill), toggle, message.line);
}

/**
 * Draws the level once per frame until the returned function is called. The analyser is not
 * connected to the graph's destination, so the person doesn't hear themselves.
 */
function startMeter(stream: MediaStream, fill: HTMLElement): () => void {
  const graph = new AudioContext();
  const analyser = graph.createAnalyser();
  analyser.fftSize = METER_WINDOW;
  graph.createMediaStreamSource(stream).connect(analyser);
  const bytes = new Uint8Array(METER_WINDOW);
  const draw = () => {
    analyser.getByteTimeDomainData(bytes);
    // Silence is the byte 128, so samples are first brought to the range from -1 to 1. An rms of
    // 0.05 then gives 0.05 × 320 = 16%, and from about 0.31 on the bar is full.
    const rms = Math.sqrt(bytes.reduce((sum, byte) => sum + ((byte - 128) / 128) ** 2, 0) / bytes.length);
    fill.style.width = `${Math.min(100, Math.round(rms * METER_GAIN))}%`;
    frame = requestAnimationFrame(draw);
  };
  // `draw` assigns `frame` although it is declared only here; that works because its first run
  // comes with a later frame.
  let frame = requestAnimationFrame(draw);
  return () => {
    cancelAnimationFrame(frame);
    graph.close().catch(() => undefined);
    fill.style.width = '0%';
  };
}
