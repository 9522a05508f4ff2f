/*
 * Runs the collector against real folders on disk, reached through a symbolic link, and checks the
 * decision and the reasons it returns. The function project builds the folder, the profile and the
 * plan from shared defaults, and its judge proposes a change without writing it. The table then
 * bends one default at a time, so that a single reason remains. Tests that need the change on disk
 * write it themselves through writeTree, and there the order of writes and checks matters.
 */
import { symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import { projectFolder, writeTree } from '../../evidence/project/testing/project-folder.ts';
import { configurePlaces } from '../../files/index.ts';
import { formatForPath, readImpactProfile } from '../task-impact-profile.ts';
import { collectTaskImpact, verifyTaskImpactResult } from './task-impact-collector.ts';
import { revisionOf } from './task-impact-state.ts';

type Files = Record<string, string>;

const WRITER =
  "const fs = require('node:fs'); module.exports = (text) => fs.writeFileSync('state.json', text);\n";
/**
 * The blank lines around the statement are harmless because the transfer check trims the text. The
 * quotes must be double, as JSON.stringify writes them.
 */
const FORWARD = '\nmodule.exports = require("./new.cjs");\n';
/**
 * The imports form a chain: old.js uses view.js, which uses sum.js. The first of these breaks the
 * layers from the start, as core may not depend on ui. Nothing imports alone.js, so a change to it
 * affects no other file.
 */
const FILES: Files = {
  'ui/view.js': "import '../core/sum.js';\n",
  'core/sum.js': 'export const sum = 1;\n',
  'core/old.js': "import '../ui/view.js';\n",
  'core/alone.js': '',
  'core/writer.cjs': WRITER,
  'core/state.json': '{"size":1.0,"deep":{"a":1}}',
};
/**
 * The result of renaming deep to inner and setting size from 1 to 2. Its members stand in another
 * order than the steps produce, so the proof must not depend on order.
 */
const MIGRATED = '{"inner":{"a":1},"size":2}';
/**
 * The last two do not exist at first. They are declared so that a change may create them without
 * being refused for its path.
 */
const DECLARED = [...Object.keys(FILES), 'core/new.cjs', 'core/deep/new.js'];

/**
 * The declared revision follows the given text, so a wrong text gets past the revision check and
 * fails at a later one. The second argument overrides single fields.
 */
const migrationTo = (text: string, change = {}) => ({
  stateMigrations: [
    {
      resource: 'core/state.json',
      beforeRevision: revisionOf(FILES['core/state.json']),
      afterRevision: revisionOf(text),
      renames: [{ from: 'deep', to: 'inner' }],
      replacements: [{ field: 'size', before: 1, after: 2 }],
      ...change,
    },
  ],
});
const transferOf = (text: string) => ({
  stateTransfers: [
    {
      resource: 'core/state.json',
      fromWriter: 'core/writer.cjs',
      toWriter: 'core/new.cjs',
      implementationRevision: revisionOf(text),
      activation: 'NEXT_START_ONLY',
    },
  ],
});

/** A project that the window knows through a link, and a confirmed plan for it. */
function project({ files = {} as Files, profile = {}, entry = {} } = {}) {
  // Files given by a test replace the defaults of the same name.
  const texts = { ...FILES, ...files };
  const real = projectFolder(texts);
  // Plan and changes use paths through the link, while the collector works on the real folder.
  // Both must resolve to the same relative names.
  const root = join(tempFolder(), 'link');
  symlinkSync(real, root);
  configurePlaces({ getEnabledRoots: () => [root] });
  const sources = [{ sourceId: 's' }];
  // The module fresh is approved here although no default file imports it, so a first import of it
  // is new but not forbidden.
  const impactProfile = readImpactProfile(
    {
      version: 1,
      resolution: 'NODE_NEXT',
      sourceRefs: ['s'],
      owners: ['team'],
      layers: [
        { id: 'ui', mayDependOn: ['core'] },
        { id: 'core', mayDependOn: ['core'] },
      ],
      files: DECLARED.map((path) => ({
        path,
        owner: 'team',
        layer: path.split('/')[0],
        format: formatForPath(path),
      })),
      externalModules: ['node:fs', 'fresh'],
      stateOwners: [{ resource: 'core/state.json', writer: 'core/writer.cjs', readers: [] }],
      ...profile,
    },
    sources,
  );
  const decisionLimit = { grows: 'a', limit: 'b', noRewrite: 'c' };
  // By default each declared file names all the others as related and has a decision limit, which
  // keeps those two doubts away until entry overrides them.
  const impact = DECLARED.map((target) => ({
    target,
    owner: 'team',
    requirementIds: [],
    checks: [],
    relatedTargets: DECLARED,
    decisionLimit,
    ...entry,
  }));
  const under = { task: { sources, proposal: { plan: { impact, impactProfile } } }, confirmed: true, root };
  // Revisions come from the texts in memory and not from the disk, so an edit on disk makes the
  // next change stale. A name without a text gives null, which means a new file.
  function judge(change: Record<string, string | null>) {
    const changes = Object.entries(change).map(([name, content]) => ({
      path: join(root, name),
      beforeRevision: revisionOf(texts[name]),
      content,
    }));
    return collectTaskImpact({ ...under, target: changes[0]?.path ?? '', changes });
  }
  return { real, under, judge };
}

test('an allowed change is green, and verifies only while the project is what it promised', () => {
  const { real, under, judge } = project();
  // The change reaches view.js and old.js through the chain of imports. Only deep/new.js is new
  // code, hence one decision limit, and the one old violation is that of old.js.
  const change = { 'core/sum.js': "import './deep/new.js';", 'core/deep/new.js': '' };
  const expected = judge(change);
  expect(expected).toMatchObject({
    decision: 'GREEN',
    affectedPaths: ['core/deep/new.js', 'core/old.js', 'core/sum.js', 'ui/view.js'],
    decisionLimitCount: 1,
    preexistingViolationCount: 1,
  });
  // The same proposal must give the same evidence, hashes included.
  expect(judge(change)).toEqual(expected);
  const verified = () => verifyTaskImpactResult({ ...under, expected });
  // Nothing is written yet, so the project is still the one from before the change.
  expect(verified()).toBe(false);
  writeTree(real, change);
  expect(verified()).toBe(true);
  // Even a file outside the change and the profile alters the identity of the project.
  writeTree(real, { 'other.txt': '' });
  expect(verified()).toBe(false);
});

test('a migration and a transfer that are carried out as declared are proven', () => {
  const proven = { decision: 'GREEN', integrityProofCount: 1 };
  expect(project({ profile: migrationTo(MIGRATED) }).judge({ 'core/state.json': MIGRATED })).toMatchObject(
    proven,
  );
  expect(
    project({ profile: transferOf(WRITER) }).judge({ 'core/writer.cjs': FORWARD, 'core/new.cjs': WRITER }),
  ).toMatchObject(proven);
});

const ALONE = { 'core/alone.js': '1' };
/**
 * Changes a nested value that no rename or replacement declares.
 */
const MORE = MIGRATED.replace('"a":1', '"a":2');
/**
 * Gives the last two cells of a row for a hand-over. The old writer holds the text beforehand, and
 * the declared revision is made from that same text.
 */
const moving = (text: string, files = {}) =>
  [
    { 'core/writer.cjs': FORWARD, 'core/new.cjs': text },
    { files: { 'core/writer.cjs': text, ...files }, profile: transferOf(text) },
  ] as const;
/**
 * Together with the six default files this makes 257, which the last row expects to be too many.
 */
const many = Object.fromEntries(Array.from({ length: 251 }, (_, index) => [`${index}.txt`, '']));

// The match on reasons also fixes their number, so a row fails if its setting raises a second
// reason.
test.each<[string, string, Record<string, string | null>, Parameters<typeof project>[0]]>([
  ['RED', 'LAYER_DEPENDENCY_FORBIDDEN', { 'core/alone.js': "import '../ui/view.js';" }, {}],
  ['RED', 'EXTERNAL_DEPENDENCY_NOT_APPROVED', { 'core/alone.js': "import 'fresh/sub';" }, {}],
  ['RED', 'STATE_MIGRATION_UNDECLARED_CHANGE', { 'core/state.json': MORE }, { profile: migrationTo(MORE) }],
  [
    'RED',
    'STATE_MIGRATION_REVISION_MISMATCH',
    { 'core/state.json': `${MIGRATED} ` },
    { profile: migrationTo(MIGRATED) },
  ],
  [
    'RED',
    'STATE_MIGRATION_RENAME_CONFLICT',
    { 'core/state.json': MIGRATED },
    { profile: migrationTo(MIGRATED, { renames: [{ from: 'x', to: 'y' }] }) },
  ],
  ['RED', 'STATE_TRANSFER_OLD_WRITER_REMAINS', { 'core/new.cjs': WRITER }, { profile: transferOf(WRITER) }],
  [
    'RED',
    'STATE_TRANSFER_IMPLEMENTATION_CHANGED',
    { 'core/new.cjs': `${WRITER}\n` },
    { profile: transferOf(WRITER) },
  ],
  ['YELLOW', 'STATE_TRANSFER_CONTEXT_UNPROVEN', ...moving('module.exports = __dirname;')],
  [
    'YELLOW',
    'STATE_TRANSFER_DEPENDENCIES_UNPROVEN',
    ...moving("require('./alone.js');", { 'core/alone.js': "require('./writer.cjs');" }),
  ],
  ['YELLOW', 'STATE_TRANSFER_EVIDENCE_REQUIRED', { 'core/writer.cjs': null }, {}],
  ['YELLOW', 'STATE_INTEGRITY_EVIDENCE_REQUIRED', { 'core/state.json': '{}' }, {}],
  [
    'YELLOW',
    'DECISION_LIMIT_MISSING',
    { 'core/alone.js': "import 'fresh';" },
    { entry: { decisionLimit: undefined } },
  ],
  ['YELLOW', 'AFFECTED_TARGET_NOT_DECLARED', { 'core/writer.cjs': '' }, { entry: { relatedTargets: [] } }],
  [
    'YELLOW',
    'IMPACT_OWNER_NOT_DECLARED',
    ALONE,
    { files: { 'x.js': "import './core/alone.js';" }, entry: { relatedTargets: ['x.js'] } },
  ],
  ['YELLOW', 'DEPENDENCY_ANALYSIS_INCOMPLETE', ALONE, { files: { 'README.md': '' } }],
  ['YELLOW', 'DEPENDENCY_ANALYSIS_INCOMPLETE', ALONE, { files: { 'x.js': '('.repeat(50_000) } }],
  ['YELLOW', 'TASK_IMPACT_OWNER_UNBOUND', ALONE, { entry: { owner: 'other' } }],
  ['YELLOW', 'TASK_IMPACT_CHANGE_PATH', ALONE, { entry: { relatedTargets: ['../outside.js'] } }],
  ['YELLOW', 'TASK_IMPACT_SOURCE_LIMIT', ALONE, { files: many }],
])('%s for %s', (decision, code, change, setting) =>
  expect(project(setting).judge(change)).toMatchObject({ decision, reasons: [{ code }] }),
);

test('what the disk hides or has changed is never green', () => {
  const { real, under, judge } = project();
  const codeOf = (change: Files) => judge(change)?.reasons[0]?.code;
  // A link to itself leads nowhere, so the collection cannot be complete.
  symlinkSync('ring', join(real, 'ring'));
  expect(codeOf(ALONE)).toBe('DEPENDENCY_ANALYSIS_INCOMPLETE');
  // The first file now differs from the text that judge remembers. The second exists on disk but
  // is not collected as a source, so it looks new until the place itself is checked.
  writeTree(real, { 'core/alone.js': '2', 'core/new.cjs': '\0' });
  expect(codeOf(ALONE)).toBe('TASK_IMPACT_STALE_CHANGE');
  expect(codeOf({ 'core/new.cjs': '' })).toBe('TASK_IMPACT_TARGET_EXISTS');
  // Unknown changes are answered before any path is looked at.
  expect(collectTaskImpact({ ...under, target: real, changes: null })?.reasons).toEqual([
    { code: 'IMPACT_EVIDENCE_MISSING' },
  ]);
  expect(judge({})).toBeNull();
});
