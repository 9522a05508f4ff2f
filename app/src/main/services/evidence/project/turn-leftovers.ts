import { basename, dirname, join, parse, relative } from 'node:path';
import { counted } from '../../../../control-core/reports/counts.ts';
import { MEASURED_KINDS, QUALITY_KINDS } from '../../../../control-core/words/file-kinds.ts';
import { namesFile } from '../../../core/document-links.ts';
import { isExistingFile, namesIn } from '../../../core/look-up.ts';
import { isScriptName } from '../../../core/source-parser.ts';
import { isStudioPage, studioOf } from '../../../core/studio-place.ts';
import { declarationFacts, qualityFacts } from '../changes/code-quality-facts.ts';
import {
  consumers,
  manifestOf,
  readText,
  relOfPath,
  type ScanLook,
  type ScanState,
} from './project-snapshot.ts';
import { kindOf } from './project-snapshot-facts.ts';
import { canBeWeighed, type TurnChangeRecord, type TurnFileNote } from './turn-record.ts';

/** A failed search outranks an unfinished one, which outranks a finished one. */
const WORST_FIRST = ['SCAN_FAILED', 'SCAN_LIMIT', 'SCANNED'] as const;

export interface TurnQualityLook {
  /** For the word to the agent. */
  readonly params: Readonly<Record<'orphans' | 'unparsed' | 'unused' | 'unsearched', readonly string[]>>;
  /** For the sealed report. */
  readonly words: {
    readonly changedFiles: number;
    readonly createdFiles: number;
    readonly orphanFiles: number;
    readonly unparsedFiles: number;
    readonly unusedNames: number;
    readonly referenceScanState: ScanState;
  };
}

/** "Run `rm -r packages/i18n/texts` in your terminal": the person needs no use for these. */
const foldersToDelete = (text: string): string[] =>
  [...text.matchAll(/(?<![\w-])(?:rm|trash)((?:[ \t]+[^\s`;&|]+)+)/g)].flatMap(([, names = '']) =>
    names
      .split(/\s+/)
      .map((name) => name.replace(/["']/g, '').replace(/^[.~]?\/|\/+$/g, ''))
      .filter((name) => name && !name.startsWith('-')),
  );

/** "`sum` is for the next page": the names that an answer puts into backquotes. */
const namesTold = (text: string): string[] =>
  (text.match(/`[^`]+`/g) ?? []).flatMap((code) => code.match(/[\w$]+/g) ?? []);

/** `bin/release.ts` runs as `node out/bin/release.js`. */
const builtFrom = (real: string): string => real.replace(/\.([cm]?)tsx?$/, '.$1js');

/** `import { old }` after its last use went: what the turn's changes, all in all, have left without any. */
function unusedIn(real: string, { before, hadUnused }: TurnFileNote): readonly string[] {
  const look = hadUnused ? qualityFacts(real, before, readText(real)) : null;
  return look?.state === 'SCANNED' ? look.newlyUnused : [];
}

/** What a finished turn left behind: new files that nobody imports and the answer doesn't name, names without a use, and code unread. */
export function turnQualityLook(
  turn: TurnChangeRecord | null | undefined,
  answerText: unknown,
): TurnQualityLook | null {
  if (!canBeWeighed(turn)) return null;
  const standing = [...turn.files.keys()].filter(isExistingFile);
  const unparsed = standing.filter(
    (real) =>
      MEASURED_KINDS.has(kindOf(real)) && !QUALITY_KINDS.has(kindOf(real)) && !isStudioPage(relOfPath(real)),
  );
  const created = standing
    // One that was only moved had its text before.
    .filter((real) => turn.files.get(real)?.created && !turn.files.get(real)?.before)
    .map((real) => ({ real, ...usersOf(real) }));
  const others = standing.filter((real) => !isScriptName(real));
  const loaded = new Set(others.flatMap(scriptsOfPage));
  /** `"expiring": "node apps/jobs/src/expiring.js"` in package.json, or `readFile('data/prices.json')` in a program. */
  const isNamed = (real: string) =>
    (isScriptName(real) ? others : standing).some(
      (other) =>
        other !== real && [real, builtFrom(real)].some((name) => namesFile(readText(other) ?? '', name)),
    );
  const leftToDelete = foldersToDelete(String(answerText));
  const orphans = created.filter(
    ({ real, state, paths }) =>
      state === 'SCANNED' &&
      paths.length === 0 &&
      !loaded.has(parse(real).name) &&
      !namesFile(answerText, real) &&
      !leftToDelete.some((place) => real.includes(`/${place}/`)) &&
      !isNamed(real) &&
      !isAmongData(real, turn),
  );
  const told = namesTold(String(answerText));
  const unused = [...turn.files].flatMap(([real, note]) =>
    unusedIn(real, note)
      .filter((name) => !told.includes(name))
      .map((name) => `${name} (${relOfPath(real)})`),
  );
  const unsearched = created.filter(({ state }) => state === 'SCAN_LIMIT');
  return {
    params: {
      orphans: orphans.map(({ real }) => relOfPath(real)),
      unparsed: unparsed.map(relOfPath),
      unused,
      unsearched: unsearched.map(({ real }) => relOfPath(real)),
    },
    words: {
      changedFiles: counted([...turn.files]),
      createdFiles: counted(created),
      orphanFiles: counted(orphans),
      unparsedFiles: counted(unparsed),
      unusedNames: counted(unused),
      referenceScanState:
        WORST_FIRST.find((worst) => created.some(({ state }) => state === worst)) ?? 'NOT_APPLICABLE',
    },
  };
}

/** What the page's script tags load, without endings: `month` for `dist/month.js`, which is built from `src/month.ts`. */
const scriptsOfPage = (real: string): string[] =>
  [...(readText(real) ?? '').matchAll(/<script\s[^>]*?\bsrc\s*=\s*["']?([^"'\s>?#]+)/gi)].map(
    ([, source = '']) => parse(source).name,
  );

/** A test runner or another tool finds these by their names. */
const FOUND_BY_NAME =
  /\.(?:test|spec|e2e|bench|stories|config|d)\.\w+$|(?:^|\/)(?:(?:tests?|__tests__|specs?|e2e)\/|(?:package|[jt]sconfig[\w.-]*|\.\w+rc)\.json$)/i;
/** The framework of a website finds these by their names: `app/shop/page.tsx` of Next, `routes/+page.ts` of SvelteKit. */
const ROUTE =
  /(?:^|\/)(?:app\/(?:.+\/)?(?:page|layout|route|template|default|loading|not-found|sitemap|robots|(?:global-)?error)|pages\/(?:api\/.+|_(?:app|document|error))|\+(?:page|layout|server|error)[\w.]*)\.[jt]sx?$/;
/** Only in a package that depends on the framework: elsewhere `pages/` holds components that somebody must import. */
const PLACES_OF_FRAMEWORK = [
  [/"next"\s*:/, /^(?:src\/)?(?:pages\/|(?:middleware|proxy|instrumentation(?:-client)?)\.)/],
  [/"@(?:remix-run|react-router)\/[\w-]+"\s*:/, /^app\/(?:routes\/|(?:root|routes|entry\.\w+)\.)/],
  [/"(?:astro|gatsby)"\s*:/, /^src\/pages\//],
  [/"@sveltejs\/kit"\s*:/, /^src\/(?:hooks|service-worker|params\/)/],
  [/"nuxt"\s*:/, /^(?:app\/)?(?:server|plugins|middleware|composables|utils)\//],
] as const;
const ENTRY = /^(?:index|main)\.\w+$/;

/** The other packages of a repository import it by the package's name. */
function isPackageEntry(real: string): boolean {
  const folder = dirname(real).replace(/\/src$/, '');
  return ENTRY.test(basename(real)) && isExistingFile(join(folder, 'package.json'));
}

function isFoundByFramework(real: string): boolean {
  const { folder, text } = manifestOf(real);
  const place = relative(folder, real);
  return PLACES_OF_FRAMEWORK.some(([name, places]) => places.test(place) && name.test(text));
}

const isFoundByName = (real: string) =>
  [FOUND_BY_NAME, ROUTE].some((names) => names.test(relOfPath(real))) ||
  isPackageEntry(real) ||
  isFoundByFramework(real);

/** Nobody imports the older tables of its folder either: a program reads them by their names, or all that lie there. */
function isAmongData(real: string, { files }: TurnChangeRecord): boolean {
  if (kindOf(real) !== '.json') return false;
  const beside = namesIn(dirname(real)).map((name) => join(dirname(real), name));
  return beside.some((path) => {
    if (kindOf(path) !== '.json' || files.get(path)?.created) return false;
    const { state, paths } = usersOf(path);
    return state === 'SCANNED' && paths.length === 0;
  });
}

/** The index knows only imports: not the script tags of older pages, nor who uses a document or a studio's file. */
function usersOf(real: string): ScanLook {
  const isImported = isScriptName(real)
    ? declarationFacts(real, readText(real))?.scope !== 'GLOBAL'
    : kindOf(real) === '.json';
  return isImported && !studioOf(relOfPath(real)) && !isFoundByName(real)
    ? consumers(real)
    : { state: 'NOT_APPLICABLE', paths: [] };
}
