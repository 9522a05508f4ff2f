// A drag on the monitor's frame changes the montage as it goes, and is one undo step at its end.
import { cutCommit, cutRestore, cutText, LOCKED } from '../../../shared/montage/history.ts';
import { cutLocked } from '../../../shared/montage/lanes.ts';
import { t } from '../../base/i18n.ts';
import { flashStatus } from '../../base/toast.ts';
import { follow, settle, watchRecord } from '../../timeline/index.ts';
import type { VideoHost } from '../video-state.ts';

/** A hand that only clicks moves this far too. */
const STILL_PX = 3;

export function frameDrag(
  host: VideoHost,
  press: PointerEvent,
  lane: string,
  change: (pointer: PointerEvent) => void,
): void {
  const { film } = host;
  const before = cutText(film);
  const isLocked = cutLocked(film.cut, lane);
  const overtaken = watchRecord(host);
  let hasMoved = false;
  press.preventDefault();
  press.stopPropagation();
  follow(host, press, {
    move(pointer) {
      hasMoved ||= Math.hypot(pointer.clientX - press.clientX, pointer.clientY - press.clientY) > STILL_PX;
      if (!hasMoved || isLocked || overtaken()) return;
      change(pointer);
      host.progShow();
    },
    end(cancelled) {
      if (overtaken()) return host.videoPaint();
      if (cancelled) cutRestore(film, before);
      else if (hasMoved && isLocked) flashStatus(t(LOCKED), host.studio.sheet);
      if (!settle(host, cutCommit(film, before))) host.videoPaint();
    },
  });
}
