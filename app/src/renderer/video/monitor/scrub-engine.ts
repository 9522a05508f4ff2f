// Feeds the scrub's player with the film's sound around the playhead. There is one for the window.
import { cutText } from '../../../shared/montage/history.ts';
import { type ScrubSource, scrubMix, scrubPlan } from '../../../shared/montage/scrub-mix.ts';
import {
  SCRUB_DSP,
  SCRUB_PROCESSOR,
  type ScrubMessage,
  scrubCore,
} from '../../../shared/video/scrub-core.ts';
import { VID_METER, vidMeterHook } from '../video-meter.ts';
import type { VideoState } from '../video-state.ts';
import { scrubPcm } from './scrub-sources.ts';

/** Chunks on either side of the playhead that the player keeps. */
const KEEP_CHUNKS = 10;
const COMPARE_MS = 300;

type Post = (message: ScrubMessage) => void;

/** The sound of one state of one montage. What was mixed for an earlier one is thrown away. */
interface Generation {
  readonly studio: string;
  readonly sig: string;
  readonly plan: readonly ScrubSource[];
  readonly sent: Set<number>;
  readonly busy: Set<number>;
}

let ready: Promise<Post> | undefined;
let current: Generation | undefined;
let comparedAt = 0;

/** Scrub and playback leave by the same way, through the meter. */
async function startEngine(): Promise<Post> {
  const graph = VID_METER.ctx ?? new AudioContext();
  const out = VID_METER.an ?? graph.destination;
  try {
    await graph.audioWorklet.addModule('scrub-worklet.js');
    const node = new AudioWorkletNode(graph, SCRUB_PROCESSOR, { numberOfInputs: 0, outputChannelCount: [1] });
    node.connect(out);
    return (message) => node.port.postMessage(message);
  } catch {
    const core = scrubCore(graph.sampleRate);
    const node = graph.createScriptProcessor(1024, 0, 1);
    node.onaudioprocess = ({ outputBuffer }) => core.fill(outputBuffer.getChannelData(0));
    node.connect(out);
    return core.msg;
  }
}

function scrubEngine(): Promise<Post> {
  vidMeterHook();
  ready ??= startEngine();
  return ready;
}

function scrubSync(post: Post, film: VideoState): Generation {
  const known = current?.studio === film.studio ? current : undefined;
  if (known && performance.now() - comparedAt <= COMPARE_MS) return known;
  comparedAt = performance.now();
  const sig = `${film.items.length} ${film.music.length} ${cutText(film)}`;
  if (known?.sig === sig) return known;
  current = { studio: film.studio, sig, plan: scrubPlan(film), sent: new Set(), busy: new Set() };
  post({ clear: true });
  return current;
}

function scrubAhead(post: Post, generation: Generation, time: number): void {
  const { plan, sent, busy } = generation;
  const here = Math.floor(time / SCRUB_DSP.chunk);
  const drop = [...sent].filter((n) => Math.abs(n - here) > KEEP_CHUNKS);
  for (const n of drop) sent.delete(n);
  if (drop.length > 0) post({ drop });
  for (const chunk of [here, here + 1, here - 1]) {
    if (chunk < 0 || sent.has(chunk) || busy.has(chunk)) continue;
    busy.add(chunk);
    scrubMix(plan, chunk, scrubPcm)
      .then((data) => {
        if (current !== generation) return;
        sent.add(chunk);
        post({ chunk, data });
      })
      // A later scrub mixes it again.
      .catch(() => {})
      .finally(() => busy.delete(chunk));
  }
}

/** Gets the sound around the playhead ready, and with `target` sounds up to there. */
export async function scrubSound(film: VideoState, target?: number): Promise<void> {
  if (film.prog.playing) return;
  const post = await scrubEngine();
  if (film.prog.playing) return;
  const generation = scrubSync(post, film);
  if (target !== undefined) post({ target });
  scrubAhead(post, generation, target ?? film.prog.T);
}

export const scrubStopAll = (): void => void ready?.then((post) => post({ target: null }));
