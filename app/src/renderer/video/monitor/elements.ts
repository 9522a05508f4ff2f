// The monitor's elements. They are made once for a studio, so that an edit keeps the players and their files.
import type { Layout } from '../../../shared/montage/layout.ts';
import type { SoundingPiece } from '../../../shared/montage/tracks.ts';
import type { VideoHost } from '../video-state.ts';
import type { Layer } from './layer.ts';

export interface ProgramEls {
  readonly frame: HTMLElement;
  /** V1 has two layers that change places: `tr` brings the next clip, in a transition or unseen. */
  main: Layer;
  tr: Layer;
  /** Since when `main` has been standing in for a clip that `tr` still loads. */
  waitingSince: number | null;
  readonly veil: HTMLElement;
  readonly overs: readonly Layer[];
  readonly pip: Layer;
  readonly texts: HTMLElement;
  readonly two: { readonly box: HTMLElement; readonly out: Layer; readonly in: Layer };
  readonly bar: Readonly<Record<'box' | 'code' | 'total' | 'play' | 'meter' | 'ratio', HTMLElement>>;
}

/** The montage laid out once, for all frames until the next edit or seek. */
export interface Playback {
  layout: Layout;
  sounds: readonly SoundingPiece[];
  /** The clock's reading at second 0 of the film. */
  t0: number;
  /** The timeline's scroll when play was pressed. */
  readonly playScroll: number | undefined;
}

declare module '../video-state.ts' {
  interface VideoState {
    progEl?: ProgramEls;
    playback?: Playback | null;
    /** The V1 clip whose edge is being dragged. */
    twoUp?: { readonly id: string; readonly mode: 'left' | 'right' } | null;
  }
}

/** The elements while the film is shown: not in the Source view, and not behind another section. */
export const progEls = ({ film }: VideoHost): ProgramEls | undefined =>
  film.progEl?.frame.isConnected ? film.progEl : undefined;

export const layersOf = ({ main, tr, overs, pip, two }: ProgramEls): Layer[] => [
  ...[main, tr, ...overs],
  ...[pip, two.out, two.in],
];
