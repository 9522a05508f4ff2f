// A picture in the viewer. The window has the picture's shape, and keeps it when a corner is dragged.
import { ask } from '../../base/ask.ts';
import { el } from '../../base/el.ts';
import { appZoom, clampPopupToViewport } from '../../base/elements.ts';
import { ownWidth } from '../../base/own-width.ts';
import { sundrel } from '../../base/sundrel.ts';
import { pageSize, WIN_TOP } from '../../base/win-dots.ts';
import { planDrag } from '../../plan/plan-drag.ts';
import { viewerRefreshers } from '../files-panel.ts';
import { type Box, boxOf, clampViewerPos, EDGE, type FloatingWindow, place } from '../floating-window.ts';

const OPENING_MIN = 200;
const LONGER_SIDE_MIN = 180;
const CORNERS = ['top left', 'top right', 'bottom left', 'bottom right'] as const;

/** It opens above the composer where it fits, so that the person can write about what they see. */
function openingBox(win: HTMLElement, widest: number, ratio: number, stair: number): Box {
  const page = pageSize(win.ownerDocument);
  const tallest = Math.round(page.h * 0.7);
  // The width comes first, from 60% of the page or the picture's own width, whichever is less. If
  // the height then exceeds 70% of the page, the height is fixed and the width follows from it.
  let width = Math.min(Math.round(page.w * 0.6), widest);
  let height = Math.round(width * ratio);
  if (height > tallest) [width, height] = [Math.round(tallest / ratio), tallest];
  // Each side is raised on its own, so a very long picture opens in a box of another shape: 600 by
  // 60 becomes 600 by 200.
  [width, height] = [Math.max(width, OPENING_MIN), Math.max(height, OPENING_MIN)];
  const composer = win.ownerDocument
    .querySelector('.agent-col:not(.is-bg, .is-closed) .composer')
    ?.getBoundingClientRect();
  // A composer without height counts as absent, and 70% of the page stands in for it.
  const floor = (composer?.height ? composer.top / appZoom() : page.h * 0.7) - EDGE;
  // The top is 64 at most and moves up when the bottom would pass the floor, but never above
  // WIN_TOP, even if a tall picture then covers the composer.
  const top = Math.max(WIN_TOP, Math.min(64, Math.min(floor, page.h - EDGE) - height));
  return { ...clampViewerPos(win, 40 + stair, top, width), width, height };
}

/** The opposite corner stays where it is. */
function resizedBox(win: HTMLElement, start: Box, corner: string, dx: number, ratio: number): Box {
  const page = pageSize(win.ownerDocument);
  const isLeft = corner.endsWith('left');
  // The minimum applies to the longer side: at ratio 2 the width may shrink to 90, which leaves
  // the height at 180.
  const least = LONGER_SIDE_MIN / Math.max(1, ratio);
  const most = 0.92 * Math.min(page.w, page.h / ratio);
  // Only sideways movement counts. At a left corner, moving left widens: from left 100 and width
  // 400, a dx of -50 gives width 450 and left 50, so the right edge stays at 500.
  const width = Math.max(least, Math.min(most, start.width + (isLeft ? -dx : dx)));
  const height = width * ratio;
  const left = isLeft ? start.left + start.width - width : start.left;
  const top = corner.startsWith('top') ? start.top + start.height - height : start.top;
  return { ...clampViewerPos(win, left, top, width), width, height };
}

/** A chart is drawn anew while somebody looks at it. */
function follow(picture: HTMLImageElement, path: string): void {
  const folder = path.replace(/[/\\][^/\\]*$/, '');
  async function refresh(isChanged: (folder: string) => boolean): Promise<void> {
    // Closing the viewer does not unsubscribe; the next refresh finds the picture detached and
    // removes itself.
    if (!picture.isConnected) return void viewerRefreshers.delete(refresh);
    if (!isChanged(folder)) return;
    const file = await ask(() => sundrel().readFile(path));
    // A failed read leaves the last picture standing.
    if (file.ok && file.kind === 'image') picture.src = file.dataUrl;
  }
  viewerRefreshers.add(refresh);
}

/** False when the file is no picture that can be drawn. */
export async function showPicture(
  { win, body }: FloatingWindow,
  path: string,
  { dataUrl, name }: { dataUrl: string; name: string },
  stair: number,
): Promise<boolean> {
  const picture = Object.assign(el('img', ''), { src: dataUrl, alt: name, draggable: false });
  try {
    // Decoding comes before the body is touched, so on failure the caller can still put its own
    // note there. It also makes the natural size known for the ratio.
    await picture.decode();
  } catch {
    return false;
  }
  // A picture that reports no size counts as square.
  const ratio = (picture.naturalHeight || 1) / (picture.naturalWidth || 1);
  body.replaceChildren(picture);
  follow(picture, path);
  win.classList.add('is-picture');
  place(win, openingBox(win, ownWidth(picture) ?? Number.POSITIVE_INFINITY, ratio, stair));
  clampPopupToViewport(win);
  for (const corner of CORNERS) {
    const handle = win.appendChild(el('div', 'viewer-corner'));
    handle.dataset.corner = corner;
    let start = boxOf(win);
    const grab = () => {
      // Taken afresh at each grab, because every move is reckoned from this box and not from the
      // previous move.
      start = boxOf(win);
    };
    planDrag(handle, '', grab, (dx) => place(win, resizedBox(win, start, corner, dx, ratio)));
  }
  return true;
}
