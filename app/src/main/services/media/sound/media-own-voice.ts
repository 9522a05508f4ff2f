// The sample of the person's own voice, one for each project. Whatever it is made from, it is stored in one format.

import { writeFileSync } from 'node:fs';
import { extname, join, resolve, sep } from 'node:path';
import { isNoSpace } from '../../../../shared/errors.ts';
import type { MediaAnswer } from '../../../../shared/media/runs.ts';
import type { OwnVoiceState } from '../../../../shared/media/sound.ts';
import { t } from '../../../core/i18n.ts';
import { isExistingFile } from '../../../core/look-up.ts';
import { whyNotSaved } from '../../../core/not-saved.ts';
import { isThere } from '../../../core/safe/index.ts';
import { statSync } from '../../../core/safe/patient-fs.ts';
import { writeDenyReason } from '../../files/index.ts';
import { CANCELED, type Desk } from '../media-desk.ts';
import { has, info, input, inWorkFolder, run, whenComplete } from '../media-ffmpeg.ts';
import { closedStudio, okStudio } from '../media-home.ts';
import { failure, MIB } from '../media-net.ts';
import { dirsOf, ownVoicePath } from './sound-folder.ts';

const MIN_SEC = 3;
const MAX_SEC = 60;
const BYTES_MAX = 40 * MIB;
const FILE_EXT = ['mp3', 'wav', 'm4a', 'flac', 'ogg', 'webm'];
/**
 * Only the first 60 seconds are kept, so a sample of 70 seconds is stored as 60. The split works
 * because no argument holds a space.
 */
const SAMPLE_FORMAT = `-t ${MAX_SEC} -vn -ac 1 -ar 44100 -c:a pcm_s16le`.split(' ');

type State = Promise<MediaAnswer<OwnVoiceState>>;

const notAudio = () => failure('main.ws.notAudio');
/**
 * A file whose length can't be read counts as 0 seconds, which is below MIN_SEC.
 */
const secondsOf = async (file: string): Promise<number> => (await info(file))?.duration ?? 0;

/**
 * No sample yet is a good answer with a length of 0, not a refusal.
 */
export async function ownVoiceState(dir: string): State {
  if (!okStudio(dir)) return closedStudio(dir);
  const file = ownVoicePath(dir);
  if (!isThere(file)) return { ok: true, file: '', duration: 0 };
  return { ok: true, file, duration: Math.round((await secondsOf(file)) * 10) / 10 };
}

/** The old sample stays until the new one has passed. */
async function convert(dir: string, from: string): State {
  const sample = ownVoicePath(dir);
  // The refusal starts as "not audio" and changes only when the conversion worked but gave too
  // little sound.
  let refusal = notAudio();
  const made = await whenComplete(sample, async (partial) => {
    // The length is measured on the converted file, so it tells what would really be stored. A
    // result of 2 seconds is refused here, before it can replace the old sample.
    const converted = await run('ffmpeg', ['-y', '-v', 'error', ...input(from), ...SAMPLE_FORMAT, partial]);
    if (!converted.ok || (await secondsOf(partial)) >= MIN_SEC) return converted;
    refusal = failure('main.msound.ownShort', { n: MIN_SEC });
    return { ok: false, error: '' };
  });
  // Trouble with writing says nothing about the source, so its own error goes out instead of the
  // refusal.
  if (made.unwritten) return { ok: false, error: made.error ?? '' };
  return made.ok ? ownVoiceState(dir) : refusal;
}

/**
 * Bytes are a recording, a string is a path in the sound folder, and anything else opens the file
 * dialog.
 */
async function fromSource(desk: Desk, dir: string, source: unknown): State {
  if (source instanceof Uint8Array) {
    if (source.length === 0 || source.length > BYTES_MAX) return notAudio();
    return inWorkFolder((folder) => {
      const recording = join(folder, 'recording.webm');
      writeFileSync(recording, source);
      return convert(dir, recording);
    });
  }
  if (typeof source === 'string') {
    // The path is resolved before its beginning is compared, so "..", which would lead out of the
    // folder, is already worked off. The separator keeps out a neighbour folder whose name merely
    // begins the same.
    const file = resolve(source);
    const isSound =
      file.startsWith(dirsOf(dir).sound + sep) && FILE_EXT.includes(extname(file).slice(1).toLowerCase());
    return isSound && isExistingFile(file) && !writeDenyReason(file) ? convert(dir, file) : notAudio();
  }
  const [chosen] =
    (await desk.chooseFiles({ name: t('main.msound.voiceFiles'), extensions: FILE_EXT }, false)) ?? [];
  if (!chosen) return CANCELED;
  return statSync(chosen).size > BYTES_MAX ? notAudio() : convert(dir, chosen);
}

export async function saveOwnVoice(desk: Desk, dir: string, source: unknown): State {
  if (!okStudio(dir)) return closedStudio(dir);
  if (!has()) return failure('main.mvideo.noFfmpeg');
  if (writeDenyReason(ownVoicePath(dir))) return closedStudio(dir);
  // As fromSource is async, even a throw from writeFileSync or statSync arrives here as a
  // rejection. A full disk is told as such; other errors read as "not audio".
  return fromSource(desk, dir, source).catch((error) =>
    isNoSpace(error) ? { ok: false, error: whyNotSaved(error) } : notAudio(),
  );
}

export async function dropOwnVoice(desk: Desk, dir: string): Promise<MediaAnswer> {
  if (!okStudio(dir)) return closedStudio(dir);
  const sample = ownVoicePath(dir);
  // Dropping a sample that isn't there succeeds, so a repeated call does no harm.
  if (!isThere(sample)) return { ok: true };
  return writeDenyReason(sample) ? closedStudio(dir) : desk.trash(sample);
}
