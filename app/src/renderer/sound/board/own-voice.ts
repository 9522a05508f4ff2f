// The sample of the person's own voice: recorded here or taken from a file, one for each project.
import { ask } from '../../base/ask.ts';
import { button, firstPress, iconButton, named } from '../../base/buttons.ts';
import { el, icon } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { svgStopSquare } from '../../base/icons.ts';
import { pressOver } from '../../base/press-over.ts';
import { docOf } from '../../base/size-watch.ts';
import { sundrel } from '../../base/sundrel.ts';
import { mediaShows } from '../../media/media-state.ts';
import { focusKey } from '../../media-kit/keep-focus.ts';
import { mediaMenu, mediaMenuItem } from '../../media-kit/menu.ts';
import { soundTime } from '../../media-kit/sound-wav.ts';
import { studioLive } from '../../studio/studio-state.ts';
import { decodeRecorded, isUnheard } from '../../voice/recorded-sound.ts';
import { closeStream, openMicrophone } from '../../voice/voice-settings.ts';
import { lengthOf, soundTitleOf } from '../captions.ts';
import { playerOf, releasePlayer, soundLoad } from '../editor/sound-files.ts';
import { playButton } from '../play-button.ts';
import { type SoundHost, type SoundState, soundChanged, tell } from '../sound-state.ts';

/**
 * In seconds. `record` stops by itself here, and `recordLine` shows the same number.
 */
const SOUND_OWN_SEC = 30;
const FILES_OFFERED = 40;
/**
 * An object, not null, so that a load which found nothing counts as done and `soundOwnBlock`
 * doesn't ask again.
 */
const NO_SAMPLE = { file: '', duration: 0 };

declare module '../sound-state.ts' {
  interface SoundState {
    /** The microphone is being asked for. */
    ownWait?: boolean;
    /**
     * Set from the start of a recording until the recorder's stop event; `sec` is counted by a
     * timer. `stop` may be called more than once.
     */
    ownRec?: { sec: number; stop(): void } | null;
    /** Set while the sample plays. */
    ownAudio?: HTMLAudioElement | null;
  }
}

/**
 * Called before the sample is replaced, dropped or recorded anew, whether or not it is playing. It
 * doesn't repaint; that is left to the caller.
 */
export function soundOwnHush(sound: SoundState): void {
  releasePlayer(sound.ownAudio);
  sound.ownAudio = null;
}

/**
 * Started by `soundOwnBlock` while `ownVoice` is unset. A failed answer is stored as `NO_SAMPLE`
 * too: left unset, the repaint at the end would start the next load, and so on without end.
 */
async function soundOwnLoad(host: SoundHost): Promise<void> {
  const answer = await ask(() => sundrel().soundOwnVoice(host.studio.folder));
  // Painting replaces the buttons, so a press under way is let finish first.
  await pressOver(docOf(host.studio.sheet));
  // A save or another load may have filled it during the two waits; that result is kept.
  if (host.sound.ownVoice) return;
  host.sound.ownVoice = answer.ok ? answer : NO_SAMPLE;
  host.paintPanel();
}

/** From a recording or a file of the library; without a source the system's dialog asks. */
async function soundOwnSave(host: SoundHost, source: Uint8Array | string | null): Promise<void> {
  const { studio, sound } = host;
  const answer = await sundrel().soundOwnVoiceSave(studio.folder, source);
  // The studio can be closed while the dialog or the save is still going on.
  if (!studioLive(studio)) return;
  if (answer.ok) {
    soundOwnHush(sound);
    sound.ownVoice = answer;
    // A new sample is chosen for speech at once. `soundOwnDrop` takes the choice back.
    sound.speech.own = true;
  } else if (!answer.canceled) tell(host, answer.error || t('improve.failed'));
  soundChanged(host);
}

/**
 * Playing stops before the request goes out. When the request fails, the sample and the choice of
 * it stay as they were.
 */
async function soundOwnDrop(host: SoundHost): Promise<void> {
  const { studio, sound } = host;
  soundOwnHush(sound);
  const answer = await ask(() => sundrel().soundOwnVoiceDrop(studio.folder), 'improve.failed');
  if (!studioLive(studio)) return;
  if (answer.ok) {
    sound.ownVoice = NO_SAMPLE;
    sound.speech.own = false;
  }
  tell(host, answer.ok ? t('msound.ownDropped') : answer.error);
  soundChanged(host);
}

/**
 * Used by `recordRow` when it paints and by the timer in `record`, which swaps only this text each
 * second and leaves the rest of the panel alone.
 */
const recordLine = ({ ownRec }: SoundState): string =>
  ownRec
    ? t('msound.ownRecording', { now: soundTime(ownRec.sec), max: soundTime(SOUND_OWN_SEC) })
    : t('msound.ownRec', { n: SOUND_OWN_SEC });

/**
 * A press on the stop button, the time limit and a closing studio all go through `rec.stop`, so
 * the clean-up and the saving have one place, `onstop`. If the recorder can't be made or started,
 * this throws and `soundOwnRecord` closes the stream.
 */
function record(host: SoundHost, stream: MediaStream): void {
  const { studio, sound } = host;
  const recorder = new MediaRecorder(stream, { mimeType: 'audio/webm;codecs=opus' });
  const chunks: Blob[] = [];
  // Stopping an inactive recorder throws, and two of the ways to stop can fall together, hence the
  // check.
  const rec = { sec: 0, stop: () => recorder.state !== 'inactive' && recorder.stop() };
  recorder.start(1000);
  const timer = setInterval(() => {
    rec.sec += 1;
    if (rec.sec >= SOUND_OWN_SEC) rec.stop();
    else studio.sheet.querySelector('.snd-own-line')?.replaceChildren(recordLine(sound));
  }, 1000);
  // The last chunk is delivered before the stop event, so `chunks` is complete in `onstop`.
  recorder.ondataavailable = ({ data }) => chunks.push(data);
  recorder.onstop = async () => {
    // The timer, the listener and the microphone are let go before the check for a live studio, as
    // they must end in a closed one too.
    clearInterval(timer);
    studio.signal.removeEventListener('abort', rec.stop);
    closeStream(stream);
    sound.ownRec = null;
    if (!studioLive(studio)) return;
    host.paintPanel();
    const recorded = new Blob(chunks);
    // A recording that can't be decoded gives undefined and is still saved; only one that was
    // decoded and found unheard is turned down.
    const heard = await decodeRecorded(recorded).catch(() => undefined);
    // It would take the place of a good sample.
    if (heard && isUnheard(heard)) return tell(host, t('voice.notHeard'));
    await soundOwnSave(host, new Uint8Array(await recorded.arrayBuffer()));
  };
  // A closed studio has no button left that could close the microphone.
  studio.signal.addEventListener('abort', rec.stop);
  // Comes last, so that a recorder which failed to start leaves no recording in the state.
  sound.ownRec = rec;
}

async function soundOwnRecord(host: SoundHost): Promise<void> {
  const { sound } = host;
  // `ownWait` covers the time between the press and `ownRec`, when a second press would open the
  // microphone twice.
  if (sound.ownRec || sound.ownWait) return;
  sound.ownWait = true;
  const stream = await openMicrophone();
  sound.ownWait = false;
  if (!stream) return tell(host, t('msound.ownMicOff'));
  // The person may have gone elsewhere while the microphone was being asked for. Without closing
  // the stream it would stay on.
  if (!mediaShows(host.studio, 'sound')) return closeStream(stream);
  // The microphone would hear what plays.
  soundOwnHush(sound);
  sound.wave?.audio?.pause();
  try {
    record(host, stream);
  } catch {
    closeStream(stream);
    tell(host, t('msound.ownMicOff'));
  }
  host.paintPanel();
}

/** Every play starts from the beginning. */
async function soundOwnPlay(host: SoundHost, file: string): Promise<void> {
  const { sound } = host;
  const hush = () => {
    soundOwnHush(sound);
    host.paintPanel();
  };
  // The same button stops a sample that plays.
  if (sound.ownAudio) return hush();
  const loaded = await soundLoad(file);
  // Checked again after loading: another press may have started the sample by now, or the sound
  // panel may be gone.
  if (!loaded || sound.ownAudio || !mediaShows(host.studio, 'sound')) return;
  sound.ownAudio = Object.assign(playerOf(loaded), { onended: hush });
  // `play` rejects when a pause comes before it has begun; the catch keeps that from ending as an
  // unhandled rejection.
  sound.ownAudio.play().catch(() => undefined);
  host.paintPanel();
}

function soundOwnPickMenu(host: SoundHost, anchor: HTMLElement): void {
  mediaMenu(host.studio, anchor, (menu, close) => {
    // The end of the list, last item first: of 50 sounds, the 50th down to the 11th.
    const files = host.sound.items.slice(-FILES_OFFERED).reverse();
    if (files.length === 0) menu.append(mediaMenuItem(t('msound.ownPickNone'), '', false, close));
    for (const item of files) {
      const take = () => {
        close();
        void soundOwnSave(host, item.path);
      };
      menu.append(mediaMenuItem(soundTitleOf(item), lengthOf(item), false, take));
    }
  });
}

/**
 * The pressed element is handed on at once, while the event still knows it, and can serve as the
 * anchor of a menu. The dictionary key doubles as the focus key.
 */
const link = (key: string, onPress: (anchor: HTMLElement) => unknown): HTMLElement =>
  focusKey(
    button('linkbtn', ({ currentTarget }) => onPress(currentTarget as HTMLElement), t(key)),
    key,
  );

/**
 * The record and stop buttons share the focus key `record`, so the focus can pass from one to the
 * other when the panel is repainted.
 */
function recordRow(host: SoundHost): HTMLElement {
  const { ownRec } = host.sound;
  const control = ownRec
    ? named(button('snd-record is-on', firstPress(ownRec.stop), svgStopSquare()), t('msound.ownStop'))
    : named(
        button('snd-record', () => void soundOwnRecord(host), icon('mic')),
        t('msound.ownRecord'),
      );
  const or = t('msound.ownOr');
  const others = el(
    'div',
    'side-note',
    `${or} `,
    link('msound.ownFile', () => soundOwnSave(host, null)),
    ` — ${t('msound.ownTypes')}, ${or} `,
    Object.assign(
      link('msound.ownPick', (anchor) => soundOwnPickMenu(host, anchor)),
      { ariaHasPopup: 'menu' },
    ),
  );
  return el(
    'div',
    'snd-own-head',
    focusKey(control, 'record'),
    el('div', '', el('b', 'snd-own-line', recordLine(host.sound)), others),
  );
}

/**
 * The text to read aloud shows while there is no sample and during a recording. Recording again
 * leaves the old sample in the state until the new one has been saved.
 */
export function soundOwnBlock(host: SoundHost): HTMLElement {
  const { ownVoice, ownRec, ownAudio } = host.sound;
  if (!ownVoice) void soundOwnLoad(host);
  const below =
    ownVoice?.file && !ownRec
      ? el(
          'div',
          'snd-line',
          playButton('own', Boolean(ownAudio), () => soundOwnPlay(host, ownVoice.file)),
          el('span', 'cut', t('msound.ownReady', { time: soundTime(ownVoice.duration) })),
          el('span', 'snd-ok', t('msound.ownOk')),
          link('msound.ownRedo', () => soundOwnRecord(host)),
          iconButton('close', t('msound.ownDrop'), () => void soundOwnDrop(host), 'row-btn'),
        )
      : el('p', 'snd-passage', t('msound.ownReadText'));
  return el('div', 'snd-own', recordRow(host), below);
}
