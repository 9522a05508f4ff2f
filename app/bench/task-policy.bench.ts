/*
 * Measures the impact check of one change in a project of 250 files, and the gathering of facts
 * for a step and for a change under a plan of 256 targets. Files, plan, task and intent are built
 * once and agree in their paths and hashes, because the check must come out GREEN for its time to
 * count. The impact is set beside reading and parsing the files once, the facts beside one frame.
 */
import { mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { sha256Hex } from '../src/control-core/records/digests.ts';
import { parseSource } from '../src/main/core/source-parser.ts';
import { configurePlaces, readTextForAi } from '../src/main/services/files/index.ts';
import { collectTaskImpact } from '../src/main/services/task-policy/impact/task-impact-collector.ts';
import { taskStateFactsOf } from '../src/main/services/task-policy/task-intent-facts.ts';
import { taskMutationFacts } from '../src/main/services/task-policy/task-mutation-facts.ts';
import type { TaskPlan } from '../src/main/services/tasks/contract/task-contract.ts';
import { FIRST, planOf } from '../src/main/services/tasks/testing/plans.ts';
import { figure, median } from './figure.ts';

const FRAME_MS = 16;
/**
 * Resolved because the temporary folder can lie behind a link, as it does on macOS, and a resolved
 * path would then not match the root.
 */
const root = realpathSync(mkdtempSync(join(tmpdir(), 'varnolt-bench-')));
configurePlaces({ getEnabledRoots: () => [root] });
mkdirSync(join(root, 'src'));

const targets = Array.from({ length: 256 }, (_, index) => `src/m${index}.ts`);
/**
 * The plan also names m250 to m255, for which no file is written.
 */
const files = targets.slice(0, 250);
const body = Array.from(
  { length: 160 },
  (_, n) => `export const sum${n} = (list: number[]) => list.reduce((a, b) => a + b, ${n});\n`,
);
/**
 * Each file imports the one before, so a chain leads from m249 down to m0, which imports nothing.
 */
const textOf = (index: number) => `${index > 0 ? `import './m${index - 1}.js';` : ''}\n${body.join('')}`;
for (const [index, name] of files.entries()) writeFileSync(join(root, name), textOf(index));

const plan: TaskPlan = planOf({
  scope: { operations: ['edit_file'], targets, exclusions: [], maxToolCalls: null },
  impact: targets.map((target) => ({
    target,
    owner: 'team',
    requirementIds: ['R1'],
    relatedTargets: [],
    checks: [],
  })),
  impactProfile: {
    version: 1,
    resolution: 'NODE_NEXT',
    sourceRefs: [FIRST.sourceId],
    owners: ['team'],
    layers: [{ id: 'app', mayDependOn: ['app'] }],
    files: files.map((path) => ({ path, owner: 'team', layer: 'app', format: 'TYPESCRIPT' })),
    externalModules: [],
    stateOwners: [],
  },
});
/**
 * Proposal and confirmation carry the same hash, which ties the consent to this plan.
 */
const task = {
  taskId: 'task',
  phase: 'ACTIVE',
  sources: [FIRST],
  proposal: { version: 1, sourceRevision: 1, hash: 'plan', plan },
  confirmation: { proposalHash: 'plan', decision: 'ALLOW', receiptRef: 'card' },
} as const;
/**
 * The end of the chain: none of the other files imports m249, so emptying it breaks no import.
 */
const target = join(root, 'src/m249.ts');

function judgeImpact() {
  // The revision is the digest of the text that stands on disk, while the new content is empty.
  const changes = [{ path: target, beforeRevision: sha256Hex(textOf(249)), content: '' }];
  if (collectTaskImpact({ task, confirmed: true, root, target, changes })?.decision !== 'GREEN')
    throw new Error('Not green');
}
function readAndParse() {
  for (const name of files) {
    const read = readTextForAi(join(root, name), 0, 262_144);
    if (read.ok) parseSource(name, read.content);
  }
}
figure(
  'impact of 250 files, 3 MB (bare: read, parse once)',
  await median(5, judgeImpact),
  await median(5, readAndParse),
);

const intent = {
  taskId: 'task',
  ready: true,
  phase: 'ACTIVE',
  approval: 'CURRENT',
  commandRoute: true,
  commandNetwork: false,
  scope: { ...plan.scope, root },
  cardScope: null,
} as const;
const stepFacts = () => taskStateFactsOf({ stepTargets: [target], readTaskIntent: () => intent });
figure('facts of a step under 256 targets (bare: a frame)', await median(30, stepFacts), FRAME_MS);
/**
 * The facts of the step are gathered again here, so this figure contains the one above.
 */
const changeFacts = () => [stepFacts(), taskMutationFacts(task, FIRST, true, root, target)];
figure('facts of a change under 256 targets (bare: a frame)', await median(30, changeFacts), FRAME_MS);

rmSync(root, { recursive: true });
