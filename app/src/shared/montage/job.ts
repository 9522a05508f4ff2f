// The record as the render takes it: open ends closed, and nothing that is switched off or not heard.
import { cutAudioOf, cutHears, cutOverKey, cutTrackKey } from './lanes.ts';
import { cutAudioLen, cutFrame, cutTo } from './layout.ts';
import type { AudioPiece, Caption, CutFiles, TimeRange } from './record.ts';

/** Draws a caption over a clear frame: the PNG in base64 without a prefix, and its box in shares of the frame. */
export type CaptionPainter = (
  caption: Caption,
  width: number,
  height: number,
) => { png: string; box: { left: number; top: number; width: number; height: number } };

/**
 * Leaves the film's record as it is: lists are filtered or mapped into new ones before anything is
 * sorted or replaced. A missing range becomes null.
 */
export function cutJob(film: CutFiles, range: TimeRange | null | undefined, paint: CaptionPainter) {
  const { cut } = film;
  const { ratio, res, fps, title, duck, loud } = cut;
  const frame = cutFrame(cut);
  const heard = cutHears(cut, 'v');
  // Gives an empty list for a lane that is muted, or silent because another is solo. The end is
  // counted in the file's seconds: from 2 with a length of 5 gives 7.
  const sounding = (key: string): AudioPiece[] =>
    cutAudioOf(cut, key)
      .filter((x) => !x.off && cutHears(cut, key))
      .map((x) => ({ ...x, to: x.from + cutAudioLen(film, x) }));
  // Overlay pieces go from the lowest lane to the highest. A piece on an own track takes its
  // track's volume into its own: 80 on a track at 50 gives 40.
  return {
    range: range ?? null,
    ratio,
    res,
    fps,
    title,
    duck,
    loud,
    clips: cut.clips.map((c) => {
      const { name, image, from, speed, ramp, gap, off } = c;
      // Volume keys must go as well, since a property with keys doesn't follow its constant, and a
      // volume of 0 alone wouldn't silence the clip.
      const { vol: _, ...silentKeys } = c.fx.kf;
      const sound = heard ? { vol: c.vol, fx: c.fx } : { vol: 0, fx: { ...c.fx, kf: silentKeys } };
      // A clip that is switched off stays in the list with its flag, unlike pieces of the other
      // lanes, which are dropped.
      return {
        name,
        image,
        from,
        to: cutTo(film, c),
        speed,
        ramp,
        gap,
        off,
        ...sound,
        tr: c.tr.type ? c.tr : null,
      };
    }),
    over: cut.over
      .filter((x) => !x.off && cutHears(cut, cutOverKey(x)))
      .sort((one, other) => one.ln - other.ln)
      .map((x) => ({
        name: x.name,
        image: x.image,
        at: x.at,
        from: x.from,
        to: cutTo(film, x),
        vol: x.vol,
        fx: x.fx,
      })),
    hideV: cut.hide.v,
    overlays: (cut.hide.t ? [] : cut.texts).map((caption) => {
      const { png, box } = paint(caption, ...frame);
      const { at, dur, anim, out } = caption;
      // The render gets the centre of the box: left 0.2 and width 0.6 give 0.5.
      return { png, at, dur, anim, out, cx: box.left + box.width / 2, cy: box.top + box.height / 2 };
    }),
    voice: sounding('a1'),
    music: sounding('a2'),
    extra: cut.tracks.flatMap((track, index) =>
      sounding(cutTrackKey(index)).map(({ name, src, at, from, to, vol, fi, fo }) => ({
        name,
        src,
        at,
        from,
        to,
        vol: Math.round((vol * track.vol) / 100),
        fi,
        fo,
      })),
    ),
  };
}
