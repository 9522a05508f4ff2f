/*
 * Drives a window through its page's browser session: takes pictures of the visible part and sends
 * mouse, wheel, key and text input. Sizes and hit tests are evaluated in the page, while pictures
 * and input go out as session commands. `dispatch` picks the command from the event's shape and
 * leaves keys to `dispatchKey`.
 */
import { setTimeout as wait } from 'node:timers/promises';
import type { Capture, InputEvent, KeyInput, WindowDriver } from '../../core/device-types.ts';
import { characterAfter, insideExpression } from '../driving.ts';
import { describeKey } from './keys.ts';
import type { Target } from './pipe.ts';
import type { ChromiumWindow } from './window.ts';

/** A window that is minimised meanwhile never answers. */
const CAPTURE_LIMIT_MS = 15_000;

type Session = Target['session'];
type CaptureOptions = Parameters<WindowDriver['capture']>[0];

export function driveWindow(window: ChromiumWindow): WindowDriver {
  const page = window.webContents;
  // Awaited for each command, since the page gets another target after a browser crash.
  const session = async () => (await page.target).session;

  async function capture({ maxWidth, quality }: CaptureOptions): Promise<Capture> {
    const view = 'scrollX, scrollY, innerWidth, innerHeight, devicePixelRatio';
    const [x, y, width, height, density] = (await page.evaluate(`[${view}]`)) as Five;
    // Shrinks to `maxWidth` device pixels but never enlarges: 1280 points at density 2 with a
    // limit of 1024 give 1024 / 2560 = 0.4.
    const scale = Math.min(1, maxWidth / (width * density));
    const clip = { x, y, width, height, scale };
    const { data } = await (await session()).send('Page.captureScreenshot', {
      format: 'jpeg',
      quality,
      clip,
    });
    const pixels = (points: number) => Math.round(points * scale * density);
    const jpeg = Buffer.from(data, 'base64');
    // The returned scale turns picture pixels back into page points: in that example 1280 / 1024 =
    // 1.25.
    return { jpeg, width: pixels(width), height: pixels(height), scale: width / pixels(width) };
  }

  return {
    size: async () =>
      (await page.evaluate('({ width: innerWidth, height: innerHeight })')) as {
        width: number;
        height: number;
      },
    // A hidden window gives undefined at once, a silent one after the limit; the timer doesn't
    // keep the process alive.
    capture: async (options) =>
      window.isVisible()
        ? Promise.race([capture(options), wait(CAPTURE_LIMIT_MS, undefined, { ref: false })])
        : undefined,
    sendInputEvent: async (event) => void (await dispatch(await session(), event)),
    insertText: async (text) => void (await (await session()).send('Input.insertText', { text })),
    edit: (command) => page.edit(command),
    isInside: async (selector, point) => (await page.evaluate(insideExpression(selector, point))) === true,
  };
}

type Five = [number, number, number, number, number];

function dispatch(session: Session, event: InputEvent): Promise<unknown> {
  if ('keyCode' in event) return dispatchKey(session, event);
  const { x, y } = event;
  if (event.type === 'mouseMove')
    return session.send('Input.dispatchMouseEvent', { type: 'mouseMoved', x, y });
  if (event.type === 'mouseWheel') {
    // The event counts the wheel the other way round: a `deltaY` of 120 is sent as -120.
    const turn = { deltaX: -event.deltaX, deltaY: -event.deltaY };
    return session.send('Input.dispatchMouseEvent', { type: 'mouseWheel', x, y, ...turn });
  }
  const type = event.type === 'mouseDown' ? 'mousePressed' : 'mouseReleased';
  const { button, clickCount } = event;
  return session.send('Input.dispatchMouseEvent', { type, x, y, button, clickCount });
}

function dispatchKey(session: Session, event: KeyInput): Promise<unknown> {
  const text = event.type === 'char' ? event.keyCode : characterAfter(event);
  // Spread last, so this text wins over one from `describeKey`; undefined adds no field.
  const key = { ...describeKey(event), ...(text === undefined ? {} : { text }) };
  return session.send('Input.dispatchKeyEvent', { type: event.type, ...key });
}
