import { createChunkCutter, LIVE_BLOCK, type OnSegment } from '../../shared/voice/chunk-cutter.ts';
import { SAMPLE_RATE } from '../../shared/voice/samples.ts';

/** Without silence around a chunk the engine drops its first and last word. */
const LIVE_PAD_MS = 200;

/** In seconds. With the usual few milliseconds a busy computer loses pieces of words. */
const LIVE_RESERVE = 0.1;

/**
 * Hands the microphone's sound over in chunks, at the device's own rate. `finish` hands over the rest, also the blocks
 * that still wait for a busy page.
 */
export async function startLiveCapture(stream: MediaStream, onSegment: OnSegment, engineBusy: () => boolean) {
  const graph = new AudioContext({ latencyHint: LIVE_RESERVE });
  const close = () => void graph.close().catch(() => undefined);
  try {
    await graph.audioWorklet.addModule('capture-worklet.js');
    const cutter = createChunkCutter(graph.sampleRate, onSegment, engineBusy);
    const blocks = new AudioWorkletNode(graph, 'blocks', { channelCount: 1, channelCountMode: 'explicit' });
    const ended = new Promise<void>((resolve) => {
      blocks.port.onmessage = ({ data }) => {
        cutter.add(data);
        if (data.length === LIVE_BLOCK) return;
        blocks.port.onmessage = null;
        cutter.cut();
        close();
        resolve();
      };
    });
    // It gets sound only while it leads to the output, where it writes silence.
    graph.createMediaStreamSource(stream).connect(blocks).connect(graph.destination);
    return {
      finish(): Promise<void> {
        blocks.port.postMessage('rest');
        return ended;
      },
    };
  } catch (error) {
    close();
    throw error;
  }
}

async function to16kMono(buffer: AudioBuffer): Promise<Float32Array> {
  const length = Math.max(1, Math.ceil((buffer.length * SAMPLE_RATE) / buffer.sampleRate));
  const graph = new OfflineAudioContext(1, length, SAMPLE_RATE);
  const source = new AudioBufferSourceNode(graph, { buffer });
  source.connect(graph.destination);
  source.start();
  return (await graph.startRendering()).getChannelData(0);
}

export async function liveTo16k(samples: Float32Array<ArrayBuffer>, rate: number): Promise<Float32Array> {
  const pad = Math.round((rate * LIVE_PAD_MS) / 1000);
  const buffer = new AudioBuffer({ length: samples.length + 2 * pad, sampleRate: rate });
  buffer.copyToChannel(samples, 0, pad);
  return to16kMono(buffer);
}
