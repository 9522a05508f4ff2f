import { stripMemoryMarkers } from '../../shared/memory-marker.ts';
import { sundrel } from '../base/sundrel.ts';
import type { LiveTurn } from './live-turn.ts';

/** Takes the markers out of everything shown and lets the main process learn from the answer. */
export function applyMemoryOnDone(turn: LiveTurn, agent: string): boolean {
  const raw = turn.raw ?? '';
  if (turn.audioMarker || !raw.includes('⟦')) return false;
  turn.raw = stripMemoryMarkers(raw);
  turn.finalRaw = stripMemoryMarkers(turn.finalRaw);
  turn.preRaw = stripMemoryMarkers(turn.preRaw);
  turn.liveRaw = turn.hadTool ? turn.finalRaw : turn.preRaw || turn.raw;
  // Memory is not worth a broken end of a turn.
  sundrel()
    ?.memoryLearn?.(raw, agent)
    .catch(() => undefined);
  return true;
}
