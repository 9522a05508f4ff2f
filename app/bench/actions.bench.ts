/*
 * Measures what controlled actions cost in a project of 45,000 small files: judging a step,
 * judging and making an edit, running a command and publishing a formatter's changes. The
 * top-level code fills two temporary folders, points the services at them, waits for the project
 * walk and then takes one figure after another. One turn object carries the intent, the action
 * port and the read map into the judgements, the file actions and the command actions. Order
 * matters, because an edit follows a noted reading of its file and leaves the file changed for the
 * next one.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, readFileSync, realpathSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { setTimeout as sleep } from 'node:timers/promises';
import { sha256Hex } from '../src/control-core/records/digests.ts';
import { hash } from '../src/main/core/task-values.ts';
import type { ActionIdentity, ActionPort } from '../src/main/services/actions/controlled-executor.ts';
import {
  createControlledFileActions,
  fileAccessForTurn,
} from '../src/main/services/actions/controlled-file-actions.ts';
import { commandAccessForTurn } from '../src/main/services/commands/controlled-command-access.ts';
import { createControlledCommandActions } from '../src/main/services/commands/controlled-command-actions.ts';
import { configure } from '../src/main/services/commands/sandbox-command-runner.ts';
import { configureDeliveryLog } from '../src/main/services/control/control-delivery-log.ts';
import {
  holdWordForChange,
  holdWordForStep,
  prepareStepPermission,
} from '../src/main/services/doors/control-action-throat.ts';
import { currentIntent } from '../src/main/services/doors/testing/intent.ts';
import { init } from '../src/main/services/edits/provider-edits.ts';
import { noteFsChange, walked } from '../src/main/services/evidence/project/project-snapshot.ts';
import { createReadMap } from '../src/main/services/evidence/reads/agent-read-map.ts';
import { createTurnSteps } from '../src/main/services/evidence/turn/turn-steps.ts';
import { init as initWatch, syncWatchRoots } from '../src/main/services/files/fs-watch.ts';
import { configurePlaces, hasSkippedSegment, writeFileAtomic } from '../src/main/services/files/index.ts';
import { untaskedHistory } from '../src/main/services/task-policy/untasked-run.ts';
import { nodeWorkers } from '../src/main/shell/workers.ts';
import { figure, median } from './figure.ts';

const FRAME_MS = 16;
const THINKING_MS = 500;
const data = realpathSync(mkdtempSync(join(tmpdir(), 'actions-bench-')));
const root = realpathSync(mkdtempSync(join(tmpdir(), 'actions-bench-')));
// The data folder and its policy file are in place before the services below are configured and
// asked to judge anything.
process.env.VARNOLT_USER_DATA = data;
writeFileSync(join(data, 'perm-policy.json'), JSON.stringify({ policy: { claude: 'auto' } }));
// 450 folders of 100 files make the 45,000. In each folder the ten files whose number divides by
// 10 are scripts, f0.js to f90.js, and the other 90 are text; the formatter part relies on those
// names.
for (let folder = 0; folder < 450; folder += 1) {
  mkdirSync(join(root, `d${folder}`));
  for (let n = 0; n < 100; n += 1)
    writeFileSync(
      join(root, `d${folder}/f${n}.${n % 10 ? 'txt' : 'js'}`),
      `export const v${folder}_${n} = ${n};\n`,
    );
}
const lines = Array.from(
  { length: 250 },
  (_, n) =>
    `export const row${n} = { id: ${n}, name: 'Row number ${n}', note: '${'says something of use '.repeat(6)}' };\n`,
);
// The same 50 KB stand under two extensions, so the edit figures can differ only by how a script
// and a plain text are treated. The first line holds the edition number that the edits count up.
for (const name of ['rows.js', 'rows.txt'])
  writeFileSync(join(root, name), `// edition 0.\n${lines.join('')}`);

configurePlaces({ getEnabledRoots: () => [root] });
configureDeliveryLog({ getUserDataDir: () => data });
configure({ utilityProcess: nodeWorkers(resolve('dist')) });
init({ getBackupDir: () => join(data, 'edit-backups') });
noteFsChange({ roots: [root] });
// Waiting here keeps the cost of the first walk out of the first figure.
await walked();

const intent = currentIntent(root);
/**
 * A port that agrees to everything and records nothing, so the figures hold no bookkeeping of
 * attempts. The identity still carries a real hash of the call, which is part of the work
 * measured.
 */
const actions: ActionPort = {
  prepare: (actionRef, kind, call) => ({
    taskId: 'task',
    contractHash: intent.contractHash,
    sourceId: 's',
    engineId: 'claude',
    actionRef,
    kind,
    inputHash: hash(call),
  }),
  beginPrepared: () => true,
  finish: () => true,
  markIncomplete() {},
};
const readMap = createReadMap();
const turn = {
  ...{
    providerId: 'claude',
    principal: 'claude',
    permissionAgent: 'claude',
    instanceId: 'claude-1',
    wc: undefined,
  },
  ...{
    actions,
    readMap,
    userText: 'Fix it.',
    readTaskIntent: () => intent,
    signal: new AbortController().signal,
  },
  ...{ isAlive: () => true, canWrite: () => true, canExecute: () => true },
};
/**
 * The later spread wins, so the access derived from the turn replaces any field of the same name
 * in the turn itself.
 */
const files = createControlledFileActions({ ...turn, ...fileAccessForTurn(turn) });

/**
 * A refused action usually ends early and would pass for a fast one, so a result that is not ok
 * stops the whole bench.
 */
function assertDone(result: { ok: boolean }): void {
  if (!result.ok) throw new Error(JSON.stringify(result));
}

const steps = createTurnSteps();
const judgeStep = (run: number) => {
  const fields = {
    ...turn,
    steps,
    requestId: `r${run}`,
    command: `grep -n row ${root}/rows.js`,
    stepTargets: [`${root}/rows.js`],
  };
  // The step has to be let through by both judgements, with no permission required and no word to
  // hold it; otherwise the figure would time a refusal.
  assertDone({ ok: !prepareStepPermission(fields).requiresPermission && holdWordForStep(fields) === null });
};
figure('judging a step among 45,000 files, beside a frame', await median(100, judgeStep), FRAME_MS);

const judged = join(root, 'rows.js');
// The turn holds this same read map, so the judgement of the edit can find that the file's present
// text has been read.
readMap.noteReadOutput(judged, readFileSync(judged, 'utf8'));
const judgeEdit = (run: number) => {
  // A text of its own for each run: recent readings are kept.
  const [oldText, newText] = ['edition 0.', `edition ${run + 1}.`];
  const form = {
    oldTexts: [oldText],
    oldLineEnd: null,
    newText,
    replacements: [{ oldText, newText, replaceAll: false }],
  };
  // The change is only judged here. The file must keep "edition 0.", because the first real edit
  // further down looks for exactly that text.
  const change = { ...form, kind: 'EDIT', path: judged, format: 'REPLACEMENTS' } as const;
  const word = holdWordForChange({ ...turn, steps, requestId: `e${run}`, change });
  if (word) throw new Error(word);
};
figure('judging an edit of a 50 KB script there, beside a frame', await median(30, judgeEdit), FRAME_MS);

for (const name of ['rows.txt', 'rows.js']) {
  const path = join(root, name);
  const text = readFileSync(path, 'utf8');
  readMap.noteReadOutput(path, text);
  // Each edit needs the one before it: run 0 turns "edition 0." into "edition 1.", and run 1 looks
  // for "edition 1.". A skipped or repeated run number would leave the old text unfound and throw.
  const edit = (run: number) =>
    files.edit({ path, old_text: `edition ${run}.`, new_text: `edition ${run + 1}.` }).then(assertDone);
  // The yardstick writes the same text twice in the data folder, once for a backup and once for
  // the file itself.
  const bare = await median(30, () =>
    ['backup', 'file'].map((each) => writeFileAtomic(join(data, each), text)),
  );
  figure(`an edit of ${name} (50 KB), beside its durable writes`, await median(30, edit), bare);
}

const userSource = { messageRef: 'm', conversationRef: 'c', text: turn.userText };
const access = commandAccessForTurn({
  ...turn,
  projectRef: root,
  userSource,
  readAttemptFacts: () => untaskedHistory(),
});
/**
 * Commands publish their file changes through the same file actions that made the edits above.
 */
const { execute } = createControlledCommandActions({
  ...turn,
  ...access,
  workingCopy: { root, publish: files.publish },
});
/**
 * The smallest comparable cage: all namespaces unshared, the whole disk bound read-only, and a
 * program that exits at once.
 */
const cage = ['--unshare-all', '--ro-bind', '/', '/', '--dev', '/dev', '--proc', '/proc', 'true'];
const bareCage = await median(20, () => once(spawn('/usr/bin/bwrap', cage), 'exit'));
initWatch({ getMainWindow: () => undefined, isSkipped: hasSkippedSegment });
// Watching starts only now, so the edit figures above are taken without it and the commands below
// with it.
syncWatchRoots([root]);
const times: number[] = [];
for (let run = 0; run < 20; run += 1) {
  // An agent thinks between two commands, and meanwhile the next one's worker starts.
  await sleep(THINKING_MS);
  // The clock starts after the pause, so the 500 ms of thinking are not counted.
  const start = performance.now();
  assertDone(await execute({ executable: 'true', argv: [], cwd: root }));
  times.push(performance.now() - start);
}
times.sort((one, other) => one - other);

/**
 * Picks 1,000 different scripts by going round the folders: n = 950 gives folder 950 % 450 = 50
 * and file 10 * 2 = 20, so d50/f20.js.
 */
const formatted = Array.from({ length: 1_000 }, (_, n) =>
  join(root, `d${n % 450}/f${10 * Math.floor(n / 450)}.js`),
);
/**
 * Consent is given at once here, so no question can hold the publishing up.
 */
const consented = createControlledFileActions({
  ...turn,
  ...fileAccessForTurn(turn),
  authorize: () => Promise.resolve(true),
});
const delay = monitorEventLoopDelay({ resolution: 1 });
delay.enable();
const isPublished = await consented.publish(
  formatted.map((path) => {
    const text = readFileSync(path, 'utf8');
    // Only the first match is replaced: "export const v0_0 = 0;" becomes "export const v0_0=0;".
    // The hash of the text before the change goes along as the revision it starts from.
    const content = text.replace(' = ', '=');
    return { path, operation: 'edit_file', beforeRevision: sha256Hex(text), content };
  }),
  {
    identity: actions.prepare('format', 'COMMAND', { operation: 'command', input: {} }) as ActionIdentity,
    assertAlive() {},
  },
);
delay.disable();
assertDone({ ok: isPublished === true });
// The histogram counts in nanoseconds, so dividing by 1e6 gives milliseconds. The maximum is taken
// and not the median, since a single long block is what makes a window stutter.
figure('the longest hold-up by a formatter, beside a frame', delay.max / 1e6, FRAME_MS);

// With 20 sorted times, index 10 is the upper of the two middle ones.
figure('the command "true" over 45,000 files, beside a bare bubblewrap', times[10] ?? 0, bareCage);
for (const folder of [data, root]) rmSync(folder, { recursive: true });
// Exits outright, so a watcher or worker that is still open cannot keep the process alive.
process.exit(0);
