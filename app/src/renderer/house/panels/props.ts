// The exact values of what is selected. The plan, the 3D view and the facades all show this panel.
import { archHoldSides } from '../../../shared/house/against.ts';
import { archRemove } from '../../../shared/house/elements.ts';
import { archArea, archLen, wallOf } from '../../../shared/house/geometry.ts';
import {
  ARCH_ROOM_FIN,
  ARCH_ROOM_SURFACES,
  ARCH_TURNS,
  type Item,
  type Opening,
  type Room,
  type Stair,
  type StairKind,
  type Wall,
} from '../../../shared/house/model.ts';
import { archFitUnder, archWiden } from '../../../shared/house/openings.ts';
import { ARCH_BOUNDS } from '../../../shared/house/read-levels.ts';
import { archJoinRooms } from '../../../shared/house/room-floors.ts';
import { ARCH_SETUP } from '../../../shared/house/setup.ts';
import {
  ARCH_STAIR_KINDS,
  archChangeStair,
  archHoldTreads,
  archStairSteps,
} from '../../../shared/house/stairs.ts';
import { archStretch } from '../../../shared/house/stretch.ts';
import { archThickenUp } from '../../../shared/house/thicken.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { archButton, type Choice, sideNote, textInput } from '../controls.ts';
import { archRoomName } from '../names.ts';
import { archHoldRooms, archThickness } from '../plan/tools.ts';
import { keyed } from '../refill.ts';
import { type ArchSheetState, archLevel, archSave, archSelected, archSet } from '../sheet-state.ts';
import { archFmtArea, archFmtStep, archLevelName } from '../show.ts';
import {
  archField,
  archMetres,
  archParse,
  choiceField,
  lengthLook,
  numberField,
  panelTitle,
  plainNumberField,
  refuseNumber,
  withoutThousands,
  yesOrNo,
} from './field.ts';
import { archSetupFields } from './setup-field.ts';

/**
 * In millimetres, the model's unit: from 0.2 m to 100 m.
 */
const WALL_LENGTH = [200, 100_000] as const;

/**
 * The delete key beside a view, the button under the properties and the plan's bar all end here.
 * The callers see to it that something is selected: without a selection nothing is removed, yet
 * the house is saved all the same.
 */
export function archDelete(sheet: ArchSheetState): void {
  const level = archLevel(sheet);
  const wall = archSelected(sheet, 'wall', level.walls);
  // The rooms are joined while the wall still stands in the level. The callback tells whether a
  // name is only the numbered one: it takes the first digits, builds the default name from them
  // and compares. If the dictionary writes “Room 3”, that text passes and “Kitchen 3” does not.
  if (wall) archJoinRooms(level, wall, ({ name }) => name === archRoomName(Number(/\d+/.exec(name)?.[0])));
  if (sheet.sel) archRemove(level, sheet.sel.type, sheet.sel.id);
  // Cleared after `archRemove` has read the type and id, and before the save, so that no selection
  // is left pointing at what is gone.
  sheet.sel = undefined;
  archSave(sheet);
}

/** What stands against a wall stays there, whatever size or turn it gets. */
function reshape(sheet: ArchSheetState, thing: Item | Stair, edit: () => void): void {
  // The sides are noted here, with the old size and turn, and `hold` puts them back after the
  // edit. Taken after `edit`, they would already be those of the changed thing.
  const hold = archHoldSides(archLevel(sheet), thing);
  edit();
  hold();
}

/** A field in millimetres for one of a thing's own numbers. */
const sizeField = <Thing extends Item | Stair>(
  sheet: ArchSheetState,
  label: string,
  thing: Thing,
  key: keyof Thing & ('w' | 'd' | 'l' | 'l2'),
  bounds: keyof typeof ARCH_BOUNDS,
) =>
  numberField(sheet, label, Number(thing[key]), ARCH_BOUNDS[bounds], (value) =>
    reshape(sheet, thing, () => Object.assign(thing, { [key]: value })),
  );

/**
 * Serves both a standing wall and the tool's setting for the next one. It therefore saves nothing
 * itself: `wallProps` wraps its callback in `archSet`, and `newWallProps` only sets the sheet.
 */
function wallKindField(isOuter: boolean, onSet: (isOuter: boolean) => void): HTMLElement {
  const kinds = ['ext', 'int'].map((kind): Choice => [kind, t(`arch.wall.${kind}`)]);
  return choiceField('arch.prop.kind', kinds, isOuter ? 'ext' : 'int', (kind) => onSet(kind === 'ext'));
}

/**
 * A list of choices makes no change of the house by itself, so `archSet` is called here.
 * `sizeField` needs no such call, since `numberField` wraps its callback. The turns are strings in
 * the list and become numbers again on the way back.
 */
const turnField = (sheet: ArchSheetState, thing: Item | Stair) =>
  choiceField(
    'arch.prop.rot',
    ARCH_TURNS.map((turn) => [String(turn), `${turn}°`]),
    String(thing.rot),
    (turn) => archSet(sheet, () => reshape(sheet, thing, () => Object.assign(thing, { rot: Number(turn) }))),
  );

function wallProps(sheet: ArchSheetState, wall: Wall): HTMLElement[] {
  // Runs inside the `archSet` of `numberField`, with whole millimetres. The rooms are held from
  // before the stretch and set right after it, so these three calls keep their order. All levels
  // are handed over, not only the open one.
  const stretch = (length: number) => {
    const holdRooms = archHoldRooms(sheet);
    archStretch(sheet.m.levels, wall, length);
    holdRooms();
  };
  return [
    panelTitle('arch.prop.wall'),
    numberField(sheet, 'arch.prop.length', archLen(wall), WALL_LENGTH, stretch, lengthLook(sheet.show)),
    numberField(sheet, 'arch.prop.thick', wall.t, ARCH_BOUNDS.thickness, (thickness) =>
      archThickenUp(sheet.m.levels, wall, thickness),
    ),
    wallKindField(wall.ext, (ext) => archSet(sheet, () => Object.assign(wall, { ext }))),
  ];
}

function openingProps(sheet: ArchSheetState, opening: Opening): HTMLElement[] {
  const level = archLevel(sheet);
  // An opening whose wall is not found keeps its width.
  const widen = (width: number) => {
    const wall = wallOf(level, opening);
    if (wall) archWiden(level, wall, opening, width);
  };
  // The new value is written first, because `archFitUnder` works on the opening itself. It is also
  // told which of the two numbers the person has just set.
  const upright = (label: string, key: 'h' | 'sill', bounds: 'openingH' | 'sill') =>
    numberField(sheet, label, opening[key], ARCH_BOUNDS[bounds], (value) => {
      opening[key] = value;
      archFitUnder(level, opening, key);
    });
  return [
    panelTitle(`arch.tool.${opening.kind}`),
    numberField(sheet, 'arch.prop.width', opening.w, ARCH_BOUNDS.openingW, widen),
    upright('arch.prop.height', 'h', 'openingH'),
    ...(opening.kind === 'window' ? [upright('arch.prop.sill', 'sill', 'sill')] : []),
  ];
}

function roomProps(sheet: ArchSheetState, room: Room): HTMLElement[] {
  /** No value takes the room's own field away. */
  const own = (key: keyof Room, value: string | boolean) =>
    archSet(sheet, () => (value ? Object.assign(room, { [key]: value }) : Reflect.deleteProperty(room, key)));
  // One list for each surface. Tiles on walls have words of their own; the other finishes share
  // theirs with the interior settings of the house.
  const finishes = ARCH_ROOM_SURFACES.map((surface) => {
    const kinds = ARCH_ROOM_FIN[surface].map(
      (kind): Choice => [
        kind,
        t(
          surface === 'walls' && kind === 'tile'
            ? 'arch.room.wallTile'
            : `arch.o.build.interior.${surface}.${kind}`,
        ),
      ],
    );
    // A room without a finish of its own shows this first choice. Picking it goes through `own`,
    // which deletes the field, so the room follows the house again.
    const choices = [['', t('arch.room.asHouse')] as const, ...kinds];
    return choiceField(`arch.room.${surface}`, choices, room[surface] ?? '', (kind) => own(surface, kind));
  });
  // Trimmed before it is cut, so spaces in front do not use up the 60 characters.
  const rename = (text: string) =>
    archSet(sheet, () => Object.assign(room, { name: text.trim().slice(0, 60) }));
  return [
    panelTitle('arch.prop.room'),
    archField('arch.prop.name', '', textInput(room.name, rename)),
    ...finishes,
    choiceField('arch.room.warm', yesOrNo(), room.warm ? 'yes' : 'no', (answer) =>
      own('warm', answer === 'yes'),
    ),
    sideNote(t('arch.prop.areaIs', { a: archFmtArea(sheet.show, archArea(room.pts), 2) })),
  ];
}

function archStairProps(sheet: ArchSheetState, stair: Stair): HTMLElement[] {
  const level = archLevel(sheet);
  const isSpiral = stair.kind === 'spiral';
  const kinds = ARCH_STAIR_KINDS.map((kind): Choice => [kind, t(`arch.stair.kind.${kind}`)]);
  // The number of steps comes from the level, not from the stair. The note below divides the
  // height by it: 2800 mm in 16 steps is a rise of 175 mm.
  const n = archStairSteps(level);
  // Two holds are nested here. `reshape` notes the sides, then the treads are noted, the width is
  // set, the treads are held and the sides come last. In this order the sides are settled for the
  // final shape of the stair.
  const widen = (width: number) =>
    reshape(sheet, stair, () => {
      const holdTreads = archHoldTreads(stair, level);
      stair.w = width;
      holdTreads();
    });
  // The number `w` is labelled as a radius for a spiral, which has no length field. Only the kind
  // 'l' has a second length, within the same bounds as the first.
  return [
    panelTitle('arch.sec.stairs'),
    choiceField('arch.stair.kind', kinds, stair.kind, (kind) =>
      archSet(sheet, () => reshape(sheet, stair, () => archChangeStair(stair, kind as StairKind, level))),
    ),
    numberField(
      sheet,
      isSpiral ? 'arch.stair.radius' : 'arch.prop.width',
      stair.w,
      ARCH_BOUNDS.stairW,
      widen,
    ),
    ...(isSpiral ? [] : [sizeField(sheet, 'arch.prop.length', stair, 'l', 'stairL')]),
    ...(stair.kind === 'l' ? [sizeField(sheet, 'arch.stair.l2', stair, 'l2', 'stairL')] : []),
    turnField(sheet, stair),
    sideNote(t('arch.stair.info2', { n, rise: archFmtStep(sheet.show, level.height / n) })),
  ];
}

/**
 * A new width or depth passes from `numberField` through `archSet` to `reshape`, so an item that
 * stands against a wall keeps its place there.
 */
const archItemProps = (sheet: ArchSheetState, item: Item): HTMLElement[] => [
  panelTitle(`arch.item.f.${item.kind}`),
  sizeField(sheet, 'arch.prop.width', item, 'w', 'item'),
  sizeField(sheet, 'arch.prop.depth', item, 'd', 'item'),
  turnField(sheet, item),
  sideNote(t('arch.item.note')),
];

/**
 * The selection is one type and one id, looked up in the lists of the open level. When nothing is
 * found the answer is undefined, and `selectionBlock` shows the house instead.
 */
function selectionProps(sheet: ArchSheetState): HTMLElement[] | undefined {
  const { walls, openings, rooms, stairs, items } = archLevel(sheet);
  const [wall, opening] = [archSelected(sheet, 'wall', walls), archSelected(sheet, 'open', openings)];
  const [room, stair, item] = [
    archSelected(sheet, 'room', rooms),
    archSelected(sheet, 'stair', stairs),
    archSelected(sheet, 'item', items),
  ];
  if (wall) return wallProps(sheet, wall);
  if (opening) return openingProps(sheet, opening);
  if (room) return roomProps(sheet, room);
  return stair ? archStairProps(sheet, stair) : item && archItemProps(sheet, item);
}

function houseProps(sheet: ArchSheetState): HTMLElement[] {
  const raise = (height: number) => {
    const level = archLevel(sheet);
    // Two holds for each stair, all taken while the level still has its old height. They run after
    // the new height is set, treads before sides, as in the change of a stair's width.
    const holds = level.stairs.flatMap((stair) => [
      archHoldTreads(stair, level),
      archHoldSides(level, stair),
    ]);
    level.height = height;
    for (const hold of holds) hold();
    // No key is given here, since neither the height nor the sill of the opening was edited; it is
    // the level that changed.
    for (const opening of level.openings) archFitUnder(level, opening);
  };
  const rename = (text: string) =>
    archSet(sheet, () => Object.assign(sheet.m, { name: text.trim().slice(0, 60) }));
  return [
    panelTitle('arch.prop.house'),
    archField('arch.prop.name', '', textInput(sheet.m.name, rename)),
    el('h2', 'pane-title cut', archLevelName(archLevel(sheet), sheet.lv)),
    numberField(sheet, 'arch.prop.levelH', archLevel(sheet).height, ARCH_BOUNDS.height, raise),
    sideNote(t('arch.prop.tip')),
  ];
}

/** Settings of the tool, not of the house: they save nothing. */
function newWallProps(sheet: ArchSheetState): HTMLElement[] {
  const set = (settings: Partial<ArchSheetState>) => Object.assign(sheet, settings).redraw();
  // Uses the plain field, because `numberField` would make each value a change of the house. A
  // text with a unit is turned into millimetres, 38 cm into 380, and a plain 1,250 is read as
  // 1250. What lies out of bounds is refused, with the bounds told in millimetres.
  const thicken = (text: string) => {
    const [least, most] = ARCH_BOUNDS.thickness;
    const typed = archParse(String(archMetres(text) ?? withoutThousands(text)), least, most);
    if (typed === undefined) refuseNumber(sheet, least, most, t('arch.unit.mm'));
    else archThickness(sheet, Math.round(typed));
  };
  return [
    panelTitle('arch.prop.newWall'),
    plainNumberField('arch.prop.thick', sheet.wallT, 'mm', thicken),
    wallKindField(sheet.wallExt, (wallExt) => set({ wallExt })),
  ];
}

const block = (key: string, rows: HTMLElement[]) => keyed(el('section', 'arch-block', ...rows), key);

/**
 * The delete button comes only with a selected element; the house's own rows have none.
 */
function selectionBlock(sheet: ArchSheetState): HTMLElement {
  const rows = selectionProps(sheet);
  if (!rows) return block('house', houseProps(sheet));
  const remove = archButton(
    'del',
    'btn small danger',
    { text: t('arch.del'), hint: t('arch.del.hint') },
    () => archDelete(sheet),
  );
  // Another level, type or id gives another key, even where the rows look alike, as for two
  // windows. So does a change of `readings`, which marks that the house was read anew.
  return block(`${sheet.readings} ${sheet.lv} ${sheet.sel?.type} ${sheet.sel?.id}`, [...rows, remove]);
}

/**
 * The wall tool adds its block below whatever else is shown, so a selected wall and the next wall
 * can both have a thickness field at once.
 */
export const archProps = (sheet: ArchSheetState): HTMLElement[] => [
  selectionBlock(sheet),
  ...(sheet.tool === 'wall' ? [block('new wall', newWallProps(sheet))] : []),
];

/** Beside 3D and the facades, the roof and an outer wall bring their construction settings. */
export function archEditPanel(sheet: ArchSheetState): HTMLElement[] {
  const settings = (stage: 'roof' | 'facade') =>
    block(stage, [panelTitle(`arch.stage.${stage}`), ...archSetupFields(sheet, ARCH_SETUP[stage])]);
  // With nothing in `sel`, `selectionBlock` would show the name and height of the house, so the
  // roof's settings stand alone here.
  if (sheet.sel3 && !sheet.sel) return [settings('roof')];
  return [
    selectionBlock(sheet),
    ...(archSelected(sheet, 'wall', archLevel(sheet).walls)?.ext ? [settings('facade')] : []),
  ];
}
