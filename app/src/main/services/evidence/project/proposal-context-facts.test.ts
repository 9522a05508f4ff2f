/*
 * Runs contextFactsFor over small projects on disk and checks three things: a file found under
 * several names comes out under its real path, a long list of users is cut to one, and line growth
 * is a difference in lines. The first two tests also pass the facts on to readContextSignals, so a
 * shape that the core can't take fails here.
 */
import { symlinkSync } from 'node:fs';
import { expect, test } from 'vitest';
import { readContextSignals } from '../../../../control-core/reports/context-report.ts';
import { qualityFacts } from '../changes/code-quality-facts.ts';
import { createReadMap } from '../reads/agent-read-map.ts';
import { duplicateFacts } from './project-snapshot.ts';
import { contextFactsFor } from './proposal-context-facts.ts';
import { enabledProject } from './testing/enabled-project.ts';

const TEXT = 'export const sum = 1;\n';

test("what a turn read under another name counts as read, and the core's reader takes the record", () => {
  const { at } = enabledProject({ 'lib/sum.js': TEXT, 'old/sum.js': '' });
  // From here on alias/sum.js and lib/sum.js are one file. The read is noted under lib, so
  // comparing the bare strings would miss it.
  symlinkSync(at('lib'), at('alias'));
  const map = createReadMap();
  map.noteReadOutput(at('lib/sum.js'), TEXT);
  const context = {
    siblings: { state: 'SCANNED', names: [] },
    namesakes: { state: 'SCANNED' as const, paths: [at('alias/sum.js'), at('old/sum.js')] },
    quality: qualityFacts(at('sum.js'), null, TEXT),
    duplicates: duplicateFacts(at('sum.js'), null, TEXT),
  };
  const facts = contextFactsFor('CREATE', map.readStateOf(at('sum.js')), context, 'sum.js', {
    format: 'WHOLE_FILE',
    newText: TEXT,
  });
  expect(facts).toMatchObject({
    lineDelta: 2,
    namesakes: { paths: [at('lib/sum.js'), at('old/sum.js')] },
    readDuplicatePaths: [at('lib/sum.js')],
  });
  expect(readContextSignals(facts)).toMatchObject({ proposalKind: 'CREATE', qualityScanState: 'SCANNED' });
});

test('of more users of changed exports than a word names, one shows how they use them', () => {
  const users = Object.fromEntries(Array.from({ length: 9 }, (_, n) => [`${n}.ts`, "import './sum';\n"]));
  const { at } = enabledProject({ 'sum.ts': TEXT, ...users });
  const map = createReadMap();
  const look = () => {
    const quality = qualityFacts(at('sum.ts'), TEXT, '');
    const facts = contextFactsFor('EDIT', map.readStateOf(at('sum.ts')), { quality }, 'sum.ts', {});
    return readContextSignals(facts);
  };
  expect(look()).toMatchObject({ consumerFiles: 1, consumerFilesRead: 0 });
  // Read users are put in front before the list is cut to one. Otherwise the one kept could be an
  // unread user and the count of read ones would stay at 0.
  map.noteReadOutput(at('7.ts'), "import './sum';\n");
  expect(look()).toMatchObject({ consumerFiles: 1, consumerFilesRead: 1 });
});

test('a whole write grows by the difference', () => {
  const state = createReadMap().readStateOf('/p/new');
  const context = { lines: 120, lineGrowth: { absolute: 150, delta: null } };
  // 150 lines after the write less the 120 before it. The null delta plays no part once absolute
  // is given.
  expect(contextFactsFor('EDIT', state, context, 'new', {})).toMatchObject({ lineDelta: 30 });
});
