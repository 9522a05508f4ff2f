import { readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { createDeliveryJournal, readDeliveryJournal, remember } from './control-delivery-journal.ts';
import { configureDeliveryLog } from './control-delivery-log.ts';
import { subAgentTaskWord, webStepWord } from './control-step-notes.ts';

const SECRET = `sk-ant-api03-${'a1B2'.repeat(12)}`;
const STEP = { providerId: 'codex', requestId: 'codex-1-a' };

test('the ring keeps the last 500 records and counts them all', () => {
  const journal = createDeliveryJournal();
  for (let requestId = 0; requestId <= 500; requestId += 1)
    journal.rememberDelivery({ journalReason: 'WEB_STEP_FREE', requestId });
  const summary = journal.readDeliveryJournal(null);
  expect(summary).toMatchObject({
    recordCount: 500,
    droppedRecords: 1,
    reasonCounts: { WEB_STEP_FREE: 501 },
  });
  expect(summary.records[0]?.requestId).toBe(1);
  expect(remember({})).toBeNull();
});

test('steps past the door leave their lines, without a word of what they carried', async () => {
  const folder = tempFolder();
  const log = join(folder, 'control-delivery-journal.log');
  configureDeliveryLog({ getUserDataDir: () => folder });
  writeFileSync(log, Buffer.alloc(5 * 1024 * 1024 - 80));
  const fields = { ...STEP, command: SECRET };
  expect(webStepWord('Read', {}, fields)).toBeNull();
  expect(webStepWord('WebSearch', { query: 'weather' }, fields)).toBe(true);
  expect(webStepWord('WebFetch', { url: `https://example.org/?q=${SECRET}` }, fields)).toContain(
    'nothing was sent',
  );
  const turn = {};
  const steer = vi.fn(async () => false);
  for (const _event of ['start', 'end']) subAgentTaskWord(turn, fields, `Use ${SECRET}`, steer);
  await vi.waitFor(() => expect(readDeliveryJournal(null).recordCount).toBe(3));

  const text = readFileSync(log, 'utf8');
  expect(
    text
      .trim()
      .split('\n')
      .map((line) => JSON.parse(line)),
  ).toMatchObject([
    { journalReason: 'WEB_STEP_FREE', handoff: 'NOT_HANDED' },
    { wireErrorCode: 'WEB_SECRET_OUTBOUND', doorWord: true },
    { wireErrorCode: 'SUBAGENT_TASK_SECRET', handoff: 'MODEL_UNREACHABLE' },
  ]);
  expect([steer.mock.calls.length, text.includes('a1B2')]).toEqual([1, false]);
  expect(statSync(join(folder, 'control-delivery-journal.1.log')).size).toBe(5 * 1024 * 1024 - 80);
});
