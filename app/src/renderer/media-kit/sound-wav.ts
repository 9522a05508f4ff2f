import { t, uiNumberLocale } from '../base/i18n.ts';

const HEADER = 44;

/** Seconds as m:ss. */
export function soundTime(seconds: number): string {
  const whole = Math.max(0, Math.round(seconds) || 0);
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`;
}

/** The length of a clip or a sound: m:ss, but "0.4 s" for one that is shorter than a second. */
export function lengthTime(seconds: number): string {
  if (!(seconds > 0 && seconds < 0.95)) return soundTime(seconds);
  const n = Math.max(0.1, seconds).toLocaleString(uiNumberLocale(), { maximumFractionDigits: 1 });
  return t('mvideo.sec', { n });
}

/** A WAV file of 16-bit samples, from channels of one length with values from −1 to 1. */
export function soundWav(channels: readonly Float32Array[], sampleRate: number): Uint8Array<ArrayBuffer> {
  const frameBytes = 2 * channels.length;
  const size = (channels[0]?.length ?? 0) * frameBytes;
  const bytes = new Uint8Array(HEADER + size);
  const view = new DataView(bytes.buffer);
  const words = { 0: 'RIFF', 8: 'WAVEfmt ', 36: 'data' };
  for (const [at, word] of Object.entries(words)) bytes.set(new TextEncoder().encode(word), Number(at));
  view.setUint32(4, HEADER - 8 + size, true);
  view.setUint32(16, 16, true);
  view.setUint16(20, 1, true);
  view.setUint16(22, channels.length, true);
  view.setUint32(24, sampleRate, true);
  view.setUint32(28, sampleRate * frameBytes, true);
  view.setUint16(32, frameBytes, true);
  view.setUint16(34, 16, true);
  view.setUint32(40, size, true);
  for (const [channel, samples] of channels.entries())
    for (let frame = 0, at = HEADER + 2 * channel; at < bytes.length; frame += 1, at += frameBytes) {
      const value = Math.max(-1, Math.min(1, samples[frame] ?? 0));
      view.setInt16(at, Math.round(value * (value < 0 ? 0x8000 : 0x7fff)), true);
    }
  return bytes;
}

export function progBytes(base64: string): Uint8Array<ArrayBuffer> {
  // Several times faster, and a song as WAV has up to a hundred megabytes.
  const { fromBase64 } = Uint8Array as { fromBase64?(text: string): Uint8Array<ArrayBuffer> };
  if (fromBase64) return fromBase64(base64);
  const text = atob(base64);
  const bytes = new Uint8Array(text.length);
  for (let index = 0; index < text.length; index++) bytes[index] = text.charCodeAt(index);
  return bytes;
}
