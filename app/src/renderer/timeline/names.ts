// What the timeline calls its items, on their blocks and in the tip of a drag.
import { pictureName } from '../../shared/media/photo.ts';
import { vtlFullLen } from '../../shared/montage/drag.ts';
import { cutItemLen, cutSrcLen, cutStart, cutTo, fileNamed } from '../../shared/montage/layout.ts';
import {
  type AudioPiece,
  type Clip,
  type CutItem,
  isCaption,
  isClip,
  type OverClip,
} from '../../shared/montage/record.ts';
import { progCode } from '../../shared/montage/timecode.ts';
import type { DragMode } from '../../shared/montage/trim-tool.ts';
import { numberText } from '../../shared/ui-lang.ts';
import { t } from '../base/i18n.ts';
import type { TimelineHost, TimelineState } from './host.ts';

/**
 * Turns the timeline's items into words: names of files, lengths, the text on a block and the tip
 * of a drag. Parts are joined by `dotted`, which drops falsy ones, so callers can write `condition
 * && text`. Files are looked up by name in the film's lists; one not found there gets its title
 * from `awayTitles`, or else its bare file name.
 */
export const dotted = (...parts: unknown[]): string => parts.filter(Boolean).join(' · ');
export const oneLine = (text: string): string => text.replace(/\s+/g, ' ');

export const decimals = (value: number, digits = 1): string => numberText(value.toFixed(digits));
export const lengthText = (seconds: number): string => `${decimals(seconds)} ${t('mvideo.tl.s')}`;

/** What the person calls a file that is away. */
export const vtlAwayName = ({ film }: TimelineHost, name: string): string => film.awayTitles[name] ?? name;

function videoName(host: TimelineHost, name: string): string {
  const item = fileNamed(host.film.items, name);
  return item ? host.videoLabel(item) : vtlAwayName(host, name);
}

export function vtlPictureName(host: TimelineHost, { name, image }: Clip | OverClip): string {
  if (!image) return videoName(host, name);
  const photo = fileNamed(host.film.photos, name);
  return photo ? pictureName(photo) : vtlAwayName(host, name);
}

/**
 * The title is followed by `||`, so an empty title falls through to the away name just as a
 * missing one does.
 */
export const vtlAudioName = (host: TimelineHost, x: AudioPiece): string =>
  x.src === 'video'
    ? t('mvideo.tk.fromClip', { name: videoName(host, x.name) })
    : fileNamed(host.film.music, x.name)?.title || vtlAwayName(host, x.name);

/** What stands on a V1 block after its scene number. */
export const clipWords = (host: TimelineHost, c: Clip, len: number): string =>
  dotted(
    vtlPictureName(host, c),
    lengthText(len),
    (c.speed !== 1 || c.ramp) && `${c.speed}${c.ramp ? `→${c.ramp}` : ''}×`,
    !c.image && c.fx.rev && t('mvideo.tl.capRev'),
    !c.image && c.fx.hold && t('mvideo.tl.capHold', { n: c.fx.hold }),
    c.fx.pip && t('mvideo.tl.capPip'),
    c.alink && t('mvideo.tl.capUnlinked'),
    c.off && t('mvideo.tl.capOff'),
  );

/** Tells why an edge goes no further, from the source seconds left beyond the two edges. */
function edgeNote(mode: DragMode, before: number, after: number): string {
  if (mode === 'left') return before < 0.01 ? t('mvideo.tl.tipStart') : '';
  return after < 0.01 ? t('mvideo.tl.tipEnd') : '';
}

/** `landing` is where a moved V1 clip would start; the trim tool moves none. */
export function vtlTipText(film: TimelineState, item: CutItem, mode: DragMode, landing?: number): string {
  const len = cutItemLen(film, item);
  // `len` in the text is the item's length on the timeline, even where a and b are places in the
  // source and lie further apart or closer.
  const span = (key: string, a: number, b = a + len) =>
    t(key, { a: progCode(a, film.cut.fps), b: progCode(b, film.cut.fps), len: decimals(len, 2) });
  const [moved, trimmed] = ['mvideo.tl.tipAt', 'mvideo.tl.tipTrim'];
  if (isClip(item)) {
    const to = cutTo(film, item);
    // Without a landing the clip stays in place and its part of the source shifts, so the tip
    // shows source times from `from` to `to`.
    if (mode === 'move') return landing === undefined ? span(trimmed, item.from, to) : span(moved, landing);
    // Seconds of source left before and after the part in use: 12 seconds of video used from 0 to
    // 9 give [0, 3], so the left edge gets the note. A photo's fixed 1 keeps its left edge without
    // a note, and its right edge gets one as `to` reaches 60.
    const spare = item.image ? [1, 60 - to] : [item.from, cutSrcLen(film, item) - to];
    // A reversed clip shows the end of its source at its left edge, so the pair is swapped: [0, 3]
    // becomes [3, 0] and the note moves to the right edge.
    const [before = 0, after = 0] = item.fx.rev && !item.image ? spare.reverse() : spare;
    return dotted(span(trimmed, cutStart(film, item)), edgeNote(mode, before, after));
  }
  if (mode === 'move') return span(moved, item.at);
  if (isCaption(item)) return span(trimmed, item.at);
  const full = vtlFullLen(film, item);
  // With 30 seconds in full, `from` 5 and a length of 25, nothing is left and the end is noted. An
  // unknown full length counts as 1 second to spare, so no note appears.
  return dotted(span(trimmed, item.from), edgeNote(mode, item.from, full ? full - item.from - len : 1));
}
