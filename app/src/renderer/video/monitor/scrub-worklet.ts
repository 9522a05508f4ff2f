// The scrub's player on the sound's own thread.
import { SCRUB_PROCESSOR, scrubCore } from '../../../shared/video/scrub-core.ts';

/**
 * Runs `scrubCore` as an audio worklet: what the page posts goes to the core through the port, and
 * `process` has the core fill the first channel of the first output.
 */
declare const sampleRate: number;
declare const AudioWorkletProcessor: new () => { readonly port: MessagePort };
declare function registerProcessor(name: string, processor: typeof AudioWorkletProcessor): void;

class Scrub extends AudioWorkletProcessor {
  readonly #core = scrubCore(sampleRate);

  constructor() {
    super();
    this.port.onmessage = ({ data }) => this.#core.msg(data);
  }

  process(_inputs: Float32Array[][], outputs: Float32Array[][]): boolean {
    const out = outputs[0]?.[0];
    if (out) this.#core.fill(out);
    // True keeps the processor alive, though no input feeds it.
    return true;
  }
}

registerProcessor(SCRUB_PROCESSOR, Scrub);
