// The Video section as the Media view sees it, and the one place where its modules are joined.
import '../look/studio-kit.css';
import './video.css';
import { cutTrimHistory } from '../../shared/montage/history.ts';
import { mediaPaintHead, mediaShow } from '../media/media-view.ts';
import type { MediaSection } from '../media/section-table.ts';
import { type StudioState, studioLive } from '../studio/studio-state.ts';
import { videoAiSync, videoPaintTimeline } from '../timeline/index.ts';
import { onMicOpening } from '../voice/voice-settings.ts';
import { videoHeadPick, videoHeadRefresh } from './bin/film-tabs.ts';
import { videoPosterLoad } from './bin/pictures.ts';
import { videoSavePrefs } from './cut-file.ts';
import { videoWhyKept } from './kept-files.ts';
import { progTexts } from './monitor/captions.ts';
import { progPause, progPlay, progSeek, progShow } from './monitor/playback.ts';
import { progSilence } from './monitor/program.ts';
import { progScrub, progTwoUpOff, vtlEdgeLook, vtlShuttle } from './monitor/scrub.ts';
import { scrubSound } from './monitor/scrub-engine.ts';
import { videoImport, videoWireDrop } from './runs/import.ts';
import { videoExportSource, videoMontage } from './runs/render.ts';
import { othersOn } from './shared-film.ts';
import { vtlShootMenu } from './shoot/shoot.ts';
import { videoLeaveSource } from './source-clip.ts';
import { catchWords } from './typed-words.ts';
import { videoPaintMain } from './video-middle.ts';
import { videoPaintPanel } from './video-panel.ts';
import { noteFilm, videoReload } from './video-reload.ts';
import {
  videoPaintSide,
  videoPickLayer,
  videoSide,
  videoSideApply,
  videoSideFollow,
  videoSideLeave,
  videoSideSwitch,
} from './video-side.ts';
import { videoArrange, videoTlFit } from './video-split.ts';
import { type VideoHost, videoLabel, videoParts, videoState } from './video-state.ts';

/**
 * Both a window that is merely shown again and one whose montage was edited end up here, the
 * second through `showFilm`, so a pane added to the full repaint belongs in this function.
 */
function paintAll(host: VideoHost): void {
  videoPaintMain(host);
  videoPaintTimeline(host);
  host.videoPaintPanel();
}

/**
 * Seeks to the time where the playhead already stands, because after an edit another clip may lie
 * under the same time. It goes through the wrapped `host.progSeek`, so the Properties are checked
 * again as well once the playhead has rested.
 */
function showFilm(host: VideoHost): void {
  host.progSeek(host.film.prog.T);
  paintAll(host);
  videoHeadRefresh(host);
}

/** What follows every edit of the montage. */
function videoCutChanged(host: VideoHost): void {
  host.progPause();
  cutTrimHistory(host.film);
  videoSavePrefs(host.film);
  // Trimming and storing happen once, on the film of the window that made the edit, while the
  // picture is renewed in every window that `windows()` lists, this one included.
  host.windows().forEach(showFilm);
  noteFilm(host);
  videoAiSync(host);
}

/**
 * Runs once per studio, through `videoHost`. A second run would register a second microphone
 * listener and split the section's modules between two records.
 */
function makeHost(studio: StudioState): VideoHost {
  const film = videoState(studio);
  // Wraps a function that moves the playhead, and restarts the wait of `videoSideFollow` after it.
  // Seeks at 0, 100 and 150 ms therefore lead to one check of the Properties, 200 ms after the
  // last, not to three. Whatever the wrapped function returns is dropped.
  const moving =
    <Args extends unknown[]>(move: (host: VideoHost, ...args: Args) => void) =>
    (...args: Args) => {
      move(host, ...args);
      videoSideFollow(host);
    };
  // The closures, those of `moving` too, name `host` before it is assigned. That works only
  // because none of them runs while the record is being built; calling one inside this literal
  // would throw.
  const host: VideoHost = {
    studio,
    film,
    live: () => studioLive(studio),
    // Built anew at each call, since windows on a film come and go. This window has to stay first:
    // `openHost` and `windowOn` take the first match, and so prefer the window that asks.
    windows: () => [host, ...othersOn(studio).map(videoHost)],
    container: () => videoParts(host)?.tl,
    videoLabel,
    videoCutChanged: () => videoCutChanged(host),
    videoLeaveSource: () => videoLeaveSource(host),
    videoSavePrefs: () => videoSavePrefs(film),
    videoReload: () => videoReload(host),
    videoPaint: () => paintAll(host),
    videoPaintMain: () => videoPaintMain(host),
    mediaPaintHead: () => mediaPaintHead(studio),
    // After every paint of the timeline, whose selection and tool also show on the monitor's frame.
    videoTlFit() {
      videoTlFit(host);
      progShow(host);
    },

    // The monitor
    sourcePlayer: () => (film.player?.video.isConnected ? film.player.video : null),
    progShow: () => progShow(host),
    progSeek: moving(progSeek),
    progScrub: moving(progScrub),
    progPlay: moving(progPlay),
    progPause: () => progPause(host),
    progTexts: () => progTexts(host),
    progTwoUpOff: () => progTwoUpOff(host),
    scrubWarm: () => scrubSound(film),
    // The first argument is ignored, since the closure already knows its host.
    vtlEdgeLook: (_, item, mode) => vtlEdgeLook(host, item, mode),
    vtlShuttle: moving(vtlShuttle),
    vtlShootMenu: (anchor) => vtlShootMenu(host, anchor),
    vtlShootStop: () => film.shoot?.stop(),
    // Without a save under way an empty string is appended, which shows nothing and spares the
    // caller a check.
    vtlShootGhost: (layer) => layer.append(film.saving?.ghost ?? ''),

    // The panels
    videoPaintPanel: () => videoPaintPanel(host),
    videoPaintSide: () => videoPaintSide(host),
    videoSide: (side) => videoSide(host, side),
    videoPickLayer: () => videoPickLayer(host),
    videoPosterLoad: (item) => void videoPosterLoad(host, item),
    videoImport: (files, toCut) => videoImport(host, files, toCut),
    videoMontage: (range, orders) => videoMontage(host, range, orders),
  };
  // A film that plays on would sound into the recording, so both the montage and the source clip
  // stop before it. The studio's signal ends the subscription along with the studio.
  onMicOpening(() => {
    host.progPause();
    host.sourcePlayer()?.pause();
  }, studio.signal);
  return host;
}

/**
 * Weak, so that an entry doesn't keep a closed studio in memory, even though the host points back
 * at its studio.
 */
const hosts = new WeakMap<StudioState, VideoHost>();

/**
 * Gives the same record for the same studio each time, so modules may keep a host or compare two
 * of them.
 */
export function videoHost(studio: StudioState): VideoHost {
  const host = hosts.get(studio) ?? makeHost(studio);
  hosts.set(studio, host);
  return host;
}

export const videoSection: MediaSection = {
  reload: (studio) => videoReload(videoHost(studio)),
  // Until the first list has come, `dirs` is null and there is nothing to paint from, so the first
  // paint turns into a reload. `void` drops what either returns.
  paint: (studio) => void (videoState(studio).dirs ? paintAll : videoReload)(videoHost(studio)),
  arrange(studio, parts) {
    videoArrange(videoHost(studio), parts);
    // Else it would land in the message of a chat that is mostly out of sight here.
    const { head, body, lib, main, side } = parts;
    for (const pane of [head, body, lib, main, side]) videoWireDrop(videoHost(studio), pane);
    catchWords(parts);
  },
  head(studio) {
    const host = videoHost(studio);
    return { start: videoHeadPick(host), end: videoSideSwitch(host), after: () => videoSideApply(host) };
  },
  exportSource: (studio, choice) => videoExportSource(videoHost(studio), choice),
  // An empty list before the first reload, while `dirs` is still null.
  folders: (studio) => Object.values(videoState(studio).dirs ?? {}),
  leave(studio) {
    const host = videoHost(studio);
    // A drag that is still going on is ended first, while the section's state is as the drag knew
    // it; `videoPaintSide` also refuses to paint as long as `endDrag` is set.
    host.film.endDrag?.();
    progSilence(host);
    // Gives the studio back the width that `videoSideApply` noted on the way in, and forgets it,
    // so that the next visit notes a fresh one.
    videoSideLeave(host);
  },
  guide: async (studio) => (await import('./guide.ts')).videoGuideShow(studio),
  whyKept: (studio, name) => videoWhyKept(videoState(studio), name),
  takePhoto(studio, { name }) {
    // Set before the section is shown, because the reload that follows is what reads `toCut` and
    // puts the photo at the end of V1.
    Object.assign(videoState(studio), { toCut: name, tab: 'media', sel: null });
    void mediaShow(studio, 'video');
  },
};
