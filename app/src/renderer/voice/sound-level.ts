import { rmsOf } from '../../shared/voice/samples.ts';

const SILENT_DB = -55;
const FULL_DB = -12;

/** How loud it is now, from 0 to 1 and linear in dB. `data` is as long as the analyser's window. */
export function soundLevel(analyser: AnalyserNode, data: Float32Array<ArrayBuffer>): number {
  analyser.getFloatTimeDomainData(data);
  const decibels = 20 * Math.log10(rmsOf(data) + 1e-9);
  return Math.min(1, Math.max(0, (decibels - SILENT_DB) / (FULL_DB - SILENT_DB)));
}
