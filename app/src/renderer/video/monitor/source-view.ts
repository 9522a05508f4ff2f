// One video of the bin by itself, unedited, in a plain player.
import type { VideoFile } from '../../../shared/montage/record.ts';
import { button } from '../../base/buttons.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { vtlPaintTools, vtlSrcBar } from '../../timeline/index.ts';
import type { VideoHost } from '../video-state.ts';
import { copyMade, noPictureText, progBlob, whenRoom } from './addresses.ts';
import { showsNothing } from './layer.ts';
import { makeVideo, unload } from './players.ts';

/**
 * Keeps one video element per film and exchanges its file. `videoPlayer` notes the wanted path,
 * empties the element and sets the address once `progBlob` has it. From there the events lead:
 * loaded metadata or an error starts `look`, which shows or hides the note and changes over to a
 * copy if there is one. `player.path` is the mark that both check after waiting, so an answer for
 * an earlier file is dropped. `sourceRow` holds the way back to the film.
 */
interface SourcePlayer {
  readonly stage: HTMLElement;
  readonly video: HTMLVideoElement;
  path: string;
  /** Where it stood, for when a move into another window loads it anew. */
  t: number;
  /**
   * What `whenRoom` returned last; it is handed back at the next call.
   */
  askAgain?: number;
}

declare module '../video-state.ts' {
  interface VideoState {
    player?: SourcePlayer;
  }
}

function makePlayer(host: VideoHost): SourcePlayer {
  const video = Object.assign(makeVideo('vid-source'), { controls: true, preload: 'metadata' });
  const note = el('span', 'vid-no-preview', t('mvideo.prog.noPreview'));
  const player: SourcePlayer = { stage: el('div', 'stage', video, note), video, path: '', t: 0 };
  note.hidden = true;
  for (const event of ['play', 'pause']) video.addEventListener(event, () => vtlPaintTools(host));
  // While the player's own buttons or bar have the focus, no key reaches the timeline, and an arrow jumps far.
  for (const event of ['click', 'play', 'pause', 'volumechange', 'lostpointercapture'])
    video.addEventListener(event, () => {
      if (!video.matches(':focus-visible')) video.blur();
    });
  video.addEventListener('timeupdate', () => {
    // While a file is loaded anew the time reads 0, and without this check the remembered place
    // would be lost before `loadedmetadata` can use it.
    if (video.readyState >= video.HAVE_METADATA) player.t = video.currentTime;
  });
  const look = async () => {
    const { path } = player;
    note.hidden = !showsNothing(video);
    // The picture shows and no copy is known for this path, so there is nothing to change.
    if (note.hidden && !host.film.copies?.has(path)) return;
    const made = copyMade(host.film, path);
    note.textContent = noPictureText(host.film, path);
    // The note has its text by now, so there is something to read during the wait.
    await made;
    const url = await progBlob(host.film, path, 'video');
    if (player.path !== path) return;
    // Setting the same address would load the video again and start it over.
    if (video.src !== url) video.src = url;
    else note.textContent = noPictureText(host.film, path);
    player.askAgain = whenRoom(host.film, path, () => host.live() && look(), player.askAgain);
  };
  video.addEventListener('emptied', () => note.toggleAttribute('hidden', true));
  video.addEventListener('error', look);
  video.addEventListener('loadedmetadata', () => {
    void look();
    if (player.t) video.currentTime = player.t;
  });
  return player;
}

/** The same element for every paint, so that none sends the video back to its start. */
export function videoPlayer(host: VideoHost, { path }: VideoFile): HTMLElement {
  host.film.player ??= makePlayer(host);
  const { player } = host.film;
  // The path alone is not enough: a player in error is loaded anew, also for the same file.
  if (player.path === path && !player.video.error) return player.stage;
  // Emptied at once, so that the earlier video doesn't stay in view until the new address arrives.
  unload(player.video);
  // A place left over from the earlier file would be sought in the new one.
  Object.assign(player, { path, t: 0 });
  void progBlob(host.film, path, 'video').then((url) => {
    if (url && player.path === path) player.video.src = url;
  });
  return player.stage;
}

export function sourceRow(host: VideoHost, item: VideoFile): HTMLElement {
  const back = () => {
    host.film.source = false;
    host.videoPaint();
  };
  // A film without clips has nothing to show, so there is no way back to it.
  const toProgram =
    host.film.cut.clips.length > 0 ? button('btn small', back, t('mvideo.prog.toProgram')) : '';
  return el('div', 'vid-source-row', toProgram, vtlSrcBar(host, item));
}
