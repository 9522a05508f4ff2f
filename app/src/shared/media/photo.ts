import { chatTitleFrom } from '../utils-text.ts';
import type { LibraryFile, MediaJobCard, MediaSpendState, RunFailure } from './runs.ts';

export const TOOL_KINDS = [
  'upscale',
  'cutout',
  'expand',
  'restore',
  'colorize',
  'enhance',
  'idphoto',
  'tryon',
] as const;
export type ToolKind = (typeof TOOL_KINDS)[number];

export const QUALITIES = ['1k', '2k', '4k'] as const;
export type Quality = (typeof QUALITIES)[number];
export type PriceByQuality = Readonly<Partial<Record<Quality, number>>>;

export const RATIOS: readonly string[] = ['9:16', '4:5', '1:1', '16:9', '3:4', '2:3', '3:2', '4:3', '21:9'];
export const COUNT_MAX = 4;
export const REFS_MAX = 4;
export const GARMENTS_MAX = 3;

export interface PhotoJob {
  readonly kind: 'create' | ToolKind;
  readonly model: string;
  readonly prompt: string;
  /** A change in the person's own words, which stand in the new picture's name. Without it, those of the prompt do. */
  readonly title?: string;
  readonly quality: Quality;
  readonly count: number;
  /** Keep the face of the library's reference photos. */
  readonly face: boolean;
  /** The name of a picture in the library. */
  readonly source: string;
  /** The source with the area to change painted red, as a PNG or JPEG data address. */
  readonly mask: string;
  readonly color: string;
  readonly garments: readonly string[];
  readonly ratio: string;
}

/** A picture's caption. An import has only `kind`, `title`, `prompt`, `ratio`, `model`, `price` and `at`. */
export interface MediaItemMeta {
  readonly kind: PhotoJob['kind'] | 'import';
  /** What the person's own file was called, or which picture was changed, and how. */
  readonly title?: string;
  readonly prompt: string;
  readonly ratio?: string;
  readonly quality?: Quality;
  readonly face?: boolean;
  readonly source?: string;
  /** The run's id, which its variants share. */
  readonly group?: string;
  readonly model: string;
  readonly modelId?: string;
  readonly provider?: PhotoProvider;
  readonly price: number;
  readonly at: number;
}

/** What the person calls a picture, whose file's name is only a number. One that was made has the words of its order. */
export const photoTitle = ({ title, prompt }: { title?: string; prompt?: string }): string =>
  title || (prompt ? chatTitleFrom(prompt) : '');

/** As the person knows it, in the window. */
export const pictureName = ({
  name,
  meta,
}: {
  readonly name: string;
  readonly meta?: Parameters<typeof photoTitle>[0] | null | undefined;
}): string => photoTitle(meta ?? {}) || name.replace(/\.[^.]+$/, '');

export type PhotoProvider = 'wavespeed' | 'apimart' | 'fal';

export interface PhotoCatalogModel {
  readonly id: string;
  readonly label: string;
  readonly vendor: string;
  readonly res: PriceByQuality;
  /** It takes pictures, not only a text. */
  readonly edit: boolean;
  readonly ratios: readonly string[];
}

export interface PhotoCatalog {
  readonly models: readonly PhotoCatalogModel[];
  readonly tools: Readonly<Record<ToolKind, number>>;
}

export type PhotoItem = LibraryFile & { readonly meta: MediaItemMeta | null };

export interface PhotoListing {
  readonly dir: string;
  readonly refsDir: string;
  readonly jobsDir: string;
  /** The newest 500, oldest first. */
  readonly items: readonly PhotoItem[];
  readonly refs: readonly LibraryFile[];
  readonly spend: MediaSpendState;
  readonly keys: Readonly<Record<PhotoProvider, boolean>>;
  readonly jobs: readonly MediaJobCard<PhotoJob>[];
  readonly photo: PhotoCatalog;
}

/** What a run tells once its variants were sent. */
export interface PhotoOutcome {
  readonly files: readonly string[];
  /** Of the variants that failed. */
  readonly errors: readonly string[];
  readonly paid: number;
  readonly stopped: boolean;
  readonly error: string;
}

export type PhotoRunResult =
  | (PhotoOutcome & { readonly ok: true; readonly spend: MediaSpendState })
  | (RunFailure & Partial<PhotoOutcome>);
