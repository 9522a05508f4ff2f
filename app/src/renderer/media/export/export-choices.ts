// What can be chosen for an export, and the frame and the file size that follow from it.

import { recordOf } from '../../../shared/values.ts';
import {
  EXPORT_FITS,
  EXPORT_FORMATS,
  EXPORT_QUALITY,
  EXPORT_SIDE_MAX,
  type ExportInfo,
  isLibraryForm,
} from '../../../shared/video/video-library.ts';
import { t, uiNumberLocale } from '../../base/i18n.ts';
import { readStoredRecord, writeStored } from '../../base/stored.ts';
import { listed } from '../media-state.ts';

const PREFS_KEY = 'vnt.exportPrefs';
export const SIDE_MIN = 16;

type Frame = readonly [w: number, h: number];

/** Each platform's frame, with its reduced ratio. */
export const PLATFORMS: Readonly<Record<string, readonly [...Frame, ratio: string]>> = {
  story: [1080, 1920, '9:16'],
  reels: [1080, 1920, '9:16'],
  post: [1080, 1350, '4:5'],
  tiktok: [1080, 1920, '9:16'],
  youtube: [1920, 1080, '16:9'],
  shorts: [1080, 1920, '9:16'],
  vk: [1080, 1920, '9:16'],
  telegram: [1280, 720, '16:9'],
  square: [1080, 1080, '1:1'],
  wide: [2520, 1080, '7:3'],
};
/**
 * The order is that of the rows in the window. The last two have no entry in `PLATFORMS`, which is
 * how other code tells them from platforms.
 */
export const EXPORT_PRESETS = [...Object.keys(PLATFORMS), 'source', 'custom'];
/** Pixels on the short side. */
export const EXPORT_RES: Readonly<Record<string, number>> = {
  '720p': 720,
  '1080p': 1080,
  '2k': 1440,
  '4k': 2160,
};
export const EXPORT_FPS = [24, 30, 60];
export const EXPORT_TABS = ['video', 'photo', 'audio'] as const;
export type ExportTab = (typeof EXPORT_TABS)[number];

/** Bits of a video frame's pixel, kilobits of a second of sound, and bytes of a JPEG's pixel. */
const RATES = {
  normal: { bpp: 0.035, kbps: 160, jpg: 0.15 },
  high: { bpp: 0.05, kbps: 256, jpg: 0.25 },
  max: { bpp: 0.08, kbps: 320, jpg: 0.45 },
};

/**
 * What is remembered between exports. `res` matters only for a platform, `cw` and `ch` only for
 * the custom preset, yet all are kept so that switching back finds them.
 */
interface ExportChoices {
  preset: string;
  res: string;
  fps: number;
  quality: (typeof EXPORT_QUALITY)[number];
  fit: (typeof EXPORT_FITS)[number];
  audio: boolean;
  subs: 'none' | 'burn';
  format: Readonly<Record<ExportTab, string>>;
  /** The custom frame. */
  cw: number;
  ch: number;
}

export type ExportPlan = ExportChoices & { tab: ExportTab; readonly info: ExportInfo };

/**
 * Rounds to the nearest even number, with odd ones going up: 1081 / 2 = 540.5 becomes 541, so
 * 1082.
 */
const even = (side: number) => Math.round(side / 2) * 2;
/**
 * NaN from an emptied field counts as 0 and ends at `SIDE_MIN`, 16.
 */
export const customSide = (side: number): number =>
  Math.min(EXPORT_SIDE_MAX, Math.max(SIDE_MIN, even(side || 0)));

/**
 * Each stored value is checked by itself, so one that is no longer offered falls back to its
 * default without costing the others.
 */
export function exportPrefs(): ExportChoices {
  const stored = readStoredRecord(PREFS_KEY);
  const formatOf = (tab: ExportTab) =>
    listed<string>(EXPORT_FORMATS[tab], recordOf(stored.format)[tab], EXPORT_FORMATS[tab][0]);
  // Sound is on unless `false` itself was stored. A custom side that is missing, zero or not a
  // number takes its default before `customSide` limits it.
  return {
    preset: listed(EXPORT_PRESETS, stored.preset, 'source'),
    res: listed(Object.keys(EXPORT_RES), stored.res, '1080p'),
    fps: listed(EXPORT_FPS, stored.fps, 30),
    quality: listed(EXPORT_QUALITY, stored.quality, 'high'),
    fit: listed(EXPORT_FITS, stored.fit, 'cover'),
    audio: stored.audio !== false,
    subs: stored.subs === 'burn' ? 'burn' : 'none',
    format: { video: formatOf('video'), photo: formatOf('photo'), audio: formatOf('audio') },
    cw: customSide(Number(stored.cw) || 1080),
    ch: customSide(Number(stored.ch) || 1920),
  };
}

/**
 * The fields are picked by name because callers may pass a whole plan, whose tab and film details
 * must not end up in the store. A new choice has to be added here and in `exportPrefs`.
 */
export function exportSavePrefs({
  preset,
  res,
  fps,
  quality,
  fit,
  audio,
  subs,
  format,
  cw,
  ch,
}: ExportChoices): void {
  writeStored(PREFS_KEY, JSON.stringify({ preset, res, fps, quality, fit, audio, subs, format, cw, ch }));
}

/** The frame that the file will really have: the exporter takes even sides of at most 4096 pixels. */
export function exportSize({ preset, res, cw, ch, info }: ExportPlan): Frame {
  const platform = PLATFORMS[preset];
  const [w, h] = platform ?? (preset === 'custom' ? [cw, ch] : [info.width || 1080, info.height || 1920]);
  // A platform's short side is brought to the chosen resolution; other frames keep their size. The
  // limit on the long side wins over both: `wide` at `4k` would be doubled to 5040 × 2160, but
  // 4096 / 2520 is smaller, so it becomes 4096 × 1756.
  const k = Math.min(
    platform ? (EXPORT_RES[res] ?? 1080) / Math.min(w, h) : 1,
    EXPORT_SIDE_MAX / Math.max(w, h),
  );
  return [even(w * k), even(h * k)];
}

/**
 * An estimate from rates, except where the built film already has the wanted form: then its real
 * size is returned.
 */
export function exportBytes(plan: ExportPlan): number {
  const { tab, quality, fps, info } = plan;
  const { bpp, kbps, jpg } = RATES[quality];
  const format = plan.format[tab];
  const seconds = info.duration || 0;
  const [w, h] = exportSize(plan);
  const film = info.built && { w: info.width, h: info.height, fps: info.built.fps };
  const isBurnt = plan.subs === 'burn' && info.srt;
  // Burnt subtitles change the picture, so the built film's size can't stand for it. They count
  // only if the film has subtitles, whatever the choice says.
  if (info.built && film && !isBurnt && isLibraryForm({ ...plan, format, w, h }, film))
    return info.built.bytes;
  const sound = (kbps * 1000 * seconds) / 8;
  // Ten seconds of WAV come to 10 × 48,000 × 2 × 2 = 1,920,000 bytes, or 2,880,000 at `max`. Other
  // formats go by the bit rate: at `high`, 256,000 × 10 / 8 = 320,000.
  if (tab === 'audio') return format === 'wav' ? seconds * 48_000 * 2 * (quality === 'max' ? 3 : 2) : sound;
  if (tab === 'photo') return w * h * (format === 'png' ? 1.6 : jpg);
  // Neither the chosen fps nor the quality enters here, and no sound is added.
  if (format === 'gif') return w * h * 15 * seconds * 0.5;
  // Ten seconds of 1080 × 1920 at 30 fps and `high` give 2,073,600 × 30 × 0.05 × 10 / 8 =
  // 3,888,000 bytes, plus 320,000 for sound if it is wanted and the film has any.
  return (w * h * fps * bpp * seconds) / 8 + (plan.audio && info.audio ? sound : 0);
}

export function exportMb(bytes: number): string {
  // One decimal below 10 MB and from 1 GB on, none between: 4,208,000 gives 4.2 and 25,000,000
  // gives 25. Units are decimal, and the smallest amount shown is 0.1 MB.
  const digits = bytes < 1e7 || bytes >= 1e9 ? 1 : 0;
  const [amount, unit] =
    bytes >= 1e9 ? [bytes / 1e9, 'mexport.gb'] : [Math.max(0.1, bytes / 1e6), 'mexport.mb'];
  return `${amount.toLocaleString(uiNumberLocale(), { minimumFractionDigits: digits, maximumFractionDigits: digits })} ${t(unit)}`;
}
