/*
 * Measures what cutting a film costs in time and memory, and how soon a video starts to stream.
 * One generated camera clip is the source for all films: many pieces, many short pieces and a
 * reversed stretch, with a single plain encode of equal length as the baseline. The last part
 * registers the stream handler with small doubles and asks it for the first bytes of a huge and a
 * small file.
 */
import { mkdtempSync, readFileSync, rmSync, truncateSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { MediaAnswer } from '../src/main/core/device-types.ts';
import { configurePlaces } from '../src/main/services/files/index.ts';
import { run } from '../src/main/services/media/media-ffmpeg.ts';
import { libraryEncoding } from '../src/main/services/video/encoding.ts';
import { renderTimeline } from '../src/main/services/video/media-montage.ts';
import { registerStream } from '../src/main/services/video/media-stream.ts';
import { specOf } from '../src/main/services/video/montage-intake.ts';
import { dirsOf } from '../src/main/services/video/video-folders.ts';
import { makeClip, makeMedia } from '../test/clips.ts';
import { processesWith } from '../test/processes.ts';
import { figure, median } from './figure.ts';

const project = mkdtempSync(join(tmpdir(), 'varnolt-bench-'));
configurePlaces({ getEnabledRoots: () => [project] });
const d = dirsOf(join(project, 'Студия', 'Чат'));
const out = join(project, 'film.mp4');
const PIECE_SECONDS = 0.55;
const SHORT_SECONDS = 0.14;

/**
 * VmHWM is the peak resident memory of a process, given in kB by Linux. A process that has ended
 * since it was listed can't be read and counts as 0.
 */
function megabytesOf(pid: number): number {
  try {
    return Number(/VmHWM:\s*(\d+)/.exec(readFileSync(`/proc/${pid}/status`, 'utf8'))?.[1] ?? 0) / 1024;
  } catch {
    return 0;
  }
}

/** The time of the work, and the most memory that one of its ffmpeg runs took. */
async function cost(work: () => Promise<{ ok: boolean; error?: string }>) {
  let memory = 0;
  const watch = setInterval(() => {
    // Takes the largest single process, not their sum. As the kernel keeps the peak, looking four
    // times a second misses no spike, save what comes after the last look.
    memory = Math.max(memory, ...processesWith(d.video).map(megabytesOf));
  }, 250);
  const start = performance.now();
  const { ok, error } = await work().finally(() => clearInterval(watch));
  if (!ok) throw new Error(error);
  return { seconds: (performance.now() - start) / 1000, memory };
}

// As a camera writes it: a key frame every second.
const camera = { picture: 'testsrc2=s=1920x1080:r=30', sound: 'sine', seconds: 30 };
const source = makeMedia(join(d.video, 'camera.mp4'), { ...camera, more: ['-crf', '20', '-g', '30'] });
const film = (clips: object[]) =>
  cost(async () => renderTimeline(await specOf(d, { clips }, new AbortController().signal), out));
const pieces = (count: number, seconds = PIECE_SECONDS) =>
  Array.from({ length: count }, (_, i) => {
    // 7 and 50 share no factor, so fifty pieces visit each of the 50 places once, out of order: 0
    // s, 3.85 s, 7.7 s, and the ninth is back at 3.3 s. The last place ends at 27.5 s, inside the
    // 30 s source.
    const from = ((i * 7) % 50) * PIECE_SECONDS;
    return { name: 'camera.mp4', from, to: from + seconds };
  });

const { video, audio } = await libraryEncoding('film');
/**
 * The same encoding and the same 27.5 s as the film of fifty pieces, so the difference is what the
 * cutting adds.
 */
const bare = await cost(() =>
  run('ffmpeg', ['-y', '-t', `${50 * PIECE_SECONDS}`, '-i', source, ...video, ...audio, out]),
);
const fifty = await film(pieces(50));
figure('a 1080p film of 50 pieces (one plain encode)', fifty.seconds, bare.seconds, 's');
figure('its memory', fifty.memory, bare.memory, 'MB');
// Short ones, or this figure alone would take a quarter of the whole bench's time.
const [many, few] = [await film(pieces(300, SHORT_SECONDS)), await film(pieces(50, SHORT_SECONDS))];
// 42 s of film against 7 s, in pieces of equal length.
figure('memory of 300 short pieces (of 50)', many.memory, few.memory, 'MB');
const reversed = await film([{ name: 'camera.mp4', to: 20, fx: { rev: true } }]);
figure('memory of 20 s reversed (one plain encode)', reversed.memory, bare.memory, 'MB');

/**
 * Placeholders until registerStream hands over the real functions: the first comes through handle,
 * the second through the protocol double below it.
 */
let addressOf: (event: null, file: string) => { url: string } = () => ({ url: '' });
let answer: MediaAnswer = () => Response.error();
registerStream(
  { handle: (_channel, given) => (addressOf = given as never), on() {}, validateSender: () => true },
  { address: (key) => key, handle: (given) => (answer = given) },
);
async function firstRange(name: string, bytes: number): Promise<number> {
  const file = makeClip(join(d.video, name));
  // Stretches the clip with zeros to the wanted size, which on most file systems takes hardly any
  // disk space.
  truncateSync(file, bytes);
  return median(21, async () => {
    // The range is open-ended, but one chunk is read and the rest cancelled, so the figure is the
    // time to the first bytes.
    const reader = (await answer(addressOf(null, file).url, 'bytes=0-')).body?.getReader();
    await reader?.read();
    await reader?.cancel();
  });
}
figure(
  'first range of a 2 GB video (of 1 MB)',
  await firstRange('large.mp4', 2 ** 31),
  await firstRange('small.mp4', 2 ** 20),
);
rmSync(project, { recursive: true });
