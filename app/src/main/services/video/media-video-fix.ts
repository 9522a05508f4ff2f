// Free repairs made on this computer: a steadier, cleaner copy of a clip or a sound, and the pauses in it.
import { basename, join } from 'node:path';
import { type Repaired, videoBridge } from '../../../shared/channels/video.ts';
import { AUDIO_RE } from '../../../shared/media/names.ts';
import { printed } from '../../../shared/video/numbers.ts';
import { FIX_MODES, type FixMode, VIDEO_RE } from '../../../shared/video/video-library.ts';
import { isExistingFile } from '../../core/look-up.ts';
import { type Registry, serve } from '../../core/serve.ts';
import type { PageHandle } from '../../core/shell-types.ts';
import { writeDenyReason } from '../files/index.ts';
import {
  type FfResult,
  ffmpeg,
  has,
  hasFilter,
  info,
  input,
  inWorkFolder,
  PLAIN_FRAMES,
  run,
  sweepLeftovers,
  write,
} from '../media/media-ffmpeg.ts';
import { okStudio } from '../media/media-home.ts';
import { entryOf, readIndex, setEntry } from '../media/media-index.ts';
import { failure } from '../media/media-net.ts';
import { num } from '../media/media-util.ts';
import { AAC, FAST_START, libraryEncoding } from './encoding.ts';
import { ffFailure, shareTeller, stoppable } from './progress.ts';
import { fileIn, NO, newName, type Studios, stemOf, type VideoDirs } from './video-folders.ts';
import { enter, readEntries, titleOf } from './video-index.ts';
import { soundIndexOf } from './video-listing.ts';

/** H.264 takes even sizes only, and the stabiliser ends the program at a picture with transparency. */
const ENCODABLE = `${PLAIN_FRAMES},crop=trunc(iw/2)*2:trunc(ih/2)*2,format=yuv420p`;
/** The copy takes its source's place on a timeline, so it also begins as late. */
const SAME_TIMES = '-copyts';
/**
 * There is no `?` after the map, so ffmpeg fails on a file without sound instead of writing a
 * silent copy. The high-pass takes away rumble below 70 Hz before the noise reduction, which
 * tracks the noise floor as it changes.
 */
const CLEAN_SOUND = ['-map', '0:a:0', '-af', 'highpass=f=70,afftdn=nf=-25:tn=1'];

/** What a long work answers to: the person's Stop, and the window, which shows how far it is. */
interface Work {
  readonly stop: AbortSignal;
  /**
   * Takes the done part of the whole work, from 0 to 1, across all its runs.
   */
  readonly tell: (share: number) => void;
}

/** One of so many runs through a file of this length. It takes what it takes, for as long as it moves. */
const watched = ({ stop, tell }: Work, length: number, run = 0, runs = 1) => ({
  stop,
  // At second 5 of a 10 second file, the second of two runs tells (1 + 0.5) / 2 = 0.75. A length
  // under 1, such as the 0 of a file whose length is unknown, counts as 1, so nothing is divided
  // by zero, and the share can't pass 1.
  onTime: (second: number) => tell((run + Math.min(1, second / Math.max(length, 1))) / runs),
});

/**
 * Voice changes the sound and keeps the picture where it can; the other modes filter the picture
 * and encode it anew. Denoising takes one run. Steadying takes two when both vidstab filters are
 * there, otherwise one run of the simpler `deshake`.
 */
async function repair(mode: FixMode, src: string, out: string, length: number, work: Work) {
  const { video } = await libraryEncoding('fix');
  if (mode === 'voice') {
    const clean = (picture: readonly string[]) => {
      // The picture is optional here, the sound is not.
      const streams = ['-map', '0:v:0?', ...picture, ...CLEAN_SOUND];
      const args = [SAME_TIMES, ...input(src), ...streams, ...AAC, ...FAST_START];
      return write(args, out, watched(work, length));
    };
    // Copying is quick and loses nothing, so it is tried first. A Stop must not start the second,
    // slow attempt, so a stopped run is answered as it is.
    const copied = await clean(['-c:v', 'copy']);
    // An MP4 doesn't hold every camera's picture as it is.
    return copied.ok || copied.stopped ? copied : clean(['-vf', ENCODABLE, ...video]);
  }
  // `motion.trf` is a bare name, so both runs need this same folder as their working directory. It
  // also keeps two clips that are steadied at once from writing over each other's motion data.
  return inWorkFolder(async (cwd) => {
    // Analysis and transform both go through this, so the second run sees frames of the same size
    // and number as those the motion was measured on.
    const filtered = (filters: string) => [SAME_TIMES, ...input(src), '-vf', `${ENCODABLE},${filters}`];
    const encode = (filters: string, ...part: [run: number, runs: number] | []) =>
      write([...filtered(filters), ...video, ...AAC, ...FAST_START], out, {
        ...watched(work, length, ...part),
        cwd,
      });
    if (mode === 'denoise') return encode('hqdn3d=4:3:6:4.5');
    if (!(await hasFilter('vidstabdetect')) || !(await hasFilter('vidstabtransform')))
      return encode('deshake=rx=32:ry=32');
    // This run writes no video: its only result is the motion file that the next run reads.
    const analysis = [
      ...filtered('vidstabdetect=shakiness=6:accuracy=15:result=motion.trf'),
      '-f',
      'null',
      '-',
    ];
    // Run 0 of 2 moves the progress from 0 to 0.5, and the encoding below goes on from there to 1.
    const analysed = await ffmpeg(['-v', 'error', ...analysis], { ...watched(work, length, 0, 2), cwd });
    return analysed.ok
      ? encode('vidstabtransform=input=motion.trf:smoothing=20:optzoom=1,unsharp=5:5:0.6:3:3:0.3', 1, 2)
      : analysed;
  });
}

/**
 * A stop keeps its own answer; every other failure gets the same general text.
 */
const notMade = (made: FfResult): Repaired =>
  made.stopped ? ffFailure(made) : failure('main.mstudio.saveFail');

/**
 * A repair is made once for each source name and mode: an indexed copy whose file is still there
 * is answered at once with `again`. A copy that was deleted doesn't count, so it is made anew.
 */
async function fixClip(d: VideoDirs, src: string, mode: FixMode, work: Work): Promise<Repaired> {
  const fixOf = basename(src);
  for (const [name, entry] of readEntries(d))
    if (entry.fixOf === fixOf && entry.fix === mode && fileIn(d.video, name, VIDEO_RE))
      return { ok: true, name: basename(name), again: true };
  const facts = await info(src);
  if (!facts) return failure('main.mvideo.noVideo');
  // Refused before any run, since the voice filters can't work without a sound stream.
  if (mode === 'voice' && !facts.audio) return failure('main.mvideo.fixNoAudio');
  const out = newName(d);
  const made = out ? await repair(mode, src, out, facts.duration, work) : NO;
  if (!made.ok) return notMade(made);
  // Entered only after the file was written, so a failed or stopped repair leaves no entry that
  // the search above would find.
  enter(d, out, { kind: 'fix', fix: mode, fixOf, title: titleOf(src), duration: facts.duration });
  return { ok: true, name: basename(out) };
}

/**
 * Here the file name alone tells whether the work was done, without the index. A source that
 * already ends in `-clean.wav` keeps its name, so cleaning it again finds the existing file and
 * makes no second copy.
 */
async function cleanSound(d: VideoDirs, src: string, work: Work): Promise<Repaired> {
  const name = /-clean\.wav$/i.test(src) ? basename(src) : `${stemOf(src)}-clean.wav`;
  const out = join(d.sound, name);
  if (isExistingFile(out)) return { ok: true, name, again: true };
  sweepLeftovers(d.sound);
  const args = [...input(src), ...CLEAN_SOUND, '-c:a', 'pcm_s16le'];
  // Needed only for the progress, so a length that can't be read doesn't stop the cleaning.
  const length = (await info(src))?.duration ?? 0;
  const made = writeDenyReason(out) ? NO : await write(args, out, watched(work, length));
  if (!made.ok) return notMade(made);
  // The copy inherits what the index says of its source, with a new time and a link back. A source
  // without an entry gives a copy without one.
  const entry = entryOf(readIndex<object>(soundIndexOf(d)), basename(src));
  if (entry) setEntry(soundIndexOf(d), name, { ...entry, fixOf: basename(src), at: Date.now() });
  return { ok: true, name };
}

/** The pauses that ffmpeg printed for a search from second `from`; one still open ends at `to`, when that is set. */
export function pausesIn(report: string, from: number, to: number): [start: number, end: number][] {
  // Example: with `from` 20, a start at 1.5 and an end at 3 give [21.5, 23].
  const pauses: [number, number][] = [];
  let open: number | undefined;
  // A pause at the very start is printed as 2.26757e-05.
  for (const [, edge, value] of report.matchAll(/lavfi\.silence_(start|end)=(-?[\d.]+(?:e[-+]?\d+)?)/g)) {
    // ffmpeg counts from where the search began, so `from` is added back. A start slightly below
    // zero counts as zero.
    const second = from + Math.max(0, Number(value));
    // An end without a start before it is passed over.
    if (edge === 'end' && open !== undefined) pauses.push([open, second]);
    open = edge === 'start' ? second : undefined;
  }
  // With `to` at 0 the end of the file isn't known here, so a pause still open there is left out.
  return open !== undefined && to ? [...pauses, [open, to]] : pauses;
}

async function findPauses(file: string, from: number, to: number) {
  // Standing before the input, these make ffmpeg jump to the place instead of decoding up to it.
  // From 10 to 25 becomes a start at 10 and a length of 15; `to` at 0 means up to the file's end.
  const part = ['-ss', printed(from, 6), ...(to ? ['-t', printed(to - from, 6)] : [])];
  // A pause is at least half a second below -35 dB. `file=-` prints the marks to stdout, where
  // `pausesIn` gets them, apart from ffmpeg's own messages.
  const search = ['-map', '0:a:0', '-af', 'silencedetect=noise=-35dB:d=0.5,ametadata=mode=print:file=-'];
  const { stdout } = await run('ffmpeg', [
    '-v',
    'error',
    ...part,
    ...input(file),
    ...search,
    '-f',
    'null',
    '-',
  ]);
  return stdout === undefined
    ? failure('main.mvideo.fixNoAudio')
    : ({ ok: true, list: pausesIn(stdout, from, to) } as const);
}

/** `runs`: what the window can stop. */
export function registerFixes<Event extends { readonly sender: PageHandle }>(
  registry: Registry<Event>,
  studios: Studios,
  runs: Map<string, AbortController>,
): void {
  // Keys of the repairs under way. A clip's key includes the mode, so two different repairs of one
  // clip may run side by side, but not the same one twice.
  const running = new Set<string>();

  async function once(
    key: string,
    { sender }: Event,
    id: string,
    work: (work: Work) => Promise<Repaired>,
  ): Promise<Repaired> {
    // Nothing is awaited between this check and the `add`, so two quick requests can't both pass.
    if (running.has(key)) return { ok: false, busy: true };
    running.add(key);
    // The key is freed however the work ends; otherwise the file would stay busy until the next
    // start.
    return stoppable(runs, id, (stop) => work({ stop, tell: shareTeller(sender, id) }))
      .catch(() => failure('main.mstudio.saveFail'))
      .finally(() => running.delete(key));
  }

  /** Hands `work` the studio's file of that name. `missing` is the text for one that isn't there. */
  function withFile<Answer>(
    dir: string,
    where: 'video' | 'sound',
    name: string,
    missing: string,
    work: (d: VideoDirs, file: string) => Answer,
  ) {
    // Checked at run time too, because the values come from the window. The cheap checks come
    // first, and the studio's folders are asked for only when ffmpeg is there.
    if (!okStudio(dir) || typeof name !== 'string') return NO;
    if (!has()) return failure('main.mvideo.noFfmpeg');
    const d = studios.ensure(dir);
    if (!d) return studios.refusal(dir);
    const file = fileIn(d[where], name, where === 'video' ? VIDEO_RE : AUDIO_RE);
    return file ? work(d, file) : failure(missing);
  }

  serve(registry, videoBridge, {
    videoFix: (event, dir, name, mode, id) =>
      FIX_MODES.includes(mode)
        ? withFile(dir, 'video', name, 'main.mvideo.noVideo', (d, src) =>
            once(`${src}|${mode}`, event, id, (work) => fixClip(d, src, mode, work)),
          )
        : NO,
    videoCleanSound: (event, dir, name, id) =>
      withFile(dir, 'sound', name, 'main.mvideo.fixNoAudio', (d, src) =>
        once(src, event, id, (work) => cleanSound(d, src, work)),
      ),
    // A negative start becomes 0. An end that isn't after the start becomes 0 as well, which means
    // the rest of the file: from 5 to 3 searches from 5 on.
    videoSilences(_event, dir, where, name, from, to) {
      if (where !== 'video' && where !== 'sound') return NO;
      const start = Math.max(0, num(from));
      return withFile(dir, where, name, 'main.mvideo.noVideo', (_d, file) =>
        findPauses(file, start, num(to) > start ? num(to) : 0),
      );
    },
  });
}
