// Records the camera, the screen or both. Every second goes to disk at once: a failure midway loses nothing.
import { ask } from '../../base/ask.ts';
import { t } from '../../base/i18n.ts';
import { sundrel } from '../../base/sundrel.ts';
import { flashDismiss, flashStatus } from '../../base/toast.ts';
import { mediaMenu, mediaMenuItem } from '../../media-kit/menu.ts';
import { soundTime } from '../../media-kit/sound-wav.ts';
import { vtlPaintTools, vtlRecord } from '../../timeline/index.ts';
import { closeStream, openMicrophone } from '../../voice/voice-settings.ts';
import type { VideoHost } from '../video-state.ts';
import { shootCompose } from './shoot-compose.ts';
import { vtlShootSave } from './shoot-save.ts';
import { type ShootMode, type ShootRecord, shootLive, shootStill } from './shoot-views.ts';

const SHOOT_MAX = 1800;
const SHOOT_MODES = ['voice', 'camera', 'screen', 'both'] as const;
/** H.264 first: the system encodes it in hardware, while VP9 falls behind a large screen. */
const FORMATS = [';codecs=h264,opus', ';codecs=vp9,opus', ';codecs=vp8,opus'].map(
  (codecs) => `video/webm${codecs}`,
);
const BITS_PER_SECOND = 12e6;
const REFUSAL_MS = 20_000;
const FIRST_FRAME_MS = 60_000;

/** A recording before it runs. Aborting `devices` closes everything that was opened for it. */
interface Capture {
  readonly mode: ShootMode;
  readonly devices: AbortController;
  readonly picture: MediaStreamTrack;
  /** The tracks whose end ends it. */
  readonly vital: readonly MediaStreamTrack[];
  readonly mr: MediaRecorder;
}

function closedWith(closing: AbortSignal, stream: MediaStream | null): MediaStream | null {
  if (stream) closing.addEventListener('abort', () => closeStream(stream));
  return stream;
}

const OPEN = {
  async camera() {
    // A camera that opens is used, whatever the system answered.
    await sundrel().videoCamAccess();
    const video = { width: { ideal: 1920 }, height: { ideal: 1080 }, frameRate: { ideal: 30 } };
    return navigator.mediaDevices.getUserMedia({ video });
  },
  screen: async () =>
    navigator.mediaDevices.getDisplayMedia({
      video: { frameRate: { ideal: 30 }, displaySurface: 'monitor' },
      audio: false,
    }),
};

async function openPicture(what: 'camera' | 'screen', closing: AbortSignal) {
  const track = closedWith(closing, await OPEN[what]().catch(() => null))?.getVideoTracks()[0];
  if (track) return track;
  flashDismiss(
    t(what === 'camera' ? 'mvideo.shoot.camOff' : 'mvideo.shoot.screenOff'),
    REFUSAL_MS,
    t('docs.dismiss'),
  );
  void sundrel().videoOpenPrivacy(what);
  return undefined;
}

async function capture(mode: ShootMode, devices: AbortController): Promise<Capture | undefined> {
  const { signal } = devices;
  const camera = mode === 'screen' ? undefined : await openPicture('camera', signal);
  if (mode !== 'screen' && !camera) return undefined;
  const main = mode === 'camera' ? camera : await openPicture('screen', signal);
  if (!main) return undefined;
  // Without a microphone the recording is silent.
  const sound = closedWith(signal, await openMicrophone())?.getAudioTracks() ?? [];
  const picture = mode === 'both' && camera ? shootCompose(main, camera, signal) : main;
  const mr = new MediaRecorder(new MediaStream([picture, ...sound]), {
    mimeType: FORMATS.find((format) => MediaRecorder.isTypeSupported(format)) ?? 'video/webm',
    videoBitsPerSecond: BITS_PER_SECOND,
  });
  return { mode, devices, picture, vital: [picture, main], mr };
}

/** One piece at a time, in order. What was written stays when the disk takes no more. */
function deliver(rec: ShootRecord, piece: Blob): void {
  if (piece.size === 0) return;
  rec.size += piece.size;
  rec.sent = rec.sent
    .then(async () => sundrel().videoRecChunk(rec.token, new Uint8Array(await piece.arrayBuffer())))
    .catch(() => false)
    .then((isWritten) => (isWritten ? undefined : rec.stop()));
}

/**
 * A recorder that is stopped before its first frame is encoded hands over nothing, and on a busy computer
 * that frame takes seconds. The answer stops the recorder as soon as it has one.
 */
function stopperOf(mr: MediaRecorder): () => void {
  const started = new Promise((resolve) => mr.addEventListener('start', resolve));
  const end = () => void (mr.state !== 'inactive' && mr.stop());
  return () => {
    void started.then(end);
    setTimeout(end, FIRST_FRAME_MS);
  };
}

function record(host: VideoHost, { mode, devices, picture, vital, mr }: Capture, token: string): void {
  const { film } = host;
  const stopRecorder = stopperOf(mr);
  let ended: number | undefined;
  const stop = () => {
    ended ??= performance.now();
    stopRecorder();
  };
  const { view, video, label } = shootLive(new MediaStream([picture]), stop);
  const copy = mode !== 'screen' && /h264|avc1/i.test(mr.mimeType);
  const rec = { mode, at: film.prog.T, view, token, copy, sec: 0, size: 0, sent: Promise.resolve(), stop };
  mr.start(1000);
  const began = performance.now();
  // By the clock: a busy page skips ticks, and the file is cut to this length.
  const elapsed = () => Math.min(SHOOT_MAX, Math.floor(((ended ?? performance.now()) - began) / 1000));
  const timer = setInterval(() => {
    if (elapsed() === rec.sec) return;
    rec.sec = elapsed();
    if (rec.sec === SHOOT_MAX) return stop();
    label.textContent = `${t('mvideo.shoot.on')} · ${soundTime(rec.sec)}`;
    vtlPaintTools(host);
  }, 250);
  for (const track of vital) track.addEventListener('ended', stop);
  // A screen keeps the system's own stop control. A camera would have none once the studio is closed.
  if (mode === 'camera') host.studio.signal.addEventListener('abort', stop, { signal: devices.signal });
  mr.addEventListener('dataavailable', ({ data }) => deliver(rec, data));
  mr.addEventListener('stop', () => {
    clearInterval(timer);
    rec.sec = elapsed();
    void sundrel().videoShootAwake(false);
    const still = shootStill(video);
    devices.abort();
    film.shoot = null;
    void vtlShootSave(host, rec, still);
  });
  film.shoot = rec;
  void sundrel().videoShootAwake(true);
  host.videoPaint();
}

/** False when no recording came of it. */
async function start(host: VideoHost, mode: ShootMode, devices: AbortController): Promise<boolean> {
  const captured = await capture(mode, devices);
  if (!captured || !host.live()) return false;
  const file = await ask(() => sundrel().videoRecOpen(host.film.studio), 'mvideo.tl.recFail');
  if (!file.ok) flashStatus(file.error, host.studio.sheet);
  if (!file.ok || !host.live()) return false;
  host.progPause();
  record(host, captured, file.token);
  return true;
}

async function vtlShoot(host: VideoHost, mode: ShootMode): Promise<void> {
  const { film } = host;
  if (film.rec || film.shoot || film.recWait) return;
  film.recWait = true;
  const devices = new AbortController();
  const isRunning = await start(host, mode, devices).catch(() =>
    flashStatus(t('mvideo.tl.recFail'), host.studio.sheet),
  );
  if (!isRunning) devices.abort();
  film.recWait = false;
}

export function vtlShootMenu(host: VideoHost, anchor: HTMLElement): void {
  mediaMenu(host.studio, anchor, (menu, close) => {
    for (const mode of SHOOT_MODES) {
      const pick = () => {
        close();
        void (mode === 'voice' ? vtlRecord(host) : vtlShoot(host, mode));
      };
      menu.append(mediaMenuItem(t(`mvideo.shoot.${mode}`), t(`mvideo.shoot.${mode}Hint`), false, pick));
    }
  });
}
