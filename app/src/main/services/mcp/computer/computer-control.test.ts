/*
 * Runs the computer tools against a fake window that only records its input, so each test can
 * compare what the page was sent with what the agent was told. `openControl` builds the real
 * control over that window and keeps the registered handlers in a map, through which `call` acts
 * as the workspace's page. One test takes key words alone, one runs the tools as a provider's turn
 * does, and one goes through the local HTTP host and the saved switch. State builds up inside the
 * last two, so the order of their steps matters.
 */
import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs';
import { expect, onTestFinished, test, vi } from 'vitest';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import type { MediaEvent } from '../../../../shared/turn-events.ts';
import type { Point, WindowDriver } from '../../../core/device-types.ts';
import { connectOne } from '../mcp-client.ts';
import { createComputerControl } from './computer-control.ts';
import { keyActionOf } from './computer-keys.ts';

/** A page of 2560 by 1440 points that notes what it is sent. A card covers its last 100 points. */
function openControl(folder = tempFolder(), platform = 'linux') {
  vi.stubEnv('VARNOLT_USER_DATA', folder);
  const sent: unknown[] = [];
  const page = { isMinimized: false, isFocusInCard: false, cardComesWithInput: false };
  const note = async (input: unknown) => void sent.push(input);
  const driver: WindowDriver = {
    ...{ sendInputEvent: note, insertText: note, edit: note },
    size: async () => ({ width: 2560, height: 1440 }),
    capture: async () => ({ jpeg: Buffer.from('jpeg'), width: 1280, height: 720, scale: 2 }),
    // Without a point the question is about the focus. The band leaves out x = 2560, so a click on
    // the very corner still passes. With `cardComesWithInput` the look before the first event
    // finds nothing and the look after the press finds a card.
    isInside: async (_selector, point?: Point) =>
      point
        ? (point.y > 1340 && point.x < 2560) || (page.cardComesWithInput && sent.length > 0)
        : page.isFocusInCard,
  };
  const window = {
    isDestroyed: () => false,
    isVisible: () => true,
    isFocused: () => false,
    isMinimized: () => page.isMinimized,
  };
  const control = createComputerControl(folder, { windows: () => [window], drive: () => driver }, platform);
  onTestFinished(control.close);
  const handlers = new Map<string, (event: unknown, ...args: never[]) => unknown>();
  control.register({
    handle: (channel, answer) => handlers.set(channel, answer),
    on() {},
    validateSender: () => true,
  });
  const call = (verb: string, ...args: unknown[]) =>
    handlers.get(`computer:${verb}`)?.({}, ...(args as never[]));
  return { ...control, folder, sent, page, call };
}

// Cmd+Shift+A has no edit command and holds more than Shift, so it sends no `char`. Two names of
// one modifier count once, and "+" alone leaves no word at all. "constructor" would be found on a
// plain object, but not in a Map.
test.each([
  ['Cmd+Shift+Z', 'darwin', 'redo'],
  ['ctrl + c', 'linux', 'copy'],
  ['ctrl+c', 'darwin', 'keyDown c control, keyUp c control'],
  ['cmd+shift+a', 'darwin', 'keyDown a meta,shift, keyUp a meta,shift'],
  ['shift+a', 'linux', 'keyDown a shift, char A shift, keyUp a shift'],
  ['option+alt+F12', 'linux', 'keyDown F12 alt, keyUp F12 alt'],
  ['delete', 'linux', 'keyDown Backspace , keyUp Backspace '],
  ['hyper+a', 'linux', undefined],
  ['f13', 'linux', undefined],
  ['constructor', 'linux', undefined],
  ['+', 'linux', undefined],
])('the keys %j on %s', (keys, platform, expected) => {
  const action = keyActionOf(keys, platform);
  const events =
    Array.isArray(action) && action.map(({ type, keyCode, modifiers }) => `${type} ${keyCode} ${modifiers}`);
  expect(events ? events.join(', ') : action).toBe(expected);
});

test('input follows a screenshot, in its pixels, and never reaches a card', async () => {
  const { call, providerTools, sent, page } = openControl();
  const shown: MediaEvent[] = [];
  const turn = { send: (event: unknown) => shown.push(event as MediaEvent) > 0 };
  expect(providerTools(turn)).toBeNull();
  await call('set', true);
  const tools = providerTools(turn);
  // The record is emptied after the run has ended, so each use returns only its own events.
  const use = async (tool: string, input = {}) =>
    [(await tools?.run(`computer_${tool}`, input))?.text, sent.splice(0)] as const;
  const refused = (word: string) => [expect.stringContaining(word), []];

  expect(await use('click', { x: 1, y: 1 })).toEqual(refused('screenshot first'));
  expect(await tools?.run('computer_screenshot', {})).toMatchObject({
    image: { data: btoa('jpeg'), mime: 'image/jpeg' },
  });
  const id = shown[0]?.shotId ?? '';
  expect(await Promise.all([id, id.toUpperCase(), '../x'].map((each) => call('shot', each)))).toEqual([
    { ok: true, dataBase64: btoa('jpeg') },
    { ok: false },
    { ok: false },
  ]);

  // Pixel 1280, 720 times the scale of 2 is the page's last corner: the edge itself still counts
  // as inside.
  const at = { x: 2560, y: 1440, button: 'right', clickCount: 1 };
  expect(await use('click', { x: 1280, y: 720, button: 'right' })).toEqual([
    'Clicked at 1280, 720.',
    [
      { type: 'mouseMove', x: 2560, y: 1440 },
      { type: 'mouseDown', ...at },
      { type: 'mouseUp', ...at },
    ],
  ]);
  // One move, then two events a click: 7 is capped at 3 clicks and gives 1 + 6, 2.5 gives two
  // clicks and 1 + 4, and 0 counts as one click, 1 + 2.
  for (const [count, events] of [
    [7, 7],
    [2.5, 5],
    [0, 3],
  ])
    expect((await use('click', { x: 1, y: 1, count }))[1]).toHaveLength(Number(events));
  expect((await use('scroll', { x: 1, y: 1, amount: 3 }))[1][1]).toEqual({
    type: 'mouseWheel',
    x: 2,
    y: 2,
    deltaX: 0,
    deltaY: -120,
  });
  expect(await use('type', { text: 'Hello' })).toEqual(['The text was typed.', ['Hello']]);
  // A missing y becomes NaN, which fails every comparison and so lies outside.
  for (const point of [{ x: 1281, y: 1 }, { x: -1, y: 1 }, { x: 1 }])
    expect(await use('click', point)).toEqual(refused('outside'));
  expect(await use('key', { keys: 'hyper+a' })).toEqual(refused('not known'));

  // The press has already gone out when the card is seen, so the release goes to -1, -1 and the
  // answer is a refusal.
  page.cardComesWithInput = true;
  expect(await use('click', { x: 1, y: 1 })).toMatchObject([
    expect.stringContaining('Refused'),
    [{ type: 'mouseMove' }, { type: 'mouseDown', x: 2 }, { type: 'mouseUp', x: -1 }],
  ]);
  // Pixel 700 is page point 1400, inside the card's band, which stops the mouse tools. The
  // keyboard tools are stopped by the focus.
  page.isFocusInCard = true;
  for (const tool of ['click', 'scroll', 'type', 'key'])
    expect(await use(tool, { x: 5, y: 700, text: 'y', keys: 'enter' })).toEqual(refused('Refused'));
  // The earlier screenshot is still held, but its window is looked at again before each use.
  page.isMinimized = true;
  for (const tool of ['screenshot', 'type']) expect(await use(tool)).toEqual(refused('minimised'));
  // Only the boolean true switches on, so this string switches off. The tools handed out earlier
  // then refuse, as they ask for the switch at each call.
  await call('set', 'true');
  expect(await use('screenshot')).toEqual(refused('switched off'));
});

test('the host answers only with its token, and the switch outlives a restart', async () => {
  const control = openControl();
  expect([control.claudeBridge(), control.codexConfig()]).toEqual([null, {}]);
  await control.call('set', true);
  const file = control.claudeBridge()?.configPath ?? '';
  const { url, headers } = JSON.parse(readFileSync(file, 'utf8')).mcpServers.varnolt_computer;
  expect([statSync(file).mode & 0o777, control.codexConfig()]).toEqual([
    0o600,
    { 'mcp_servers.varnolt_computer': { url, http_headers: headers } },
  ]);
  const post = (address: string, given: object) =>
    fetch(address, {
      method: 'POST',
      headers: {
        ...given,
        'content-type': 'application/json',
        accept: 'application/json, text/event-stream',
      },
      body: JSON.stringify({ jsonrpc: '2.0', id: 1, method: 'tools/call', params: { name: 'screenshot' } }),
    });
  expect(await (await post(url, headers)).json()).toMatchObject({
    result: { content: [{ type: 'image' }, { type: 'text' }] },
  });
  // The right token at another path fails just as a wrong token at the right path does.
  const refused = await Promise.all([post(`${url}/x`, headers), post(url, { Authorization: 'Bearer 1' })]);
  expect(refused.map(({ status }) => status)).toEqual([401, 401]);

  // With the token added for it, the host is also a real server by address for our own client.
  const plainFetch = fetch;
  vi.stubGlobal('fetch', (address: URL, init: RequestInit) =>
    plainFetch(address, {
      ...init,
      headers: { ...Object.fromEntries(new Headers(init.headers)), ...headers },
    }),
  );
  const attempt = connectOne('window', { type: 'http', url }, 200_000);
  expect((await attempt.connection)?.tools.map(({ name }) => name)).toEqual([
    'screenshot',
    'click',
    'type',
    'key',
    'scroll',
  ]);
  await attempt.close();
  vi.unstubAllGlobals();

  // Closing removes the host's file with the token but leaves the switch's own file, which the
  // next control in this folder reads.
  await control.close();
  expect(existsSync(file)).toBe(false);
  const again = openControl(control.folder);
  expect(again.call('get')).toEqual({ ok: true, on: true, available: true });
  await again.call('set', false);
  // Switched off, it takes no room on a full disk.
  expect(readdirSync(control.folder)).toEqual([]);
  // On a platform without the feature, even a wanted true stays off.
  expect(await openControl(control.folder, 'win32').call('set', true)).toEqual({
    ok: true,
    on: false,
    available: false,
  });
});
