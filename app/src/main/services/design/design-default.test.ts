/*
 * Exercises the default-design service on real temporary folders, so the state file, the owner's
 * copy and the digest cache are checked as they work on disk. A small harness catches the handlers
 * that `register` passes out and lets each test call a channel by its short name. Starting the
 * harness again on the same data folder stands for a restart: the new service knows just what the
 * earlier one wrote. The last two tests leave the service aside and check the CSS text made from a
 * design document.
 */
import { mkdirSync, readFileSync, rmSync, unwatchFile, utimesSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { dsTokens, type Fields } from '../../../shared/design/document.ts';
import { dsTextStyles } from '../../../shared/design/text-styles.ts';
import { tellProjectMove } from '../files/index.ts';
import { BUILT_IN, readFields, shippedFile } from './design-data.ts';
import { createDesignDefault } from './design-default.ts';
import { appCssText } from './owner-look.ts';

/**
 * `register` runs here, so whatever a test wants found at startup must be written to `data`
 * beforehand. One bound `Map.set` serves as both `handle` and `on`, as each takes a channel name
 * and a function.
 */
function start(data = tempFolder(), isOwner = false) {
  const channels = new Map<string, (event: unknown, ...args: never[]) => unknown>();
  const send = vi.fn();
  const writes = { writeWhole: writeFileSync, writeNew: writeFileSync };
  const deps = { getUserDataDir: () => data, isOwner: () => isOwner, send, ...writes };
  const design = createDesignDefault(deps);
  const keep = channels.set.bind(channels);
  design.register({ handle: keep, on: keep, validateSender: () => true });
  const copy = join(data, 'design', BUILT_IN);
  // With `isOwner` true, `register` starts polling this file; the poll has to stop when the test
  // ends. For other tests the call has nothing to stop.
  onTestFinished(() => unwatchFile(copy));
  const call = (name: string, ...args: unknown[]) =>
    channels.get(`design:${name}`)?.({}, ...(args as never[])) as Fields;
  return { ...design, data, copy, call, send };
}

test('the default is a path of the right form, outlives a restart, and its digest follows the file', () => {
  const { call, data, digest, currentPath } = start();
  // The mixed case is deliberate: the suffix is matched without regard to case.
  const path = join(data, 'A.Design.JSON');
  expect([call('get-default'), digest()]).toEqual([{ ok: true, path: null }, '']);
  expect(call('set-default', path)).toEqual({ ok: true, path });
  // In turn: a relative path, a wrong suffix, a path of 1 + 1020 + 12 = 1033 characters where the
  // limit is below 1024, and a value that is neither a string nor null. Each refusal answers with
  // the path chosen before.
  for (const bad of ['a.design.json', '/a.json', `/${'a'.repeat(1020)}.design.json`, undefined])
    expect(call('set-default', bad)).toEqual({ ok: false, path });
  // The digest cache is keyed by path and modification time, so the time is set by hand; two quick
  // writes could otherwise share one and yield the old text.
  const write = (ds: Fields, time: number) => {
    writeFileSync(path, JSON.stringify(ds));
    utimesSync(path, time, time);
  };
  // The order of `themes`, not that of the keys in `value`, decides the output: dark comes first
  // in the digest although light is written first.
  const color = {
    themes: [{ id: 'dark' }, { id: 'light' }],
    tokens: [{ name: 'bg', value: { light: '#fff', dark: '#000' } }],
  };
  const type = {
    families: { ui: 'Inter' },
    groups: [{ styles: [{ name: 'Body', fontSize: '16px', fontWeight: 400, family: 'ui' }] }],
  };
  write({ color, type, components: { tokens: [{ name: 'b', props: { bg: '{bg}' } }] } }, 1);
  expect(start(data).digest()).toBe(
    'colors (dark / light): bg #000 / #fff. fonts: ui = Inter; styles: Body 16px/400 ui. spacing: . radius: . shadow: . ' +
      'line widths: . opacity: . motion: . layers (z-index): . layout: . icons (stroke ): . components: b bg={bg}',
  );
  // Fills this instance's cache at the first modification time, so that the next digest proves the
  // cache is replaced.
  digest();
  write({ color: { tokens: [{ name: 'a', value: 'x'.repeat(7000) }] } }, 2);
  expect([digest().slice(0, 19), digest().length]).toEqual(['colors (value): a x', 6000]);
  expect(currentPath()).toBe(path);
  // The choice itself stays in memory. `digest` asks for the file's stats before it looks at the
  // cache, so the text of a removed file isn't handed out.
  rmSync(path);
  // No agent is sent to a file that isn't there.
  expect([digest(), currentPath()]).toEqual(['', null]);
  expect([call('get-default').path, call('set-default', null).path]).toEqual([null, null]);
});

test('the default is still known after its project was found in another place', () => {
  const { call, data } = start();
  const work = tempFolder();
  call('set-default', join(work, 'Shop', 'Look.design.json'));
  // `Sho` is only the beginning of the name `Shop`, so this move must leave the path alone. The
  // next one lifts the file from `Shop` into `work` itself.
  tellProjectMove(join(work, 'Sho'), join(work, 'Other'));
  tellProjectMove(join(work, 'Shop'), work);
  const path = join(work, 'Look.design.json');
  // Written only now because `get-default` answers null for a path with no file. The second
  // `start` then shows that the moved path was also saved.
  writeFileSync(path, '{}');
  expect([call('get-default'), start(data).call('get-default')]).toEqual(Array(2).fill({ ok: true, path }));
});

test('own systems get free names, lose the logo, and the newest is the default', () => {
  const { call, currentPath, storeDir, data } = start();
  expect(storeDir()).toBeNull();
  const paths = [call('create').path, call('create').path].map(String);
  expect(paths.map((path) => basename(path))).toEqual([
    'Моя система.design.json',
    'Моя система 2.design.json',
  ]);
  expect([currentPath(), storeDir()]).toEqual([paths[1], join(data, 'design')]);
  expect(readFields(paths[1] ?? '')).not.toHaveProperty('brand');
  // Without the owner flag there is neither a copy path nor any CSS. The scale is refused for
  // another reason: a colour needs six digits.
  expect([call('app-path'), call('app-css'), call('scale', '#fff')]).toEqual([
    { ok: false },
    { ok: true, css: '' },
    { ok: false },
  ]);
});

test.each([
  [1, false],
  [2, true],
])('a state of version %i that names the built-in system keeps it: %s', (v, keeps) => {
  const data = tempFolder();
  const state = join(data, 'design-default.json');
  const path = join(data, 'design', BUILT_IN);
  // Must precede `start`, since the state is read once, during `register`. The owner's copy is
  // made before that read, which is how version 1 can recognise its path and drop it.
  writeFileSync(state, JSON.stringify({ path, v }));
  expect(start(data, true).currentPath()).toBe(keeps ? path : null);
  expect(readFields(state)).toEqual({ path: keeps ? path : null, v: 2 });
});

test("the owner's copy gains what is new, keeps every edit, and tells of its changes", async () => {
  const data = tempFolder();
  // Lacks most sections and has a single colour and a single text style, so both ways of filling
  // gaps are used: whole sections, and tokens or styles within a section.
  const old = {
    color: { tokens: [{ name: 'panel', value: '#123456' }] },
    type: { groups: [{ name: 'Интерфейс', styles: [{ name: 'Код', fontSize: '11px' }] }] },
  };
  mkdirSync(join(data, 'design'));
  writeFileSync(join(data, 'design', BUILT_IN), JSON.stringify(old));
  const { copy, call, send } = start(data, true);
  const grown = readFields(copy);
  expect([dsTokens(grown, 'icons').length, dsTextStyles(grown).length]).toEqual([40, 6]);
  // The order in the pattern is that of the blocks: plain values come first, then the dark ones,
  // where `--frame` stands. The style keeps its 11px and gains only the variable name.
  expect(call('app-css').css).toMatch(/--panel: #123456;.*--fs-code: 11px;.*--frame: #0e0f11/s);
  // The watcher polls once a second and may take its first look after a write. Writing again on
  // each try gives it a later change to notice.
  await vi.waitFor(
    () => {
      writeFileSync(copy, JSON.stringify({ ...grown, color: old.color }));
      expect(send).toHaveBeenCalledWith('design:app-css-changed');
    },
    { timeout: 60_000, interval: 300 },
  );
  // No section is missing on this start, so the colours that the rewrite dropped don't come back.
  expect(dsTokens(readFields(start(data, true).copy), 'color')).toEqual(old.color.tokens);
  // Reading half a document fails before anything is written, so the text stays as it was and no
  // copy is offered.
  writeFileSync(copy, '{"half');
  expect([start(data, true).call('app-path'), readFileSync(copy, 'utf8')]).toEqual([{ ok: false }, '{"half']);
});

test('only sound values become variables, each under the selector that leaves the settings their effect', () => {
  const tokens = (values: Fields) => ({
    tokens: Object.entries(values).map(([name, value]) => ({ name, value })),
  });
  // `a` is a reference, `b` opens a comment, `Bad` has a capital, and `x` is no theme of the
  // workspace. `a` in `size` is lost too, as the colour has already taken the name; likewise the
  // hairline of 2 wins over 1.
  const color = tokens({ a: '{b}', b: 'red /* ', Bad: 'red', c: { dark: '#000', light: '#fff', x: '#111' } });
  expect(
    appCssText({
      color,
      size: tokens({ a: '1px', 'h-button': '30px', hairline: 2 }),
      border: tokens({ hairline: 1 }),
    }),
  ).toBe(
    ":root { --hairline: 2 }\n:root:not([data-density='compact']) { --h-button: 30px }\n" +
      ":root:not([data-theme='light']) { --c: #000 }\n:root[data-theme='light'] { --c: #fff }\n",
  );
});

test('the built-in system holds the values of the look', () => {
  // The path is relative, so the tests must run from the repository root. Splitting at closing
  // braces leaves the base variables in block 0 and the overrides for the second theme in block 1.
  const blocks = readFileSync('app/src/renderer/look/tokens.css', 'utf8').split('\n}\n');
  const variables = (css = '') =>
    Object.fromEntries([...css.matchAll(/(--[\w-]+): (.*?)(?:;| }$)/gm)].map(([, ...pair]) => pair));
  const [plain, density, ...themes] = appCssText(readFields(shippedFile(BUILT_IN))).split('\n');
  for (const at of [0, 1]) {
    const look = { ...variables(blocks[0]), ...variables(blocks[at]) };
    const { '--icon': _icon, '--hairline': _line, ...own } = variables(`${plain}\n${density}\n${themes[at]}`);
    // Follows `var()` one level deep, since the stylesheet may point to another variable where the
    // system holds the value itself.
    const resolved = (name: string) =>
      look[name]?.replace(/var\((.*?)\)/g, (_: string, inner: string) => look[inner]);
    expect(own).toEqual(Object.fromEntries(Object.keys(own).map((name) => [name, resolved(name)])));
    // Keeps the comparison from passing on an empty or nearly empty set of variables.
    expect(Object.keys(own).length).toBeGreaterThan(50);
  }
});
