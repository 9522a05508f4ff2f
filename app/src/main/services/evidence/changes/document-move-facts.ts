// The way through the door for a move or a deletion of documents, and of whatever a document links to.
import type { DocumentMoveSignals } from '../../../../control-core/reports/document-move-report.ts';
import { listOf, recordOf, textOf } from '../../../../shared/values.ts';
import { resolveSafe } from '../../../core/safe/index.ts';
import { afterRunWordFor } from '../../control/control-door-word.ts';
import type { MovePair } from './codex-changes.ts';
import { type MoveContext, type MoveFacts, readMoves } from './move-look.ts';
import { movesOfLine } from './step-moves.ts';

interface StepMoveFields extends MoveContext {
  /** The command that takes effect, such as the body of a shell wrapper. */
  readonly effectCommand?: unknown;
  readonly command?: unknown;
  readonly readOnlyTool?: unknown;
  readonly executionContext?: unknown;
}

interface Asker {
  readonly providerId: string;
  readonly requestId: string;
}

export interface MoveRequest extends Asker {
  readonly kind: 'STEP';
  readonly proposalId: string;
  readonly text: string;
  readonly documentMoveFacts: DocumentMoveSignals;
  readonly wordParams: MoveFacts['params'];
}

/** The door stands above this module, and hands itself in. */
interface MoveDoor<Verdict> {
  judgeProposal(request: MoveRequest): Verdict;
  /** Null for a verdict that delivers. */
  wordForVerdict(verdict: Verdict): string | null;
}

let judgements = 0;

const requestFor = ({ providerId, requestId }: Asker, { words, params }: MoveFacts): MoveRequest => ({
  providerId,
  kind: 'STEP',
  requestId,
  proposalId: `MV-${++judgements}`,
  text: JSON.stringify({ kind: 'move', moves: params.moved }),
  documentMoveFacts: words,
  wordParams: params,
});

const holdWord = <Verdict>(asker: Asker, facts: MoveFacts | null, door: MoveDoor<Verdict>) =>
  facts && door.wordForVerdict(door.judgeProposal(requestFor(asker, facts)));

function factsOfStep(fields: StepMoveFields): MoveFacts | null {
  const line = typeof fields.effectCommand === 'string' ? fields.effectCommand : fields.command;
  if (typeof line !== 'string' || fields.readOnlyTool) return null;
  return readMoves(movesOfLine(line, recordOf(fields.executionContext).cwd), fields);
}

/** What the door adds to the request of the step itself. */
export function documentMovesOfStep(
  fields: StepMoveFields,
): Partial<Pick<MoveRequest, 'documentMoveFacts' | 'wordParams'>> {
  const facts = factsOfStep(fields);
  return facts ? { documentMoveFacts: facts.words, wordParams: facts.params } : {};
}

/** Asked before the card, so that the person never agrees to what the guard would hold after their yes. */
export const holdStepMoves = <Verdict>(
  fields: StepMoveFields & Asker,
  door: MoveDoor<Verdict>,
): string | null => holdWord(fields, factsOfStep(fields), door);

export function holdPatchMoves<Verdict>(
  fields: MoveContext & Asker & { readonly documentMoves?: readonly MovePair[] | null | undefined },
  door: MoveDoor<Verdict>,
): string | null {
  const moves = (fields.documentMoves ?? []).flatMap(({ from, to }) =>
    from ? [{ from: resolveSafe(from), to: to && resolveSafe(to) }] : [],
  );
  return holdWord(fields, readMoves(moves, fields), door);
}

/** The word about a kept file that a run deleted; when the guard holds that, it names the links left hanging. */
export function runDeletionWord<Verdict extends { readonly outcome: string; readonly judged?: unknown }>(
  real: string,
  fields: MoveContext & Asker,
  { readMap }: Pick<MoveContext, 'readMap'>,
  door: MoveDoor<Verdict> & { rememberObserved(verdict: Verdict): unknown },
): string {
  const facts = readMoves([{ from: real, to: null, gone: true }], { ...fields, readMap });
  const verdict =
    facts && door.judgeProposal(requestFor({ ...fields, requestId: `${fields.requestId}-AFTER` }, facts));
  if (verdict?.outcome === 'HELD') {
    return afterRunWordFor(
      real,
      listOf(recordOf(verdict.judged).checkReasonCodes).map(textOf),
      true,
      facts?.params,
    );
  }
  if (verdict?.outcome === 'DELIVERED') door.rememberObserved(verdict);
  // Asking for the word of a door that failed is what writes the failure into the journal.
  else if (verdict) door.wordForVerdict(verdict);
  return afterRunWordFor(real, [], true);
}
