/*
 * Times the voice input at three points: cutting captured sound, the wait from the last words to
 * the text in the field, and the drawing of the microphone's wave. The cutter runs here in Node.
 * The other two run in a real workspace against a double of the speech server, with the window's
 * modules bundled again and put on window.parts, which has to happen before either is measured.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { buildSync } from 'esbuild';
import type { startMicWave } from '../src/renderer/voice/mic-wave.ts';
import type { createChunkChain } from '../src/renderer/voice/recognition.ts';
import { createChunkCutter, LIVE_BLOCK } from '../src/shared/voice/chunk-cutter.ts';
import { copyApplication, startSpeechDouble } from '../test/doubles/speech-server.ts';
import { startWorkspace } from '../test/workspace.ts';
import { figure, median } from './figure.ts';

/**
 * The double holds back its answer to the tail for this long. It is also the baseline, so what a
 * figure shows beyond it is the application's own time.
 */
const ENGINE_MS = 500;
const CHUNK_SECONDS = 5;

const block = Float32Array.from({ length: LIVE_BLOCK }, (_, at) => Math.sin(at) / 5);
/**
 * One cutter takes all 2,000 blocks, so the median covers a long recording and not just a fresh
 * start.
 */
const cutter = createChunkCutter(
  48_000,
  () => undefined,
  () => false,
);
figure(
  'a block of capture',
  await median(2000, () => cutter.add(block)),
  await median(2000, () => block.slice()),
);

// The window's own modules once more in the running page, where minutes of speech can be handed over at once.
const PARTS = `
  import { deliver } from './dictated-text.ts';
  import { startMicWave } from './mic-wave.ts';
  import { createChunkChain } from './recognition.ts';
  window.parts = { createChunkChain, deliver, startMicWave };`;

/**
 * Only describes what the bundle leaves on window for the calls below; it has to agree with PARTS.
 */
interface Parts {
  createChunkChain: typeof createChunkChain;
  startMicWave: typeof startMicWave;
  deliver(mic: object, heard: object): void;
}

/**
 * Kept in memory and never written out. The folder is relative, so the bench must be started from
 * the root of the repository. Styles are emptied, since the page has its own.
 */
const { outputFiles } = buildSync({
  stdin: { contents: PARTS, resolveDir: 'app/src/renderer/voice' },
  bundle: true,
  write: false,
  loader: { '.css': 'empty' },
});
const folder = mkdtempSync(join(tmpdir(), 'varnolt-bench-'));
const [home, data] = [join(folder, 'home'), join(folder, 'data')];
const server = await startSpeechDouble(folder, data);
const workspace = await startWorkspace({ home, data, dist: copyApplication(folder) });
const { page } = workspace;
await page.locator('.mic').waitFor();
await page.evaluate(outputFiles[0]?.text ?? '');

async function tailAfter(seconds: number): Promise<number> {
  // Must come out whole, as it is the length of an array: 10 s give 2 chunks, 600 s give 120.
  const chunks = seconds / CHUNK_SECONDS;
  const phrase = 'Открой гитхаб запятая проверь тесты и скажи, что изменилось в dipsik.';
  // One answer for each chunk, in the order they are sent, and after them the slow one meant for
  // the tail.
  server.answers.push(...Array(chunks).fill(phrase), (response) =>
    setTimeout(() => response.end(JSON.stringify({ text: phrase })), ENGINE_MS),
  );
  return page.evaluate(
    async ([count, length]) => {
      const { parts } = window as unknown as { parts: Parts };
      const input = Object.assign(document.querySelector('.input') as HTMLTextAreaElement, { value: '' });
      const chain = parts.createChunkChain('ru', new AbortController().signal);
      const speech = Float32Array.from({ length }, (_, at) => Math.sin(at / 9) / 5);
      for (let chunk = 0; chunk < count; chunk += 1) chain.add(speech, 48_000, true);
      // The earlier speech is waited for before the clock starts, so only the tail is timed, with
      // all the text before it already heard.
      await chain.done();
      const start = performance.now();
      chain.add(speech, 48_000, true);
      parts.deliver({ col: input.closest('.agent-col'), input }, await chain.done());
      // Reading the height makes the browser lay out the field now, so the time of layout is
      // counted too.
      void input.offsetHeight;
      return performance.now() - start;
    },
    [chunks, 48_000 * CHUNK_SECONDS] as const,
  );
}

figure('from the tail to the text, after ten seconds', await tailAfter(10), ENGINE_MS);
figure('from the tail to the text, after ten minutes', await tailAfter(600), ENGINE_MS);

const frameMs = (withWave: boolean) =>
  page.evaluate(async (isShown) => {
    const { parts } = window as unknown as { parts: Parts };
    const graph = new AudioContext();
    // A tone sent to a stream takes the place of a microphone, and nothing is played aloud.
    const [tone, sink] = [graph.createOscillator(), graph.createMediaStreamDestination()];
    tone.connect(sink);
    tone.start();
    const times: number[] = [];
    // The first to be called in each frame; its message arrives when the frame is drawn.
    const measured = new Promise<void>((done) => {
      const onFrame = () => {
        const start = performance.now();
        const { port1, port2 } = new MessageChannel();
        // push gives the new length, so the message that brings the 120th time also ends the
        // measure.
        port1.onmessage = () => times.push(performance.now() - start) === 120 && done();
        port2.postMessage(0);
        if (times.length < 120) requestAnimationFrame(onFrame);
      };
      // Asked for before startMicWave is called, and again at the start of each frame, which keeps
      // it ahead of the wave's own callback and puts the drawing inside the measured time.
      requestAnimationFrame(onFrame);
    });
    const stop = isShown && parts.startMicWave(document.querySelector('.mic') as HTMLElement, sink.stream);
    await measured;
    if (stop) stop();
    // Index 60 of the 120 sorted times is the median.
    return times.sort((a, b) => a - b)[60] ?? 0;
  }, withWave);

figure('a frame of the wave', await frameMs(true), await frameMs(false));
await workspace.stop();
server.close();
// The retries help where a process that has just stopped still holds a file for a moment.
rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
