// A montage whose every field is checked and whose every file is found: all that the render needs.
import type { ClipFx } from '../../../../shared/montage/record.ts';
import type { MediaInfo } from '../../../../shared/video/video-library.ts';

/** A photo, or a video with what its probe said. */
export interface RenderSource {
  readonly file: string;
  readonly video: Pick<MediaInfo, 'lead' | 'matrix' | 'audio' | 'width' | 'height'> | null;
}

export interface RenderPicture extends RenderSource {
  /** The used span of the source. A photo's is from 0 to its length. */
  readonly from: number;
  readonly to: number;
  readonly vol: number;
  readonly fx: ClipFx;
  /** The studio's LUT file that `fx.lut` names. */
  readonly lutFile?: string | undefined;
}

/** A piece of V1. */
export interface RenderClip extends RenderPicture {
  readonly speed: number;
  readonly ramp: number;
  readonly gap: number;
  readonly tr: { readonly type: string; readonly dur: number } | null;
  readonly off: boolean;
  readonly pip?: RenderSource | undefined;
}

/** A piece of V2 to V4. */
export interface RenderLayer extends RenderPicture {
  readonly at: number;
}

export interface RenderCaption {
  /** A transparent picture of the whole frame, drawn by the window. */
  readonly png: Buffer;
  readonly at: number;
  readonly dur: number;
  readonly anim: string;
  readonly out: string;
  readonly cx: number;
  readonly cy: number;
}

export interface RenderSound {
  readonly file: string;
  readonly at: number;
  readonly from: number;
  readonly to: number;
  readonly vol: number;
  readonly fi: number;
  readonly fo: number;
}

/** The encoders' arguments; without `video` the file has no picture, without `audio` no sound. */
interface Encoding {
  readonly video: readonly string[] | null;
  readonly audio: readonly string[] | null;
}

/** The last stage of a film that goes straight into an export file. */
export interface FilmFinal {
  /** Brings the frame to the export's size. */
  readonly fit: readonly string[];
  /** Makes a blurred fill, in whose middle the fitted frame is laid. */
  readonly blur: readonly string[] | null;
  /** Without it the film's own. */
  readonly fps?: number | undefined;
  /** Only the frame at this second is wanted, as a photo. */
  readonly at?: number | undefined;
  readonly enc: Encoding;
}

export interface RenderSpec {
  readonly w: number;
  readonly h: number;
  readonly fps: number;
  readonly clips: readonly RenderClip[];
  /** The lowest lane first. */
  readonly over?: readonly RenderLayer[];
  readonly overlays?: readonly RenderCaption[];
  readonly voice?: readonly RenderSound[];
  readonly music?: readonly RenderSound[];
  readonly extra?: readonly RenderSound[];
  readonly final?: FilmFinal | undefined;
  readonly hideV?: boolean;
  readonly duck?: boolean;
  readonly loud?: boolean;
  readonly range?: { readonly a: number; readonly b: number } | null;
}
