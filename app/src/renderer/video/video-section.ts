// The Video section as the Media view sees it, and the one place where its modules are joined.
import '../look/studio-kit.css';
import './video.css';
import { cutTrimHistory } from '../../shared/montage/history.ts';
import { mediaPaintHead, mediaShow } from '../media/media-view.ts';
import type { MediaSection } from '../media/section-table.ts';
import { type StudioState, studioLive } from '../studio/studio-state.ts';
import { videoAiSync, videoPaintTimeline, videoTimelineHead } from '../timeline/index.ts';
import { videoSavePrefs } from './cut-file.ts';
import { videoPaintMain } from './video-middle.ts';
import { videoReload } from './video-reload.ts';
import { videoArrange, videoSplitApply, videoTlFit } from './video-split.ts';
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
  paintAll(H);
  videoAiSync(H);
}

function makeHost(S: StudioState): VideoHost {
  const V = videoState(S);
  const H: VideoHost = {
    S,
    V,
    live: () => studioLive(S),
    container: () => videoParts(H)?.tl,
    videoLabel,
    videoCutChanged: () => videoCutChanged(H),
    videoSavePrefs: () => videoSavePrefs(V),
    videoReload: () => videoReload(H),
    videoPaintMain: () => videoPaintMain(H),
    mediaPaintHead: () => mediaPaintHead(S),
    videoTlFit: () => videoTlFit(H),
    // It stands between the panes, not inside the timeline.
    videoSplitHandle: () => null,

    // The monitor
    sourcePlayer: () => null,
    progSeek(T) {
      V.prog.T = Math.max(0, T);
      videoTimelineHead(H);
    },
    progScrub: (T) => H.progSeek(T),
    progPlay() {},
    progPause() {},
    progTexts() {},
    progTwoUpOff() {},
    scrubWarm() {},
    vtlEdgeLook() {},
    vtlShuttle() {},
    vtlShootMenu() {},
    vtlShootStop() {},
    vtlShootGhost() {},

    // The panels
    videoPaintPanel: () => videoSplitApply(H),
    videoPaintSide() {},
    videoSide() {},
    videoPosterLoad() {},
    videoImport() {},
    videoMontage() {},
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
  arrange: (S, parts) => videoArrange(videoHost(S), parts),
  folders: (S) => Object.values(videoState(S).dirs ?? {}),
  leave: (S) => videoHost(S).progPause(),
  takePhoto(S, { name }) {
    Object.assign(videoState(S), { toCut: name, tab: 'media', sel: null });
    void mediaShow(S, 'video');
  },
};
