// The montage record, and the plain data that its operations work on. All times are seconds.
import type { ColourFx } from '../video/video-colour.ts';
import type { GradeFx } from '../video/video-grade.ts';
import type { Keyframes } from '../video/video-kf.ts';
import type { TextAnim } from '../video/video-textfx.ts';
import type { TimeFx } from '../video/video-time.ts';

export interface ClipFx extends ColourFx, TimeFx, GradeFx {
  mirror: boolean;
  fadeIn: number;
  fadeOut: number;
  move: string;
  moveAmt: number;
  zoom: number;
  px: number;
  py: number;
  rot: number;
  opacity: number;
  kf: Keyframes;
}

interface Identity {
  id: string;
  /** Items with the same tag are selected and moved together. */
  grp: string;
}

/** A stretch of a file. A `to` that is not above `from` is open: it means the file's end. */
export interface Stretch extends Identity {
  name: string;
  from: number;
  to: number;
  vol: number;
  off: boolean;
}

/** A clip of V1. It has no time of its own: it follows the clip before it, after its `gap`. */
export interface Clip extends Stretch {
  image: boolean;
  speed: number;
  /** The speed at the clip's end; 0 for a steady speed. */
  ramp: number;
  fx: ClipFx;
  gap: number;
  /** The piece on an own track that carries this clip's sound. */
  alink: string;
  /** The transition into the next clip. */
  tr: { type: string; dur: number };
}

export interface OverClip extends Stretch {
  image: boolean;
  at: number;
  fx: ClipFx;
  /** 0 to 2 for V2 to V4. */
  ln: number;
}

export interface AudioPiece extends Stretch {
  at: number;
  fi: number;
  fo: number;
  src: 'video' | 'sound';
  /** The V1 clip whose sound this is. */
  link: string;
}

export interface Caption extends Identity {
  text: string;
  at: number;
  dur: number;
  x: number;
  y: number;
  size: number;
  color: string;
  plate: boolean;
  bold: boolean;
  anim: TextAnim;
  out: TextAnim;
}

export interface OwnTrack {
  id: string;
  mute: boolean;
  vol: number;
  items: AudioPiece[];
}

export interface Marker {
  id: string;
  at: number;
}

export type Piece = OverClip | AudioPiece;
export type TimedItem = Piece | Caption;
export type CutItem = Clip | TimedItem;

export const isCaption = (item: CutItem): item is Caption => 'text' in item;
export const isClip = (item: CutItem): item is Clip => 'gap' in item;
export const isOver = (item: CutItem): item is OverClip => 'ln' in item;
export const isAudio = (item: CutItem): item is AudioPiece => 'src' in item;

export interface Cut {
  clips: Clip[];
  over: OverClip[];
  texts: Caption[];
  voice: AudioPiece[];
  music: AudioPiece[];
  tracks: OwnTrack[];
  duck: boolean;
  loud: boolean;
  marks: Marker[];
  ratio: string;
  /** While false, the first clip's frame sets the ratio. */
  ratioSet: boolean;
  res: string;
  fps: number;
  mute: Record<string, boolean>;
  /** The lane that is being listened to. Like `lh`, it belongs to the view: undo leaves it alone. */
  solo: string;
  lh: Record<string, number>;
  /** Agents' jobs that are in the film while their files don't say so yet. Undo leaves them alone too. */
  jobs: string[];
  /** How many overlay lanes are shown. */
  vn: number;
  hide: { v: boolean; t: boolean };
  lock: Record<string, boolean>;
  title: string;
}

/** `track` is a lane key (`t`, `v`, `v2` to `v4`, `a1` to `a8`), or `tr` for the transition after a clip. */
export interface Selection {
  track: string;
  id: string;
}

/** The two red lines. */
export interface TimeRange {
  a: number;
  b: number;
}

export interface PhotoFile {
  name: string;
  path: string;
  meta?: { title?: string; prompt?: string } | null;
}

export interface VideoFile extends PhotoFile {
  meta?: { title?: string; duration?: number; shape?: number; kind?: string; audio?: boolean } | null;
}

export interface SoundFile extends PhotoFile {
  title: string;
  duration: number;
  kind: string;
  /** Who speaks. */
  own?: boolean;
  voice?: string;
  voiceName?: string;
}

/** Enough to measure a montage: the record, and the files whose lengths close an open `to`. */
export interface CutFiles {
  cut: Cut;
  items: readonly VideoFile[];
  music: readonly SoundFile[];
}

/** What the edits work on; the video section's state extends it. */
export interface CutState extends CutFiles {
  hist: string[];
  redo: string[];
  photos: readonly PhotoFile[];
  /** The lists may lack a file: one is still being copied, or a folder could not be read. */
  pending?: boolean;
  prog: { T: number };
  sel?: Selection | null;
  multi?: Selection[];
  range?: TimeRange | null;
  magnet: boolean;
  link: boolean;
  pps: number;
  /** The dictionary key of the last refusal, until the view takes it with `cutRefusal`. */
  refusal?: string;
  /** The record from before a drag under way, which shows in it already. */
  held?: { readonly before: string } | null;
}
