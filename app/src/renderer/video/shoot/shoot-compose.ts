// The screen with the camera in a circle. Frames come from the tracks themselves: the players of a window
// in the background deliver only a few a second.

const FPS = 30;
/** The circle's diameter and its distance from the edges, in shares of the height. */
const CIRCLE = 0.22;
const MARGIN = 0.03;

declare const MediaStreamTrackProcessor: new (of: {
  track: MediaStreamTrack;
}) => {
  readonly readable: ReadableStream<VideoFrame>;
};
declare const MediaStreamTrackGenerator: new (of: {
  kind: 'video';
}) => MediaStreamTrack & {
  readonly writable: WritableStream<VideoFrame>;
};

/** Keeps a track's newest frame. A screen may send one only when it changes. */
function newestOf(track: MediaStreamTrack, stopped: AbortSignal): () => VideoFrame | undefined {
  let newest: VideoFrame | undefined;
  const keep = (frame?: VideoFrame) => {
    newest?.close();
    newest = frame;
  };
  const sink = new WritableStream<VideoFrame>({
    write: (frame) => (stopped.aborted ? frame.close() : keep(frame)),
  });
  new MediaStreamTrackProcessor({ track }).readable.pipeTo(sink, { signal: stopped }).catch(() => {});
  stopped.addEventListener('abort', () => keep());
  return () => newest;
}

export function shootCompose(screen: MediaStreamTrack, camera: MediaStreamTrack, stopped: AbortSignal) {
  const { width = 1920, height = 1080 } = screen.getSettings();
  const [W, H] = [width - (width % 2), height - (height % 2)];
  const d = Math.round(CIRCLE * H);
  const [x, y] = [W - d - Math.round(MARGIN * H), H - d - Math.round(MARGIN * H)];
  const canvas = new OffscreenCanvas(W, H);
  const pen = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
  const circle = new Path2D();
  circle.arc(x + d / 2, y + d / 2, d / 2, 0, 2 * Math.PI);
  const track = new MediaStreamTrackGenerator({ kind: 'video' });
  const writer = track.writable.getWriter();
  const [screenFrame, cameraFrame] = [newestOf(screen, stopped), newestOf(camera, stopped)];
  const began = performance.now();

  const timer = setInterval(() => {
    const behind = screenFrame();
    const face = cameraFrame();
    if (!behind) return;
    pen.drawImage(behind, 0, 0, W, H);
    if (face) {
      const side = Math.min(face.displayWidth, face.displayHeight);
      pen.save();
      pen.clip(circle);
      pen.drawImage(
        face,
        (face.displayWidth - side) / 2,
        (face.displayHeight - side) / 2,
        side,
        side,
        x,
        y,
        d,
        d,
      );
      pen.restore();
    }
    const frame = new VideoFrame(canvas, { timestamp: Math.round(1000 * (performance.now() - began)) });
    const close = () => frame.close();
    writer.write(frame).then(close, close);
  }, 1000 / FPS);
  stopped.addEventListener('abort', () => {
    clearInterval(timer);
    track.stop();
  });
  return track;
}
