// Proves to the door, right before a command starts, that its sandbox holds nothing but its copy.
import { readArgvVerbSignals } from '../../../control-core/commands/step-verb-signals.ts';
import type { CommandDispatchSignals } from '../../../control-core/reports/command-dispatch-report.ts';
import { isWithin } from '../../core/safe/index.ts';
import { fail, hash } from '../../core/task-values.ts';
import type { ActionIdentity } from '../actions/controlled-executor.ts';
import type { CommandCopy } from './copies/command-copy.ts';
import type { SandboxJob } from './sandbox/job-types.ts';
import { shownBeside } from './sandbox/person-programs.ts';
import {
  type PreparedCommandLease,
  readPreparedCommandLease,
  SYSTEM_READ_ROOTS,
  validateCommandEnvelope,
} from './sandbox-command-runner.ts';

/**
 * Ties the start of a command to a token object whose facts lie in a map that only this module can
 * reach. Opening a context stores a function, and reading the facts calls it with the action's
 * identity, so its checks see the state at that moment. `dispatchFactsOf` takes the job from a
 * prepared lease, compares it with the copy, tests its paths and network, and returns frozen
 * hashes and flags. A check that doesn't hold throws, so no half proven facts come out.
 */
export const UNPROVEN = 'TASK_COMMAND_DISPATCH_UNPROVEN';

/** Only the main process can mint one, so no tool's argument can claim a dispatch or an approval. */
export interface DispatchContext {
  readonly kind: 'MAIN_COMMAND_DISPATCH_CONTEXT';
}

type Proof = (identity: ActionIdentity) => CommandDispatchSignals;

/**
 * Looked up by the object itself: another object with the same `kind` finds nothing here, and
 * neither does a context after it was closed. Both end in `UNPROVEN`.
 */
const DISPATCH_FACTS = new WeakMap<object, Proof>();

export function openDispatchContext(proof: Proof): DispatchContext {
  const context = Object.freeze({ kind: 'MAIN_COMMAND_DISPATCH_CONTEXT' } as const);
  DISPATCH_FACTS.set(context, proof);
  return context;
}

export const closeDispatchContext = (context: DispatchContext): void => void DISPATCH_FACTS.delete(context);

export const readCommandDispatchFacts = (
  context: DispatchContext | null | undefined,
  identity: ActionIdentity,
): CommandDispatchSignals => ((context && DISPATCH_FACTS.get(context)) || fail(UNPROVEN))(identity);

export function dispatchFactsOf(
  root: string,
  copy: CommandCopy,
  lease: PreparedCommandLease,
  identity: ActionIdentity,
): CommandDispatchSignals {
  const job = readPreparedCommandLease(lease);
  // Builds the envelope anew from the copy and compares hashes, so that a lease prepared for
  // another input or policy can't be used for this copy.
  if (hash(job) !== hash(validateCommandEnvelope(copy.input, copy.policy)))
    fail('TASK_COMMAND_POLICY_CHANGED');
  if (!holdsOnlyCopy(root, copy, job)) fail(UNPROVEN);
  const { taskId, sourceId, engineId } = identity;
  return Object.freeze({
    taskIdHash: taskId === null ? null : hash(taskId),
    contractHash: identity.contractHash,
    sourceHash: hash({ sourceId, engineId }),
    commandHash: identity.inputHash,
    policyHash: hash(job.config),
    confirmedSource: taskId !== null,
    nothingPublished: taskId === null,
    permissionBound: true,
    preparedBroker: true,
    leaseCurrent: true,
    workingCopyOnly: true,
    networkDenied: !job.networkOpen,
    networkGranted: job.networkOpen,
    verbState: readArgvVerbSignals([job.command.executable, ...job.command.argv]).verbState,
  });
}

/** The project is reachable only as a copy, or through a layer that takes every change. */
function holdsOnlyCopy(
  root: string,
  { places, readOnly, policy }: CommandCopy,
  { command, config, view }: SandboxJob,
): boolean {
  const { filesystem, network } = config;
  // With a view the command sees the project at its own path, so the root counts as shown. Without
  // one the root has to stand in `denyRead`.
  const shown = view ? [...places, root] : places;
  const readable = [...SYSTEM_READ_ROOTS, ...shownBeside(policy), ...shown, ...readOnly, command.executable];
  // All of these must hold together. The working folder lies in the root with a view, else in the
  // first place; writes stay inside the places, and a readable path must be listed exactly, as
  // being inside a listed one is not enough. Domains and sockets must be empty even for a job with
  // an open network.
  return (
    policy.readRoots.every((path) => shown.includes(path)) &&
    !places.includes(root) &&
    (view ? view.project === root : filesystem.denyRead.includes(root)) &&
    filesystem.denyWrite.includes(root) &&
    isWithin(command.cwd, view ? root : (places[0] ?? root)) &&
    filesystem.allowWrite.every((path) => places.some((place) => isWithin(path, place))) &&
    filesystem.allowRead.every((path) => readable.includes(path)) &&
    network.allowedDomains.length + network.allowUnixSockets.length === 0 &&
    !network.allowLocalBinding
  );
}
