// A system as CSS variables. Names stay the system's own, and a role stays a reference to its step.
import { isRecord, recordOf, textOf } from '../values.ts';
import {
  type DesignSystemDoc,
  dsFindToken,
  dsThemes,
  dsTokenGroups,
  dsTokens,
  ownValue,
  recordsOf,
} from './document.ts';
import { isDuration, plain, refName } from './form.ts';
import { glassStyle } from './glass.ts';
import { dsFamilies, dsFamilyKey, dsFamilyOf, dsTextStyles } from './text-styles.ts';

/**
 * Either a custom property or, in the glass rules, a plain CSS property. The value must be ready
 * for output, since declared() prints it without another check.
 */
type Variable = readonly [name: string, value: string];

/**
 * A run of other signs becomes one hyphen: "brand.500" gives "brand-500", and "a / b" gives "a-b".
 */
const NO_NAME_SIGN = /[^\p{L}\p{M}\p{N}-]+/gu;
/** Line and paragraph separators end a comment of JavaScript too. */
const BREAKS = /[\p{Cc}\u2028\u2029]+/gu;

const slug = (name: string) => name.replace(NO_NAME_SIGN, '-');

/**
 * Only colours and font families get a prefix: color and "brand.500" give --color-brand-500, while
 * spacing and "sp-4" give --sp-4. Declarations, references and the Tailwind export all build names
 * here, so a change of the form reaches them together.
 */
export const dsCssName = (section: string, name: string): string =>
  `--${section === 'color' || section === 'font' ? `${section}-` : ''}${slug(name)}`;

/** On one line, and without what ends a rule, opens markup, or opens or closes a comment. */
const dsCssSafe = (value: unknown): string =>
  plain(value)
    .replace(/[;{}<>]/g, '')
    .replace(BREAKS, ' ')
    .replace(/(?<=\/)(?=\*)|(?<=\*)(?=\/)/g, ' ');

/**
 * The title lands inside a comment, of CSS here and of JavaScript in the Tailwind export, so it
 * has to stay on one line and must not close that comment.
 */
export const dsExportTitle = (ds: DesignSystemDoc): string => dsCssSafe(ds.name) || 'Design system';

/**
 * "{brand-500}" becomes var(--color-brand-500), so a theme that changes the step changes its users
 * too. The trim matters because refName accepts no space around the braces.
 */
function dsCssVal(value: unknown): string {
  const name = refName(textOf(value).trim());
  return name ? `var(${dsCssName('color', name)})` : dsCssSafe(value);
}

/**
 * A theme id may hold any text. A quote in it becomes \22 and a space; the space ends the escape,
 * or a following hex digit would be read as part of it.
 */
const quoted = (text: string) =>
  `"${text.replace(/["\\<\p{Cc}]/gu, (sign) => `\\${sign.charCodeAt(0).toString(16)} `)}"`;
const indented = (lines: readonly string[]) => lines.map((line) => `  ${line}`);
/**
 * Takes and returns lines, so blocks nest: a rule inside a media query is indented once more by
 * the outer call.
 */
const block = (head: string, lines: readonly string[]) => [`${head} {`, ...indented(lines), '}'];
const declared = (variables: readonly Variable[]) => variables.map(([name, value]) => `${name}: ${value};`);

/** The tokens for which `pick` finds a value. */
const tokenVariables = (ds: DesignSystemDoc, pick: (value: unknown) => unknown): Variable[] =>
  dsTokenGroups(ds).flatMap(({ group, tokens }) =>
    tokens.flatMap(({ name, value }): Variable[] => {
      // Whatever has no printable value turns into the empty text and gets no variable. The number
      // 0 is kept, because it is already the text "0" when it is tested.
      const text = (group === 'color' ? dsCssVal : dsCssSafe)(pick(value));
      return text ? [[dsCssName(group, name), text]] : [];
    }),
  );

function typeVariables(ds: DesignSystemDoc): Variable[] {
  const families = dsFamilies(ds).map(([key, value]): Variable => [dsCssName('font', key), dsCssSafe(value)]);
  const styles = dsTextStyles(ds).flatMap((text): Variable[] => {
    const { style } = text;
    const token = textOf(style.token);
    // A style with the token "fs-body" yields --ff-body, --fs-body, --lh-body and --fw-body. A
    // style whose token is missing or has other signs yields none of them.
    const key = token.replace(/^fs-/, '');
    if (!/^[a-z0-9-]+$/.test(token)) return [];
    const family = dsFamilyOf(ds, text) && `var(${dsCssName('font', dsFamilyKey(text))})`;
    return [
      [`--ff-${key}`, family],
      [`--${token}`, dsCssSafe(style.fontSize)],
      [`--lh-${key}`, dsCssSafe(style.lineHeight)],
      [`--fw-${key}`, dsCssSafe(style.fontWeight)],
    ];
  });
  // A style may lack a family, height or weight; an empty declaration would still set the
  // variable.
  return [...families, ...styles].filter(([, value]) => value);
}

/**
 * Holds only values given per theme. The first theme also serves :root, and a value that a later
 * theme lacks falls back to it. The order counts: :root and [data-theme] weigh the same, so the
 * later block wins.
 */
const themeBlocks = (ds: DesignSystemDoc) =>
  dsThemes(ds).flatMap(({ id }, at) => {
    const lines = declared(tokenVariables(ds, (value) => ownValue(value, id)));
    const selector = `[data-theme=${quoted(id)}]`;
    if (at === 0) return [':root,', ...block(selector, lines)];
    // Reached only when "light" is not the first theme. A page that names no theme then follows
    // the reader's system setting, and one that sets data-theme is left alone.
    const preferred = block('@media (prefers-color-scheme: light)', block(':root:not([data-theme])', lines));
    return [...block(selector, lines), ...(id === 'light' ? preferred : [])];
  });

function reducedMotion(ds: DesignSystemDoc): string[] {
  // "200ms" is set to 0ms; an easing or a value per theme is no single duration and keeps its
  // value.
  const durations = dsTokens(ds, 'motion').filter(({ value }) => isDuration(plain(value)));
  const lines = declared(durations.map(({ name }) => [dsCssName('motion', name), '0ms']));
  return lines.length > 0 ? block('@media (prefers-reduced-motion: reduce)', block(':root', lines)) : [];
}

/**
 * Glass becomes classes, not variables. A material called "2xl" gets the selector .\32 xl, where
 * \32 is the digit 2 and the space ends the escape.
 */
function glassClasses(ds: DesignSystemDoc): string[] {
  const materials = dsTokens(ds, 'glass');
  if (materials.length === 0) return [];
  // A class can't begin with a digit.
  const classOf = (name: string) => `.${slug(name).replace(/^(-?)(\d)/, '$1\\3$2 ')}`;
  const rules = materials.flatMap((glass) => {
    // The shadow is resolved apart from the other fields, because dsCssVal would look for its name
    // among the colours.
    const shadow = refName(glass.shadow);
    const style = glassStyle(glass, dsCssVal, shadow ? `var(${dsCssName('shadow', shadow)})` : '');
    const variables: Variable[] = [
      ['background', style.background],
      ['backdrop-filter', style.backdropFilter],
      ['-webkit-backdrop-filter', style.backdropFilter],
      ['border', style.border],
      ['box-shadow', style.boxShadow],
    ];
    return block(classOf(glass.name), declared(variables.filter(([, value]) => value)));
  });
  const solid = materials.map(({ name, fallback, tint }) => {
    const background = dsCssVal(fallback) || dsCssVal(tint) || '#ffffff';
    return `${classOf(name)} { background: ${background}; backdrop-filter: none; -webkit-backdrop-filter: none; }`;
  });
  return [...rules, ...block('@media (prefers-reduced-transparency: reduce)', solid)];
}

/** An old name goes on working, unless something living has it again. */
function aliases(ds: DesignSystemDoc): string[] {
  // The constant 'set' makes each token count as living, even one whose value is empty or differs
  // per theme.
  const living = new Set([...tokenVariables(ds, () => 'set'), ...typeVariables(ds)].map(([name]) => name));
  const lines = recordsOf(recordOf(ds.meta).renames).flatMap(({ from, to }) => {
    // An entry is skipped when its new name belongs to no token of the groups. Otherwise the old
    // name takes the group of the new one: brand renamed to the colour accent gives --color-brand:
    // var(--color-accent).
    const group = dsFindToken(ds, textOf(to))?.group;
    if (!group || !textOf(from)) return [];
    const [old, now] = [dsCssName(group, textOf(from)), dsCssName(group, textOf(to))];
    return living.has(old) ? [] : [`${old}: var(${now}); /* deprecated, use ${now} */`];
  });
  return lines.length > 0 ? block(':root', lines) : [];
}

export function dsExportCss(ds: DesignSystemDoc): string {
  // A record holds one value per theme and is left to themeBlocks; here go the values that all
  // themes share.
  const forAll = tokenVariables(ds, (value) => (isRecord(value) ? undefined : value));
  return [
    `/* ${dsExportTitle(ds)} */`,
    ...block(':root', declared([...forAll, ...typeVariables(ds)])),
    ...themeBlocks(ds),
    ...reducedMotion(ds),
    ...glassClasses(ds),
    ...aliases(ds),
    '',
  ].join('\n');
}
