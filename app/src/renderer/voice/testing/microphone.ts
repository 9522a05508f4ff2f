import { vi } from 'vitest';

/** Gives the page a microphone that hears something at once, until `vi.unstubAllGlobals`. Answers what opens it. */
export function stubMicrophone(track = { stop() {} }) {
  const getUserMedia = vi.fn(async () => ({ getTracks: () => [track], getAudioTracks: () => [track] }));
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia } });
  vi.stubGlobal('MediaStreamTrackProcessor', function processor() {
    return { readable: new ReadableStream({ start: (sounds) => sounds.enqueue({ close() {} }) }) };
  });
  return getUserMedia;
}
