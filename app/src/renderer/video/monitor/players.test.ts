// @vitest-environment happy-dom
import { expect, onTestFinished, test, vi } from 'vitest';
import { clip, filmOf } from '../../../shared/montage/testing/film.ts';
import type { StudioState } from '../../studio/studio-state.ts';
import { ensureMicAccess } from '../../voice/voice-settings.ts';
import { videoHost } from '../video-section.ts';
import type { VideoHost } from '../video-state.ts';
import { copiesAhead } from './copies-ahead.ts';
import { layerLoad, makeLayer } from './layer.ts';
import { makeVideo, progStill } from './players.ts';

test('the frame sought in a new file is asked for once more, however long the file took to open', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const video = makeVideo('');
  // The player's state is pinned and its events are sent by hand, so only the timers and the seeks
  // are under test.
  Object.defineProperties(video, {
    readyState: { value: 4 },
    duration: { value: 8 },
    seeking: { value: false },
  });
  const tell = (event: string) => video.dispatchEvent(new Event(event));
  tell('loadedmetadata');
  // The wait lies between the file's head and the first seek. A time limit counted from
  // loadedmetadata would have run out by now.
  vi.advanceTimersByTime(5000);
  progStill(video, 3);
  const sought = video.currentTime;
  tell('seeked');
  vi.advanceTimersByTime(400);
  // The repeated request shows as a slightly later currentTime.
  expect(video.currentTime).toBeGreaterThan(sought);
  const again = video.currentTime;
  tell('seeked');
  vi.advanceTimersByTime(5000);
  // The second seeked must not set off a third request, or the player would go on seeking for
  // ever.
  expect(video.currentTime).toBe(again);
});

test('a clip for whose copy the disk had no room says so, and appears once there is some', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const clip = { name: 'a.mov', path: '/a.mov', image: false };
  // Taken in order: the first request lacks 80 MB, the second gets the copy.
  const answers = [
    { ok: false, lacking: 80 * 2 ** 20 },
    { ok: true, url: 'vnt:copy' },
  ];
  const videoCopy = vi.fn(async () => answers.shift());
  Object.assign(window, { sundrel: { videoUrl: async () => ({ ok: true, url: 'vnt:phone' }), videoCopy } });
  // `layer` is declared further down. That works because nothing calls this before makeLayer has
  // returned.
  const progShow = () => void layerLoad(host, layer, clip);
  const host = { film: { items: [clip] }, live: () => true, progShow } as unknown as VideoHost;
  const layer = makeLayer(host, '');
  // A player that knows the file's head and has no picture of it.
  Object.defineProperties(layer.video, {
    HAVE_METADATA: { value: 1 },
    readyState: { value: 1 },
    videoWidth: { value: 0 },
  });
  progShow();
  await vi.advanceTimersByTimeAsync(0);
  // The first draw only asked for the address. By this one it is set, so the layer can tell that
  // the player has no picture and ask for a copy.
  progShow();
  await vi.advanceTimersByTimeAsync(5000);
  expect([layer.note.hidden, layer.note.textContent]).toEqual([false, expect.stringContaining('Free 80 ')]);
  // Draws in the meantime don't ask again, because the layer remembers the file it waits for.
  expect(videoCopy).toHaveBeenCalledOnce();
  await vi.advanceTimersByTimeAsync(60_000);
  // The later request comes from a timer, with no draw by hand, and the copy replaces the first
  // address in the player.
  expect([layer.video.src, videoCopy.mock.calls.length]).toEqual(['vnt:copy', 2]);
});

test('a copy for which nobody waits yet is asked for as such, also where the player could show the video', async () => {
  const videoCopy = vi.fn(async () => ({ ok: false }));
  const videoUrl = async () => ({ ok: true, url: 'vnt:camcorder', badly: true });
  // The address is granted but marked `badly`, and that alone has to bring about the request for a
  // copy.
  Object.assign(window, { sundrel: { videoUrl, videoCopy } });
  const film = filmOf({ clips: [clip('A', 4)] });
  const host = { film, live: () => true } as unknown as VideoHost;
  Object.assign(film, { progEl: { main: makeLayer(host, '') } });
  await copiesAhead(host);
  // The whole list of calls is compared, so a second request for the same file would fail too.
  expect(videoCopy.mock.calls).toEqual([['/v/long.mp4', true]]);
});

test('the microphone hears no film', async () => {
  const stage = { isConnected: true, _owner: {} };
  const studio = { folder: '/studio', stage, view: 'docs', signal: new AbortController().signal };
  const { prog } = videoHost(studio as unknown as StudioState).film;
  // Only the flag is set; there is no playback object and no frame loop behind it.
  prog.playing = true;
  // It is handed no host, so it has to find the playing film by itself.
  await ensureMicAccess();
  expect(prog.playing).toBe(false);
});
