// The states of a component. "normal" is its `props`; every other state holds only what differs.
import { listOf, recordOf, textOf } from '../values.ts';
import { type Fields, ownValue } from './document.ts';
import { ensureRecord } from './edits.ts';

const DS_STATES = ['normal', 'hover', 'press', 'focus', 'disabled'] as const;

const EXTRA_STATES = {
  button: ['loading', 'success'],
  icon: ['selected'],
  input: ['error', 'readonly', 'success'],
  checkbox: ['indeterminate'],
  switch: ['selected'],
  tab: ['selected'],
  card: ['selected', 'expanded'],
  menu: ['expanded'],
  toast: ['success'],
};

/** What a state looks like when it sets none of the named properties itself. */
const DEFAULT_LOOKS: Readonly<Record<string, readonly [unless: readonly string[], look: Fields]>> = {
  disabled: [['opacity', 'bg', 'text'], { opacity: '{disabled}' }],
  error: [['border'], { border: '{danger}' }],
  readonly: [['bg'], { bg: 'transparent' }],
  selected: [['bg'], { bg: '{selected}' }],
  success: [['border'], { border: '{success}' }],
};

/** What a new component can be. */
export const DS_NEW_KINDS = [
  'button',
  'input',
  'card',
  'switch',
  'checkbox',
  'tab',
  'badge',
  'tooltip',
  'toast',
  'menu',
  'link',
];
export const DS_KINDS = [...DS_NEW_KINDS, 'icon', 'text', 'line', 'box'];

export const dsKindOf = ({ kind }: Fields): string =>
  DS_KINDS.includes(textOf(kind)) ? textOf(kind) : 'box';

export const dsStatesOf = (kind: string): string[] => [
  ...DS_STATES,
  ...listOf(ownValue(EXTRA_STATES, kind)).map(textOf),
];

export const dsStateOwn = (component: Fields, state: string): Readonly<Fields> =>
  recordOf(state === 'normal' ? component.props : ownValue(component.states, state));

export const dsStateGet = (component: Fields, state: string, key: string): unknown =>
  dsStateOwn(component, state)[key] ?? recordOf(component.props)[key];

/** The empty text takes the state's own value away. */
export function dsStateSet(component: Fields, state: string, key: string, value: string): void {
  const states = state === 'normal' ? undefined : ensureRecord(component, 'states');
  const own = states ? ensureRecord(states, state) : ensureRecord(component, 'props');
  if (value) own[key] = value;
  else delete own[key];
  if (states && Object.keys(own).length === 0) delete states[state];
}

/** All properties of a state, with the default look where it sets none. For drawing only. */
export function dsCmpProps(component: Fields, state: string): Fields {
  const own = dsStateOwn(component, state);
  const [unless = [], look] = DEFAULT_LOOKS[state] ?? [];
  return { ...recordOf(component.props), ...own, ...(unless.some((key) => own[key] != null) ? {} : look) };
}

/** Every property of a component, with the section whose tokens it is offered. */
export const DS_PROPS = {
  bg: 'color',
  text: 'color',
  border: 'color',
  knob: 'color',
  borderW: 'border',
  stroke: 'border',
  radius: 'radius',
  height: 'size',
  width: 'size',
  size: 'size',
  padX: 'spacing',
  padY: 'spacing',
  shadow: 'shadow',
  opacity: 'opacity',
  glass: 'glass',
  icon: 'icons',
  font: 'type',
  fontSize: '',
  fontWeight: '',
  letterSpacing: '',
  label: '',
} as const;
export type Prop = keyof typeof DS_PROPS;
