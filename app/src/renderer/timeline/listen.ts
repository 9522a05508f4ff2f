// Playing from the timeline: the whole film, the video in the Source view, or one lane alone.
import { cutAudioOf } from '../../shared/montage/lanes.ts';
import { cutAudioLen, cutSpan } from '../../shared/montage/layout.ts';
import type { TimelineHost } from './host.ts';
import { repaint } from './view.ts';

/** The player that the play keys drive instead of the film. */
export const vtlSourceVideo = (host: TimelineHost): HTMLVideoElement | null =>
  host.V.source || host.V.cut.clips.length === 0 ? (host.sourcePlayer() ?? null) : null;

export function vtlToggle(host: TimelineHost): void {
  const player = vtlSourceVideo(host);
  if (player?.paused) player.play().catch(() => {});
  else if (player) player.pause();
  else if (host.V.prog.playing) host.progPause();
  else host.progPlay();
}

/** Plays one lane alone, or stops that. The pause that ends it puts the record's `solo` back. */
export async function vtlTrackPlay(host: TimelineHost, track: string): Promise<void> {
  const { V } = host;
  const again = V.listen?.id === track;
  host.progPause();
  const spans =
    track === 'v'
      ? [{ a: 0, b: cutSpan(V).end }]
      : cutAudioOf(V.cut, track).map((x) => ({ a: x.at, b: x.at + cutAudioLen(V, x) }));
  if (again || !spans.some(({ a, b }) => b > a)) return repaint(host);
  const inside = spans.some(({ a, b }) => V.prog.T >= a && V.prog.T <= b - 0.2);
  const listen = { id: track, end: Math.max(...spans.map(({ b }) => b)), solo: V.cut.solo };
  V.listen = listen;
  V.cut.solo = track;
  await host.progSeek(inside ? V.prog.T : Math.min(...spans.map(({ a }) => a)));
  if (!host.live() || V.listen !== listen) return;
  host.progPlay();
  repaint(host);
}
