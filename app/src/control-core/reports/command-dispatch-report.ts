// What a prepared command of the workspace's own runner is bound to, and what the runner proved about its cage.
import { VERB_STATES } from '../words/protection-words.ts';
import { createActionReportCodec, type ReportOf } from './action-report-codec.ts';
import { createFactsReader, type FactsOf, isBoolean, isDigest, oneOf, orNull } from './facts.ts';

const KIND = 'COMMAND_DISPATCH_REPORT';

/**
 * A null hash means that nothing is bound at that place. The keys are also the members that the
 * codec seals.
 */
const RULES = {
  taskIdHash: orNull(isDigest),
  contractHash: orNull(isDigest),
  sourceHash: orNull(isDigest),
  commandHash: orNull(isDigest),
  policyHash: orNull(isDigest),
  confirmedSource: isBoolean,
  nothingPublished: isBoolean,
  permissionBound: isBoolean,
  preparedBroker: isBoolean,
  leaseCurrent: isBoolean,
  workingCopyOnly: isBoolean,
  networkDenied: isBoolean,
  networkGranted: isBoolean,
  verbState: oneOf(VERB_STATES),
};
export type CommandDispatchSignals = FactsOf<typeof RULES>;

/** No proof at all. On the command route absent facts are read as these, never as a pass. */
export const MISSING: CommandDispatchSignals = Object.freeze({
  taskIdHash: null,
  contractHash: null,
  sourceHash: null,
  commandHash: null,
  policyHash: null,
  confirmedSource: false,
  nothingPublished: false,
  permissionBound: false,
  preparedBroker: false,
  leaseCurrent: false,
  workingCopyOnly: false,
  networkDenied: false,
  networkGranted: false,
  verbState: 'UNREADABLE',
});

/**
 * Each claim needs its evidence, but evidence may stand without the claim. `MISSING` therefore
 * agrees: it claims nothing, and the last test finds all four cage facts false.
 */
function wordsAgree(facts: CommandDispatchSignals): boolean {
  const {
    confirmedSource,
    nothingPublished,
    preparedBroker,
    workingCopyOnly,
    networkDenied,
    networkGranted,
  } = facts;
  if (confirmedSource && !(facts.taskIdHash && facts.contractHash && facts.sourceHash)) return false;
  if (facts.permissionBound && !((confirmedSource || nothingPublished) && facts.commandHash)) return false;
  // This reaches further than it looks: `workingCopyOnly` requires a prepared broker below, and
  // that requires a `policyHash`. So `nothingPublished` without a broker ends in false.
  if (nothingPublished && (confirmedSource || !workingCopyOnly)) return false;
  // Both may be false, which says that neither was proved.
  if (networkDenied && networkGranted) return false;
  // Without a prepared broker there is nothing that could have proved a lease, a working copy or a
  // network state, so none of them may be claimed.
  return preparedBroker
    ? facts.policyHash !== null
    : !(facts.leaseCurrent || workingCopyOnly || networkDenied || networkGranted);
}

export const readCommandDispatchSignals = createFactsReader({
  kind: KIND,
  rules: RULES,
  agree: wordsAgree,
  message: 'Command dispatch facts are inconsistent.',
});

/**
 * The reader is the exported one, so verifying a report repeats the agreement check on its facts.
 * With no `origin`, a failed freeze keeps the default code.
 */
const codec = createActionReportCodec({
  kind: KIND,
  prefix: 'REPORT-COMMAND-DISPATCH-',
  fields: Object.keys(RULES),
  readSignals: readCommandDispatchSignals,
});
export type CommandDispatchReport = ReportOf<typeof codec>;
export const sealCommandDispatchReport = codec.seal;
export const verifyCommandDispatchReportIdentity = codec.verify;
