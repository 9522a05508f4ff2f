// Runs on the sound's own thread, and posts the microphone's blocks to the page. While the page is busy drawing an
// answer they wait for it; a processor on the page's thread would lose them. Asked for the rest, it posts a shorter
// block: the last one.
import { LIVE_BLOCK } from '../../shared/voice/chunk-cutter.ts';

declare class AudioWorkletProcessor {
  readonly port: MessagePort;
}
declare function registerProcessor(name: string, processor: typeof AudioWorkletProcessor): void;

class Blocks extends AudioWorkletProcessor {
  #block = new Float32Array(LIVE_BLOCK);
  #filled = 0;

  constructor() {
    super();
    this.port.onmessage = () => this.port.postMessage(this.#block.slice(0, this.#filled));
  }

  /** Gets 128 frames at a time, and none from a microphone that is gone. */
  process(inputs: Float32Array[][]): boolean {
    for (const sample of inputs[0]?.[0] ?? []) {
      this.#block[this.#filled++] = sample;
      if (this.#filled < LIVE_BLOCK) continue;
      this.port.postMessage(this.#block);
      this.#filled = 0;
    }
    return true;
  }
}

registerProcessor('blocks', Blocks);
