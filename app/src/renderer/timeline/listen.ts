// Playing from the timeline: the whole film, the video in the Source view, or one lane alone.
import { cutAudioOf } from '../../shared/montage/lanes.ts';
import { cutAudioLen, cutSpan } from '../../shared/montage/layout.ts';
import type { TimelineHost } from './host.ts';
import { repaint } from './view.ts';

/** The player that the play keys drive instead of the film. */
export const vtlSourceVideo = (H: TimelineHost): HTMLVideoElement | null =>
  H.V.source || H.V.cut.clips.length === 0 ? (H.sourcePlayer() ?? null) : null;

export function vtlToggle(H: TimelineHost): void {
  const player = vtlSourceVideo(H);
  if (player?.paused) player.play().catch(() => {});
  else if (player) player.pause();
  else if (H.V.prog.playing) H.progPause();
  else H.progPlay();
}

/** Plays one lane alone, or stops that. The pause that ends it puts the record's `solo` back. */
export async function vtlTrackPlay(H: TimelineHost, track: string): Promise<void> {
  const { V } = H;
  const again = V.listen?.id === track;
  H.progPause();
  const spans =
    track === 'v'
      ? [{ a: 0, b: cutSpan(V).end }]
      : cutAudioOf(V.cut, track).map((x) => ({ a: x.at, b: x.at + cutAudioLen(V, x) }));
  if (again || !spans.some(({ a, b }) => b > a)) return repaint(H);
  const inside = spans.some(({ a, b }) => V.prog.T >= a && V.prog.T <= b - 0.2);
  const listen = { id: track, end: Math.max(...spans.map(({ b }) => b)), solo: V.cut.solo };
  V.listen = listen;
  V.cut.solo = track;
  await H.progSeek(inside ? V.prog.T : Math.min(...spans.map(({ a }) => a)));
  if (!H.live() || V.listen !== listen) return;
  H.progPlay();
  repaint(H);
}
