import type { Sign } from '../controls.ts';
import type { Tool } from '../sheet-state.ts';
import type { ToolOptions } from './tools.ts';

export interface PlanSection {
  /** Also its sign, and the group of the items that it offers. */
  readonly key: Sign;
  readonly tools?: readonly (readonly [name: string, tool: Tool, options?: ToolOptions])[];
  /** The settings that it shows: those whose path is one of these or lies under it, in this order. */
  readonly fields?: readonly string[];
}

/** The sections of the stage panel, in the order of building. */
export const ARCH_SECTIONS: readonly [PlanSection, ...PlanSection[]] = [
  { key: 'site', fields: ['site'] },
  { key: 'foundation', fields: ['foundation'] },
  { key: 'water', fields: ['build.util.water', 'build.util.baths'] },
  { key: 'sewer', fields: ['build.util.sewer'] },
  {
    key: 'walls',
    tools: [
      ['wallExt', 'wall', { wallExt: true, wallT: 400 }],
      ['wallInt', 'wall', { wallExt: false, wallT: 120 }],
    ],
    fields: ['build.walls'],
  },
  { key: 'rooms', tools: [['room', 'room']] },
  { key: 'floors', fields: ['build.floors'] },
  {
    key: 'stairs',
    tools: [
      ['stairs', 'stairs', { stairKind: 'straight' }],
      ['stairsL', 'stairs', { stairKind: 'l' }],
      ['stairsU', 'stairs', { stairKind: 'u' }],
      ['stairsSpiral', 'stairs', { stairKind: 'spiral' }],
    ],
  },
  { key: 'roof', fields: ['roof'] },
  {
    key: 'openings',
    tools: [
      ['door', 'door'],
      ['window', 'window'],
    ],
    fields: ['build.openings'],
  },
  { key: 'heat', fields: ['build.util.heat', 'build.util.floorHeat'] },
  { key: 'vent', fields: ['build.util.vent'] },
  { key: 'elec' },
  { key: 'facade', fields: ['build.facade'] },
  { key: 'interior', fields: ['build.interior'] },
  { key: 'plumbing' },
  { key: 'furniture' },
];
