// What can be found wrong in the file itself. A finding with one plain remedy carries it.
import type { Params } from '../strings/entry.ts';
import { t } from '../t.ts';
import { isRecord, listOf, recordOf, textOf } from '../values.ts';
import { dsParseRgba } from './colour.ts';
import { dsCmpContrast } from './component-look.ts';
import {
  type DesignSystemDoc,
  dsComponentList,
  dsFindToken,
  dsPatternList,
  dsThemes,
  dsTokenGroups,
  dsTokens,
  type Named,
  ownValue,
  recordsOf,
} from './document.ts';
import { dsNameFree, dsNewName, ensureRecord, ensureTokens } from './edits.ts';
import { leadingNumber, plain, refName } from './form.ts';
import { dsIsPrimitive, dsRoleColor, dsThemeName } from './roles.ts';
import { DS_PROPS, dsKindOf, dsStateOwn } from './states.ts';
import { dsStyleNames, dsTextStyles } from './text-styles.ts';

/**
 * A fix changes the checked document in place, so findings collected before it still describe the
 * old state. Run dsCheck again to see what remains.
 */
export interface Finding {
  readonly level: 'err' | 'warn';
  readonly code: string;
  readonly text: string;
  /** The token, style or component concerned. */
  readonly target?: string | undefined;
  readonly fix?: (() => void) | undefined;
}

/**
 * Ascending order matters: nearest gives a tie to the earlier entry, so 13px goes to 12 and not to
 * 14. 999 is listed, so a length of 999px passes.
 */
const BASE_SCALE = [
  0, 0.5, 1, 1.5, 2, 4, 6, 8, 10, 12, 14, 16, 20, 24, 28, 32, 36, 40, 44, 48, 56, 64, 80, 96, 112, 128, 144,
  160, 176, 192, 208, 224, 240, 256, 288, 320, 384, 999,
];
const WEIGHTS = [400, 500, 600, 700];
const TEXT_KINDS = ['button', 'badge', 'tooltip', 'toast', 'input', 'tab', 'link', 'card', 'menu'];
/** The components that act and have a text or a sign to dim. */
const DIMMED_KINDS = ['button', 'input', 'tab', 'link', 'icon'];
const GREY_STEP = /^(gray|grey|neutral|slate|zinc)-\d+$/;
/**
 * Each key is joined to "layout." to make a rule name, so a new one needs its entry in CODES too.
 * The cast in ofWhole hides a missing entry from the compiler.
 */
const LAYOUT_NEEDS = { columns: /col/, gutter: /gutter|gap/, margin: /margin|edge/, max: /max|container/ };

/**
 * The keys also end the text keys, as in "ds.check.ref", so a new rule needs a text as well as a
 * code. Codes may repeat: ref and theme differ in level and text.
 */
const CODES = {
  ref: 'FG-005',
  theme: 'FG-005',
  dirty: 'CL-007',
  scale: 'SZ-001',
  noFocus: 'CP-009',
  primitive: 'TK-002',
  raw: 'TK-006',
  disabled: 'TH-006',
  contrast: 'CL-010',
  small: 'TY-003',
  tight: 'TY-009',
  weight: 'TY-004',
  'layout.columns': 'AD-001',
  'layout.gutter': 'AD-001',
  'layout.margin': 'AD-001',
  'layout.max': 'AD-001',
  reduced: 'MO-009',
  schemes: 'ST-001',
  patterns: 'UX-001',
  glossary: 'TX-001',
  version: 'DC-008',
};
type Rule = keyof typeof CODES;
type Findings = Generator<Finding>;

/**
 * The name in the params fills the text and becomes the target. A finding about the whole system
 * passes no name and so has no target.
 */
const finding = (rule: Rule, params: Params & { name?: string } = {}, fix?: () => unknown): Finding => ({
  level: rule === 'ref' || rule === 'contrast' ? 'err' : 'warn',
  code: CODES[rule],
  text: t(`ds.check.${rule}`, params),
  target: params.name,
  fix,
});

/** A tie goes to the earlier step. */
const nearest = (steps: readonly number[], value: number) =>
  steps.reduce((best, step) => (Math.abs(step - value) < Math.abs(best - value) ? step : best));

const isKnown = (ds: DesignSystemDoc, name: string) =>
  Boolean(dsFindToken(ds, name)) || dsTokens(ds, 'glass').some((glass) => glass.name === name);

function* ofColour(ds: DesignSystemDoc, token: Named): Findings {
  const { name, value } = token;
  // A value kept per theme is a record, and the reference in each theme is looked up; any other
  // value is checked as one.
  for (const ref of (isRecord(value) ? Object.values(value) : [value]).map(refName))
    if (ref && !isKnown(ds, ref)) yield finding('ref', { name, ref });
  const themes = dsThemes(ds);
  // A plain value serves all themes, so a gap can exist only in a record, and it matters only when
  // there is a second theme.
  if (themes.length > 1 && isRecord(value) && !dsIsPrimitive(token))
    for (const theme of themes)
      if (!ownValue(value, theme.id)) yield finding('theme', { name, theme: dsThemeName(theme) });
  const grey = GREY_STEP.test(name) && dsParseRgba(textOf(value));
  if (!grey) return;
  const channels = [grey.r, grey.g, grey.b].map(Math.round);
  const spread = Math.max(...channels) - Math.min(...channels);
  // Slightly tinted greys are reported, clearly coloured ones are not. #788088 has channels 120,
  // 128 and 136: the spread is 16, and 16 / 136 is about 0.12, so it is found. #f0f0f4 has a
  // spread of 4 and passes. A spread above 4 also rules out division by zero.
  if (spread > 4 && spread / Math.max(...channels) < 0.22) yield finding('dirty', { name });
}

function* ofLength(token: Named): Findings {
  const { name, value } = token;
  const pixels = leadingNumber(value);
  if (/^-?\d+(\.\d+)?px$/.test(textOf(value)) && !BASE_SCALE.includes(pixels))
    yield finding('scale', { name, value }, () => {
      token.value = `${nearest(BASE_SCALE, pixels)}px`;
    });
}

function* ofProperty(ds: DesignSystemDoc, name: string, key: string, value: unknown): Findings {
  const ref = refName(value);
  // A text style is no token, so this must come before the reference check, which would call it
  // unknown. Under another key, such as bg, the same name is still an error.
  if (ref && key === 'font' && dsStyleNames(ds).includes(ref)) return;
  if (ref && !isKnown(ds, ref)) yield finding('ref', { name, ref });
  const found = dsFindToken(ds, ref ?? '');
  if (found?.group === 'color' && dsIsPrimitive(found.token)) yield finding('primitive', { name, ref });
  // A key outside DS_PROPS is shown as it is written, since it has no label to look up.
  if (key !== 'font' && key !== 'label' && /^\d+(\.\d+)?(px)?$/.test(textOf(value)))
    yield finding('raw', { name, value, prop: Object.hasOwn(DS_PROPS, key) ? t(`ds.prop.${key}`) : key });
}

function* ofComponent(ds: DesignSystemDoc, component: Named): Findings {
  const { name, props, states } = component;
  const kind = dsKindOf(component);
  // The overrides of the states go through the same checks as the normal properties, so one bad
  // reference used in two states is reported twice.
  for (const own of recordsOf([props, ...Object.values(recordOf(states))]))
    for (const [key, value] of Object.entries(own)) yield* ofProperty(ds, name, key, value);
  // Only a text colour set by the disabled state itself counts; a background set there doesn't
  // silence the warning.
  if (DIMMED_KINDS.includes(kind) && !dsStateOwn(component, 'disabled').text)
    yield finding('disabled', { name });
  for (const theme of TEXT_KINDS.includes(kind) ? dsThemes(ds) : []) {
    // A component without its own text colour is measured with the theme's text role, and one
    // without a background with the page colour. Colours that can't be read give undefined and no
    // finding.
    const ratio = dsCmpContrast(ds, component, 'normal', theme.id, dsRoleColor(ds, 'text', theme.id));
    if (ratio && ratio < 4.5)
      yield finding('contrast', { name, theme: dsThemeName(theme), ratio: ratio.toFixed(1) });
  }
}

function* ofStyle(style: Named): Findings {
  const { name, fontSize, lineHeight, fontWeight } = style;
  // Returns a function, so the style stays untouched until the fix is called.
  const set = (key: string, value: unknown) => () => Object.assign(style, { [key]: value });
  // A fix keeps the stored type: a weight of "800" becomes "700", a line height of 1 becomes 1.2.
  const storedLike = (old: unknown, value: number) => (typeof old === 'number' ? value : String(value));
  const number = leadingNumber(fontSize);
  // "1.5rem" is no size of one and a half pixels.
  const unit = /r?em$/.test(plain(fontSize)) ? 16 : plain(fontSize).endsWith('%') ? 0.16 : 1;
  // In pixels, taking 16 as the base: "2.5rem" gives 40 and "80%" gives 12.8.
  const size = number * unit;
  if (size < 12) yield finding('small', { name, value: fontSize }, set('fontSize', '12px'));
  const inPixels = plain(lineHeight).endsWith('px');
  // A line height in pixels is divided by the font size, so 16px on 16px is 1 and too tight; the
  // remedy is 19px, from 16 × 1.2 rounded.
  const ratio = leadingNumber(lineHeight) / (inPixels ? size : 1);
  if (ratio && ratio < 1.05) {
    const roomy = inPixels ? `${Math.round(size * 1.2)}px` : storedLike(lineHeight, 1.2);
    yield finding('tight', { name, value: ratio.toFixed(2) }, set('lineHeight', roomy));
  }
  const weight = Number(plain(fontWeight));
  // A weight of 300 is accepted from 32 pixels up. A word such as "bold" becomes NaN, which is
  // falsy, and is passed over.
  if (weight && !WEIGHTS.includes(weight) && !(weight === 300 && size >= 32)) {
    const step = storedLike(fontWeight, nearest(WEIGHTS, weight));
    yield finding('weight', { name, value: weight }, set('fontWeight', step));
  }
}

function addReducedMotion(ds: DesignSystemDoc): void {
  const isFree = (name: string) => dsNameFree(ds, name);
  const name = isFree('dur-reduced') ? 'dur-reduced' : dsNewName('dur-reduced', isFree);
  ensureTokens(ds, 'motion').push({ name, value: '0ms', usage: t('ds.check.fix.reducedUsage') });
}

function* ofWhole(ds: DesignSystemDoc): Findings {
  for (const [need, words] of Object.entries(LAYOUT_NEEDS))
    if (!dsTokens(ds, 'layout').some(({ name }) => words.test(name))) yield finding(`layout.${need}` as Rule);
  const motion = dsTokens(ds, 'motion');
  // Without motion tokens there is nothing to reduce, so no warning is given.
  if (motion.length > 0 && !motion.some(({ name, value }) => name.includes('reduc') || value === '0ms'))
    yield finding('reduced', {}, () => addReducedMotion(ds));
  const n = dsTokens(ds, 'sections').length;
  if (n < 4) yield finding('schemes', { n });
  if (dsPatternList(ds).length === 0) yield finding('patterns');
  if (listOf(recordOf(ds.guide).glossary).length === 0) yield finding('glossary');
  if (!recordOf(ds.meta).version)
    yield finding('version', {}, () => Object.assign(ensureRecord(ds, 'meta'), { version: '1.0.0' }));
}

function* findings(ds: DesignSystemDoc): Findings {
  for (const { group, tokens } of dsTokenGroups(ds))
    for (const token of tokens) {
      if (group === 'color') yield* ofColour(ds, token);
      if (['spacing', 'radius', 'border'].includes(group)) yield* ofLength(token);
    }
  // dsCmpStyle draws the focus outline with the token named focus and falls back to currentColor
  // without it.
  if (!dsTokens(ds, 'color').some(({ name }) => name === 'focus' || name === 'focus-ring'))
    yield finding('noFocus');
  for (const component of dsComponentList(ds)) yield* ofComponent(ds, component);
  for (const { style } of dsTextStyles(ds)) yield* ofStyle(style);
  yield* ofWhole(ds);
}

/**
 * The generator is run to its end before anyone can call a fix. Otherwise a fix that adds a token
 * could change a list still being walked.
 */
export const dsCheck = (ds: DesignSystemDoc): Finding[] => [...findings(ds)];
