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

function paintAll(H: VideoHost): void {
  videoPaintMain(H);
  videoPaintTimeline(H);
  H.videoPaintPanel();
}

/** What follows every edit of the montage. */
function videoCutChanged(H: VideoHost): void {
  H.progPause();
  cutTrimHistory(H.V);
  videoSavePrefs(H.V);
  H.progSeek(H.V.prog.T);
  paintAll(H);
  videoHeadRefresh(H);
  videoAiSync(H);
}

function makeHost(S: StudioState): VideoHost {
  const V = videoState(S);
  const moving =
    <Args extends unknown[]>(move: (H: VideoHost, ...args: Args) => void) =>
    (...args: Args) => {
      move(H, ...args);
      videoSideFollow(H);
    };
  const H: VideoHost = {
    S,
    V,
    live: () => studioLive(S),
    container: () => videoParts(H)?.tl,
    videoLabel,
    videoCutChanged: () => videoCutChanged(H),
    videoSavePrefs: () => videoSavePrefs(V),
    videoReload: () => videoReload(H),
    videoPaint: () => paintAll(H),
    videoPaintMain: () => videoPaintMain(H),
    mediaPaintHead: () => mediaPaintHead(S),
    // After every paint of the timeline, whose selection and tool also show on the monitor's frame.
    videoTlFit() {
      videoTlFit(H);
      progShow(H);
    },

    // The monitor
    sourcePlayer: () => (V.player?.video.isConnected ? V.player.video : null),
    progShow: () => progShow(H),
    progSeek: moving(progSeek),
    progScrub: moving(progScrub),
    progPlay: moving(progPlay),
    progPause: () => progPause(H),
    progTexts: () => progTexts(H),
    progTwoUpOff: () => progTwoUpOff(H),
    scrubWarm: () => scrubSound(V),
    vtlEdgeLook: (_, item, mode) => vtlEdgeLook(H, item, mode),
    vtlShuttle: moving(vtlShuttle),
    vtlShootMenu: (anchor) => vtlShootMenu(H, anchor),
    vtlShootStop: () => V.shoot?.stop(),
    vtlShootGhost: (layer) => layer.append(V.saving?.ghost ?? ''),

    // The panels
    videoPaintPanel: () => videoPaintPanel(H),
    videoPaintSide: () => videoPaintSide(H),
    videoSide: (side) => videoSide(H, side),
    videoPosterLoad: (item) => void videoPosterLoad(H, item),
    videoImport: (files, toCut) => videoImport(H, files, toCut),
    videoMontage: (range) => videoMontage(H, range),
  };
  return H;
}

const hosts = new WeakMap<StudioState, VideoHost>();

export function videoHost(S: StudioState): VideoHost {
  const H = hosts.get(S) ?? makeHost(S);
  hosts.set(S, H);
  return H;
}

export const videoSection: MediaSection = {
  reload: (S) => videoReload(videoHost(S)),
  paint: (S) => void (videoState(S).dirs ? paintAll : videoReload)(videoHost(S)),
  arrange(S, parts) {
    videoArrange(videoHost(S), parts);
    videoWireDrop(videoHost(S), parts.main);
  },
  head(S) {
    const H = videoHost(S);
    return { start: videoHeadPick(H), end: videoSideSwitch(H), after: () => videoSideApply(H) };
  },
  exportSource: (S, choice) => videoExportSource(videoHost(S), choice),
  folders: (S) => Object.values(videoState(S).dirs ?? {}),
  leave(S) {
    const H = videoHost(S);
    H.V.endDrag?.();
    progSilence(H);
    videoWide(H, false);
  },
  guide: async (S) => (await import('./guide.ts')).videoGuideShow(S),
  whyKept: (S, name) => videoWhyKept(videoState(S), name),
  takePhoto(S, { name }) {
    Object.assign(videoState(S), { toCut: name, tab: 'media', sel: null });
    void mediaShow(S, 'video');
  },
};
