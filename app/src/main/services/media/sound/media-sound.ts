// The sound section of a studio, on its channels.

import { join } from 'node:path';
import { soundBridge } from '../../../../shared/channels/sound.ts';
import { AUDIO_RE, MEDIA_FOLDERS } from '../../../../shared/media/names.ts';
import type { MediaAnswer, MediaRefusal } from '../../../../shared/media/runs.ts';
import type { SoundListing, SoundOutcome } from '../../../../shared/media/sound.ts';
import { type Registry, serve } from '../../../core/serve.ts';
import type { PageEvent } from '../../providers/provider-ports.ts';
import { sniffAudio } from '../file-types.ts';
import { keepTrying } from '../keep-trying.ts';
import { trashFromLibrary } from '../library-trash.ts';
import type { Desk } from '../media-desk.ts';
import { readInput } from '../media-files.ts';
import { closedStudio, inDir, okStudio, okStudioFile } from '../media-home.ts';
import { isFailed, jobFiles } from '../media-job-files.ts';
import { sellCatalog } from '../media-prices.ts';
import { amKey, wsKey } from '../media-route.ts';
import { spendState } from '../media-spend.ts';
import { inOneLook } from '../one-look.ts';
import { createRuns, madeFiles } from '../paid-runs.ts';
import { dropOwnVoice, ownVoiceState, saveOwnVoice } from './media-own-voice.ts';
import { voiceCatalog } from './media-voice.ts';
import { catalog, songLabel, soundExtras } from './song-jobs.ts';
import { dirsOf, listSongs, SONG_MAX_BYTES, type SoundDirs, titleOf } from './sound-folder.ts';
import { importSounds, saveRecord } from './sound-imports.ts';
import { keyFor, makeSound, planSound, type SoundPlan } from './sound-run.ts';
import { showLeftPieces } from './splice.ts';

/**
 * A refusal without a text, for calls that have nothing to tell the person.
 */
const NO: MediaRefusal = { ok: false };

/**
 * Two folders count: that of the songs, and the one inside it with the own voice, so the sample
 * can be played too.
 */
const okSong = (file: unknown): file is string =>
  okStudioFile(file, AUDIO_RE, [MEDIA_FOLDERS.sound, join(MEDIA_FOLDERS.sound, MEDIA_FOLDERS.ownVoice)]);

/** A page may not open files itself: its player and waveform are made from these bytes. */
function audioOf(file: string): MediaAnswer<{ mime: string; dataBase64: string }> {
  // Both a refused path and a failed read end up as a string, so one test covers them. The type is
  // told by the bytes, not by the extension, and bytes of no known type are refused.
  const bytes = okSong(file) ? readInput(file, SONG_MAX_BYTES) : 'missing';
  const type = typeof bytes === 'string' ? null : sniffAudio(bytes);
  return type ? { ok: true, mime: type.mime, dataBase64: bytes.toString('base64') } : NO;
}

/**
 * Jobs, runs and channels share one desk and one set of job files. The job files are made first,
 * because the runs work on them.
 */
export function registerSounds<Event extends PageEvent>(registry: Registry<Event>, desk: Desk) {
  const jobs = jobFiles<SoundPlan, SoundDirs>({
    section: 'sound',
    dirsOf,
    plan: planSound,
    labelOf: songLabel,
  });
  const runs = createRuns<SoundPlan, SoundOutcome>({
    channel: soundBridge.onSoundProgress.channel,
    jobs,
    // A plan is asked for its own key, since it depends on the plan which service does the work.
    hasKey: (plan) => keyFor(plan) !== '',
    work: makeSound,
    // A run can succeed and still have something to tell, such as one variant of two that was
    // lost. The error is added only when there is one.
    outcome: (made) => ({ ...madeFiles(made), ...(made.error && { error: made.error }) }),
  });

  function listing(dir: string): MediaAnswer<SoundListing> {
    const d = okStudio(dir) && jobs.check(dir);
    if (!d) return closedStudio(dir);
    // This comes before listSongs, so pieces that are brought out now already appear in the same
    // listing.
    showLeftPieces(d);
    const { edit, stems } = soundExtras();
    return {
      ok: true,
      dir: d.sound,
      jobsDir: d.jobs,
      items: listSongs(d),
      jobs: jobs.list(dir),
      ...sellCatalog('sound', { models: catalog(), voice: voiceCatalog(), prices: { edit, stems } }),
      spend: spendState(),
      key: Boolean(wsKey() || amKey()),
    };
  }

  // Makes sure of the folders before the work. When that fails, the refusal comes from the job
  // files, which can tell why, for example that the project's folder is gone.
  function withFolders<Answer>(dir: string, work: (d: SoundDirs) => Answer): Answer | MediaRefusal {
    const d = okStudio(dir) && jobs.ensure(dir);
    return d ? work(d) : jobs.refusal(dir);
  }

  serve(registry, soundBridge, {
    soundList: (_event, dir) => inOneLook(() => listing(dir)),
    soundAudio: (_event, file) => audioOf(file),
    // A quote only plans the job, with the same planSound that a run uses, so the price shown and
    // the price paid have one source.
    soundQuote(_event, dir, job) {
      if (!okStudio(dir)) return NO;
      const plan = planSound(dir, job);
      return isFailed(plan)
        ? { ok: false, error: plan.error }
        : { ok: true, ...plan.quote, spend: spendState() };
    },
    soundRun: runs.run,
    soundStop: (_event, id) => runs.stop(id),
    async soundSaveRecord(_event, dir, wav, title, untilSaved) {
      if (!(wav instanceof Uint8Array)) return NO;
      // Each try goes through withFolders again, so a folder that couldn't be made at first can be
      // made later.
      const write = () => withFolders(dir, (d) => saveRecord(d, wav, title));
      const answer = write();
      if (answer.ok || untilSaved !== true) return answer;
      // A failed try gives false, which means "try again". If the tries end without success, the
      // first refusal is the answer.
      const saved = await keepTrying(() => {
        const again = write();
        return again.ok && again;
      });
      return saved ?? answer;
    },
    // A page may set only these two states; the others come from the run itself.
    soundJobMark: (_event, dir, jobPath, status) =>
      okStudio(dir) && ['canceled', 'applied'].includes(status) && jobs.close(dir, jobPath, { status })
        ? { ok: true }
        : NO,
    soundImport: (_event, dir, paths, name) => withFolders(dir, (d) => importSounds(desk, d, paths, name)),
    soundSaveAs: (_event, file) => (okSong(file) ? desk.saveCopy(file, titleOf(file)) : NO),
    // okSong also accepts the sample of the own voice, so the check of the folder narrows it to
    // the songs. The sample has its own channel for that.
    soundTrash: (_event, dir, file) =>
      okStudio(dir) && okSong(file) && inDir(file, dirsOf(dir).sound)
        ? trashFromLibrary(desk, dir, file)
        : NO,
    soundOwnVoice: (_event, dir) => ownVoiceState(dir),
    soundOwnVoiceSave: (_event, dir, source) => saveOwnVoice(desk, dir, source),
    soundOwnVoiceDrop: (_event, dir) => dropOwnVoice(desk, dir),
  });
  // What the rest of the app needs from here: a way to stop all runs, and a job put into words.
  return { abortAll: runs.abortAll, orderInWords: jobs.inWords };
}
