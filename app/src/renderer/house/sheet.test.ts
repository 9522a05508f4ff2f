// @vitest-environment happy-dom

import { expect, test } from 'vitest';
import { archAddWall } from '../../shared/house/draw-wall.ts';
import { through } from '../../shared/house/drawings/figure.ts';
import { archAddItem } from '../../shared/house/elements.ts';
import { archSerialize, parseArch } from '../../shared/house/file.ts';
import { archLen, archSides } from '../../shared/house/geometry.ts';
import { archOutline } from '../../shared/house/indoors.ts';
import { archLayoutAdd, archStackLevel } from '../../shared/house/layouts.ts';
import type { Level, Pt, Wall } from '../../shared/house/model.ts';
import { archHouseShift } from '../../shared/house/move.ts';
import { archAddRadiators } from '../../shared/house/radiators.ts';
import { archRoofs } from '../../shared/house/roofs.ts';
import { archNewStair } from '../../shared/house/stairs.ts';
import { archStretch } from '../../shared/house/stretch.ts';
import {
  hostileText,
  houseText,
  shedAt,
  starter,
  wallIn,
  wallsAround,
} from '../../shared/house/testing/houses.ts';
import { archThicken } from '../../shared/house/thicken.ts';
import { archChoose } from '../../shared/house/variants.ts';
import { startLastEdits } from '../base/last-edits.ts';
import { closePlanWindow } from '../plan/plan-stage.ts';
import { studioUndo } from '../studio/studio-save.ts';
import { allSteps, type StudioState } from '../studio/studio-state.ts';
import { openStudio, studioReload } from '../studio/studio-window.ts';
import { one, openStudioPage, textsOf } from '../studio/testing/studio-page.ts';
import { dragOf } from './plan/drags.ts';
import { ARCH_SECTIONS } from './plan/sections.ts';
import { archDraftClick, archPlaceItem, archToolPick, snapped } from './plan/tools.ts';
import { archPrint, archPrintMount } from './print/print.ts';
import { houseSheet } from './sheet.ts';
import {
  ARCH_VIEWS,
  type ArchSheetState,
  archEditSelect,
  archLevel,
  archOpenLevel,
  archRead,
  archSave,
  archSelected,
  archSet,
  archState,
} from './sheet-state.ts';
import { startHouse } from './start.ts';
import { archUndo } from './undo.ts';

/**
 * `openHouse` writes this file before the studio opens. A later `write(NAME, …)` in a test plays
 * an agent that changes the file on disk while the sheet is open, and `read(NAME)` shows what has
 * really been saved.
 */
const NAME = 'home.arch.json';

/**
 * The file has to exist before `openStudio`, which takes it as `studio.file`. `archState` hands
 * out one object per studio and path, so the `sheet` returned here is the one that the page draws.
 * A test may therefore set its fields directly and call `redraw` or `archSave`.
 */
async function openHouse(text: string) {
  const page = openStudioPage();
  startHouse();
  page.write(NAME, text);
  const studio = (await openStudio(page.col)) as StudioState;
  return { ...page, studio, sheet: archState(studio, studio.file?.path ?? '') };
}

/**
 * The row's key is the code of the material. The event does not bubble, so it reaches a listener
 * on the input itself and none on the table around it. The value must be set first, since the
 * listener reads it during the dispatch.
 */
function typePrice(code: string, value: string): void {
  Object.assign(one(`tr[data-key="${code}"] input`), { value }).dispatchEvent(new Event('change'));
}

test("an agent's write between an edit and its save leaves both, and undo takes back the person's alone", async () => {
  const { studio, write, read } = await openHouse(archSerialize(starter()));
  // The order matters: `flush` brings the waiting edit to the disk, and the reload then takes in
  // what lies there. The keys come from the file and not from the sheet, so an edit that was
  // merely shown would not count.
  const saved = async () => {
    await studio.file?.flush?.();
    await studioReload(studio, true);
    return Object.keys(parseArch(read(NAME) ?? '')?.prices ?? {});
  };
  one('[role="tab"][data-key="estimate"]').click();
  typePrice('block', '5200');
  // The agent starts from the bare house and knows nothing of the typed price for blocks, which is
  // not saved yet. If either text simply replaced the other, one of the two prices would be lost.
  write(NAME, archSerialize({ ...starter(), prices: { glue: { price: 400, note: '' } } }));
  expect([await saved(), textsOf('.toast').length]).toEqual([['block', 'glue'], 0]);
  typePrice('sand', '900');
  expect(await saved()).toEqual(['block', 'glue', 'sand']);
  // Two undos for two typed prices: the first takes back sand, the second block. Glue came from
  // the agent between the edits and is still there afterwards.
  studioUndo(studio);
  studioUndo(studio);
  expect(await saved()).toEqual(['glue']);
});

test("each undo takes back one step, whenever an agent's write was taken in", async () => {
  const { studio, write, read } = await openHouse(archSerialize(starter()));
  // The codes are sorted, so the comparison does not depend on the order in which the person's and
  // the agent's prices were merged into the file.
  const priced = async () => {
    await studio.file?.flush?.();
    return Object.keys(parseArch(read(NAME) ?? '')?.prices ?? {}).sort();
  };
  const agentPrices = (...codes: string[]) => {
    const prices = Object.fromEntries(codes.map((code) => [code, { price: 400, note: '' }]));
    write(NAME, archSerialize({ ...starter(), prices }));
  };
  one('[role="tab"][data-key="estimate"]').click();
  typePrice('block', '5200');
  agentPrices('glue');
  // This save is started but not awaited, so that the price of sand is typed while the first flush
  // is still under way. Awaiting it here would test two edits that follow each other neatly.
  const first = priced();
  typePrice('sand', '900');
  await first;
  const seen = [await priced()];
  agentPrices('block', 'glue', 'lintel', 'sand');
  // The agent's last write has not been taken in when the loop begins. The loop runs until the
  // history of this file is empty, so a step too many or too few would change the length of the
  // list below.
  while (studio.history.get(studio.file?.path ?? '')?.length) {
    studioUndo(studio);
    seen.push(await priced());
  }
  // From the top: the first undo takes back sand, though the agent wrote lintel after it, and
  // lintel stays. The next one takes back lintel, then block goes, and at last glue. One code
  // disappears at a time.
  expect(seen.map((codes) => codes.join(' '))).toEqual([
    'block glue sand',
    'block glue lintel',
    'block glue',
    'glue',
    '',
  ]);
});

// A comma before exactly three digits groups thousands in 1,250, but after a lone zero it marks
// decimals: 0,125 becomes 0.13, for a price is rounded to two places. In 1 250,50 the space groups
// and the comma is the decimal mark. A currency sign is dropped.
test.each([
  ['1,250', 1250],
  ['1,000,000.50 ₽', 1_000_000.5],
  ['1 250,50', 1250.5],
  ['12,5', 12.5],
  ['0,125', 0.13],
])('the price typed as %s', async (text, price) => {
  const { sheet } = await openHouse(archSerialize(starter()));
  one('[role="tab"][data-key="estimate"]').click();
  typePrice('glue', text);
  expect(sheet.m.prices.glue?.price).toBe(price);
});

test('a size in millimetres may be typed as the plan writes it: 1,200', async () => {
  const { sheet } = await openHouse(archSerialize(starter()));
  // With metres chosen for the plan, this field takes millimetres. A comma read as a decimal mark
  // would make the sill 1.2 mm instead of 1200.
  Object.assign(sheet, { show: { ...sheet.show, unit: 'm' } });
  const pane = sheet.m.levels[0]?.openings.find(({ kind }) => kind === 'window');
  // The window is held from `sheet.m`, which edits change in place. That is why the same object
  // can be asked for its sill at the end.
  archEditSelect(sheet, { type: 'open', lv: 0, id: pane?.id ?? '' });
  const sill = one('[data-key^="arch.prop.sill"] input');
  Object.assign(sill, { value: '1,200' }).dispatchEvent(new Event('change', { bubbles: true }));
  expect(pane?.sill).toBe(1200);
});

test('a price that is half typed stays in its field when an agent rewrites the house', async () => {
  const { studio, write, read } = await openHouse(archSerialize(starter()));
  one('[role="tab"][data-key="estimate"]').click();
  // The field is looked up anew at each call, because a redraw could have replaced it. The check
  // below then compares the focused element with the field that is in the page now.
  const price = () => one<HTMLInputElement>('tr[data-key="glue"] input');
  price().focus();
  // An `input` event without a `change` stands for typing that has not been committed, so the
  // sheet has nothing to save yet while the agent's text comes in.
  Object.assign(price(), { value: '52' }).dispatchEvent(new Event('input', { bubbles: true }));
  write(NAME, archSerialize({ ...starter(), region: 'Tver' }));
  await studioReload(studio);
  await expect.poll(() => studio.file?.text).toContain('Tver');
  expect([document.activeElement, price().value]).toEqual([price(), '52']);
  // The remaining digits are added to what survived: 52 becomes 5200. Enter then commits the price
  // and moves on to the row of the next material, which is why the focus is expected in the lintel
  // row.
  price().value += '00';
  price().dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
  expect(document.activeElement?.closest('tr')?.dataset.key).toBe('lintel');
  await studio.file?.flush?.();
  const { region, prices } = parseArch(read(NAME) ?? '') ?? {};
  expect([region, prices?.glue?.price]).toEqual(['Tver', 5200]);
});

test('a drag that an agent cut short leaves the file of the agent as it was written', async () => {
  const { studio, sheet, write, read } = await openHouse(archSerialize(starter()));
  const item = { id: 'f1', kind: 'sofa', x: 7000, y: 7000 };
  const [level] = starter().levels;
  const text = houseText({ levels: [{ ...level, items: [item] }] });
  write(NAME, text);
  await studioReload(studio, true);
  // Nothing was changed since the reading, so the house serializes to `sheet.written` and
  // `archSave` writes no file. Comparing with the file's own text would be wrong here: an agent
  // may format the same house in another way, and its text has to stay as it is, character for
  // character.
  expect(archSave(sheet)).toBe(true);
  await studio.file?.flush?.();
  expect([read(NAME), textsOf('.studio-undo-btn').length]).toEqual([text, 1]);
  // A real change makes the serialized text differ from `sheet.written`, and now the file is
  // rewritten. This shows that the quiet save before has not left the sheet unable to save.
  archSet(sheet, () => Object.assign(sheet.m.levels[0]?.items[0] ?? {}, { x: 8000 }));
  await studio.file?.flush?.();
  expect(parseArch(read(NAME) ?? '')?.levels[0]?.items).toMatchObject([{ x: 8000 }]);
});

test('a press on the septic tank lets go of the door that was chosen before, so that Delete leaves it', async () => {
  const { sheet } = await openHouse(archSerialize(starter()));
  // A pointer event made by a script has no live pointer that could be captured, so the capture is
  // replaced by a function that does nothing. The other tests that press on the drawing do the
  // same.
  const area = Object.assign(one('.arch-drawing'), { setPointerCapture: () => undefined });
  // The press is told apart by the data of the element under it, so a bare element with the type
  // and id of the tank is enough, and no tank has to be drawn. Its event must bubble to reach the
  // drawing.
  const tank = document.createElement('i');
  Object.assign(tank.dataset, { type: 'util', id: 'septic' });
  area.append(tank);
  archEditSelect(sheet, { type: 'open', lv: 0, id: 'o2' });
  tank.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true, button: 0 }));
  expect(sheet.sel).toBeUndefined();
});

test('a double click on "+" beside the layouts adds one', async () => {
  const { sheet } = await openHouse(archSerialize(starter()));
  // In a browser, `detail` counts the clicks that follow each other quickly. The second click of a
  // double click comes with 2 and must not add another layout.
  for (const detail of [1, 2])
    one('[data-key="add"]').dispatchEvent(new MouseEvent('click', { detail, bubbles: true }));
  expect(sheet.m.alts).toHaveLength(1);
});

test('a double click with a tool places one thing, and the next press another', async () => {
  const { sheet } = await openHouse(archSerialize(starter()));
  const area = Object.assign(one('.arch-drawing'), { setPointerCapture: () => undefined });
  archToolPick(sheet, 'item', { itemKind: 'socket' });
  const place = { bubbles: true, button: 0, clientX: 90, clientY: 90 };
  // A `pointerdown` carries no count of clicks, so the time between two presses has to tell.
  // `timeStamp` is read-only and set when the event is made, hence the property defined over it.
  const pressAt = (timeStamp: number) =>
    area.dispatchEvent(
      Object.defineProperty(new PointerEvent('pointerdown', place), 'timeStamp', { value: timeStamp }),
    );
  // The press at 1200 comes 200 ms after the first and belongs to a double click, while the one at
  // 9000 is a press of its own. All three hit the same point, so two items are left.
  for (const at of [1000, 1200, 9000]) pressAt(at);
  expect(sheet.m.levels[0]?.items).toHaveLength(2);
});

test('what is put beside the house while an upper floor is open stands on the ground, and on a balcony stays there', async () => {
  const house = starter();
  archStackLevel(house, String);
  const { sheet } = await openHouse(archSerialize(house));
  const kindsOn = () => sheet.m.levels.map(({ items }) => items.map(({ kind }) => kind));
  // The upper floor stays open for both placements. The bench at [8000, 8000] lies within the
  // outline of the house and stays on that floor. The shed at [2500, 20,000] lies outside, so it
  // goes to the ground floor, and the sheet opens that floor with the shed selected.
  archOpenLevel(sheet, 1);
  archToolPick(sheet, 'item', { itemKind: 'bench' });
  archPlaceItem(sheet, [8000, 8000]);
  archToolPick(sheet, 'item', { itemKind: 'shed' });
  archPlaceItem(sheet, [2500, 20_000]);
  expect([kindsOn(), sheet.lv, sheet.sel]).toEqual([[['shed'], ['bench']], 0, { type: 'item', id: 'f1' }]);
});

test('who takes back the third floor is on the second one again', async () => {
  const house = starter();
  archStackLevel(house, String);
  const { sheet } = await openHouse(archSerialize(house));
  // The third floor is added in the open sheet and not in the text, so that it is a step to undo.
  // After the undo `lv` is 2 while two floors are left. `archRead` then takes the last floor, 1,
  // because the layout is still the same; another layout would open at 0.
  archStackLevel(sheet.m, String);
  archOpenLevel(sheet, 2);
  archSave(sheet);
  archUndo(sheet, false);
  expect([sheet.m.levels.length, sheet.lv]).toEqual([2, 1]);
});

test('undo and redo lead to the floor and the tab of their step', async () => {
  const house = starter();
  archStackLevel(house, String);
  const { studio, sheet, write } = await openHouse(archSerialize(house));
  // Opening a floor also drops the selection and the draft, so each edit starts from the same
  // state. The stage is left alone here and is set separately.
  const open = (tab: ArchSheetState['tab'], lv = 0) => {
    archOpenLevel(sheet, lv);
    Object.assign(sheet, { tab }).redraw();
  };
  const place = () => `${sheet.tab} ${sheet.lv} ${sheet.stage}`;
  const edits: [...Parameters<typeof open>, stage: string, edit: () => void][] = [
    ['plan', 1, 'walls', () => archAddItem(archLevel(sheet), 'sofa', [8000, 8000])],
    ['estimate', 0, 'walls', () => typePrice('glue', '400')],
    ['elev', 1, 'walls', () => archLevel(sheet).openings.pop()],
    ['plan', 0, 'site', () => Object.assign(sheet.m.site, { septic: [1000, 1000] })],
  ];
  for (const [tab, lv, stage, edit] of edits) {
    open(tab, lv);
    sheet.stage = stage;
    archSet(sheet, edit);
    // Each edit is on disk before the next one begins, so the steps do not depend on how edits
    // made in quick succession are saved.
    await studio.file?.flush?.();
  }
  // The agent's text is built on the sheet's house and so contains the four edits before it. It
  // changes the region and takes the typed price away, and this is the fifth step to go back over.
  write(NAME, archSerialize({ ...sheet.m, region: 'Tver', prices: {} }));
  await studioReload(studio, true);
  sheet.stage = 'walls';
  const steps = (isRedo: boolean) =>
    [1, 2, 3, 4, 5].map(() => {
      archUndo(sheet, isRedo);
      return place();
    });
  open('plan');
  const back = steps(false);
  sheet.stage = 'walls';
  open('plan');
  // Undoing the removed window stays on the plan, which was open already and shows windows, too.
  // Its redo comes from the estimate and opens the elevations, where the edit was made. A step
  // that belongs to no floor, such as a price or the tank, leaves the open floor as it is: after
  // the plan of floor 1 comes `estimate 1`.
  expect([back, steps(true)]).toEqual([
    ['estimate 0 walls', 'plan 0 site', 'plan 1 site', 'estimate 1 site', 'plan 1 site'],
    ['plan 1 walls', 'estimate 1 walls', 'elev 1 walls', 'plan 1 site', 'estimate 1 site'],
  ]);
});

test('an undo that leads to a view without a redo button tells the way forward, and Ctrl+Y takes it', async () => {
  const { studio, sheet } = await openHouse(archSerialize(starter()));
  Object.assign(sheet, { tab: 'estimate' }).redraw();
  typePrice('glue', '400');
  await studio.file?.flush?.();
  one('[role="tab"][data-key="plan"]').click();
  const undo = one('.arch-sheet [title="Undo"]');
  // `click()` called from a script moves no focus. The button is focused first, as a real press
  // would do it, because the keys below are sent to whatever has the focus after the undo has
  // changed the view.
  undo.focus();
  undo.click();
  expect([sheet.tab, sheet.m.prices, textsOf('.toast').join()]).toEqual([
    'estimate',
    {},
    expect.stringContaining('Ctrl+Shift+Z'),
  ]);
  // The way forward has two shortcuts. The message names Ctrl+Shift+Z, and the test presses the
  // other one.
  const press = { key: 'y', ctrlKey: true, bubbles: true };
  document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', press));
  expect(sheet.m.prices).toMatchObject({ glue: { price: 400 } });
});

test('undo leads to a typed price also after another material was tried, and left the same house', async () => {
  const { studio, sheet } = await openHouse(archSerialize(starter()));
  const tabs: string[] = [];
  for (const [tab, edit] of [
    ['estimate', () => typePrice('block', '145')],
    ['setup', () => archSet(sheet, () => archChoose(sheet.m, 'build.walls.material', 'foamblock'))],
    ['setup', () => archSet(sheet, () => archChoose(sheet.m, 'build.walls.material', 'gasblock'))],
  ] as const) {
    Object.assign(sheet, { tab }).redraw();
    edit();
    await studio.file?.flush?.();
  }
  // The second change of material brings back the very text that the first step had left. That
  // text alone would fit two places, so a place is noted with the texts before and after its edit.
  // The last undo then finds the estimate, where the price was typed.
  for (let n = 0; n < 3; n += 1) {
    archUndo(sheet, false);
    tabs.push(sheet.tab);
  }
  expect(tabs).toEqual(['setup', 'setup', 'estimate']);
});

test('a right click on a drawing opens no menu for texts', async () => {
  await openHouse(archSerialize(starter()));
  // `dispatchEvent` returns false when a listener has cancelled the event, which needs
  // `cancelable`. So false means that no menu opens on the drawing, and true that a field keeps
  // its menu for copying and pasting.
  const isLeft = (at: string) =>
    one(at).dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }));
  expect(['.arch-plan svg', '.arch-props input'].map(isLeft)).toEqual([false, true]);
});

test('a look at another layout is no step, and undo and redo open the one that was drawn in', async () => {
  const house = { ...starter(), layoutName: 'Own' };
  const alts = [{ name: 'Other', levels: house.levels }];
  const { studio, sheet } = await openHouse(archSerialize({ ...house, alts }));
  const draw = async (kind: string) => {
    archSet(sheet, () => archAddItem(archLevel(sheet), kind, [8000, 8000]));
    await studio.file?.flush?.();
  };
  // Value 0 is the first layout that waits. With two layouts the open one and the waiting one
  // change places, so the same choice leads back and forth.
  const look = () => {
    const list = one<HTMLSelectElement>('.arch-layouts select');
    Object.assign(list, { value: '0' }).dispatchEvent(new Event('change'));
  };
  const [undo, redo] = [false, true].map((isRedo) => () => archUndo(sheet, isRedo));
  await draw('sofa');
  look();
  await draw('bed');
  // Each act is followed by the name of the open layout and its items. The bed was drawn in Other
  // and the sofa in Own, so the first undo leads from Own to Other, and the next, after a look,
  // takes the sofa from Own. The undo after that finds no step and changes nothing, and the looks
  // in between have cost none.
  const seen = [look, undo, look, undo, undo, look, redo, redo, look, undo].map((act) => {
    act?.();
    return [sheet.m.layoutName, ...archLevel(sheet).items.map(({ kind }) => kind)].join(' ');
  });
  expect(seen).toEqual([
    'Own sofa',
    'Other',
    'Own sofa',
    'Own',
    'Own',
    'Other',
    'Own sofa',
    'Other bed',
    'Own sofa',
    'Other',
  ]);
});

test("an undo of an agent's change in the layout that waits opens that one", async () => {
  const house = { ...starter(), alts: [{ name: 'Other', levels: starter().levels }] };
  const { studio, sheet, write } = await openHouse(archSerialize(house));
  // This changes the test's own copy, since the sheet parsed its house from text. The bed goes
  // into the layout that is not open, so nothing on the open plan would show what the undo takes
  // back.
  archAddItem(house.alts[0]?.levels[0] as Level, 'bed', [8000, 8000]);
  write(NAME, archSerialize(house));
  await studioReload(studio, true);
  archUndo(sheet, false);
  expect([sheet.tab, sheet.m.layoutName, archLevel(sheet).items]).toEqual(['plan', 'Other', []]);
});

test('an undo in 3D opens the floor of its step where that is hidden', async () => {
  const house = starter();
  archStackLevel(house, String);
  const { sheet } = await openHouse(archSerialize(house));
  Object.assign(sheet, { tab: '3d', lv: 1 }).redraw();
  archSet(sheet, () => archAddItem(archLevel(sheet), 'sofa', [8000, 8000]));
  // `upto` is how many floors are shown from the ground up. With 1 the edited floor, index 1, is
  // out of sight; the undo must raise it to 2, or its effect could not be seen.
  Object.assign(sheet.v3 ?? {}, { upto: 1, roof: false });
  archUndo(sheet, false);
  expect(sheet).toMatchObject({ tab: '3d', lv: 1, v3: { upto: 2 } });
});

test('Escape closes the settings of the plan, and only the next one puts the tool away', async () => {
  const { sheet } = await openHouse(archSerialize(starter()));
  sheet.tool = 'window';
  const button = one('.arch-bar [title="Plan settings"]');
  button.focus();
  button.click();
  // The key is sent from the focused element and bubbles up, so the handler nearest to the open
  // settings can take the first Escape. Both presses run in the order of the list below, after the
  // first look at `hidden`.
  const press = () => {
    const key = new KeyboardEvent('keydown', { key: 'Escape', bubbles: true });
    document.activeElement?.dispatchEvent(key);
    return [one('.arch-settings').hidden, sheet.tool];
  };
  expect([one('.arch-settings').hidden, press(), press()]).toEqual([
    false,
    [true, 'window'],
    [true, 'select'],
  ]);
});

test('after a typed size Escape puts the tool away, and undo and Delete work in any view', async () => {
  const { studio, sheet } = await openHouse(archSerialize(starter()));
  const press = (key: string, more = {}) =>
    document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, ...more }));
  const field = () => one<HTMLInputElement>('[data-key^="arch.prop.levelH"] input');
  // The height is read from the text of the studio's file, not from `sheet.m`. It shows that the
  // edit, the undo and the redo have reached the saved text.
  const height = () => parseArch(studio.file?.text ?? '')?.levels[0]?.height;
  Object.assign(sheet, { tool: 'window' });
  field().focus();
  // This computer's sizes are in inches.
  Object.assign(field(), { value: '130' }).dispatchEvent(new Event('change', { bubbles: true }));
  // The field has the focus when Escape is pressed, and the tool is still put away. The typed 130
  // inches are 130 × 25.4 = 3302 mm.
  press('Escape');
  expect([sheet.tool, height()]).toEqual(['select', 3302]);
  field().focus();
  press('z', { ctrlKey: true });
  expect(height()).toBe(3000);
  const elevations = one('[role="tab"][data-key="elev"]');
  elevations.focus();
  elevations.click();
  press('Z', { ctrlKey: true, shiftKey: true });
  expect(height()).toBe(3302);
  one('[role="tab"][data-key="plan"]').click();
  const levels = () => parseArch(studio.file?.text ?? '')?.levels.length;
  // A floor is added and removed again by buttons that take the focus. The undo after them has to
  // work from wherever the focus went when the head was redrawn, and it brings back the second
  // floor.
  for (const name of ['Add a floor on top, with the same outer walls and windows', 'Remove the top floor']) {
    const button = one(`[title="${name}"]`);
    await studio.file?.flush?.();
    button.focus();
    button.click();
  }
  expect(levels()).toBe(1);
  press('z', { ctrlKey: true });
  expect(levels()).toBe(2);
  // The door is chosen on the plan and deleted from the elevations: the selection belongs to the
  // sheet and outlives a change of tab.
  archEditSelect(sheet, { type: 'open', lv: 0, id: 'o2' });
  elevations.click();
  one('.arch-3d-wrap > .pane').focus();
  press('Delete');
  expect(parseArch(studio.file?.text ?? '')?.levels[0]?.openings.some(({ id }) => id === 'o2')).toBe(false);
});

// Heights are kept in whole millimetres: 114 in × 25.4 = 2895.6 becomes 2896, and the field shows
// 114 again. Feet, inches and fractions may be mixed, so 9' 10 1/8" is 118.125 in, or 3000 mm.
// What is no size leaves the height at 3000, and the field returns to 118.11.
test.each([
  ['96', 2438, '96in= 8′ 0″'],
  [`9' 10 1/8"`, 3000, '118.11in= 9′ 10″'],
  ['9 ft 6 in', 2896, '114in= 9′ 6″'],
  [`9'-6"`, 2896, '114in= 9′ 6″'],
  ['108 1/2', 2756, '108.5in= 9′ 1″'],
  ["9 o'clock", 3000, '118.11in= 9′ 10″'],
])('who measures in feet and inches may type %j', async (typed, height, shown) => {
  const { sheet } = await openHouse(archSerialize(starter()));
  const field = () => one('[data-key^="arch.prop.levelH"] .field');
  const input = () => field().querySelector('input') as HTMLInputElement;
  Object.assign(input(), { value: typed }).dispatchEvent(new Event('change', { bubbles: true }));
  // An input's value is not part of `textContent`, so the two are joined: the number, its unit and
  // the same size in feet and inches beside it.
  expect([sheet.m.levels[0]?.height, input().value + field().textContent]).toEqual([height, shown]);
});

test('a house that is opened has the keys, but takes them from nobody who types', async () => {
  const page = await openHouse(archSerialize(starter()));
  expect(document.activeElement?.className).toBe('arch-plan');
  // The sheet is emptied so that `draw` has to build it as if the house were just opened. The
  // focus is then in a field outside it and must stay there.
  page.studio.sheet.replaceChildren();
  const field = document.body.appendChild(document.createElement('input'));
  field.focus();
  houseSheet.draw(page.studio, page.studio.file as NonNullable<StudioState['file']>);
  expect(document.activeElement).toBe(field);
  field.remove();
});

test('a plot that is made deeper is shown whole, down to the street and clear of the hint', async () => {
  const { sheet } = await openHouse(archSerialize(starter()));
  // The test's page lays nothing out, so a size is given to the drawing by hand. Without it there
  // would be no area to fit the view into.
  Object.defineProperties(one('.arch-drawing'), {
    clientWidth: { value: 600 },
    clientHeight: { value: 400 },
  });
  Object.assign(sheet, { stage: 'site' }).redraw();
  archSet(sheet, () => Object.assign(sheet.m.site, { h: 60_000 }));
  const { y = 0, k = 1 } = sheet.view ?? {};
  // `k` is millimetres per screen point, so this is the height on the screen at which the far edge
  // of the plot is drawn. Below 360 of 400 points, at least 40 are left for the hint under it.
  expect((60_000 - y) / k).toBeLessThan(360);
});

test('a size that a field does not take is refused in words', async () => {
  const { sheet } = await openHouse(archSerialize(starter()));
  const input = one('[data-key^="arch.prop.levelH"] input');
  // 70 inches are 1778 mm. The field takes 2000 to 6000 mm, which the message gives in the unit of
  // the field, and the old height stays.
  Object.assign(input, { value: '70' }).dispatchEvent(new Event('change', { bubbles: true }));
  expect([sheet.m.levels[0]?.height, textsOf('.toast')]).toEqual([
    3000,
    [expect.stringMatching(/refused: .* from 78.74 to 236.22 in/)],
  ]);
});

test.each([
  [
    'dragged',
    (sheet, wall) => dragOf(sheet, { type: 'wall', id: wall.id }, [15_000, 9000])?.([16_524, 9000]),
  ],
  ['pushed by a longer one', ({ m }) => archStretch(m.levels, m.levels[0]?.walls[0] as Wall, 12_000)],
  ['made thicker', ({ m }, wall) => archThicken(m.levels[0] as Level, wall, 600)],
] as [string, (sheet: ArchSheetState, wall: Wall) => void][])(
  'radiators go along with a wall that is %s',
  async (_way, edit) => {
    const { sheet } = await openHouse(archSerialize(starter()));
    const level = sheet.m.levels[0] as Level;
    const places = () => level.items.map(({ x, y }) => [x, y]);
    archAddRadiators(level);
    const before = places();
    edit(sheet, level.walls[1] as Wall);
    const after = places();
    // The radiators are taken away and placed afresh for the changed walls. Those that went along
    // must stand exactly where new ones would. One of them, and no other, has a new x, so the rest
    // were not moved by mistake.
    level.items = [];
    archAddRadiators(level);
    expect([after, after.filter(([x], at) => x !== before[at]?.[0]).length]).toEqual([places(), 1]);
  },
);

test('who changes the roof while there are other layouts hears that it is theirs, too', async () => {
  const house = starter();
  const { sheet } = await openHouse(archSerialize(house));
  one('[role="tab"][data-key="setup"]').click();
  const pitch = (value: string) => {
    Object.assign(one('[data-key^="arch.f.roof.pitch"] input'), { value }).dispatchEvent(new Event('change'));
    return textsOf('.toast').join();
  };
  // With a single layout the roof concerns nobody else, and no message comes. This has to be typed
  // before a second layout is added.
  const alone = pitch('35');
  archSet(sheet, () => archLayoutAdd(sheet.m, String));
  expect([alone, pitch('40'), sheet.m.roof.pitch]).toEqual([
    '',
    'This now holds for all layouts of the house: only the floors are their own.',
    40,
  ]);
});

test('a radiator goes along with the window that is dragged over it', async () => {
  const { sheet } = await openHouse(archSerialize(starter()));
  const level = sheet.m.levels[0] as Level;
  archAddRadiators(level);
  const before = level.items.map(({ x }) => x);
  const pane = level.openings.find(({ kind, wall }) => kind === 'window' && wall === 'w1');
  // The wall starts at x = 5000 and `at` is measured along it, so this is the middle of the
  // window. The radiator below it shares that x and moves by the same 600.
  const x = 5000 + (pane?.at ?? 0);
  dragOf(sheet, { type: 'open', id: pane?.id ?? '' }, [x, 6000])?.([x + 600, 6000]);
  const moved = level.items.filter((item, at) => item.x !== before[at]);
  expect(moved.map((item) => item.x)).toEqual([x + 600]);
  // The count of radiators added is 0: every window that wants one still has one, also after the
  // drag.
  expect(archAddRadiators(level)).toBe(0);
});

test.each([
  ['that ends at other walls stays between them', 'w6', 11_000],
  ['that stands free can be slid along itself', 'p1', 7000],
])('a partition %s', async (_, id, x) => {
  // The free partition lies in line with the drag, from 6000 to 9000. Both cases are pulled 1000
  // to the right: the free wall starts at 7000 afterwards, while the one held by walls at both
  // ends still starts at 11,000.
  const house = starter();
  house.levels[0].walls.push({ id: 'p1', a: [6000, 10_000], b: [9000, 10_000], t: 120, ext: false });
  const { sheet } = await openHouse(archSerialize(house));
  sheet.show = { ...sheet.show, unit: 'm' };
  dragOf(sheet, { type: 'wall', id }, [8000, 10_000])?.([9000, 10_000]);
  expect(wallIn(archLevel(sheet), id).a).toEqual([x, 10_000]);
});

test('a partition that is moved by one end and then by the other takes the rooms along, but not when it is torn off', async () => {
  const { sheet } = await openHouse(archSerialize(starter()));
  sheet.show = { ...sheet.show, unit: 'm' };
  // The grip of an end names just `a` or `b`. Which wall it belongs to comes from the selection,
  // so that has to be set before the drag.
  sheet.sel = { type: 'wall', id: 'w6' };
  const { rooms } = archLevel(sheet);
  const heights = () => rooms.map(({ pts }) => [...new Set(pts.map(([, y]) => y))]);
  dragOf(sheet, { type: 'end', id: 'a' }, [11_000, 10_000])?.([11_000, 11_000]);
  // Both moves belong to one drag. The end leaves the outer wall, then returns to it at y =
  // 11,000, and the rooms must follow the final place. Their edges are 10,940 and 11,060, half of
  // the 120 mm partition to either side.
  const drag = dragOf(sheet, { type: 'end', id: 'b' }, [15_000, 10_000]);
  drag?.([13_000, 12_000]);
  drag?.([15_000, 11_000]);
  expect(heights()).toEqual([
    [6200, 13_800],
    [6200, 10_940],
    [11_060, 13_800],
  ]);
  // Here the drag ends in the middle of a room. The partition no longer parts the rooms, so their
  // outlines stay as they were before it.
  dragOf(sheet, { type: 'end', id: 'b' }, [15_000, 11_000])?.([13_000, 12_000]);
  expect(heights()[1]).toEqual([6200, 10_940]);
});

test('a wall that comes upon a bath pushes it along on every floor, and gives its place back in the same drag', async () => {
  const house = starter();
  archStackLevel(house, String);
  const { sheet } = await openHouse(archSerialize(house));
  sheet.show = { ...sheet.show, unit: 'm' };
  const { levels } = sheet.m;
  for (const level of levels) {
    for (const at of [through(13_700, 12_000), through(8000, 8000)].flat()) archAddItem(level, 'bath', at);
  }
  const baths = () => levels.map(({ items }) => items.map(({ x }) => x));
  const drag = dragOf(sheet, { type: 'wall', id: 'w2' }, [15_000, 9000]);
  // At 14,000 the inner face of the 400 mm wall is at 13,800, and the bath must make way from
  // 13,700 to 12,950. The next move of the same drag goes outwards, and the bath returns to
  // 13,700: each move is reckoned from the state at the start.
  drag?.([14_000, 9000]);
  const pushed = baths();
  drag?.([16_000, 9000]);
  const left = baths();
  drag?.([15_000, 9000]);
  // Typing a length of 9000 puts the same wall at 5000 + 9000 = 14,000. The baths must end up
  // where the drag had pushed them, on both floors.
  archStretch(levels, levels[0]?.walls[0] as Wall, 9000);
  expect([pushed, left, baths()]).toEqual([
    [
      [12_950, 8000],
      [12_950, 8000],
    ],
    [
      [13_700, 8000],
      [13_700, 8000],
    ],
    pushed,
  ]);
});

test('an upper wall in two pieces follows the one below it, and no step stays behind between them', async () => {
  const house = starter();
  const [ground] = house.levels;
  // The upper wall covers the same line as the one below but is cut at x = 9000. Both pieces have
  // to move by the same 1524 mm, which are five feet, or the shared corner would come apart.
  const pieces = through(5000, 6000, 9000, 6000, 15_000, 6000);
  const upper = {
    ...ground,
    id: 'l2',
    walls: [0, 1].map((at) => ({ id: `u${at}`, a: pieces[at], b: pieces[at + 1], t: 400, ext: true })),
    openings: [],
    rooms: [],
  } as Level;
  const { sheet } = await openHouse(archSerialize({ ...house, levels: [ground, upper] }));
  dragOf(sheet, { type: 'wall', id: 'w1' }, [8000, 6000])?.([8000, 4476]);
  expect(sheet.m.levels[1]?.walls.map(({ a, b }) => [a, b])).toEqual([
    through(5000, 4476, 9000, 4476),
    through(9000, 4476, 15_000, 4476),
  ]);
});

test('upstairs, walls are drawn and dragged onto those of the floor below, though they stand off the grid', async () => {
  const house = starter();
  archStackLevel(house, String);
  const [ground, upper] = house.levels as [Level, Level];
  // The inner wall of the ground floor is shifted by 37 mm off the metric grid. If the drag
  // snapped to the grid, the partition above would miss it by that much.
  for (const end of ground.walls.flatMap(({ a, b }) => [a, b])) if (end[0] === 11_000) end[0] = 11_037;
  const wall = { id: 'p1', a: [9000, 6000], b: [9000, 14_000], t: 120, ext: false };
  upper.walls.push(wall as Wall);
  const { sheet } = await openHouse(archSerialize(house));
  Object.assign(sheet, { lv: 1, show: { ...sheet.show, unit: 'm' } });
  dragOf(sheet, { type: 'wall', id: 'p1' }, [9000, 9000])?.([11_050, 9000]);
  expect(wallIn(archLevel(sheet), 'p1').a).toEqual([11_037, 6000]);
  Object.assign(sheet, { tool: 'wall', view: { k: 10, x: 0, y: 0 } });
  // With 10 mm to a screen point, the pointer is 3.7 points beside the wall below and 6 points
  // beside the line y = 10,000. It is near enough to both, so x comes from the wall and y from the
  // round value.
  expect(snapped(sheet, [11_000, 10_060], {} as MouseEvent).p).toEqual([11_037, 10_000]);
});

test("the front of a house stays closed when it is dragged out past its garage's, or typed back behind it", async () => {
  const house = starter();
  const [level] = house.levels;
  // The garage shares its left side with the right wall of the house, and its front lies in line
  // with the front of the house at y = 14,000. The drags below pull these two apart, so connecting
  // pieces are needed between them.
  for (const { a, b } of archSides(through(15_000, 8000, 19_000, 8000, 19_000, 14_000, 15_000, 14_000)))
    archAddWall(level, { a, b, t: 400, ext: true });
  const { sheet } = await openHouse(archSerialize(house));
  const { levels } = sheet.m;
  // An empty outline means that the outer walls no longer form a closed ring. The walls are looked
  // up at each call, as a drag may add some.
  const front = () => archOutline(levels[0]?.walls.filter(({ ext }) => ext) ?? []);
  dragOf(sheet, { type: 'wall', id: 'w9' }, [17_000, 14_000])?.([17_000, 15_000]);
  dragOf(sheet, { type: 'wall', id: 'w3' }, [8000, 14_000])?.([8000, 16_000]);
  expect(front()).not.toEqual([]);
  archStretch(levels, levels[0]?.walls.find(({ id }) => id === 'w4') as Wall, 7000);
  expect(front()).not.toEqual([]);
});

test("a partition's end under a window is left to the window, so that a drag of that slants nothing", async () => {
  const { sheet } = await openHouse(archSerialize(starter()));
  Object.defineProperties(one('.arch-drawing'), {
    clientWidth: { value: 600 },
    clientHeight: { value: 400 },
  });
  const [level] = sheet.m.levels;
  const ends = () => {
    archEditSelect(sheet, { type: 'wall', lv: 0, id: 'w5' });
    sheet.redraw();
    return document.querySelectorAll('.fp-handle').length;
  };
  expect(ends()).toBe(2);
  // The wall starts at x = 5000, so the window's middle is now at 11,000, where the partition
  // meets it. One handle is left, at the other end.
  Object.assign(level?.openings.find(({ wall, kind }) => wall === 'w1' && kind === 'window') ?? {}, {
    at: 6000,
  });
  expect(ends()).toBe(1);
});

test('outer walls that close end by themselves, and every wall is drawn once', async () => {
  const { sheet } = await openHouse(houseText({}));
  Object.assign(sheet, { tool: 'wall', wallExt: true });
  const click = new MouseEvent('pointerdown');
  // The fifth corner repeats the first and closes the ring. It must end the chain, leaving the
  // draft empty, and add no fifth wall over the first.
  for (const corner of through(2000, 2000, 9000, 2000, 9000, 8000, 2000, 8000, 2000, 2000))
    archDraftClick(sheet, corner, click);
  expect([sheet.m.levels[0]?.walls.length, sheet.draft]).toEqual([4, []]);
});

test('one click at the bend of two walls in line, of which one is thinner, gives the room both corners there', async () => {
  const outer = wallsAround(through(0, 0, 9000, 0, 9000, 4200, 4800, 4200, 4800, 9000, 0, 9000));
  const partition = { id: 'w7', a: [4800, 0], b: [4800, 4200], t: 120, ext: false };
  const { sheet } = await openHouse(houseText({ levels: [{ walls: [...outer, partition] }] }));
  Object.assign(sheet, { tool: 'room' });
  // The inner faces differ: beside the 120 mm partition the room ends at 4800 − 60 = 4740, beside
  // the outer wall at 4800 − 200 = 4600. A line straight from [4740, 4000] to [4600, 8800] would
  // be slanted, so [4600, 4000] is put in between them.
  const clicked = through(200, 200, 4740, 200, 4740, 4000, 4600, 8800, 200, 8800);
  for (const corner of [...clicked, clicked[0] as Pt])
    archDraftClick(sheet, corner, new MouseEvent('pointerdown'));
  expect(sheet.m.levels[0]?.rooms.map(({ pts }) => pts)).toEqual([clicked.toSpliced(3, 0, [4600, 4000])]);
});

test('while a chain of walls or an outline is drawn, an undo takes back its last corner and nothing older', async () => {
  const { studio, sheet } = await openHouse(archSerialize(starter()));
  const click = new MouseEvent('pointerdown');
  const undo = () => one('[title="Undo"]').click();
  const state = () => [sheet.m.levels[0]?.walls.length, sheet.draft.length];
  Object.assign(sheet, { tool: 'wall' });
  for (const corner of through(20_000, 2000, 29_000, 2000, 29_000, 8000)) {
    archDraftClick(sheet, corner, click);
    await studio.file?.flush?.();
  }
  const steps = [state()];
  // Two of the undos take back a wall and the chain is shortened with it, as a corner without a
  // wall can not be continued. The third finds a lone corner and drops just that, so the six walls
  // of the house remain.
  for (let n = 0; n < 3; n++) {
    undo();
    steps.push(state());
  }
  Object.assign(sheet, { tool: 'room' });
  for (const corner of through(20_000, 2000, 29_000, 2000)) archDraftClick(sheet, corner, click);
  undo();
  expect([...steps, state()]).toEqual([
    [8, 3],
    [7, 2],
    [6, 1],
    [6, 0],
    [6, 1],
  ]);
});

test('each undo button of the plan takes back a corner in progress, and an undo in another view leaves it', async () => {
  const { sheet } = await openHouse(archSerialize(starter()));
  archSet(sheet, () => Object.assign(sheet.m, { region: 'Tver' }));
  Object.assign(sheet, { tool: 'wall' });
  archDraftClick(sheet, [20_000, 2000], new MouseEvent('pointerdown'));
  one('.studio-undo-btn').click();
  // The first press drops the corner and spares the saved region. The second press, with no draft
  // left, takes back the region.
  const onPlan = [sheet.draft.length, sheet.m.region];
  // The keys go on where the arrow left off, also when it is gone with the last step.
  one('.studio-undo-btn').click();
  const forward = { key: 'Z', ctrlKey: true, shiftKey: true, bubbles: true };
  const begun = sheet.m.region;
  document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', forward));
  expect([begun, sheet.m.region]).toEqual([starter().region, 'Tver']);
  archDraftClick(sheet, [20_000, 2000], new MouseEvent('pointerdown'));
  // The corner in progress is out of sight in the settings, so an undo there goes to the last
  // saved step instead.
  one('[role="tab"][data-key="setup"]').click();
  const press = { key: 'z', ctrlKey: true, bubbles: true };
  one('.studio-body').dispatchEvent(new KeyboardEvent('keydown', press));
  expect([onPlan, sheet.m.region]).toEqual([[0, 'Tver'], starter().region]);
});

test.each([
  ['Clear this floor', 'walls'],
  ['Clear the layout', 'walls'],
  ['Remove the top floor', 'levels'],
])('after a crash, undo still takes back "%s", which asks nothing', async (removal, what) => {
  const before = archSerialize({ ...starter(), levels: [...starter().levels, ...starter().levels] });
  const { studio, col, read } = await openHouse(before);
  // The count is taken from the disk, since what matters after a crash is what was written there.
  // For the two clearing buttons it is the walls of the top floor, otherwise the floors.
  const count = () => {
    const { levels = [] } = parseArch(read(NAME) ?? '') ?? {};
    return what === 'levels' ? levels.length : levels.at(-1)?.walls.length;
  };
  const whole = count();
  one('[data-key="level 1"]').click();
  one(`[title="${removal}"]`).click();
  await studio.file?.flush?.();
  expect(count()).toBeLessThan(whole ?? 0);
  closePlanWindow(studio.stage);
  // Clearing the steps in memory stands for the crash. What the next studio can still undo comes
  // from the step that `archSaveTold` has kept with the texts before and after. After it the undo
  // button is disabled, for no other step was kept.
  allSteps.history.clear();
  const next = (await openStudio(col)) as StudioState;
  const undo = () => one<HTMLButtonElement>('.arch-sheet [title="Undo"]');
  undo().click();
  await next.file?.flush?.();
  expect([read(NAME), undo().disabled]).toEqual([before, true]);
});

test('a layout that stands elsewhere on the plot comes into sight, but who looks away from the house is left there', async () => {
  const house = starter();
  const far = structuredClone(house.levels);
  // One of its walls stays in sight.
  archHouseShift(far)(9000, 0);
  const { sheet } = await openHouse(archSerialize({ ...house, alts: [{ name: 'Far', levels: far }] }));
  Object.defineProperties(one('.arch-drawing'), {
    clientWidth: { value: 600 },
    clientHeight: { value: 400 },
  });
  // The area is 600 points wide, so at 20 mm each it shows 12,000 mm from `x` on. From 4000 that
  // holds the house between 5000 and 15,000, while of the shifted one, which starts at 14,000,
  // little more than one wall is seen.
  const pan = (x: number) => {
    sheet.view = { k: 20, x, y: 5000 };
    sheet.redraw();
  };
  pan(4000);
  Object.assign(one<HTMLSelectElement>('.arch-layouts select'), { value: '0' }).dispatchEvent(
    new Event('change'),
  );
  expect(sheet.view?.isFitted).toBe(true);
  // Now the house is out of sight before the edit, too. The person has looked away on purpose, and
  // an edit must not pull the view back.
  pan(-90_000);
  archSet(sheet, () => Object.assign(sheet.m, { name: 'Home' }));
  expect(sheet.view?.x).toBe(-90_000);
});

test('a bush that was chosen stays so when an agent gives its new bench the same id', async () => {
  const house = starter();
  const [level] = house.levels;
  const bush = archAddItem(level, 'bush', [2000, 2000]);
  const { sheet } = await openHouse(archSerialize(house));
  sheet.sel = { type: 'item', id: bush.id };
  // The bench comes first and has the bush's id and place. Ids must differ after the reading, so
  // the old id no longer leads to the bush. `followSelected` compares the elements without their
  // ids and finds it by its kind.
  level.items.unshift({ ...bush, kind: 'bench' });
  archRead(sheet, archSerialize(house));
  expect(archSelected(sheet, 'item', archLevel(sheet).items)?.kind).toBe('bush');
});

test('who moves a stair under a wall of the next floor hears of it', async () => {
  const house = starter();
  const [level] = house.levels;
  level.stairs.push(archNewStair('s1', 'straight', level, [7000, 12_000], 100));
  archStackLevel(house, String);
  house.levels[1]?.walls.push({ id: 'p1', a: [5000, 9000], b: [12_000, 9000], t: 120, ext: false });
  const { sheet } = await openHouse(archSerialize(house));
  const moveTo = (y: number) => {
    archSet(sheet, () => Object.assign(sheet.m.levels[0]?.stairs[0] ?? {}, { y }));
    return textsOf('.toast').join();
  };
  // The wall above is 120 mm thick and its face is at 9000 + 60, so stairs from 9060 on just touch
  // it and nothing is said. From 8500 they run under it. The message comes because this pair was
  // not there before the save.
  expect([moveTo(9060), moveTo(8500)]).toEqual([
    '',
    'On the next floor a wall or furniture now stands over the stairs. Move one of them.',
  ]);
});

test('who gives a plot a slope hears that the sauna uphill lifts the house', async () => {
  const house = starter();
  house.levels[0].walls.push(...shedAt('g', 5000, 0));
  const { sheet } = await openHouse(archSerialize(house));
  Object.assign(sheet, { tab: 'setup' }).redraw();
  const fall = (by: number) => {
    archSet(sheet, () => Object.assign(sheet.m.site, { fall: by }));
    // A slope without a lift shows only the drop. The pattern takes the two phrases with their
    // sizes out of the note, so the list is shorter when the second is absent.
    const [ground = ''] = textsOf('p.side-note').filter((text) => text.startsWith('The ground drops'));
    return [
      textsOf('.toast').join(),
      ...(ground.match(/drops \d+′ \d+″|lifts the house by \d+′ \d+″/g) ?? []),
    ];
  };
  expect([fall(500), fall(5000)]).toEqual([
    ['', 'drops 0′ 6″'],
    [
      'The building uphill now lifts the house, for they have one floor level. Look at the elevations.',
      'drops 5′ 3″',
      'lifts the house by 3′ 11″',
    ],
  ]);
});

test('who makes a house deeper than it is wide hears that its ridge turns, and can set the direction', async () => {
  const { sheet } = await openHouse(archSerialize(starter()));
  Object.assign(sheet, { stage: 'roof' }).redraw();
  // The house is 10,000 wide. A depth of 9000 leaves the ridge along x, and 11,000 turns it. The
  // message is removed after it was read, so that the next call reports just its own.
  const deepen = (length: number) => {
    const { levels } = sheet.m;
    archSet(sheet, () => archStretch(levels, levels[0]?.walls[1] as Wall, length));
    const told = textsOf('.toast').join();
    document.querySelector('.toast')?.remove();
    return [told, archRoofs(sheet.m)[0]?.alongX];
  };
  const turned =
    'The ridge now runs the other way: it follows the longer side of the house. You can set it under “Roof”.';
  expect([deepen(9000), deepen(11_000)]).toEqual([
    ['', true],
    [turned, false],
  ]);
  const ridge = one('[data-key="arch.f.roof.ridge"] select') as HTMLSelectElement;
  Object.assign(ridge, { value: 'eastWest' }).dispatchEvent(new Event('change'));
  // With the direction set, the same two depths turn nothing and say nothing.
  expect([textsOf('.toast').join(), deepen(9000), deepen(11_000)]).toEqual(['', ['', true], ['', true]]);
});

test('who draws a partition into a window hears of it, once', async () => {
  const { sheet } = await openHouse(archSerialize(starter()));
  archToolPick(sheet, 'wall', { wallExt: false, wallT: 120 });
  const draw = (...corners: Pt[]) => {
    for (const corner of corners) archDraftClick(sheet, corner, new MouseEvent('pointerdown'));
    // Without an empty draft the next corner would continue the chain and draw a wall between the
    // two partitions.
    sheet.draft = [];
    return textsOf('.toast').join();
  };
  const beside = draw([5000, 8000], [8000, 8000]);
  const before = draw([5000, 10_000], [8000, 10_000]);
  expect([beside, before]).toEqual(['', 'A wall now runs into a window or a door. Move one of them.']);
  one('.toast').remove();
  // The second partition still runs into the window, but it did so before this save as well. Only
  // what is new since then is told.
  expect(draw([5000, 12_500], [8000, 12_500])).toBe('');
});

test('the thickness of the next wall leaves a selected one as it is', async () => {
  const { sheet } = await openHouse(archSerialize(starter()));
  archEditSelect(sheet, { type: 'wall', lv: 0, id: 'w1' });
  const press = (name: string) => one(`[title="${name}"]`).click();
  press('Partition');
  press('100');
  // 100 goes to the next wall, since a tool is in hand. The selected outer wall keeps its 400.
  expect([sheet.wallT, sheet.m.levels[0]?.walls[0]?.t]).toEqual([100, 400]);
});

test('a thickness that was chosen before or with a wall tool stays with that tool', async () => {
  const { sheet } = await openHouse(archSerialize(starter()));
  const thickness = (...names: string[]) => {
    for (const name of names) one(`[title="${name}"]`).click();
    return sheet.wallT;
  };
  // 300 is chosen with no tool in hand and goes to the tool that is taken next. The partition
  // starts with its own 120, then keeps 150 across a change of tools, and the outer wall still has
  // its 300.
  expect(thickness('300', 'Outer wall')).toBe(300);
  expect(thickness('Partition')).toBe(120);
  expect(thickness('150', 'Select', 'Partition')).toBe(150);
  expect(thickness('Outer wall')).toBe(300);
});

test("a wall's length is typed in the unit in which the plan shows it", async () => {
  const { sheet } = await openHouse(archSerialize(starter()));
  const wall = sheet.m.levels[0]?.walls[0] as Wall;
  archEditSelect(sheet, { type: 'wall', lv: 0, id: wall.id });
  // The shown value is read before the new one is typed. So 1000 cm are typed as 1100, and the
  // other two rounds type back what they see, which must leave the wall at 11,000 mm.
  const lengths = (['cm', 'mm', 'm'] as const).map((unit, at) => {
    Object.assign(sheet, { show: { ...sheet.show, unit } }).redraw();
    const input = one<HTMLInputElement>('[data-key^="arch.prop.length"] input');
    const { value } = input;
    const typed = String(Number(value) * (at === 0 ? 1.1 : 1));
    Object.assign(input, { value: typed }).dispatchEvent(new Event('change', { bubbles: true }));
    return [value, archLen(wall)];
  });
  expect(lengths).toEqual([
    ['1000', 11_000],
    ['11000', 11_000],
    ['11', 11_000],
  ]);
});

test('a partition that is typed long enough to reach the next wall parts the room', async () => {
  const house = starter();
  house.levels[0].walls.push({ id: 'p1', a: [5000, 9000], b: [8000, 9000], t: 120, ext: false });
  const { sheet } = await openHouse(archSerialize(house));
  // The wall starts at x = 5000. With 16 feet it ends at 9877, short of the inner wall at 11,000,
  // and the floor keeps its three rooms. With 20 feet, 6096 mm, it reaches that wall and a fourth
  // room appears.
  const type = (length: string) => {
    archEditSelect(sheet, { type: 'wall', lv: 0, id: 'p1' });
    const input = one('[data-key^="arch.prop.length"] input');
    Object.assign(input, { value: length }).dispatchEvent(new Event('change', { bubbles: true }));
    return archLevel(sheet).rooms.length;
  };
  // In feet.
  expect([type('16'), type('20')]).toEqual([3, 4]);
});

test('an edit does not wait for its pause when the page goes', async () => {
  const { read } = await openHouse(archSerialize(starter()));
  Object.assign(window.sundrel, { onQuitting() {} });
  startLastEdits();
  one('[role="tab"][data-key="estimate"]').click();
  typePrice('block', '5200');
  window.dispatchEvent(new Event('beforeunload'));
  // One turn of the event loop lets the started write finish. It is far too short for the usual
  // pause before a save, so the text on disk is owed to `beforeunload`.
  await new Promise((resume) => setTimeout(resume));
  expect(read(NAME)).toContain('Typed by hand');
});

test("the first edit adds the undo button and leaves the head's other buttons, one of which may be pressed", async () => {
  await openHouse(archSerialize(starter()));
  one('[role="tab"][data-key="estimate"]').click();
  const wide = one('.studio-wide-btn');
  typePrice('block', '5200');
  // The button must be the same element, not one that looks alike: a press that began on a
  // replaced button would not end as a click.
  expect([textsOf('.studio-undo-btn').length, one('.studio-wide-btn') === wide]).toEqual([1, true]);
});

test('why a house could not be made stands there until one is made', async () => {
  const { studio } = await openHouse(archSerialize(starter()));
  const { writeFile } = window.sundrel;
  // The first round fails and leaves one warning. The second gets the real function back and
  // succeeds, and the warning has to go.
  for (const write of [async () => ({ ok: false, error: 'The disk is full' }), writeFile]) {
    Object.assign(window.sundrel, { writeFile: write });
    await houseSheet.create?.(studio, studio.sheet);
    expect(textsOf('.toast-warn')).toHaveLength(write === writeFile ? 0 : 1);
  }
});

test('a new house that can not be made says why', async () => {
  const { studio } = await openHouse(archSerialize(starter()));
  Object.assign(window.sundrel, { writeFile: async () => ({ ok: false, error: 'The disk is full' }) });
  await houseSheet.create?.(studio, studio.sheet);
  Object.assign(window.sundrel, { studioList: async () => ({ ok: false, error: 'projectOff' }) });
  await houseSheet.create?.(studio, studio.sheet);
  const why = 'The folder was not found';
  Object.assign(window.sundrel, { studioList: async () => ({ ok: false, error: 'gone', why }) });
  await houseSheet.create?.(studio, studio.sheet);
  // The three failures are listed in the order in which they were caused. A failed write shows its
  // reason after the general words, a known code is put into words, and otherwise the given `why`
  // is shown. The cross is the text of the button that closes the message.
  expect(textsOf('.toast')).toEqual([
    'Could not create the house file. The disk is full✕',
    expect.stringMatching(/^Access to the project is off/),
    expect.stringMatching(why),
  ]);
});

/**
 * Both ends are the same point, so the wall has no length and no direction. A division by its
 * length would end in NaN somewhere in a drawing.
 */
const POINT_WALL = { id: 'w1', a: [5, 5], b: [5, 5], ext: true };

test.each([
  ['a hostile house', hostileText()],
  ['one without anything', houseText({ foundation: { type: 'slab' } })],
  [
    'one that is a point',
    houseText({
      levels: [{ walls: [POINT_WALL], openings: [{ id: 'o1', wall: 'w1', kind: 'window' }] }],
      foundation: { type: 'piles' },
      roof: { overhang: 0 },
    }),
  ],
])('%s draws on every tab, in every section and on paper', async (_, text) => {
  const { sheet, read } = await openHouse(text);
  // A failed calculation shows up in the markup as one of these words. An `img` with `onerror`
  // would mean that words of the house were read as markup instead of text.
  const isClean = () => {
    expect(document.body.innerHTML).not.toMatch(/NaN|Infinity|undefined/);
    expect(document.querySelector('img[onerror]')).toBeNull();
  };
  Object.defineProperties(one('.arch-drawing'), {
    clientWidth: { value: 600 },
    clientHeight: { value: 400 },
  });
  for (const { key } of ARCH_SECTIONS) {
    Object.assign(sheet, { stage: key }).redraw();
    isClean();
  }
  expect(one('.fp-plot')).not.toBeNull();
  // What 3D shows needs a real window.
  for (const tab of ARCH_VIEWS.filter((name) => name !== '3d')) {
    Object.assign(sheet, { tab }).redraw();
    isClean();
  }
  // The printed sheets are in the page only until `remove` is called, so the check has to come
  // between the two.
  const remove = archPrintMount(sheet);
  isClean();
  remove();
  // Drawing, changing tabs and printing save nothing. Even a house that had to be mended while it
  // was read keeps its own text on disk.
  expect(read(NAME)).toBe(text);
});

test('a window stays in its wall when the floor gets lower or the window higher', async () => {
  const { sheet } = await openHouse(archSerialize(starter()));
  const type = (key: string, value: string) =>
    Object.assign(one(`[data-key^="arch.prop.${key}"] input`), { value }).dispatchEvent(
      new Event('change', { bubbles: true }),
    );
  // The door comes first and the window second, each with its height and its sill, which together
  // may not exceed the height of the floor.
  const upright = () => sheet.m.levels[0]?.openings.slice(0, 2).map(({ h, sill }) => [h, sill]);
  Object.assign(sheet.show, { unit: 'm' });
  sheet.redraw();
  type('levelH', '2000');
  const low = upright();
  archEditSelect(sheet, { type: 'open', lv: 0, id: 'o2' });
  type('height', '1800');
  const high = upright();
  type('sill', '1200');
  // The floor of 2000 keeps the window's 1500 and lowers its sill to 500. A typed height of 1800
  // leaves 200 for the sill, and a typed sill of 1200 leaves 800 for the height: the typed value
  // stands and the other gives way.
  expect([low, high, upright()]).toEqual([
    [
      [2000, 0],
      [1500, 500],
    ],
    [
      [2000, 0],
      [1800, 200],
    ],
    [
      [2000, 0],
      [800, 1200],
    ],
  ]);
});

test('each sheet names the layout that it shows, where a house has several', async () => {
  const house = { ...starter(), name: 'Home' };
  const { sheet } = await openHouse(archSerialize(house));
  const names = () => {
    const remove = archPrintMount(sheet);
    const printed = new Set(textsOf('.arch-stamp .is-house'));
    remove();
    // The set folds the stamps of all printed sheets into one name, so a sheet that named another
    // layout would add a second entry.
    return [...printed];
  };
  const alone = names();
  // The function makes the name from the number of the new layout, here 2. The added layout
  // becomes the open one, so its name is printed.
  archLayoutAdd(sheet.m, (n) => `Layout ${n}`);
  expect([alone, names()]).toEqual([['Home'], ['Home · Layout 2']]);
});

test('a house in a separate window is printed from there, where its dialog is in sight', async () => {
  const { studio, sheet } = await openHouse(houseText({}));
  const page = document.implementation.createHTMLDocument();
  const printed = new Promise<void>((print) => {
    // A document made this way has no window. The one given to it can take listeners, and its
    // `print` settles the promise, so the test waits until that very window is asked to print.
    Object.defineProperty(page, 'defaultView', { value: Object.assign(new EventTarget(), { print }) });
  });
  // Appending moves the sheet out of the main page into this document. Printing has to go by the
  // document in which the sheet is now.
  page.body.append(studio.sheet);
  archPrint(sheet);
  expect(page.querySelectorAll('.arch-leaf').length).toBeGreaterThan(5);
  await printed;
  // The sheets have to stay until the dialog is done with them. They are removed on `afterprint`,
  // not when `print` is called.
  page.defaultView?.dispatchEvent(new Event('afterprint'));
  expect(page.querySelector('.arch-print')).toBeNull();
});
