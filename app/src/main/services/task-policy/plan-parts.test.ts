/*
 * Feeds hand-written plan parts to their readers: the impact profile, the law of documents, the
 * registers of debt and line measures, and the search receipts. The refusal tables change one
 * field of a valid part and expect a code that names the broken rule. The other tests read a valid
 * part and ask the lookup functions about single paths, some of them through links on a real disk.
 * Where an input breaks two rules, the expected code also fixes which check comes first.
 */
import { mkdirSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { describe, expect, test } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { archiveIndexOf, documentHomeState, movePlaceState, readDocumentLaw } from './task-document-law.ts';
import { isProfilePath, readImpactProfile } from './task-impact-profile.ts';
import { lineMeasureFor, readLineMeasures } from './task-line-measure.ts';
import { debtState, readQualityDebt } from './task-quality-debt.ts';
import { readSearchReceipts, searchReceiptFor } from './task-search-receipt.ts';

describe('the impact profile', () => {
  const file = (path: string, format = 'JAVASCRIPT') => ({ path, format, owner: 'team', layer: 'app' });
  // The valid base. The cases below lean on its files: `a/new.js` differs from the present writer
  // `a/old.js` only in name, `b/far.js` also in folder, `a/new.cjs` in extension.
  const profile = {
    version: 1,
    resolution: 'NODE_NEXT',
    sourceRefs: ['s1'],
    owners: ['team'],
    layers: [{ id: 'app', mayDependOn: ['app'] }],
    files: [
      file('a/old.js'),
      file('a/new.js'),
      file('b/far.js'),
      file('a/new.cjs'),
      file('state.Json', 'JSON'),
    ],
    externalModules: ['node:fs', '@scope/name'],
    stateOwners: [{ resource: 'state.Json', writer: 'a/old.js', readers: [] }],
  };
  const migration = {
    resource: 'state.Json',
    beforeRevision: 'a'.repeat(64),
    afterRevision: 'b'.repeat(64),
    renames: [{ from: 'x', to: 'y' }],
    replacements: [{ field: 'z', before: null, after: [1] }],
  };
  const transfer = {
    resource: 'state.Json',
    fromWriter: 'a/old.js',
    toWriter: 'a/new.js',
    implementationRevision: 'c'.repeat(64),
    activation: 'NEXT_START_ONLY',
  };
  // A change replaces a whole top-level field, so a case that sets `files` loses the other files
  // too. The task knows one source, `s1`.
  const read = (change: object) => readImpactProfile({ ...profile, ...change }, [{ sourceId: 's1' }]);

  test.each([{}, { stateMigrations: [migration] }, { stateTransfers: [transfer] }])(
    'comes back as it is: %#',
    (change) => {
      expect(read(change)).toEqual({ ...profile, ...change });
      // The result is a frozen copy; the caller's own object must stay changeable.
      expect(Object.isFrozen(read(change).files[0])).toBe(true);
      expect(Object.isFrozen(profile.files[0])).toBe(false);
    },
  );

  // The `PATH`, `OWNER` and `FORMAT` rows also drop `a/old.js`, which `stateOwners` still names as
  // writer, so the files must be checked before the state. The `OWNER` row repeats a path as well:
  // an unknown owner is told first. A migration is refused when it renames to a field that it also
  // replaces, here `z`, when it renames to `__proto__`, or when it changes nothing. A resource
  // can't be migrated and change its writer in one plan.
  test.each([
    ['SHAPE', { note: 1 }],
    ['SOURCE', { sourceRefs: ['invented'] }],
    ['LAYER', { layers: [{ id: 'app', mayDependOn: ['other'] }] }],
    ['PATH', { files: [file('a.js'), file('a.js')] }],
    ['OWNER', { files: [{ ...file('a.js'), owner: 'other' }, file('a.js')] }],
    ['FORMAT', { files: [file('README.md', 'TEXT')] }],
    ['MODULE', { externalModules: ['./near'] }],
    ['STATE', { stateOwners: [{ resource: 'state.Json', writer: 'other.js', readers: [] }] }],
    ['MIGRATION', { stateMigrations: [{ ...migration, renames: [{ from: 'x', to: 'z' }] }] }],
    ['MIGRATION', { stateMigrations: [{ ...migration, renames: [{ from: 'x', to: '__proto__' }] }] }],
    ['MIGRATION', { stateMigrations: [{ ...migration, renames: [], replacements: [] }] }],
    ['TRANSFER', { stateTransfers: [{ ...transfer, toWriter: 'b/far.js' }] }],
    ['TRANSFER', { stateTransfers: [{ ...transfer, toWriter: 'a/new.cjs' }] }],
    ['TRANSFER', { stateTransfers: [transfer], stateMigrations: [migration] }],
  ])('is refused for its %s: %#', (rule, change) =>
    expect(() => read(change)).toThrow(`TASK_IMPACT_PROFILE_${rule}`),
  );

  test('holds only plain data and paths that mean the same everywhere', () => {
    // The code is that of the canonical writer, not `SHAPE`: the part must be plain JSON before
    // its shape matters.
    expect(() => read({ version: Number.NaN })).toThrow(
      expect.objectContaining({ code: 'EXACT_JSON_NON_FINITE_NUMBER' }),
    );
    // `..a` is an ordinary folder name, not a step upward, so only whole segments of dots may be
    // refused.
    const paths = ['..a/я😀', './a', '/a', 'a//b', 'a/', ' a', 'a/../b', '*.js', 'c:a', 'a\\b', 'a\tb'];
    expect(paths.filter(isProfilePath)).toEqual(['..a/я😀']);
  });
});

describe('the law of documents', () => {
  const home = { kind: '.md', folders: ['docs'], owner: 'team' };
  const law = { version: 1, homes: [home], archive: { folders: ['docs/old'], index: 'docs/old/INDEX.md' } };

  // The `FOLDER` row also declares `.md` twice, so folders are checked before repeated kinds.
  test.each([
    ['SHAPE', { folderMaps: [] }],
    ['SHAPE', { homes: [{ ...home, kind: '.MD' }] }],
    ['KIND', { homes: [home, home] }],
    ['FOLDER', { homes: [{ ...home, folders: ['docs/'] }, home] }],
    ['MAP', { folderMaps: [{ folder: '.', map: '.' }] }],
    ['ARCHIVE', { archive: { folders: ['../old'], index: 'a.md' } }],
  ])('is refused for its %s: %#', (rule, change) =>
    expect(() => readDocumentLaw({ ...law, ...change })).toThrow(`TASK_DOCUMENT_LAW_${rule}`),
  );

  test('says where a new or moved document lies', () => {
    const read = readDocumentLaw(law);
    const homes = ['docs/guides/A.MD', 'docs-old/a.md', 'a.md', 'README'];
    // The ending is compared without regard to case, so `A.MD` is a `.md` file. `docs-old` only
    // begins like `docs` and lies outside it. `README` has no ending, hence no home.
    expect(homes.map((name) => documentHomeState(read, '/p', `/p/${name}`, null))).toEqual([
      'WITHIN',
      'OUTSIDE',
      'OUTSIDE',
      'NOT_DECLARED',
    ]);
    // Owners are compared by exact case. The calls above pass null, and then the owner isn't
    // checked.
    expect(documentHomeState(read, '/p', '/p/docs/a.md', 'Team')).toBe('OWNER_MISMATCH');
    // The folder `.` means the whole project, but not its root itself: `/p.md` is outside although
    // its name ends like a document.
    const anywhere = readDocumentLaw({ version: 1, homes: [{ ...home, folders: ['.'] }] });
    expect(
      ['/p.md/a.md', '/a.md', '/p.md'].map((path) => documentHomeState(anywhere, '/p.md', path, null)),
    ).toEqual(['WITHIN', 'OUTSIDE', 'OUTSIDE']);
    // The archive takes a file of a kind that has no home. The same `.txt` in `docs` is not
    // declared, while the folder `docs` itself, moved as a folder, is within.
    expect(movePlaceState(read, '/p', '/p/docs/old/a.txt', false)).toBe('ARCHIVE');
    expect(movePlaceState(read, '/p', '/p/docs/a.txt', false)).toBe('NOT_DECLARED');
    expect(movePlaceState(read, '/p', '/p/docs', true)).toBe('WITHIN');
    expect(movePlaceState(null, '/p', '/p/docs', true)).toBe('NO_LAW');
    expect(archiveIndexOf(read, '/p')).toBe('/p/docs/old/INDEX.md');
  });
});

describe('the registers of files', () => {
  // An entry of version 1. Version 2 also demands the three fields that `entry` adds, so `old`
  // fails its shape there.
  const old = { target: 'alias/a.js', what: 'a stub', owner: 'team', expiry: '2024-02-29' };
  const entry = { ...old, why: 'no service yet', consequences: 'slow', removeWhen: 'it ships' };
  const measure = { target: 'src/a.js', lines: 300, why: 'a table' };

  // `2025-2-3` fails the written form, while `2025-02-29` has the right form but is no day of that
  // year. In the `TARGET` row a repeated target is told before the impossible date.
  test.each([
    ['SHAPE', [old]],
    ['SHAPE', [{ ...entry, expiry: '2025-2-3' }]],
    ['TARGET', [entry, { ...entry, expiry: '2025-02-30' }]],
    ['EXPIRY', [{ ...entry, expiry: '2025-02-29' }]],
    ['EXPIRY', [{ ...entry, expiry: '2025-13-01' }]],
  ])('debt is refused for its %s: %#', (rule, items) =>
    expect(() => readQualityDebt({ version: 2, items })).toThrow(`TASK_QUALITY_DEBT_${rule}`),
  );

  test('an entry names its file by the real path, and debt lasts through its day', () => {
    const root = tempFolder();
    mkdirSync(join(root, 'src'));
    symlinkSync('src', join(root, 'alias'));
    // A link to itself has no real path. Its entry comes first in the list below, so it must
    // neither match nor keep the next entry from being found.
    symlinkSync('ring', join(root, 'ring'));
    const target = join(root, 'src/a.js');
    const debt = readQualityDebt({ version: 2, items: [{ ...entry, target: 'ring' }, entry] });
    expect(debtState(debt, root, target, '2024-02-29')).toBe('DECLARED');
    expect(debtState(debt, root, target, '2024-03-01')).toBe('EXPIRED');
    expect(debtState(debt, root, join(root, 'ring'))).toBe('NOT_DECLARED');
    // An entry of version 1 can be read but declares nothing: the answer is not `EXPIRED`, though
    // its day is long past.
    expect(debtState(readQualityDebt({ version: 1, items: [old] }), root, target)).toBe('NOT_DECLARED');

    // Both items name one file, once relative and once absolute. The spelling differs, so the list
    // is accepted, and the lookup must answer 300, not 900.
    const measures = readLineMeasures({ version: 1, items: [measure, { ...measure, target, lines: 900 }] });
    expect(lineMeasureFor(measures, root, target)).toBe(300);
    expect(lineMeasureFor(measures, root, join(root, 'b.js'))).toBeNull();
    expect(() => readLineMeasures({ version: 1, items: [{ ...measure, lines: 0 }] })).toThrow(
      'TASK_LINE_MEASURE_SHAPE',
    );
  });
});

describe('search receipts', () => {
  const receipt = {
    target: 'a.js',
    searched: ['src'],
    found: [' README.md', 'docs/b.md', 'src/*'],
    whyNotReuse: 'no',
  };

  test('a refusal names the place to correct', () => {
    // `at` is the path of the faulty value within the plan, counted from zero: `[1].found[2]` is
    // the third find of the second receipt.
    const refusal = (at: string, end: RegExp) =>
      expect.objectContaining({ fields: { at, rule: expect.stringMatching(end) } });
    expect(() => readSearchReceipts([{ ...receipt, note: '' }])).toThrow(
      refusal('plan.searchReceipts[0]', /: note\.$/),
    );
    expect(() => readSearchReceipts([receipt, { ...receipt, found: ['a', 'b', ' '] }])).toThrow(
      refusal('plan.searchReceipts[1].found[2]', /pattern/),
    );
    expect(() => readSearchReceipts([receipt, receipt])).toThrow('TASK_SEARCH_RECEIPT_TARGET_DUPLICATE');
  });

  test('what was found is told as real paths and folded names', () => {
    // A name with a star has no single file, so it resolves to null and appears in neither list
    // below.
    const resolve = (name: string) => (name.includes('*') ? null : `/p/${name}`);
    const receipts = readSearchReceipts([receipt]);
    // `docs/b.md` becomes a real path. ` README.md`, which has no folder, is kept as a name,
    // trimmed and in lower case.
    expect(searchReceiptFor(receipts, resolve, '/p/a.js')).toEqual({
      state: 'PRESENT',
      paths: ['/p/docs/b.md'],
      names: ['readme.md'],
    });
    expect(searchReceiptFor(receipts, resolve, '/p/b.js').state).toBe('ABSENT');
  });
});
