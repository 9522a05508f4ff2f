/*
 * Times two jobs of the task store: replaying a journal of 20,000 events and appending one more.
 * The whole run is repeated for a short message and for one of 200 KB. The store itself writes the
 * opening lines through create, propose and confirm; the rest are chained onto them by hand, then
 * new stores read the journal. Replay is set beside bare parsing and hashing, the append beside
 * two rounds of plain writes and syncs.
 */
import { createHash } from 'node:crypto';
import {
  appendFileSync,
  closeSync,
  fsyncSync,
  mkdtempSync,
  openSync,
  readFileSync,
  rmSync,
  writeSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { hash, type TaskEvent } from '../src/main/services/tasks/contract/task-contract.ts';
import { nextLine } from '../src/main/services/tasks/memory/journal-line.ts';
import { createTaskAggregateStore } from '../src/main/services/tasks/memory/task-aggregate-store.ts';
import { FIRST, planOf } from '../src/main/services/tasks/testing/plans.ts';
import { figure, median } from './figure.ts';

const EVENTS = 20_000;
const context = { projectRef: '/project', conversationRef: 'chat' };
const turn = { agent: 'claude', principal: 'claude', instanceId: '', wc: null, isAlive: () => true, context };

for (const [name, text] of [
  ['a short message', FIRST.text],
  ['a message of 200 KB', 'word '.repeat(40_000)],
] as const) {
  const directory = mkdtempSync(join(tmpdir(), 'tasks-bench-'));
  const journal = join(directory, 'tasks.jsonl');
  const open = () => createTaskAggregateStore({ directory, requestConfirmation: () => 'ALLOW' });
  const { taskId } = open().create(context, { ...FIRST, text });
  open().propose(taskId, 1, planOf());
  const { proposal } = await open().confirm(taskId, { ...turn, signal: new AbortController().signal });
  const startOf = (action: number) => ({
    ...{ actionRef: `action-${action}`, contractHash: proposal?.hash ?? '', inputHash: hash(action) },
    ...({
      sourceId: FIRST.sourceId,
      engineId: FIRST.engineId,
      kind: action % 3 ? 'TOOL' : 'FILE_CHANGE',
    } as const),
  });

  const linesOf = () => readFileSync(journal, 'utf8').trim().split('\n');
  // The chain goes on from the last line that confirm wrote, so the journal has to hold that line
  // before any are made here.
  let end = { ...JSON.parse(linesOf().at(-1) ?? ''), bytes: 0 };
  // Two neighbouring indexes share an action: 6 starts action 3 and 7 gives its result. Revisions
  // run without a gap from 3 to 20,002.
  const lines = Array.from({ length: EVENTS }, (_, index) => {
    const start = startOf(index >> 1);
    const data = index % 2 ? { ...start, outcome: 'SUCCEEDED', resultHash: hash(index) } : start;
    const event: TaskEvent = {
      type: index % 2 ? 'ACTION_RESULT' : 'ACTION_START',
      taskId,
      expectedRevision: 3 + index,
      data,
    };
    const line = nextLine(end, event);
    end = line.end;
    return line.text;
  });
  appendFileSync(journal, lines.join(''));
  const parseAndHash = () =>
    linesOf().map((line) => [JSON.parse(line), createHash('sha256').update(line).digest('hex')]);
  figure(
    `replay of 20,000 events under ${name}`,
    await median(5, () => open().read(taskId)),
    await median(5, parseAndHash),
  );

  const store = open();
  const [file, folder] = [openSync(join(directory, 'bare'), 'a'), openSync(directory, 'r')];
  function fourSyncs(): void {
    for (const _ of [1, 2]) {
      writeSync(file, lines[0] ?? '');
      fsyncSync(file);
      fsyncSync(folder);
    }
  }
  // Actions 0 to 9,999 are in the journal already; numbers from 20,000 up keep a start from
  // repeating one.
  const append = await median(50, (run) => store.recordActionStart(taskId, startOf(EVENTS + run)));
  figure(`one more event under ${name}`, append, await median(50, fourSyncs));
  for (const fd of [file, folder]) closeSync(fd);
  rmSync(directory, { recursive: true });
}
