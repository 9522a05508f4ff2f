// A file before and after a change, read by the same reader: old debt is told from what the change adds.
import { basename } from 'node:path';
import { QUALITY_KINDS } from '../../../../control-core/words/file-kinds.ts';
import { lineMeasureOf } from '../../../../control-core/words/quality-report-words.ts';
import { keepingRecent } from '../../../core/recent-readings.ts';
import { isScriptName, sourceParser } from '../../../core/source-parser.ts';
import { consumers, readText, relOfPath, type ScanLook } from '../project/project-snapshot.ts';
import { kindOf } from '../project/project-snapshot-facts.ts';
import { scriptFindings, workedMs } from './script-findings.ts';
import {
  cssFindings,
  jsonFindings,
  lenientJsonFindings,
  markdownFindings,
  type StaticFindings,
  textFindings,
} from './text-findings.ts';

export { declarationFacts } from './declarations.ts';
export { importCandidates } from './import-candidates.ts';
export { lineAt } from './text-findings.ts';

const PARSE_BUDGET_MS = 1500;
const NEW_FILE = textFindings(0, null, 0);
/** Settings whose programs read comments. */
const COMMENTED_SETTINGS =
  /(?:^|[\\/])(?:\.vscode[\\/][^\\/]+|[jt]sconfig(?:\.[^\\/]+)?|\.?devcontainer|\.eslintrc|\.babelrc|babel\.config|\.markdownlint|tslint|pyrightconfig|api-extractor|typedoc|cspell|turbo|nx|angular|deno)\.json$/i;

const readScript = keepingRecent(scriptFindings);

type Growth = { readonly before: number; readonly after: number };

interface ScannedQuality {
  readonly state: 'SCANNED';
  readonly syntaxErrors: number;
  readonly foreignWrites: Growth;
  readonly debtMarks: Growth;
  readonly exportsChanged: boolean;
  readonly consumers: Omit<ScanLook, 'state'> & { readonly state: ScanLook['state'] | 'NOT_NEEDED' };
  /** What nothing uses any more, or not yet: judged when the turn has ended. */
  readonly newlyUnused: readonly string[];
  // These are for the word to the agent only.
  readonly errorLine: number | null;
  readonly foreignOwners: readonly string[];
}

const NONE: Growth = { before: 0, after: 0 };
/** Of a file that stays what it was. */
export const NOTHING_NEW: ScannedQuality = {
  state: 'SCANNED',
  syntaxErrors: 0,
  foreignWrites: NONE,
  debtMarks: NONE,
  exportsChanged: false,
  consumers: { state: 'NOT_NEEDED', paths: [] },
  errorLine: null,
  newlyUnused: [],
  foreignOwners: [],
};

export type QualityLook = ScannedQuality | { readonly state: 'TEXT_UNKNOWN' };

/** `before` is null for a new file. Null for a kind of file that this look doesn't read. */
export function qualityFacts(real: string, before: unknown, after: unknown): QualityLook | null {
  if (!QUALITY_KINDS.has(kindOf(real))) return null;
  if (typeof after !== 'string' || (before !== null && typeof before !== 'string'))
    return { state: 'TEXT_UNKNOWN' };
  const both = readBoth(real, before, after);
  if (!both) return { state: 'TEXT_UNKNOWN' };
  const [old, now] = both;
  // A new name beside the old ones concerns nobody who uses those.
  const exported = (text: StaticFindings) => text.exportSignature.split('\n').filter(Boolean);
  const gone = before === null ? [] : without(exported(old), exported(now));
  const exportsChanged = gone.length > 0;
  const growth = (count: 'foreignWrites' | 'debtMarks') => ({
    before: old[count],
    after: now[count],
  });
  const newOwners = without(now.foreignSpecs, old.foreignSpecs);
  return {
    state: 'SCANNED',
    syntaxErrors: now.syntaxErrors,
    foreignWrites: growth('foreignWrites'),
    debtMarks: growth('debtMarks'),
    exportsChanged,
    consumers: exportsChanged ? usersOf(real, gone) : { state: 'NOT_NEEDED', paths: [] },
    errorLine: now.errorLine,
    newlyUnused: without(now.unusedNames, old.unusedNames),
    foreignOwners: newOwners.length > 0 ? newOwners : now.foreignSpecs,
  };
}

/** The files that import this one and name something of it that is gone. */
function usersOf(real: string, gone: readonly string[]): ScanLook {
  const look = consumers(real);
  const names = gone.map((line) => (line.split('\t')[0] ?? '').trim());
  if (!names.every((name) => /^[\w$]+$/.test(name))) return look;
  const isConcerned = (path: string) => {
    const text = readText(path);
    return text === null || /\bexport\s*\*/.test(text) || names.some((name) => text.includes(name));
  };
  return { ...look, paths: look.paths.filter(isConcerned) };
}

/** These are changed along with the file, so the agent knows how they use it. */
export function withoutUsers(quality: ScannedQuality, changed: readonly string[]): ScannedQuality {
  const { paths, oneOfMany, ...look } = quality.consumers;
  const isLeft = (path = '') => !changed.includes(path);
  const one = isLeft(oneOfMany) ? oneOfMany : undefined;
  return { ...quality, consumers: { ...look, paths: paths.filter(isLeft), oneOfMany: one } };
}

function without(list: readonly string[], others: readonly string[]): string[] {
  const known = new Set(others);
  return list.filter((entry) => !known.has(entry));
}

function readBoth(
  real: string,
  before: string | null,
  after: string,
): [StaticFindings, StaticFindings] | null {
  try {
    const read = readerFor(real, before);
    const old = before === null ? NEW_FILE : read(before);
    const now = old && read(after);
    return old && now && [old, now];
  } catch (error) {
    // A text nested more deeply than the stack.
    if (error instanceof RangeError) return null;
    throw error;
  }
}

function readerFor(real: string, before: string | null): (text: string) => StaticFindings | null {
  if (isScriptName(real)) {
    // Loading the parser is not the text's fault.
    sourceParser();
    const deadline = workedMs() + PARSE_BUDGET_MS;
    return (text) => readScript(basename(real), text, deadline);
  }
  if (kindOf(real) === '.css') return cssFindings;
  if (kindOf(real) !== '.json') return markdownFindings;
  const hadComments =
    before?.trim() && jsonFindings(before).syntaxErrors > lenientJsonFindings(before).syntaxErrors;
  return hadComments || COMMENTED_SETTINGS.test(real) ? lenientJsonFindings : jsonFindings;
}

interface QualityContext {
  readonly quality?: QualityLook | null;
  readonly readConsumerPaths?: readonly string[];
}

/** The names in the quality guard's word for a held change. */
export function qualityWordParams(
  real: unknown,
  facts: QualityContext | null | undefined,
  ownedMeasure?: unknown,
) {
  const look = facts?.quality?.state === 'SCANNED' ? facts.quality : undefined;
  const users = look?.consumers.state === 'SCANNED' ? look.consumers.paths : [];
  return {
    line: look?.errorLine ?? '?',
    owners: look?.foreignOwners ?? [],
    users: without(users, facts?.readConsumerPaths ?? []).map(relOfPath),
    lines: (typeof real === 'string' ? lineMeasureOf(kindOf(real), ownedMeasure) : null) ?? '?',
  };
}
