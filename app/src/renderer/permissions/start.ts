/*
 * Connects the host's events to the renderer: permission requests and closings go to the
 * permission center, while written files and printed lines update the live turn of their instance,
 * and do nothing if it has none.
 */
import './permissions.css';
import { sundrel } from '../base/sundrel.ts';
import { setPrinted, setWriteProgress } from '../feed/live-phase.ts';
import { offer } from '../state/calls/index.ts';
import { answerOpenQuestion, nameAskingChat, onPermClosed, onPermRequest } from './permission-center.ts';
import { liveTurnOf } from './question-anchors.ts';

export function startPermissions(): void {
  offer({ answerOpenQuestion, nameAskingChat });
  sundrel().onPermRequest(onPermRequest);
  sundrel().onPermClosed(onPermClosed);
  sundrel().onFilesWritten(({ instanceId, done, total }) => {
    const turn = liveTurnOf(instanceId);
    if (!turn) return;
    // Taken from the page's monotonic clock, so compare it with performance.now(), not Date.now().
    turn.live.lastBeat = performance.now();
    setWriteProgress(turn, done, total);
  });
  sundrel().onPrinted(({ instanceId, line }) => {
    const turn = liveTurnOf(instanceId);
    if (!turn) return;
    turn.live.lastBeat = performance.now();
    setPrinted(turn, line);
  });
}
