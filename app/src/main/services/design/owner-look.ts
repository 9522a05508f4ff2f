// The owner's working copy of the built-in system, and the variables by which it restyles the workspace.
import { constants, copyFileSync, existsSync, mkdirSync } from 'node:fs';
import { dirname } from 'node:path';
import { type DesignSystemDoc, dsFileText, dsTokens, ownValue } from '../../../shared/design/document.ts';
import { ensureList, ensureTokens, isFreeIn } from '../../../shared/design/edits.ts';
import { plain } from '../../../shared/design/form.ts';
import { dsStyleGroups, dsTextStyles } from '../../../shared/design/text-styles.ts';
import { isRecord, recordOf, textOf } from '../../../shared/values.ts';
import { readFields } from './design-data.ts';

/** Tokens that came after the first copies were made. */
const NEW_TOKENS = { color: 'bubble-ai', size: 'h-button-xs' };
/** Heights that the compact density sets for itself. */
const DENSITY = ['h-row', 'h-tree', 'h-button', 'h-button-sm', 'row', 'tree-row', 'btn', 'btn-s', 'btn-xs'];

/**
 * The order of keys is the order of the blocks in the text. Without any attribute on the root, the
 * dark values and the normal heights apply.
 */
const SELECTORS = {
  plain: ':root',
  density: ":root:not([data-density='compact'])",
  dark: ":root:not([data-theme='light'])",
  light: ":root[data-theme='light']",
};

/** Once: as soon as one style of the copy names its variable, the owner decides. */
function addTypeTokens(copy: DesignSystemDoc, shipped: DesignSystemDoc): void {
  // Listed before anything is added, so the search for twins sees only the styles the copy had at
  // the start.
  const own = dsTextStyles(copy);
  if (own.some(({ style }) => style.token)) return;
  for (const { style, group } of dsTextStyles(shipped).filter(({ style }) => style.token)) {
    const twinGroup = dsStyleGroups(copy).find(({ name }) => name === group.name);
    // Groups are compared as objects, so a style of the same name in another group is no twin.
    const twin = own.find((each) => each.group === twinGroup && each.style.name === style.name);
    // A twin gains only the variable name and keeps its size: an edited 11px stays 11px. Without a
    // twin the shipped style is added whole, and without the group nothing is, so a removed group
    // doesn't return.
    if (twin) twin.style.token = style.token;
    else if (twinGroup) ensureList(twinGroup, 'styles').push(style);
  }
}

function fillGaps(copy: DesignSystemDoc, shipped: DesignSystemDoc): void {
  // Noted before the sections are filled in, because the colour rule below must still know that
  // something was missing.
  const missing = Object.keys(shipped).filter((key) => !(key in copy));
  for (const key of missing) copy[key] = shipped[key];
  addTypeTokens(copy, shipped);
  for (const [section, late] of Object.entries(NEW_TOKENS))
    for (const token of dsTokens(shipped, section)) {
      // Other colours come only with a new section, which may need them: a deleted one stays deleted.
      const isWanted = token.name === late || (section === 'color' && missing.length > 0);
      // A name already in use in the copy is left alone, so an edited token isn't doubled or
      // replaced.
      if (isWanted && isFreeIn(copy, section, token.name)) ensureTokens(copy, section).push(token);
    }
}

/** Makes the copy, or brings into it what the shipped system has gained. The owner's edits stay. */
export function builtinCopy(source: string, path: string, write: (path: string, text: string) => void): void {
  if (!existsSync(path)) {
    mkdirSync(dirname(path), { recursive: true, mode: 0o700 });
    // The exclusive flag makes the copy fail if the file has appeared since the check, where a
    // plain copy would overwrite it.
    copyFileSync(source, path, constants.COPYFILE_EXCL);
    return;
  }
  const copy = readFields(path);
  // Taken before `fillGaps` changes the object in place. Both texts come from the same formatter,
  // so different spacing in the file alone causes no write.
  const before = dsFileText(copy);
  fillGaps(copy, readFields(source));
  if (dsFileText(copy) !== before) write(path, dsFileText(copy));
}

/**
 * Order is priority, because `appCssText` keeps the first value of a name: a `hairline` under
 * `size` comes before the one under `border`.
 */
function variablesOf(ds: DesignSystemDoc): (readonly [name: string, value: unknown])[] {
  const tokens = ['color', 'spacing', 'radius', 'size', 'shadow'].flatMap((section) => dsTokens(ds, section));
  const hairline = dsTokens(ds, 'border').filter(({ name }) => name === 'hairline');
  // Only sizes in plain pixels pass: `11px` or `12.5px` does, `1rem` doesn't.
  const sizes = dsTextStyles(ds).filter(
    ({ style }) =>
      /^fs-[a-z0-9-]+$/.test(textOf(style.token)) && /^\d+(\.\d+)?px$/.test(plain(style.fontSize)),
  );
  return [
    ...[...tokens, ...hairline].map(({ name, value }) => [name, value] as const),
    ...['ui', 'doc', 'mono'].map((key) => [`f-${key}`, ownValue(recordOf(ds.type).families, key)] as const),
    ...sizes.map(({ style }) => [textOf(style.token), style.fontSize] as const),
  ];
}

export function appCssText(ds: DesignSystemDoc): string {
  const blocks = new Map(Object.keys(SELECTORS).map((key) => [key, [] as string[]]));
  const taken = new Set<string>();
  for (const [name, value] of variablesOf(ds)) {
    if (taken.has(name) || !/^[a-z][a-z0-9-]{0,40}$/.test(name)) continue;
    // The name is claimed before its value is judged, so a value that is dropped still blocks a
    // later token of the same name.
    taken.add(name);
    const places = isRecord(value)
      ? { dark: value.dark, light: value.light }
      : { [DENSITY.includes(name) ? 'density' : 'plain']: value };
    // Excludes text that could end the declaration or the block, or open a comment. This also
    // drops unresolved references such as `{b}`.
    for (const [place, text] of Object.entries(places).map(([key, each]) => [key, plain(each)] as const))
      if (text && text.length < 300 && !/[;{}<>\\]|\/\*/.test(text))
        blocks.get(place)?.push(`--${name}: ${text}`);
  }
  // A block with no declarations yields no text at all, and each other block takes exactly one
  // line.
  return Object.entries(SELECTORS)
    .map(([key, selector]) => [selector, blocks.get(key)?.join('; ')])
    .map(([selector, body]) => (body ? `${selector} { ${body} }\n` : ''))
    .join('');
}
