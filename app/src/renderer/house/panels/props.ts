// The exact values of what is selected. The plan, the 3D view and the facades all show this panel.
import { archClampAt, archRemove, archStretch } from '../../../shared/house/edits.ts';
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
  type Turn,
  type Wall,
} from '../../../shared/house/model.ts';
import { ARCH_BOUNDS } from '../../../shared/house/read-levels.ts';
import { ARCH_SETUP } from '../../../shared/house/setup.ts';
import { ARCH_STAIR_KINDS, archStairSteps } from '../../../shared/house/stairs.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { archButton, type Choice, sideNote, textInput } from '../controls.ts';
import { keyed } from '../refill.ts';
import { type ArchSheetState, archLevel, archSave, archSelected, archSet } from '../sheet-state.ts';
import { archFmtArea } from '../show.ts';
import {
  archField,
  archParse,
  choiceField,
  numberField,
  panelTitle,
  plainNumberField,
  yesOrNo,
} from './field.ts';
import { archSetupFields } from './setup-field.ts';

const WALL_LENGTH = [200, 100_000] as const;

export function archDelete(A: ArchSheetState): void {
  if (A.sel) archRemove(archLevel(A), A.sel.type, A.sel.id);
  A.sel = undefined;
  archSave(A);
}

/** A field in millimetres for one of an element's own numbers. */
const sizeField = <Key extends string>(
  A: ArchSheetState,
  label: string,
  element: Record<Key, number>,
  key: Key,
  bounds: keyof typeof ARCH_BOUNDS,
) =>
  numberField(A, label, element[key], ARCH_BOUNDS[bounds], (value) =>
    Object.assign(element, { [key]: value }),
  );

function wallKindField(isOuter: boolean, onSet: (isOuter: boolean) => void): HTMLElement {
  const kinds = ['ext', 'int'].map((kind): Choice => [kind, t(`arch.wall.${kind}`)]);
  return choiceField('arch.prop.kind', kinds, isOuter ? 'ext' : 'int', (kind) => onSet(kind === 'ext'));
}

const turnField = (A: ArchSheetState, element: { rot: Turn }) =>
  choiceField(
    'arch.prop.rot',
    ARCH_TURNS.map((turn) => [String(turn), `${turn}°`]),
    String(element.rot),
    (turn) => archSet(A, () => Object.assign(element, { rot: Number(turn) })),
  );

function wallProps(A: ArchSheetState, wall: Wall): HTMLElement[] {
  const stretch = (length: number) => archStretch(archLevel(A), wall, length);
  return [
    panelTitle('arch.prop.wall'),
    numberField(A, 'arch.prop.length', archLen(wall), WALL_LENGTH, stretch, { unit: 'm', scale: 1000 }),
    sizeField(A, 'arch.prop.thick', wall, 't', 'thickness'),
    wallKindField(wall.ext, (ext) => archSet(A, () => Object.assign(wall, { ext }))),
  ];
}

function openingProps(A: ArchSheetState, opening: Opening): HTMLElement[] {
  const widen = (width: number) => {
    const wall = wallOf(archLevel(A), opening);
    opening.w = width;
    if (wall) opening.at = archClampAt(wall, opening, opening.at);
  };
  return [
    panelTitle(`arch.tool.${opening.kind}`),
    numberField(A, 'arch.prop.width', opening.w, ARCH_BOUNDS.openingW, widen),
    sizeField(A, 'arch.prop.height', opening, 'h', 'openingH'),
    ...(opening.kind === 'window' ? [sizeField(A, 'arch.prop.sill', opening, 'sill', 'sill')] : []),
  ];
}

function roomProps(A: ArchSheetState, room: Room): HTMLElement[] {
  /** No value takes the room's own field away. */
  const own = (key: keyof Room, value: string | boolean) =>
    archSet(A, () => (value ? Object.assign(room, { [key]: value }) : Reflect.deleteProperty(room, key)));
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
    const choices = [['', t('arch.room.asHouse')] as const, ...kinds];
    return choiceField(`arch.room.${surface}`, choices, room[surface] ?? '', (kind) => own(surface, kind));
  });
  const rename = (text: string) => archSet(A, () => Object.assign(room, { name: text.trim().slice(0, 60) }));
  return [
    panelTitle('arch.prop.room'),
    archField('arch.prop.name', '', textInput(room.name, rename)),
    ...finishes,
    choiceField('arch.room.warm', yesOrNo(), room.warm ? 'yes' : 'no', (answer) =>
      own('warm', answer === 'yes'),
    ),
    sideNote(t('arch.prop.areaIs', { a: archFmtArea(A.show, archArea(room.pts), 2) })),
  ];
}

function archStairProps(A: ArchSheetState, stair: Stair): HTMLElement[] {
  const [level, isSpiral] = [archLevel(A), stair.kind === 'spiral'];
  const kinds = ARCH_STAIR_KINDS.map((kind): Choice => [kind, t(`arch.stair.kind.${kind}`)]);
  const n = archStairSteps(level);
  return [
    panelTitle('arch.sec.stairs'),
    choiceField('arch.stair.kind', kinds, stair.kind, (kind) =>
      archSet(A, () => Object.assign(stair, { kind: kind as StairKind })),
    ),
    sizeField(A, isSpiral ? 'arch.stair.radius' : 'arch.prop.width', stair, 'w', 'stairW'),
    ...(isSpiral ? [] : [sizeField(A, 'arch.prop.length', stair, 'l', 'stairL')]),
    ...(stair.kind === 'l' ? [sizeField(A, 'arch.stair.l2', stair, 'l2', 'stairL')] : []),
    turnField(A, stair),
    sideNote(t('arch.stair.info2', { n, rise: Math.round(level.height / n) })),
  ];
}

const archItemProps = (A: ArchSheetState, item: Item): HTMLElement[] => [
  panelTitle(`arch.item.f.${item.kind}`),
  sizeField(A, 'arch.prop.width', item, 'w', 'item'),
  sizeField(A, 'arch.prop.depth', item, 'd', 'item'),
  turnField(A, item),
  sideNote(t('arch.item.note')),
];

function selectionProps(A: ArchSheetState): HTMLElement[] | undefined {
  const { walls, openings, rooms, stairs, items } = archLevel(A);
  const [wall, opening] = [archSelected(A, 'wall', walls), archSelected(A, 'open', openings)];
  const [room, stair, item] = [
    archSelected(A, 'room', rooms),
    archSelected(A, 'stair', stairs),
    archSelected(A, 'item', items),
  ];
  if (wall) return wallProps(A, wall);
  if (opening) return openingProps(A, opening);
  if (room) return roomProps(A, room);
  return stair ? archStairProps(A, stair) : item && archItemProps(A, item);
}

function houseProps(A: ArchSheetState): HTMLElement[] {
  const raise = (height: number) => Object.assign(archLevel(A), { height });
  return [
    panelTitle('arch.prop.house'),
    numberField(A, 'arch.prop.levelH', archLevel(A).height, ARCH_BOUNDS.height, raise),
    sideNote(t('arch.prop.tip')),
  ];
}

/** Settings of the tool, not of the house: they save nothing. */
function newWallProps(A: ArchSheetState): HTMLElement[] {
  const set = (settings: Partial<ArchSheetState>) => Object.assign(A, settings).redraw();
  const thicken = (text: string) =>
    set({ wallT: Math.round(archParse(text, ...ARCH_BOUNDS.thickness) ?? A.wallT) });
  return [
    panelTitle('arch.prop.newWall'),
    plainNumberField('arch.prop.thick', A.wallT, 'mm', thicken),
    wallKindField(A.wallExt, (wallExt) => set({ wallExt })),
  ];
}

const block = (key: string, rows: HTMLElement[]) => keyed(el('section', 'arch-block', ...rows), key);

function selectionBlock(A: ArchSheetState): HTMLElement {
  const rows = selectionProps(A);
  if (!rows) return block('house', houseProps(A));
  const remove = archButton(
    'del',
    'btn small danger',
    { text: t('arch.del'), hint: t('arch.del.hint') },
    () => archDelete(A),
  );
  return block(`${A.readings} ${A.lv} ${A.sel?.type} ${A.sel?.id}`, [...rows, remove]);
}

export const archProps = (A: ArchSheetState): HTMLElement[] => [
  selectionBlock(A),
  ...(A.tool === 'wall' ? [block('new wall', newWallProps(A))] : []),
];

/** Beside 3D and the facades, the roof and an outer wall bring their construction settings. */
export function archEditPanel(A: ArchSheetState): HTMLElement[] {
  const settings = (stage: 'roof' | 'facade') =>
    block(stage, [panelTitle(`arch.stage.${stage}`), ...archSetupFields(A, ARCH_SETUP[stage])]);
  if (A.sel3 && !A.sel) return [settings('roof')];
  return [
    selectionBlock(A),
    ...(archSelected(A, 'wall', archLevel(A).walls)?.ext ? [settings('facade')] : []),
  ];
}
