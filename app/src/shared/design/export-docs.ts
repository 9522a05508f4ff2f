// The whole system as one Markdown document, in the language of the interface.
import { t } from '../t.ts';
import { isRecord, recordOf, textOf } from '../values.ts';
import {
  type DesignSystemDoc,
  DS_SCALES,
  dsComponentList,
  dsPatternList,
  dsPropCss,
  dsThemes,
  dsTokens,
  type Fields,
  type Named,
  ownValue,
  recordsOf,
} from './document.ts';
import { plain, refName } from './form.ts';
import { dsRoleTokens, dsThemeName } from './roles.ts';
import { dsKindOf, dsStatesOf } from './states.ts';
import { dsFamilyOf, dsTextStyles } from './text-styles.ts';
import { DS_PASSPORT, DS_PAT_COLS, dsGuideRules, dsWord } from './words.ts';

/** The key of its head, and the field that it shows or how its cell is found. */
type Column = readonly [head: string, cell: string | ((item: Fields) => unknown)];

/**
 * The heads are keys: table() translates them when it runs, not when the module loads.
 */
const NAME: Column = ['ds.name', 'name'];
const USAGE: Column = ['ds.docs.usage', 'usage'];
const VERSION: Column = ['ds.ver.version', 'version'];

/**
 * The blank lines belong to the heading, so the callers can join parts without adding any between
 * them.
 */
const heading = (level: number, text: string) => ['', `${'#'.repeat(level)} ${text}`, ''];
const itemHeading = ({ name, usage }: Named) => heading(3, textOf(usage) ? `${name} — ${usage}` : name);
const point = (title: string, text: string) => `- **${title}.** ${text}`;
/**
 * A bar would start a new cell and a line break would end the row, so "a|b" is written a\|b and a
 * break becomes a space. Anything but a text or a number leaves its cell empty.
 */
const row = (cells: readonly unknown[]) =>
  `| ${cells
    .map((cell) =>
      plain(cell)
        .replaceAll('|', '\\|')
        .replace(/\r\n?|\n/g, ' '),
    )
    .join(' | ')} |`;

/**
 * Without items there is not even a head row, which lets chapter() drop its heading as well. Pass
 * `heads` when the titles are not translation keys; they must match the columns in number and
 * order.
 */
function table(items: readonly Fields[], columns: readonly Column[], heads = columns.map(([key]) => t(key))) {
  if (items.length === 0) return [];
  // A text names the field to show; a function works the cell out from the whole item.
  const cellsOf = (item: Fields) =>
    columns.map(([, cell]) => (typeof cell === 'string' ? item[cell] : cell(item)));
  return [row(heads), `|${columns.map(() => '---').join('|')}|`, ...items.map(cellsOf).map(row)];
}

/** Nothing without a body. */
const chapter = (level: number, key: string, body: readonly string[]) =>
  body.length > 0 ? [...heading(level, t(key)), ...body] : [];

function roleTable(ds: DesignSystemDoc): string[] {
  const themes = dsThemes(ds);
  /** "#a8501f {brand-500}": whoever prints a bag has no palette. */
  function valueIn(value: unknown, theme: string): unknown {
    // A value that is the same for all themes is shown under each. A record without this theme
    // stays a record here, and row() then prints an empty cell.
    const own = ownValue(value, theme) ?? value;
    // When the reference leads to no colour, the trim leaves just "{brand-500}".
    return refName(own) ? `${dsPropCss(ds, own, theme)} ${own}`.trim() : own;
  }
  // These heads stay empty because the titles are theme names, which come through `heads` below.
  const values = themes.map(({ id }): Column => ['', ({ value }) => valueIn(value, id)]);
  const heads = [t('ds.name'), ...themes.map(dsThemeName), t('ds.docs.usage')];
  return table(dsRoleTokens(ds), [NAME, ...values, USAGE], heads);
}

/**
 * A value per theme is spelled out in one cell: { light: 4, dark: 8 } gives "light: 4, dark: 8".
 */
function scaleValue({ value }: Fields): unknown {
  const pairs = Object.entries(recordOf(value)).map(([id, entry]) => `${id}: ${plain(entry)}`);
  return isRecord(value) ? pairs.join(', ') : value;
}

function foundations(ds: DesignSystemDoc): string[] {
  // The family is written after the spread, so the one that dsFamilyOf finds replaces the style's
  // own field.
  const styles = dsTextStyles(ds).map((text) => ({ ...text.style, family: dsFamilyOf(ds, text) }));
  const ofStyle: Column[] = [
    NAME,
    ['ds.family', 'family'],
    ['ds.fontSize', 'fontSize'],
    ['ds.weight', 'fontWeight'],
    ['ds.lineHeight', 'lineHeight'],
  ];
  // The last column shows the tint when a glass has no fallback, the same order as in the CSS
  // export.
  const ofGlass: Column[] = [
    NAME,
    ...['blur', 'tint', 'opacity'].map((field): Column => [`ds.glass.${field}`, field]),
    ['ds.glass.fallback', ({ fallback, tint }) => fallback || tint],
  ];
  // The main heading is printed even for a system without tokens; the chapters below it vanish one
  // by one when their tables are empty.
  return [
    ...heading(2, t('ds.docs.base')),
    ...chapter(3, 'ds.colors', roleTable(ds)),
    ...chapter(3, 'ds.type', table(styles, ofStyle)),
    ...DS_SCALES.flatMap((scale) =>
      chapter(3, `ds.${scale}`, table(dsTokens(ds, scale), [NAME, ['ds.value', scaleValue], USAGE])),
    ),
    ...chapter(3, 'ds.glass', table(dsTokens(ds, 'glass'), ofGlass)),
  ];
}

function componentLines(component: Named): string[] {
  const kind = dsKindOf(component);
  const passport = recordOf(component.passport);
  // The states listed follow from the kind of the component, not from the `states` record that it
  // holds itself.
  const states = dsStatesOf(kind).map((state) => t(`ds.state.${state}`));
  const status = textOf(passport.status);
  // Passport fields without text are left out. The status comes last and goes through dsWord,
  // while the others are printed as they were written.
  return [
    ...itemHeading(component),
    `${t('ds.docs.kind')}: ${t(`ds.kind.${kind}`)} · ${t('ds.states')}: ${states.join(', ')}`,
    ...DS_PASSPORT.filter((key) => textOf(passport[key])).map((key) =>
      point(t(`ds.pass.${key}`), textOf(passport[key])),
    ),
    ...(status ? [point(t('ds.pass.status'), dsWord('ds.pass.status', status))] : []),
  ];
}

/**
 * Each column name serves both as the end of the translation key and as the field of the step.
 * Steps that are not records are skipped, and a scenario left with none keeps its heading.
 */
const scenarioLines = (scenario: Named) => [
  ...itemHeading(scenario),
  ...table(
    recordsOf(scenario.steps),
    DS_PAT_COLS.map((column) => [`ds.pat.${column}`, column]),
  ),
];

function guideLines(guide: unknown): string[] {
  // A system without a guide gets no heading at all, whereas an empty guide still gets one.
  if (!isRecord(guide)) return [];
  const terms = ['term', 'meaning'].map((field): Column => [`ds.guide.${field}`, field]);
  return [
    ...heading(2, t('ds.guide')),
    ...dsGuideRules(guide).map(({ title, rule }) => point(title, rule)),
    ...chapter(3, 'ds.guide.glossary', table(recordsOf(guide.glossary), terms)),
  ];
}

export function dsExportDocs(ds: DesignSystemDoc): string {
  const { version, status, changelog, renames } = recordOf(ds.meta);
  // A missing status reads as a draft. The line is printed only when the system has a version.
  const state = `${t('ds.ver.version')}: ${plain(version)} · ${dsWord('ds.ver.st', textOf(status) || 'draft')}`;
  // A section that names no scheme is shown as "center".
  const ofScheme: Column[] = [
    NAME,
    ['ds.wire.scheme', ({ scheme }) => dsWord('ds.wire', textOf(scheme) || 'center')],
    USAGE,
    ['ds.wire.mobile', 'mobile'],
  ];
  // The rows keep the order of the file. dsLogChange puts new entries at the front, so the latest
  // change comes first.
  const changes = table(recordsOf(changelog), [VERSION, ['ds.docs.date', 'date'], ['ds.docs.what', 'text']]);
  const names = table(recordsOf(renames), [['ds.docs.old', 'from'], ['ds.docs.new', 'to'], VERSION]);
  // Every part is a flat list of lines, and an empty one adds nothing, not even a blank line. The
  // renames stand one level deeper, as a part of the version log. The empty text at the end gives
  // the document its final line break.
  return [
    `# ${textOf(ds.name) || t('ds.untitled')}`,
    ...(plain(version) ? ['', state] : []),
    ...(textOf(ds.description) ? ['', textOf(ds.description)] : []),
    ...foundations(ds),
    ...chapter(2, 'ds.components', dsComponentList(ds).flatMap(componentLines)),
    ...chapter(2, 'ds.schemes', table(dsTokens(ds, 'sections'), ofScheme)),
    ...chapter(2, 'ds.patterns', dsPatternList(ds).flatMap(scenarioLines)),
    ...guideLines(ds.guide),
    ...chapter(2, 'ds.docs.code', [t('ds.docs.codeText')]),
    ...chapter(2, 'ds.docs.grow', [t('ds.docs.growText')]),
    ...chapter(2, 'ds.ver.log', changes),
    ...chapter(3, 'ds.ver.renames', names),
    '',
  ].join('\n');
}
