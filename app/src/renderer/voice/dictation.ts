// The microphone button of every agent window. One dictation runs in the page at a time.
import { addSpoken } from '../../shared/voice/self-corrections.ts';
import { button } from '../base/buttons.ts';
import { t } from '../base/i18n.ts';
import { pressedAt } from '../base/popup.ts';
import { flashStatus } from '../base/toast.ts';
import { enterShouldSend } from '../send/enter-sends.ts';
import { inputOf, refreshSendState } from '../send/send-button.ts';
import { visitOf } from '../send/unsent-text.ts';
import { askingCardOf, focusInput } from '../windows/lookups.ts';
import {
  deliver,
  dropRetryChip,
  offerSaid,
  sendIfAsked,
  takeBack,
  whileRecognizing,
} from './dictated-text.ts';
import { startLiveCapture } from './live-capture.ts';
import { isBusy, type Mic, setPhase } from './mic-button.ts';
import { micNote } from './mic-note.ts';
import { startMicWave } from './mic-wave.ts';
import { createChunkChain, type Heard } from './recognition.ts';
import { logFailure } from './voice-log.ts';
import { closeStream, ensureMicAccess, getVoiceLang, micAudioConstraints } from './voice-settings.ts';
import './dictation.css';

const VOICE_REC_MAX_MS = 20 * 60_000;
/** People press Stop on their last word, and its sound is on its way for a moment. */
const LIVE_STOP_TAIL_MS = 600;

interface Recording {
  readonly mic: Mic;
  stop(): void;
  heard(): Promise<Heard>;
}

export function createDictation() {
  const mics = new WeakMap<HTMLElement, Mic>();
  let running: Recording | undefined;
  let preparing: Mic | undefined;

  function setupMic(col: HTMLElement): void {
    const input = inputOf(col);
    if (!input) return;
    const press = () => {
      // Enter is to send what was said, not to press this button again.
      focusInput(pressedAt(mic.button).closest('.composer-row'));
      if (isBusy(mic)) return;
      running?.stop();
      // The words that are said now are for this window.
      if (mic.phase === 'idle' && preparing?.phase !== 'preparing') void start(mic);
    };
    const mic: Mic = {
      col,
      input,
      button: button('cbtn mic', press),
      phase: 'idle',
      work: new AbortController(),
      isToBeSent: false,
    };
    // Whoever writes on after Enter, or presses Escape, wants to send it themselves.
    const holdBack = () => {
      mic.isToBeSent = false;
    };
    input.addEventListener('beforeinput', holdBack);
    col.addEventListener('keydown', ({ key }) => key === 'Escape' && holdBack());
    col.querySelector('.composer .send')?.before(mic.button);
    mics.set(col, mic);
    setPhase(mic, 'idle');
  }

  async function start(mic: Mic): Promise<void> {
    mic.work = new AbortController();
    mic.isToBeSent = false;
    const { signal } = mic.work;
    mic.visit = visitOf(mic.col);
    const onLeft = () => {
      if (running?.mic === mic) running.stop();
      else if (mic.phase === 'preparing') cancel(mic);
      // Send and Enter are for the next chat now.
      mic.col.classList.remove('awaits-words');
      refreshSendState(mic.col);
    };
    mic.visit.left.addEventListener('abort', onLeft, { signal });
    const keys = listenForKeys(mic);
    const refuse = (note: string) => {
      keys.abort();
      if (signal.aborted) return;
      setPhase(mic, 'idle');
      micNote(mic.col, note);
    };
    preparing = mic;
    setPhase(mic, 'preparing');
    // An answer that wasn't understood is said anew.
    if (mic.input.dataset.unclear !== undefined) takeBack(mic.input, '');
    delete mic.input.dataset.unclear;
    let stream: MediaStream | undefined;
    try {
      if ((await ensureMicAccess()) === 'denied') return refuse(t('voice.micDenied'));
      stream = await navigator.mediaDevices.getUserMedia({ audio: micAudioConstraints() });
      await record(mic, stream, signal, keys);
    } catch (error) {
      if (stream) closeStream(stream);
      logFailure('recording start failed', error);
      refuse(t('voice.micNoAccess'));
    }
  }

  /** From the press on: the microphone may take a while to open. */
  function listenForKeys(mic: Mic): AbortController {
    const keys = new AbortController();
    const onKey = (event: KeyboardEvent) => {
      const { key, defaultPrevented, repeat, shiftKey } = event;
      if (defaultPrevented) return;
      // What was pressed meanwhile may be gone, and the cursor with it.
      const { activeElement, body } = event.view?.document ?? document;
      const isFree = !activeElement || activeElement === body;
      if (key === 'Enter' && isFree && !repeat && enterShouldSend(shiftKey)) micSendWhenDone(mic.col);
      if (key !== 'Escape') return;
      const recording = running;
      cancel(mic);
      if (recording?.mic === mic) void offerSaid(mic, recording.heard());
    };
    // A separate window passes its keys on to this page. On the window, since a menu, a dialog or an open file takes its
    // own Escape first.
    window.addEventListener('keydown', onKey, { signal: keys.signal });
    mic.work.signal.addEventListener('abort', () => keys.abort());
    return keys;
  }

  async function record(
    mic: Mic,
    stream: MediaStream,
    signal: AbortSignal,
    keys: AbortController,
  ): Promise<void> {
    const { col, visit } = mic;
    const onText = (texts: readonly string[]) => visit?.keepSpoken((typed) => addSpoken(typed, texts));
    // Nobody is to speak for ten minutes and hear only then that the model is missing.
    const chunks = createChunkChain(getVoiceLang(), signal, onText, () => recording.stop());
    signal.addEventListener('abort', () => visit?.keepSpoken());
    const capture = await startLiveCapture(stream, chunks.add, chunks.isBusy);
    // Cancelled while the microphone was opening.
    if (signal.aborted) {
      void capture.finish();
      return closeStream(stream);
    }
    const stopWave = startMicWave(mic.button, stream);
    let tail: number | undefined;
    const recording: Recording = {
      mic,
      stop() {
        tail ??= window.setTimeout(() => void complete(), LIVE_STOP_TAIL_MS);
      },
      heard: () => capture.finish().then(chunks.done),
    };
    const stopSaying = (text: string) => () => {
      flashStatus(text);
      recording.stop();
    };
    const atCeiling = stopSaying(t('voice.maxLen', { min: VOICE_REC_MAX_MS / 60_000 }));
    const ceiling = window.setTimeout(atCeiling, VOICE_REC_MAX_MS);

    function release(): void {
      if (running === recording) running = undefined;
      signal.removeEventListener('abort', release);
      keys.abort();
      window.clearTimeout(ceiling);
      window.clearTimeout(tail);
      void capture.finish();
      stopWave();
      closeStream(stream);
    }

    async function complete(): Promise<void> {
      release();
      const heard = await whileRecognizing(mic, recording.heard());
      visit?.keepSpoken();
      if (heard && deliver(mic, heard)) sendIfAsked(mic);
    }

    running = recording;
    signal.addEventListener('abort', release);
    for (const track of stream.getTracks()) track.addEventListener('ended', stopSaying(t('voice.micLost')));
    dropRetryChip(col);
    setPhase(mic, 'recording');
  }

  function cancel(mic: Mic): void {
    mic.work.abort();
    setPhase(mic, 'idle');
  }

  function endDictation(col: HTMLElement): void {
    const mic = mics.get(col);
    if (mic) cancel(mic);
    dropRetryChip(col);
  }

  function micSendWhenDone(col: HTMLElement): boolean {
    const mic = mics.get(col);
    if (!mic || !col.classList.contains('awaits-words')) return false;
    mic.isToBeSent = true;
    mic.cardInSight = askingCardOf(col)?.dataset.permId;
    if (running?.mic === mic) running.stop();
    return true;
  }

  const micWillSend = (col: HTMLElement): boolean =>
    mics.get(col)?.isToBeSent === true && col.classList.contains('awaits-words');

  return { setupMic, endDictation, micSendWhenDone, micWillSend };
}
