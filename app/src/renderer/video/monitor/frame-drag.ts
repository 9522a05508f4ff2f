// A drag on the monitor's frame changes the montage as it goes, and is one undo step at its end.
import { cutHold, LOCKED } from '../../../shared/montage/history.ts';
import { cutLocked } from '../../../shared/montage/lanes.ts';
import { t } from '../../base/i18n.ts';
import { flashStatus } from '../../base/toast.ts';
import { follow, settle } from '../../timeline/index.ts';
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
  const edit = cutHold(film, () => {});
  const isLocked = cutLocked(film.cut, lane);
  let last: PointerEvent | undefined;
  const show = (pointer: PointerEvent) => {
    edit.goOn();
    change(pointer);
  };
  press.preventDefault();
  press.stopPropagation();
  follow(host, press, {
    move(pointer) {
      if (!last && Math.hypot(pointer.clientX - press.clientX, pointer.clientY - press.clientY) <= STILL_PX)
        return;
      last = pointer;
      if (isLocked) return;
      show(pointer);
      host.progShow();
    },
    end(cancelled) {
      if (last && !isLocked) show(last);
      else if (last && !cancelled) flashStatus(t(LOCKED), host.studio.sheet);
      if (!settle(host, edit.end(!cancelled))) host.videoPaint();
    },
  });
}
