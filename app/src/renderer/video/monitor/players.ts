// The page's own players follow the monitor's clock: they run by themselves and are corrected to it.
import { el } from '../../base/el.ts';

/** A seek under the hand gets this long to finish before the next one replaces it. */
const HAND_SEEK_MS = 400;
const CONFIRM_MS = 300;
const SYNC_PAUSE_MS = 1000;
/** How far off a player may be when it starts, and while it runs. */
const START_SLACK = 0.05;
const DRIFT = 0.25;
/** A player that is started at its file's end begins again at 0. */
const END_MARGIN = 0.02;

/** The second that each player was last held on, and when it was last sought. */
const held = new WeakMap<HTMLMediaElement, number>();
const soughtAt = new WeakMap<HTMLMediaElement, number>();

const sinceSeek = (player: HTMLMediaElement) => performance.now() - (soughtAt.get(player) ?? -Infinity);

function seek(player: HTMLMediaElement, second: number): void {
  soughtAt.set(player, performance.now());
  player.currentTime = second;
}

/**
 * Of two frames that come hard on each other the browser may never draw the second, and a paused player
 * draws no further one. So after such a pair the last frame is asked for once more.
 */
function confirmLastFrame(video: HTMLVideoElement): void {
  let frameAt = -Infinity;
  let timer = 0;
  const again = () => {
    if (held.has(video) && video.paused && !video.seeking) video.currentTime += 0.0001;
  };
  video.addEventListener('seeked', () => {
    window.clearTimeout(timer);
    if (performance.now() - frameAt < CONFIRM_MS) timer = window.setTimeout(again, CONFIRM_MS);
    frameAt = performance.now();
  });
  // A new file's first frame may come long after this, right before the one that was sought.
  video.addEventListener('loadedmetadata', () => {
    frameAt = Infinity;
  });
}

/** Its frames may be drawn into a canvas. */
export function makeVideo(className: string): HTMLVideoElement {
  const video = Object.assign(el('video', className), {
    crossOrigin: 'anonymous',
    playsInline: true,
    preload: 'auto',
  });
  // A new file, and a move into another window, start at 0.
  video.addEventListener('loadedmetadata', () => held.delete(video));
  confirmLastFrame(video);
  return video;
}

export function unload(player: HTMLMediaElement): void {
  player.removeAttribute('src');
  player.load();
}

/**
 * Holds a player on a second. While a seek is under way no other starts, or a fast hand would never see a
 * frame: the caller asks again at `seeked`. `patient` waits however long that takes.
 */
export function progStill(player: HTMLMediaElement, second: number, patient = false): void {
  if (!player.paused) player.pause();
  if (player.readyState < player.HAVE_METADATA || held.get(player) === second) return;
  if (player.seeking && (patient || sinceSeek(player) < HAND_SEEK_MS)) return;
  held.set(player, second);
  // A hair past the second, so that rounding doesn't show the frame before.
  seek(player, Math.min(second + 0.001, player.duration - END_MARGIN));
}

/** Lets a player run through `second`. After a `jump` of the clock it is corrected at once. */
export function progSync(player: HTMLMediaElement, second: number, jump = false): void {
  if (player.readyState < player.HAVE_METADATA || player.error) return;
  const left = player.duration - second;
  // A file that was saved anew may be shorter than its clip: then its last frame stands.
  if (left < -DRIFT && !player.ended) progStill(player, second);
  if (left <= END_MARGIN || (player.ended && left < DRIFT)) return;
  held.delete(player);
  const off = Math.abs(player.currentTime - second);
  if (player.paused) {
    if (off > START_SLACK) seek(player, second);
    player.play().catch(() => {});
    return;
  }
  const isSteady = !player.seeking && player.readyState >= player.HAVE_FUTURE_DATA;
  if (jump ? off > 2 * START_SLACK : isSteady && off >= DRIFT && sinceSeek(player) >= SYNC_PAUSE_MS)
    seek(player, second);
}
