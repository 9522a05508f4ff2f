// A recording goes to disk piece by piece while it is made, and becomes an MP4 of the library after Stop.
// The raw file is deleted only when that MP4 is there.
import { randomBytes } from 'node:crypto';
import { basename, dirname } from 'node:path';
import { type RecordingSaved, videoBridge } from '../../../shared/channels/video.ts';
import { messageOf } from '../../../shared/errors.ts';
import { textOf } from '../../../shared/values.ts';
import { orElse } from '../../core/attempt.ts';
import type { Devices } from '../../core/device-types.ts';
import { diskReader } from '../../core/disk-reader.ts';
import { t } from '../../core/i18n.ts';
import { warn } from '../../core/log.ts';
import { whyNotSaved } from '../../core/not-saved.ts';
import { closeSync, openSync, rmSync, statSync } from '../../core/safe/patient-fs.ts';
import { type Registry, serve } from '../../core/serve.ts';
import type { Page, PageHandle } from '../../core/shell-types.ts';
import { writeDenyReason } from '../files/index.ts';
import { keepTrying } from '../media/keep-trying.ts';
import { has, info, input, whenComplete, write } from '../media/media-ffmpeg.ts';
import { listFiles } from '../media/media-files.ts';
import { okStudio } from '../media/media-home.ts';
import { failure } from '../media/media-net.ts';
import { pictureJpeg } from '../media/media-picture.ts';
import { saveCutOffVoice } from '../media/sound/sound-imports.ts';
import { AAC, FAST_START, libraryEncoding } from './encoding.ts';
import { shareTeller } from './progress.ts';
import { NO, newName, type Studios, type VideoDirs } from './video-folders.ts';
import { enter } from './video-index.ts';

const REC_MAX_BYTES = 8 * 2 ** 30;
const SILENCE_MS = 30 * 60_000;
/** As `newName` makes it: a WebM of the person's own is left alone. */
const RAW_NAME = /^\d{8}-\d{6}-[0-9a-f]{4}\.webm$/;
/** A recording under way, of another workspace in the same project, grows every second. */
const STILL_MS = 5000;

export interface RecorderEvent {
  readonly sender: PageHandle & Pick<Page, 'setBackgroundThrottling'>;
}

interface Recording {
  readonly file: string;
  bytes: number;
  /** Whether all the pieces so far are on disk. */
  written: Promise<boolean>;
  /** Why one is not, in words for the person. */
  why?: string;
}

function append(recording: Recording, piece: Uint8Array): Promise<boolean> {
  recording.bytes += piece.length;
  const fits = recording.bytes <= REC_MAX_BYTES;
  const onDisk = async () => !!(await diskReader(dirname(recording.file)).append(recording.file, piece));
  recording.written = recording.written
    .then((whole) => whole && fits && onDisk())
    .catch((error) => {
      recording.why = whyNotSaved(error);
      return false;
    });
  return recording.written;
}

/** `length` is what the window's counter showed, or 0. A full disk is waited for. */
async function convert(
  raw: string,
  file: string,
  length: number,
  copy: boolean,
  tell: (share: number) => void,
  onWait?: () => void,
) {
  const options = { ms: SILENCE_MS, onTime: (seconds: number) => length && tell(seconds / length) };
  const pass = async (picture: readonly string[]) => {
    const cut = length ? ['-t', String(length)] : [];
    const args = [...input(raw), ...picture, ...cut, ...AAC, ...FAST_START];
    // Of a camera that gave only a frame or two, ffmpeg makes an MP4 that shows none, and calls that a success.
    const make = () =>
      whenComplete(file, async (partial) => {
        const written = await write(args, partial, options);
        return written.ok ? { ok: !!(await pictureJpeg(partial, 16, 0)) } : written;
      });
    const made = await keepTrying(
      () => make().then((result) => !result.unwritten && result),
      undefined,
      onWait,
    );
    return made?.ok === true;
  };
  if (copy && (await pass(['-c:v', 'copy']))) return true;
  // A screen sends a frame only when it changes: a still ending must be filled up.
  const hold = length ? `,tpad=stop_mode=clone:stop_duration=${length}` : '';
  const { video } = await libraryEncoding('recording');
  return pass([
    '-vf',
    // A single frame lasts no time, and only with one behind it does `fps` pass it on.
    `tpad=stop_mode=clone:stop=1,fps=30:start_time=0:eof_action=pass,scale=trunc(iw/2)*2:trunc(ih/2)*2${hold}`,
    ...video,
  ]);
}

async function saveFound(d: VideoDirs, raw: string, onWait: () => void): Promise<void> {
  const file = newName(d);
  if (!file || writeDenyReason(raw)) return;
  const isVoice = (await info(raw))?.video === false;
  if (isVoice) {
    if (!(await saveCutOffVoice(d.sound, raw))) return;
  } else if (statSync(raw).size > 0) {
    if (!(await convert(raw, file, 0, false, () => {}, onWait))) return;
    enter(d, file, { kind: 'shoot', title: t('main.mvideo.recFound') });
  }
  rmSync(raw);
}

export function registerRecording<Event extends RecorderEvent>(
  registry: Registry<Event>,
  studios: Studios,
  devices: Devices,
) {
  const recs = new Map<string, Recording>();
  /** The raw files that this run has made, or has tried to save. */
  const known = new Set<string>();
  /** What the person reads of those that a crash cut off, until their clips are there. */
  const found = new Map<string, string>();
  serve(registry, videoBridge, {
    videoCamAccess: () => devices.mediaAccess('camera').catch(() => 'granted' as const),
    videoOpenPrivacy: (_event, what) =>
      devices.openPrivacy(what === 'mic' ? 'microphone' : what === 'screen' ? what : 'camera'),
    // The screen with the camera is drawn on a timer, which must keep its pace behind the captured windows.
    videoShootAwake({ sender }, on) {
      sender.setBackgroundThrottling(on !== true);
      return true;
    },
    videoRecOpen(_event, dir) {
      const d = studios.ensure(dir);
      if (!d) return okStudio(dir) ? studios.refusal(dir) : NO;
      const file = newName(d, 'webm');
      try {
        closeSync(openSync(file, 'wx'));
      } catch {
        return failure('main.mstudio.saveFail');
      }
      known.add(file);
      const token = randomBytes(8).toString('hex');
      recs.set(token, { file, bytes: 0, written: Promise.resolve(true) });
      return { ok: true, token };
    },
    videoRecChunk(_event, token, bytes) {
      const recording = recs.get(token);
      return !!recording && bytes instanceof Uint8Array && append(recording, bytes);
    },
    async videoRecDrop(_event, token) {
      const recording = recs.get(token);
      if (!recording) return false;
      recs.delete(token);
      await recording.written;
      return orElse(() => rmSync(recording.file) === undefined, false);
    },
    async videoSaveRecord({ sender }, dir, token, title, sec, id, copy): Promise<RecordingSaved> {
      const recording = recs.get(token);
      if (!recording || !okStudio(dir)) return NO;
      recs.delete(token);
      await recording.written;
      const raw = recording.file;
      const dropRaw = () => orElse(() => rmSync(raw), undefined);
      if (orElse(() => statSync(raw).size, undefined) === 0) {
        dropRaw();
        return recording.why ? { ok: false, error: recording.why } : NO;
      }

      const d = has() && studios.ensure(dir);
      const file = d && newName(d);
      const length = typeof sec === 'number' && sec > 0 && sec <= 3600 ? Math.ceil(sec) : 0;
      const tell = typeof id === 'string' ? shareTeller(sender, id) : () => {};
      const onWait = () => {
        if (!sender.isDestroyed())
          sender.send(videoBridge.onVideoProgress.channel, { id, type: 'waits', for: 'disk' });
      };
      if (!d || !file || !(await convert(raw, file, length, copy === true, tell, onWait)))
        return { ...failure('main.mvideo.recKept', { file: basename(raw) }), kept: raw };
      enter(d, file, { kind: 'shoot', title: textOf(title).slice(0, 80) });
      dropRaw();
      return { ok: true, file };
    },
  });

  return {
    /** Makes clips of the recordings that a crash or a quit cut off. True while one is too fresh to tell. */
    saveCutOff(d: VideoDirs): boolean {
      const raw = has() ? listFiles(d.video, RAW_NAME).filter(({ path }) => !known.has(path)) : [];
      const still = raw.filter(({ mtimeMs }) => Math.abs(Date.now() - mtimeMs) >= STILL_MS);
      const title = t('main.mvideo.recFound');
      for (const { path } of still) {
        known.add(path);
        found.set(path, title);
        saveFound(d, path, () => found.set(path, `${title} · ${t('mstudio.waits.disk')}`))
          .catch((error) => warn('[video] a recording stays raw:', messageOf(error)))
          .finally(() => found.delete(path));
      }
      return still.length < raw.length;
    },
    coming: (d: VideoDirs): string[] =>
      [...found].flatMap(([path, words]) => (dirname(path) === d.video ? words : [])),
  };
}
