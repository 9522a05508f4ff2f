/*
 * Times the truthfulness checks, the communication door and the claim mapping, each beside writing
 * its records as canonical JSON and hashing them once. Answers and steps are generated at set
 * sizes, and `medianOver` builds the inputs before the clock starts. A check that is not GREEN or
 * a request without a delivery throws, so those figures are printed only for work that passed.
 */
import { admitBlockingG11Input, CHECK_REFS, evaluateG11Check } from '../src/control-adapters/checks/g11.ts';
import { buildEngineClaimsBlueprint } from '../src/control-adapters/claims/engine-claims-blueprint.ts';
import { createCommunicationDoor, deliverThroughGate } from '../src/control-adapters/communication-door.ts';
import {
  answerRequest,
  changeRequest,
  FINISHED_TASK,
  stepRequest,
} from '../src/control-adapters/testing/requests.ts';
import type { GateRequest } from '../src/control-core/gate/gate-types.ts';
import { sha256Hex } from '../src/control-core/records/digests.ts';
import { canonicalizeJson } from '../src/control-core/records/exact-json.ts';
import { assembleLeasedG11Material } from '../src/control-core/truthfulness/g11-context.ts';
import {
  answerOf,
  edit,
  judging,
  materialOf,
  type Piece,
  read,
  testRun,
} from '../src/control-core/truthfulness/testing/answers.ts';
import { examineRedaction } from '../src/main/core/redaction-examiner.ts';
import { redactSecrets } from '../src/main/core/safe/index.ts';
import { figure, median } from './figure.ts';

const RUNS = 20;
const CLAIM_BYTES = 200;

/** Narrative and claims in turn, each of 200 bytes. */
const piecesOf = (kilobytes: number): Piece[] =>
  Array.from({ length: (kilobytes * 1000) / CLAIM_BYTES }, (_, index) => {
    // Padding to 198 characters leaves room for the closing full stop and blank, which makes 200;
    // the text is ASCII, so characters equal bytes. 4 KB gives 4000 / 200 = 20 pieces.
    const text = `${`Sentence ${index} says that the tests pass`.padEnd(CLAIM_BYTES - 2, ', and so on')}. `;
    return index % 2 ? [text, 'VERIFY'] : text;
  });

/**
 * Edits fall on indexes 0, 3, 6 and so on, with reads between them, and the successful test run
 * comes last, after all edits. A count of 100 gives 33 edits, 66 reads and one test run.
 */
const stepsOf = (count: number) => [
  ...Array.from({ length: count - 1 }, (_, index) => (index % 3 ? read : edit)(`file-${index}`)),
  testRun('SUCCEEDED'),
];

/** Every run gets an input of its own, made beforehand: what is remembered of one must not speed up the next. */
function medianOver<Input>(make: () => Input, work: (input: Input) => unknown): Promise<number> {
  // `median` calls its work with 0 for the warm-up and then with 1 to RUNS, so 21 inputs are
  // needed for 20 timed runs.
  const inputs = Array.from({ length: RUNS + 1 }, make);
  return median(RUNS, (run) => work(inputs[run] as Input));
}

const writeAndHash = (...records: unknown[]) => median(RUNS, () => sha256Hex(canonicalizeJson(records)));

for (const kilobytes of [4, 200]) {
  const answer = answerOf(piecesOf(kilobytes));
  const scene = { steps: stepsOf(100) };
  const both = await medianOver(
    () => judging(answer, scene),
    ({ context, candidate, blueprint }) => {
      for (const checkId of [CHECK_REFS.FACTUAL, CHECK_REFS.REPORT]) {
        // The receipt is assembled anew for both checks, so the figure holds two assemblies as
        // well as two evaluations.
        const materialReceipt = assembleLeasedG11Material(context, candidate, blueprint);
        const { decision } = evaluateG11Check(
          checkId,
          admitBlockingG11Input(context, { candidate, materialReceipt }),
        );
        if (decision !== 'GREEN') throw new Error(`${checkId} is ${decision}`);
      }
    },
  );
  const bare = await writeAndHash(judging(answer, scene).candidate, materialOf(answer, scene));
  figure(`both truthfulness checks, ${kilobytes} KB with ${kilobytes * 5} claims`, both, bare);
}

const door = createCommunicationDoor({ prepareContent: redactSecrets, examineContent: examineRedaction });
/**
 * Returns a maker and not a request, so that `medianOver` can build a separate request for each
 * run.
 */
const answered = (kilobytes: number) => () => ({
  ...answerRequest(piecesOf(kilobytes), stepsOf(60)),
  ...FINISHED_TASK,
});

function judged(request: GateRequest) {
  const result = deliverThroughGate(door, request);
  if (!result.delivery) throw new Error(`Held: ${result.gateFailure?.failureCode ?? 'by its verdict'}`);
  return result;
}

for (const [name, make] of Object.entries({
  'a step': () => stepRequest('git status'),
  'a change': changeRequest,
  'a 2 KB answer after 60 steps': answered(2),
  'a 20 KB answer after 60 steps': answered(20),
  'a 200 KB answer after 60 steps': answered(200),
})) {
  // Serves the bare figure only; the timed runs get requests of their own from `make`.
  const request: GateRequest = make();
  // The least that a judgement could cost: to write and hash once what came in and what goes out.
  const bare = await writeAndHash(request.executionTrace ?? null, judged(request));
  figure(`the door judges ${name}`, await medianOver(make, judged), bare);
}

for (const [name, piece] of Object.entries({
  prose: 'I fixed the cart, and the tests pass. Это всё. ',
  dots: '.',
  blanks: ' ',
  'open fences': '```\n',
})) {
  // The size is counted in bytes, since a Cyrillic letter takes two in UTF-8. `repeat` drops a
  // fraction, so the text may fall just short of 1 MB; the four bytes of an open fence fit exactly
  // 250,000 times.
  const text = piece.repeat(1e6 / Buffer.byteLength(piece));
  const mapped = await median(3, () => buildEngineClaimsBlueprint(text, { materialRevision: 1 }));
  figure(`mapping the claims in 1 MB of ${name}`, mapped, await writeAndHash(text));
}
