// Records the microphone onto the voice lane, at the playhead or behind the voices that lie there.
import { clockTime } from '../../shared/clock.ts';
import { cutFreeFrom } from '../../shared/montage/layout.ts';
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import { soundWav } from '../media-kit/sound-wav.ts';
import { mediaWarn } from '../media-kit/warn.ts';
import { projectBaseName } from '../state/projects.ts';
import { decodeRecorded, isUnheard } from '../voice/recorded-sound.ts';
import { closeStream, openMicrophone } from '../voice/voice-settings.ts';
import { vtlPut } from './actions.ts';
import type { TimelineHost } from './host.ts';
import { repaint, say } from './view.ts';

const VTL_REC_MAX = 300;
const FAILED = 'mvideo.tl.recFail';

/** A recording's place in the film, and the seconds that passed until the film ran along. */
interface Place {
  readonly at: number;
  readonly lead?: number | undefined;
}

/** The recording is saved among the studio's sounds even when the studio was closed meanwhile. */
async function vtlRecSave(
  host: TimelineHost,
  recorded: Blob,
  { at, lead = 0 }: Place,
  drop: () => void,
): Promise<void> {
  const sound = await decodeRecorded(recorded);
  const title = t('mvideo.tl.recTitle', { at: clockTime(new Date()) });
  const wav = soundWav([sound.getChannelData(0)], sound.sampleRate);
  const save = (untilSaved: boolean) => sundrel().soundSaveRecord(host.film.studio, wav, title, untilSaved);
  let answer = await save(false);
  if (!answer.ok) {
    const warning = mediaWarn(host.studio, `${t('mvideo.tl.recWaits')} ${answer.error ?? ''}`);
    answer = await save(true);
    warning.remove();
  }
  if (!answer.ok) return say(host, FAILED);
  drop();
  if (isUnheard(sound)) mediaWarn(host.studio, t('voice.notHeard'));
  await host.videoReload();
  const { film } = host;
  film.fitNext = true;
  // What was said to a picture stands there. Who spoke mostly without the film keeps every word.
  const from = lead < sound.duration / 2 ? lead : 0;
  const free = cutFreeFrom(film, film.cut.voice, at, sound.duration - from);
  const spoken = { kind: 'audio', name: projectBaseName(answer.file), from };
  // The studio may be closed by now, or the lane locked.
  if (!host.live() || !vtlPut(host, spoken, 'a1', free)) mediaWarn(host.studio, t('mvideo.tl.recKept'));
}

/** Writes the pieces down as they come: what a crash cuts off is found among the sounds at the next start. */
function onDisk(studio: string) {
  let done: Promise<unknown> = Promise.resolve();
  const opened = sundrel().videoRecOpen(studio);
  const act = (work: (token: string) => Promise<unknown>) => {
    const inTurn = async () => {
      const answer = await opened;
      return answer.ok && work(answer.token);
    };
    done = done.then(inTurn).catch(() => undefined);
  };
  return {
    add: (piece: Blob) =>
      act(async (token) => sundrel().videoRecChunk(token, new Uint8Array(await piece.arrayBuffer()))),
    drop: () => act((token) => sundrel().videoRecDrop(token)),
  };
}

function record(host: TimelineHost, stream: MediaStream): void {
  const { film, studio } = host;
  const recorder = new MediaRecorder(stream, { mimeType: 'audio/webm;codecs=opus' });
  const pieces: Blob[] = [];
  const copy = onDisk(film.studio);
  const rec = { sec: 0, at: film.prog.T, stop: () => recorder.state === 'recording' && recorder.stop() };
  recorder.start(1000);
  const began = performance.now();
  let place: Place | undefined;
  /** The film began to run since the last look, maybe from another second than at which it stood. */
  const placeOf = (T: number, passed: number): Place => {
    const at = T >= rec.at && T < rec.at + 2 ? rec.at : Math.max(0, T - 1);
    return { at, lead: Math.max(0, passed - (T - at)) };
  };
  const timer = setInterval(() => {
    const passed = (performance.now() - began) / 1000;
    rec.sec = Math.round(passed);
    if (film.prog.playing) place ??= placeOf(film.prog.T, passed);
    if (rec.sec >= VTL_REC_MAX) rec.stop();
    else repaint(host);
  }, 1000);
  recorder.addEventListener('dataavailable', ({ data }) => {
    pieces.push(data);
    copy.add(data);
  });
  recorder.addEventListener('stop', () => {
    clearInterval(timer);
    closeStream(stream);
    studio.signal.removeEventListener('abort', rec.stop);
    film.rec = null;
    repaint(host);
    const recorded = new Blob(pieces, { type: 'audio/webm' });
    vtlRecSave(host, recorded, place ?? rec, copy.drop).catch(() => say(host, FAILED));
  });
  // A closed studio has no button left that could stop it.
  studio.signal.addEventListener('abort', rec.stop);
  film.rec = rec;
  repaint(host);
}

export async function vtlRecord(host: TimelineHost): Promise<void> {
  const { film } = host;
  if (film.rec || film.shoot || film.recWait) return;
  film.recWait = true;
  const stream = await openMicrophone();
  film.recWait = false;
  if (!stream) return say(host, 'msound.ownMicOff');
  if (!host.live()) return closeStream(stream);
  host.progPause();
  try {
    record(host, stream);
  } catch {
    closeStream(stream);
    say(host, FAILED);
  }
}
