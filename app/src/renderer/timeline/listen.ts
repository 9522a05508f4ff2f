// Playing from the timeline: the whole film, the video in the Source view, or one lane alone.
import { cutAudioOf } from '../../shared/montage/lanes.ts';
import { cutAudioLen, cutSpan } from '../../shared/montage/layout.ts';
import type { TimelineHost } from './host.ts';
import { repaint } from './view.ts';

/** The player that the play keys drive instead of the film. */
export const vtlSourceVideo = (host: TimelineHost): HTMLVideoElement | null =>
  host.film.source || host.film.cut.clips.length === 0 ? (host.sourcePlayer() ?? null) : null;

export function vtlToggle(host: TimelineHost): void {
  const player = vtlSourceVideo(host);
  if (player?.paused) player.play().catch(() => {});
  else if (player) player.pause();
  else if (host.film.prog.playing) host.progPause();
  else host.progPlay();
}

/** Plays one lane alone, or stops that. The pause that ends it puts the record's `solo` back. */
export async function vtlTrackPlay(host: TimelineHost, track: string): Promise<void> {
  const { film } = host;
  const again = film.listen?.id === track;
  host.progPause();
  const spans =
    track === 'v'
      ? [{ a: 0, b: cutSpan(film).end }]
      : cutAudioOf(film.cut, track).map((x) => ({ a: x.at, b: x.at + cutAudioLen(film, x) }));
  if (again || !spans.some(({ a, b }) => b > a)) return repaint(host);
  const inside = spans.some(({ a, b }) => film.prog.T >= a && film.prog.T <= b - 0.2);
  const listen = { id: track, end: Math.max(...spans.map(({ b }) => b)), solo: film.cut.solo };
  film.listen = listen;
  film.cut.solo = track;
  await host.progSeek(inside ? film.prog.T : Math.min(...spans.map(({ a }) => a)));
  if (!host.live() || film.listen !== listen) return;
  host.progPlay();
  repaint(host);
}
