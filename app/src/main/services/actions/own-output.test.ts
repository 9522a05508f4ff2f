import { beforeEach, expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { createReadMap } from '../evidence/reads/agent-read-map.ts';
import { leftAs, noteLeft } from './agents-left.ts';
import { noteOwnOutput } from './own-output.ts';

beforeEach(() => void vi.stubEnv('VARNOLT_USER_DATA', tempFolder()));

const LETTERS = ['/shop/out/bill-H012.docx', '/shop/out/bill-H171.docx', '/shop/out/bill-H200.docx'];

test.each([
  ["for h in ('H012', 'H171'):\n d = Document('out/bill-%s.docx' % h); d.add_paragraph('PS'); d.save()", 2],
  ["d = Document('out/bill-H012.docx'); d.add_paragraph('PS'); d.save()", 1],
  ['import bills; bills.write_all()', 0],
  ["import bills; bills.write('H012', 'H171')", 0],
])('only a letter that the line itself names holds what the agent put there by order: %s', (line, count) => {
  const turn = {
    ...{ instanceId: 'one', written: new Map(), found: new Map(), made: new Map() },
    readMap: createReadMap(),
  };
  for (const path of LETTERS) noteLeft(path, 'old', { isMade: true });
  const changes = LETTERS.map((path) => ({
    ...{ path, operation: 'edit_file' as const, beforeRevision: 'old', content: '' },
    made: { hash: 'new', size: 1 },
  }));
  noteOwnOutput(turn, changes as never, line);
  expect(LETTERS.map((path) => leftAs(path, 'new'))).toEqual(
    LETTERS.map((_, at) => (at < count ? 'BY_ORDER' : 'OUTPUT')),
  );
});
