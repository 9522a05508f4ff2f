// A sound run's own work: its source uploaded, its tasks at once, their results saved with their entries.
import { basename, join } from 'node:path';
import { AUDIO_RE } from '../../../../shared/media/names.ts';
import type { RunFailure } from '../../../../shared/media/runs.ts';
import type { SongJob, SoundItemMeta, SoundJob, SoundOutcome } from '../../../../shared/media/sound.ts';
import { t } from '../../../core/i18n.ts';
import { isExistingFile } from '../../../core/look-up.ts';
import { isZip } from '../../../core/zip-entries.ts';
import { sniffAudio } from '../file-types.ts';
import type { MediaProviderKey } from '../media-account.ts';
import { has } from '../media-ffmpeg.ts';
import { readInput } from '../media-files.ts';
import type { FailedPlan, ReadyPlan } from '../media-job-files.ts';
import { failure, isHttps, type Result, STOPPED } from '../media-net.ts';
import { sellQuote } from '../media-prices.ts';
import { amKey, type MediaRouteResult, order, wsKey } from '../media-route.ts';
import { money } from '../media-util.ts';
import type { Run } from '../paid-runs.ts';
import { isTaken, NOT_SENT, onlyFetches } from '../taken-tasks.ts';
import { wsAudioOutput, wsOutputBytes, wsUpload } from '../wavespeed.ts';
import { titleFrom } from './job-fields.ts';
import { type NamedBytes, unzipAudio } from './media-audio-file.ts';
import { isVoiceJob, voiceMeta } from './media-voice.ts';
import { isSuno, normalizeSong, quoteSong, songLabel, tasksOf } from './song-jobs.ts';
import { buildSound, parseLyrics } from './song-requests.ts';
import {
  dirsOf,
  namesIn,
  ownVoicePath,
  paidSound,
  SONG_MAX_BYTES,
  type SoundDirs,
  save,
  titleOf,
} from './sound-folder.ts';
import { joinPiece, savePiece } from './splice.ts';

const SONG_WAIT_MS = 12 * 60_000;
/**
 * Caps the outputs that are downloaded, the tracks taken from a zip and the files saved.
 */
const STEMS_MAX = 6;

export interface SoundPlan extends ReadyPlan<SoundJob> {
  readonly d: SoundDirs;
  /** The file that the model is given, or empty. */
  readonly src: string;
}

type Made = SoundOutcome | RunFailure;

/**
 * An empty string means that the job needs no source. An empty ref must stay empty: joined to the
 * folder, it would become the path of the folder itself.
 */
function sourceOf(dir: string, d: SoundDirs, job: SoundJob): string {
  if (isVoiceJob(job)) return job.kind === 'speech' && job.own ? ownVoicePath(dir) : '';
  return job.kind === 'song' ? job.ref && join(d.sound, job.ref) : join(d.sound, job.song);
}

/**
 * These jobs differ in three places: they need ffmpeg, their sound is saved as a raw piece, and
 * makeSound then joins that piece to the song.
 */
const isNewWords = (job: SoundJob): job is SongJob => job.kind === 'edit' && job.mode === 'words';

export function planSound(dir: string, raw: unknown): SoundPlan | FailedPlan<SoundJob> {
  const d = dirsOf(dir);
  const job = normalizeSong(raw);
  const src = sourceOf(dir, d, job);
  // A job that is already taken skips this check, since its run only fetches and never reads the
  // source.
  if (src && !isTaken(raw) && !(AUDIO_RE.test(src) && isExistingFile(src)))
    return { job, error: t(job.kind === 'speech' ? 'main.msound.noOwnVoice' : 'main.msound.noSong') };
  // Asked before anything is ordered, because the paid piece could not be joined without ffmpeg.
  if (isNewWords(job) && !has()) return { job, error: t('main.mvideo.noFfmpeg') };
  const cost = quoteSong(job);
  return { job, d, src, cost, quote: sellQuote('sound', cost) };
}

export const keyFor = ({ job }: SoundPlan): MediaProviderKey =>
  isSuno(job) ? amKey('sound') : wsKey('sound');

/**
 * Success with an empty address means that there is nothing to upload, so the caller needs no case
 * of its own for jobs without a source.
 */
async function uploadSource({ plan, ac, tell }: Run<SoundPlan>): Promise<Result<{ url: string }>> {
  if (!plan.src) return { ok: true, url: '' };
  // Must come before the file is read: a run that only fetches may have lost its source.
  if (onlyFetches(ac)) return NOT_SENT;
  tell({ type: 'stage', stage: 'upload' });
  const bytes = readInput(plan.src, SONG_MAX_BYTES);
  // A string from readInput is a reason, not content. Any reason but "missing" is reported as not
  // being audio.
  if (typeof bytes === 'string')
    return failure(bytes === 'missing' ? 'main.msound.noSong' : 'main.ws.notAudio');
  // The type comes from the bytes, so a wrong file extension doesn't reach the upload.
  const type = sniffAudio(bytes);
  return type ? wsUpload(keyFor(plan), bytes, type, ac) : failure('main.ws.notAudio');
}

/** What tells a song without any words from others: "Instrumental · Calm, Pop". */
function soundOf({ voice, mood, genre }: SongJob): string {
  const kind = t(voice === 'none' ? 'main.msound.noWords' : 'main.msound.song');
  const chosen = [mood && t(`msound.mood.${mood}`), genre && t(`msound.style.${genre}`)].filter(Boolean);
  // With neither mood nor genre the second part is empty, and the filter keeps a lone separator
  // off the end.
  return [kind, chosen.join(', ')].filter(Boolean).join(' · ');
}

/**
 * Builds the entry that the run's variants share. Its price is that of one variant, and
 * makeVariants replaces the time at each save.
 */
function entryFor({ id, plan: { job, src, quote } }: Run<SoundPlan>): SoundItemMeta {
  const common = { at: Date.now(), price: quote.each, mode: '', source: '' } as const;
  if (isVoiceJob(job)) return { ...voiceMeta(job), ...common };
  const { kind, title, voice, male, female, style, lyrics } = job;
  const song = { kind, model: songLabel(job), voice, male, female, style, lyrics, ...common };
  if (kind === 'edit')
    return { ...song, title: title || titleOf(src), mode: job.mode, source: basename(src) };
  // Takes the first line whose first visible character isn't "[": "[Verse]\nNew words" gives "New
  // words". With no such line the title falls back to the style, then to soundOf.
  const firstLine =
    parseLyrics(lyrics)
      .clean.split('\n')
      .find((line) => /^\s*[^[\s]/.test(line)) ?? '';
  return {
    ...song,
    title: title || titleFrom(firstLine.trim() || style) || soundOf(job),
    ...(quote.count > 1 && { batch: id }),
  };
}

/** Each task's sounds are saved as it ends: a Stop, or a task or a download that fails, costs none of the others. */
async function makeVariants(run: Run<SoundPlan>, carry: () => Promise<MediaRouteResult>): Promise<Made> {
  // The tasks run side by side and share files, failures and wanted. A failed task adds to
  // failures and returns, so Promise.all still waits for the others.
  const { job, d, quote } = run.plan;
  const { count, tasks, perTask } = tasksOf(job);
  const saveMade = isNewWords(job) ? savePiece : save;
  const meta = entryFor(run);
  const nameOf = namesIn(d, onlyFetches(run.ac));
  const files: string[] = [];
  const failures: RunFailure[] = [];
  // Sounds still to be claimed, over all tasks. With count 3 and two tasks of two sounds each, the
  // fourth sound finds 0 here and is left out.
  let wanted = count;
  async function task(): Promise<void> {
    const ended = await carry();
    if (!ended.ok) return void failures.push(ended);
    // The loop below then has nothing to do, so the task still counts as whole and goes home with
    // no files.
    if (ended.outputs.length === 0) failures.push(failure('main.ws.empty'));
    const saved: string[] = [];
    let isWhole = true;
    for (const output of ended.outputs.slice(0, perTask)) {
      // Ten minutes of speech may come as a WAV.
      const got = await wsAudioOutput([output], run.ac, undefined, SONG_MAX_BYTES);
      // Checked after the download, since other tasks may have claimed the rest meanwhile. No
      // await stands between this check and the decrement, so two tasks can't claim the same
      // place.
      if (wanted === 0) break;
      if (!got.ok) {
        failures.push(got);
        // The other outputs are still saved, but the task isn't brought home.
        isWhole = false;
        continue;
      }
      wanted--;
      // Numbers follow the order of arrival: with count 3 the first sound gets 3 - 2 = 1, the last
      // 3 - 0 = 3. A single sound gets 0.
      const sound = nameOf(got, count > 1 ? count - wanted : 0);
      // The second argument, an entry that names its task, is given only when a task makes one
      // sound, so that entry and task match one to one.
      const file = await run.keep(
        () => saveMade(d, sound, { ...meta, at: Date.now() }),
        perTask === 1 ? () => ({ ...paidSound(d, sound, meta), tasks: [ended.task] }) : undefined,
      );
      if (file) saved.push(file);
      else failures.push(STOPPED);
      isWhole &&= !!file;
    }
    files.push(...saved);
    // Called after the loop, once the task's sounds are on disk. A task with a lost sound is left
    // out.
    if (isWhole) run.home([ended.task], saved);
  }
  await Promise.all(Array.from({ length: tasks }, task));
  const [file] = files;
  const [failed = failure('main.ws.empty')] = failures;
  if (!file) return failed;
  // One saved file makes the run a success. If 3 of 4 were saved, the answer is ok with three
  // files and the first failure's text, or the "empty" text when no failure was noted.
  const error = files.length < count && failed.error;
  return { ok: true, file, files, meta, paid: quote.total, ...(error && { error }) };
}

function stemLabel(name: string): string {
  // Must be tested before the vocals: "no_vocals.mp3" contains "vocal" too and would be labelled
  // as the voice. A name that fits neither, such as "drums.mp3", becomes "drums".
  if (/no.?vocal|instrument|accompan|music|backing/i.test(name)) return t('main.msound.stem.music');
  return /vocal|voice/i.test(name) ? t('main.msound.stem.vocals') : name.replace(AUDIO_RE, '');
}

/** The model answers with its tracks, or with one zip that holds them. */
async function saveStems(run: Run<SoundPlan>, outputs: readonly unknown[]): Promise<Made> {
  const { ac, keep } = run;
  const { d, src, job, quote } = run.plan;
  const nameOf = namesIn(d, onlyFetches(ac));
  const tracks: NamedBytes[] = [];
  let lost: RunFailure | undefined;
  // A failed download doesn't end the loop. The last failure is kept in lost and decides the
  // answer below.
  for (const output of outputs.slice(0, STEMS_MAX)) {
    const got = await wsOutputBytes(output, ac, undefined, SONG_MAX_BYTES);
    if (!got.ok) {
      lost = got;
      continue;
    }
    const name = isHttps(output) ? basename(new URL(output).pathname) : 'track';
    // What earlier outputs left of the six places; a zip may fill no more than that.
    const room = STEMS_MAX - tracks.length;
    tracks.push(
      ...(isZip(got.buf) ? unzipAudio(got.buf, 2 * SONG_MAX_BYTES, room) : [{ name, buf: got.buf }]),
    );
  }
  const entry = {
    kind: 'stems',
    model: songLabel(job),
    voice: '',
    source: basename(src),
    at: Date.now(),
  } as const;
  const files: string[] = [];
  for (const { name, buf } of tracks.slice(0, STEMS_MAX)) {
    const type = sniffAudio(buf);
    // Bytes that aren't known audio are passed over. If nothing else is saved, the run ends as not
    // being audio.
    if (!type) continue;
    const title = `${titleOf(src)} · ${stemLabel(name)}`;
    // The first file saved carries the whole price and the others 0, so the entries add up to the
    // quote. Counting saved files, not tracks, keeps the price when the first track is skipped.
    const price = files.length === 0 ? quote.total : 0;
    const sound = nameOf({ buf, ...type });
    const meta = { ...entry, title, price };
    const file = await keep(() => save(d, sound, meta));
    if (file) files.push(file);
    else lost = STOPPED;
  }
  const [file] = files;
  // When the end of the workspace cost one of them, the next try fetches them all.
  if (!file || lost?.stopped) return lost ?? failure('main.ws.notAudio');
  return { ok: true, file, files, paid: quote.total, ...(lost?.error && { error: lost.error }) };
}

/**
 * The order of steps matters: the body needs the upload's address, and a job that buildSound
 * refuses ends before anything is ordered.
 */
export async function makeSound(run: Run<SoundPlan>): Promise<Made> {
  const { job, cost } = run.plan;
  const source = await uploadSource(run);
  if (!source.ok) return source;
  const step = buildSound(job, source.url);
  if ('errorKey' in step) return failure(step.errorKey);

  run.tell({ type: 'stage', stage: 'make' });
  // Each call of carry orders one task, so it is given one task's share: a total of 2.4 over two
  // tasks goes in as 1.2.
  const steps = order([{ step, key: keyFor(run.plan), cost: money(cost.total / tasksOf(job).tasks) }]);
  const carry = () => run.carry(steps, SONG_WAIT_MS);
  if (job.kind === 'stems') {
    const ended = await carry();
    return ended.ok ? saveStems(run, ended.outputs) : ended;
  }
  const made = await makeVariants(run, carry);
  if (!made.ok || !isNewWords(job)) return made;
  // An agent may have named no end: the new words then run to the end of the song.
  const joined = await joinPiece(run, made.file, job.until > job.at ? job.until : Infinity, made.meta);
  // joined comes last so that its file, and its error if there is one, replace those of the raw
  // piece. The piece's own path no longer holds after joining, hence the new files list.
  return { ...made, ...joined, files: [joined.file] };
}
