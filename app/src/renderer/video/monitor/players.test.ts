// @vitest-environment happy-dom
import { expect, onTestFinished, test, vi } from 'vitest';
import type { StudioState } from '../../studio/studio-state.ts';
import { ensureMicAccess } from '../../voice/voice-settings.ts';
import { videoHost } from '../video-section.ts';
import { makeVideo, progStill } from './players.ts';

test('the frame sought in a new file is asked for once more, however long the file took to open', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const video = makeVideo('');
  Object.defineProperties(video, {
    readyState: { value: 4 },
    duration: { value: 8 },
    seeking: { value: false },
  });
  const tell = (event: string) => video.dispatchEvent(new Event(event));
  tell('loadedmetadata');
  vi.advanceTimersByTime(5000);
  progStill(video, 3);
  const sought = video.currentTime;
  tell('seeked');
  vi.advanceTimersByTime(400);
  expect(video.currentTime).toBeGreaterThan(sought);
  const again = video.currentTime;
  tell('seeked');
  vi.advanceTimersByTime(5000);
  expect(video.currentTime).toBe(again);
});

test('the microphone hears no film', async () => {
  const stage = { isConnected: true, _owner: {} };
  const studio = { folder: '/studio', stage, view: 'docs', signal: new AbortController().signal };
  const { prog } = videoHost(studio as unknown as StudioState).film;
  prog.playing = true;
  await ensureMicAccess();
  expect(prog.playing).toBe(false);
});
