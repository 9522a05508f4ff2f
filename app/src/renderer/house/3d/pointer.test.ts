// @vitest-environment happy-dom

import { expect, test } from 'vitest';
import { archAddItem } from '../../../shared/house/elements.ts';
import { arch3dFirstView } from '../../../shared/house/scene/camera.ts';
import { arch3dFaces } from '../../../shared/house/scene/faces.ts';
import { houseOf } from '../../../shared/house/testing/houses.ts';
import { arch3dEdit } from './pointer.ts';

test.each(['lawn', 'bed'])('who drags on a %s in 3D turns the house, until it is selected', (kind) => {
  const house = houseOf({ site: { w: 20_000, h: 20_000 } });
  // The item lies in the middle of the site, and the pointer presses at the middle of the canvas.
  const item = Object.assign(archAddItem(house.levels[0], kind, [10_000, 10_000]), { w: 5000, d: 5000 });
  const canvas = document.createElement('canvas');
  const none = () => {};
  // The test page has no layout, and arch3dEdit divides by the canvas's width and height.
  canvas.getBoundingClientRect = () => new DOMRect(0, 0, 800, 800);
  canvas.setPointerCapture = none;
  const view = {
    canvas,
    camera: { ...arch3dFirstView(house), pitch: 1.5 },
    faces: () => arch3dFaces(house, { roof: false, upto: 0 }),
    ...{ remesh: none, draw: none, hold: none },
  };
  const sheet = { m: house, lv: 0, show: { unit: 'm' }, redraw: none };
  arch3dEdit(sheet as never, view, new AbortController().signal);
  // Yaw and x are read before the events, so a result covers one gesture alone.
  const point = (...steps: [type: string, clientX: number][]) => {
    const { yaw } = view.camera;
    const { x } = item;
    for (const [type, clientX] of steps)
      canvas.dispatchEvent(new PointerEvent(`pointer${type}`, { clientX, clientY: 400 }));
    return { isTurned: view.camera.yaw !== yaw, isMoved: item.x !== x };
  };
  // The order matters: the first drag finds the item unselected and turns the house by 0.008 × 50
  // = 0.4 radians, the still press selects it, and only then does the same drag move it. Without
  // an `up`, the last gesture never reaches archSave.
  expect(point(['down', 400], ['move', 450], ['up', 450])).toEqual({ isTurned: true, isMoved: false });
  expect(point(['down', 400], ['up', 400])).toEqual({ isTurned: false, isMoved: false });
  expect(point(['down', 400], ['move', 450])).toEqual({ isTurned: false, isMoved: true });
});
