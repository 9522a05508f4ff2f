// The five tools by which an agent looks at the workspace's own window and works in it. Nothing leaves that page.
import { messageOf } from '../../../../shared/errors.ts';
import type { Params } from '../../../../shared/strings/entry.ts';
import { textOf } from '../../../../shared/values.ts';
import type { Point, WindowDriver } from '../../../core/device-types.ts';
import { agent } from '../../../core/i18n.ts';
import type { Window } from '../../../core/shell-types.ts';
import { keyActionOf } from './computer-keys.ts';

const SHOT_WIDTH = 1280;
const JPEG_QUALITY = 70;
const CLICKS_MAX = 3;
const WHEEL_STEP = 40;
/** What an agent may look at but not use. A copy in a separate window has the same classes. */
const PERSON_ONLY = [
  // Questions to the person, and the terminal, which has no cage.
  '.perm-card, .job.asks, .modal.confirm, .term-panel',
  // The agents' own rights, and the folders that are open to them.
  '.cur-access, .access-pop, .settings-body, .mcp-panel, .proj-ed, .proj.off, .folders-section .btn',
  // A sent message is the person's word: it answers a card, and may become a task.
  '.composer .send, .composer .mic, .route-suggest, .queue-btns, .cut-work .btn, .studio-parts .menu-row',
  // What spends money, leaves this computer or replaces the workspace. An agent may have written the link itself.
  '.is-media, .dev-publish, .own-server, .github-window, .modal.update, a[target="_blank"]',
].join(', ');
/** Enter in one of these sends what it holds. */
const TEXT_FIELDS = 'input, textarea, [contenteditable]';
const OFF_PAGE: Point = { x: -1, y: -1 };

const NUMBER = { type: 'number' };
const TEXT = { type: 'string' };
const schema = (properties: Record<string, object>, ...required: string[]) =>
  ({ type: 'object', properties, required }) as const;
const SCHEMAS = {
  screenshot: schema({}),
  click: schema(
    { x: NUMBER, y: NUMBER, button: { ...TEXT, enum: ['left', 'right'] }, count: NUMBER },
    'x',
    'y',
  ),
  type: schema({ text: TEXT }, 'text'),
  key: schema({ keys: TEXT }, 'keys'),
  scroll: schema({ x: NUMBER, y: NUMBER, amount: NUMBER }, 'x', 'y', 'amount'),
};

export const COMPUTER_TOOLS: readonly string[] = Object.keys(SCHEMAS);

export const toolList = () =>
  Object.entries(SCHEMAS).map(([name, inputSchema]) => ({
    ...{ name, inputSchema },
    description: agent(`main.computer.desc.${name}`),
  }));

type Args = Readonly<Record<string, unknown>>;
type Item = { type: 'text'; text: string } | { type: 'image'; data: string; mimeType: string };
type ToolAnswer = { content: Item[]; isError?: true };

type ShownWindow = Pick<Window, 'isDestroyed' | 'isVisible' | 'isMinimized' | 'isFocused'>;

export interface Screen<Own extends ShownWindow = ShownWindow> {
  /** The workspace's own windows, never a dialog of the shell. */
  windows(): Own[];
  drive(window: Own): WindowDriver;
}

/** The last screenshot, whoever took it: every point is one of its pixels. */
interface ShotFrame {
  readonly window: ShownWindow;
  readonly driver: WindowDriver;
  readonly width: number;
  readonly height: number;
  /** Points of the page for each pixel. */
  readonly scale: number;
}

const said = (key: string, params?: Params): ToolAnswer => ({
  content: [{ type: 'text', text: agent(`main.computer.${key}`, params) }],
});
const failure = (key: string, params?: Params): ToolAnswer => ({ ...said(key, params), isError: true });
const isShown = (window: ShownWindow) => !window.isDestroyed() && window.isVisible() && !window.isMinimized();

function toPage({ width, height, scale }: ShotFrame, args: Args): Point | undefined {
  const [x, y] = [Number(args.x), Number(args.y)];
  const isInside = x >= 0 && y >= 0 && x <= width && y <= height;
  return isInside ? { x: Math.round(x * scale), y: Math.round(y * scale) } : undefined;
}

async function useMouse(frame: ShotFrame, name: string, args: Args): Promise<ToolAnswer> {
  const { driver } = frame;
  const point = toPage(frame, args);
  if (!point) return failure('outside', args);
  if (await driver.isInside(PERSON_ONLY, point)) return failure('personOnly');
  await driver.sendInputEvent({ type: 'mouseMove', ...point });
  if (name === 'scroll') {
    const deltaY = Math.round(-WHEEL_STEP * (Number(args.amount) || 0)) || 0;
    await driver.sendInputEvent({ type: 'mouseWheel', ...point, deltaX: 0, deltaY });
    return said('scrolled');
  }
  const button = args.button === 'right' ? 'right' : 'left';
  const count = Math.min(CLICKS_MAX, Math.max(1, Number(args.count) || 1));
  for (let clickCount = 1; clickCount <= count; clickCount++) {
    const press = { button, clickCount } as const;
    await driver.sendInputEvent({ type: 'mouseDown', ...point, ...press });
    // A card may have come under the pointer since the look above. A button released elsewhere clicks nothing.
    const isOnCard = await driver.isInside(PERSON_ONLY, point);
    await driver.sendInputEvent({ type: 'mouseUp', ...(isOnCard ? OFF_PAGE : point), ...press });
    if (isOnCard) return failure('personOnly');
  }
  return said('clicked', args);
}

async function useKeyboard(
  { driver }: ShotFrame,
  name: string,
  args: Args,
  platform: string,
): Promise<ToolAnswer> {
  if (await driver.isInside(PERSON_ONLY)) return failure('personOnly');
  if (name === 'type') {
    await driver.insertText(textOf(args.text));
    return said('typed');
  }
  const keys = textOf(args.keys);
  const action = keyActionOf(keys, platform);
  if (!action) return failure('unknownKey', { keys });
  const isEnter = Array.isArray(action) && action[0]?.keyCode === 'Enter';
  if (isEnter && (await driver.isInside(TEXT_FIELDS))) return failure('personSends');
  if (typeof action === 'string') await driver.edit(action);
  else for (const event of action) await driver.sendInputEvent(event);
  return said('pressed', { keys });
}

export function createComputerTools(screen: Screen, isOn: () => boolean, platform: string) {
  let frame: ShotFrame | undefined;
  let lastCall: Promise<unknown> = Promise.resolve();

  /** The focused one, else the largest. */
  async function ownWindow(): Promise<ShownWindow | undefined> {
    const shown = screen.windows().filter(isShown);
    const focused = shown.find((window) => window.isFocused());
    if (focused) return focused;
    const sizes = await Promise.all(shown.map((window) => screen.drive(window).size()));
    const areas = sizes.map(({ width, height }) => width * height);
    return shown[areas.indexOf(Math.max(...areas))];
  }

  async function screenshot(): Promise<ToolAnswer> {
    const window = await ownWindow();
    if (!window) return failure('noWindow');
    const driver = screen.drive(window);
    const shot = await driver.capture({ maxWidth: SHOT_WIDTH, quality: JPEG_QUALITY });
    if (!shot?.jpeg.length) return failure('shotFailed');
    const { width, height, scale } = shot;
    frame = { window, driver, width, height, scale };
    const picture = { type: 'image', data: shot.jpeg.toString('base64'), mimeType: 'image/jpeg' } as const;
    return { content: [picture, ...said('shotDone', { w: width, h: height }).content] };
  }

  function carryOut(name: string, args: Args): ToolAnswer | Promise<ToolAnswer> {
    if (!isOn()) return failure('off');
    if (name === 'screenshot') return screenshot();
    if (!frame) return failure('shotFirst');
    if (!isShown(frame.window)) return failure('noWindow');
    if (name === 'click' || name === 'scroll') return useMouse(frame, name, args);
    if (name === 'type' || name === 'key') return useKeyboard(frame, name, args, platform);
    return failure('unknownTool', { name });
  }

  /** One call at a time: else one agent's Tab could move the focus into a card just before another's Enter. */
  return function callTool(name: string, args: Args): Promise<ToolAnswer> {
    const answer = lastCall
      .then(() => carryOut(name, args))
      .catch((error) => failure('failed', { error: messageOf(error) }));
    lastCall = answer;
    return answer;
  };
}

export type CallTool = ReturnType<typeof createComputerTools>;
