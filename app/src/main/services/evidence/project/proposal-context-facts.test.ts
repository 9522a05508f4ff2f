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
    readNamesakePaths: [at('lib/sum.js')],
    readDuplicatePaths: [at('lib/sum.js')],
  });
  expect(readContextSignals(facts)).toMatchObject({ proposalKind: 'CREATE', qualityScanState: 'SCANNED' });
});

test('of the users of changed exports only the unread ones may be more than a word names', () => {
  const users = Object.fromEntries(Array.from({ length: 9 }, (_, n) => [`${n}.ts`, "import './sum';\n"]));
  const { at } = enabledProject({ 'sum.ts': TEXT, ...users });
  const map = createReadMap();
  const look = () => {
    const quality = qualityFacts(at('sum.ts'), TEXT, '');
    const facts = contextFactsFor('EDIT', map.readStateOf(at('sum.ts')), { quality }, 'sum.ts', {});
    return readContextSignals(facts);
  };
  expect(look()).toMatchObject({ consumerScanState: 'SCAN_LIMIT' });
  map.noteReadOutput(at('0.ts'), "import './sum';\n");
  expect(look()).toMatchObject({ consumerScanState: 'SCANNED', consumerFiles: 9, consumerFilesRead: 1 });
});

test("a new folder's neighbours count as read once they are listed, and a whole write grows by the difference", () => {
  const state = { ...createReadMap().readStateOf('/p/new'), listedNames: ['news/'] };
  expect(contextFactsFor('CREATE_DIRECTORY', state, null, 'new', {}).readSiblingNames).toEqual(['news/']);
  const context = { lines: 120, lineGrowth: { absolute: 150, delta: null } };
  expect(contextFactsFor('EDIT', state, context, 'new', {})).toMatchObject({
    lineDelta: 30,
    readSiblingNames: [],
  });
});

test('an agent that has read hundreds of files and folders may still change one', () => {
  const state = { ...createReadMap().readStateOf('/p/a.md'), readsInTurn: 900, listingsInTurn: 900 };
  expect(readContextSignals(contextFactsFor('EDIT', state, null, 'a.md', {}))).toMatchObject({
    proposalKind: 'EDIT',
  });
});
