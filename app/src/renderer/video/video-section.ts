// The Video section as the Media view sees it, and the one place where its modules are joined.
import '../look/studio-kit.css';
import './video.css';
import { cutTrimHistory } from '../../shared/montage/history.ts';
import { mediaPaintHead, mediaShow } from '../media/media-view.ts';
import type { MediaSection } from '../media/section-table.ts';
import { type StudioState, studioLive } from '../studio/studio-state.ts';
import { videoAiSync, videoPaintTimeline } from '../timeline/index.ts';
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
import { vtlShootMenu } from './shoot/shoot.ts';
import { videoPaintMain } from './video-middle.ts';
import { videoPaintPanel } from './video-panel.ts';
import { videoReload } from './video-reload.ts';
import {
  videoPaintSide,
  videoSide,
  videoSideApply,
  videoSideFollow,
  videoSideSwitch,
  videoWide,
} from './video-side.ts';
import { videoArrange, videoTlFit } from './video-split.ts';
import { type VideoHost, videoLabel, videoParts, videoState } from './video-state.ts';

function paintAll(host: VideoHost): void {
  videoPaintMain(host);
  videoPaintTimeline(host);
  host.videoPaintPanel();
}

/** What follows every edit of the montage. */
function videoCutChanged(host: VideoHost): void {
  host.progPause();
  cutTrimHistory(host.film);
  videoSavePrefs(host.film);
  host.progSeek(host.film.prog.T);
  paintAll(host);
  videoHeadRefresh(host);
  videoAiSync(host);
}

function makeHost(S: StudioState): VideoHost {
  const film = videoState(S);
  const moving =
    <Args extends unknown[]>(move: (host: VideoHost, ...args: Args) => void) =>
    (...args: Args) => {
      move(host, ...args);
      videoSideFollow(host);
    };
  const host: VideoHost = {
    S,
    film,
    live: () => studioLive(S),
    container: () => videoParts(host)?.tl,
    videoLabel,
    videoCutChanged: () => videoCutChanged(host),
    videoSavePrefs: () => videoSavePrefs(film),
    videoReload: () => videoReload(host),
    videoPaint: () => paintAll(host),
    videoPaintMain: () => videoPaintMain(host),
    mediaPaintHead: () => mediaPaintHead(S),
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
    vtlEdgeLook: (_, item, mode) => vtlEdgeLook(host, item, mode),
    vtlShuttle: moving(vtlShuttle),
    vtlShootMenu: (anchor) => vtlShootMenu(host, anchor),
    vtlShootStop: () => film.shoot?.stop(),
    vtlShootGhost: (layer) => layer.append(film.saving?.ghost ?? ''),

    // The panels
    videoPaintPanel: () => videoPaintPanel(host),
    videoPaintSide: () => videoPaintSide(host),
    videoSide: (side) => videoSide(host, side),
    videoPosterLoad: (item) => void videoPosterLoad(host, item),
    videoImport: (files, toCut) => videoImport(host, files, toCut),
    videoMontage: (range) => videoMontage(host, range),
  };
  return host;
}

const hosts = new WeakMap<StudioState, VideoHost>();

export function videoHost(S: StudioState): VideoHost {
  const host = hosts.get(S) ?? makeHost(S);
  hosts.set(S, host);
  return host;
}

export const videoSection: MediaSection = {
  reload: (S) => videoReload(videoHost(S)),
  paint: (S) => void (videoState(S).dirs ? paintAll : videoReload)(videoHost(S)),
  arrange(S, parts) {
    videoArrange(videoHost(S), parts);
    videoWireDrop(videoHost(S), parts.main);
  },
  head(S) {
    const host = videoHost(S);
    return { start: videoHeadPick(host), end: videoSideSwitch(host), after: () => videoSideApply(host) };
  },
  exportSource: (S, choice) => videoExportSource(videoHost(S), choice),
  folders: (S) => Object.values(videoState(S).dirs ?? {}),
  leave(S) {
    const host = videoHost(S);
    host.film.endDrag?.();
    progSilence(host);
    videoWide(host, false);
  },
  guide: async (S) => (await import('./guide.ts')).videoGuideShow(S),
  whyKept: (S, name) => videoWhyKept(videoState(S), name),
  takePhoto(S, { name }) {
    Object.assign(videoState(S), { toCut: name, tab: 'media', sel: null });
    void mediaShow(S, 'video');
  },
};
