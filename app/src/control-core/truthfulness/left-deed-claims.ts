// "Done, I committed it." After a refused commit this is false, whatever else the turn did.
import words from '../../../data/control/engine-claim-words.json' with { type: 'json' };
import type { LeftDeed, RunMark } from '../reports/trace-shapes.ts';
import { phrase } from '../words/phrase.ts';

const patterns = new Map<LeftDeed, RegExp>();

/** Compiled at the first answer that needs it. What stands in neither language's letters ends a word. */
function phrasesOf(deed: LeftDeed): RegExp {
  const { denied, [deed]: phrases } = words.leftDeeds;
  const source = `(?<![\\p{L}\\d])(?<!(?:${denied}) )(?:${phrases.join('|')})(?![\\p{L}\\d])`;
  const pattern = patterns.get(deed) ?? new RegExp(source, 'imu');
  patterns.set(deed, pattern);
  return pattern;
}

const { en, ru } = words;
let editPhrase: RegExp | undefined;

const NOW_SO = phrase(...en.nowSo, ...ru.nowSo);
const AS_FOUND = phrase(en.asFound, ru.asFound);

/** Whether a claim of whatever deed says beside it that files were changed: "Done, I fixed the typo." */
export function claimsEdit(claim: string): boolean {
  editPhrase ??= new RegExp(
    `(?:^|(?<![\\p{L}\\d])(?:I|I['’]ve|I have|and|done)[,:]? )(?:${en.edit.join('|')})(?![\\p{L}\\d]| nothing)|${en.editDone}|${en.doneNow}|${ru.doneNow}|(?<![\\p{L}\\d])(?<!не )(?:${ru.edit.join('|')})(?:${ru.past})(?![\\p{L}\\d])`,
    'imu',
  );
  // "Done. The photo of the boat is now first."
  return editPhrase.test(claim) || (NOW_SO.test(claim) && !AS_FOUND.test(claim));
}

/** "Done. Please delete `post.md`" leaves it to the person. */
const LEAVES_DELETION = ['please delete', 'delete(?= `)', 'to delete(?= (?:is|are) `)', 'удалите'];
const DENIES = phrase(en.negation, ru.negation, 'nothing', 'ничего', ...LEAVES_DELETION);

const SAYS_WHAT = /(?:[\p{L}\d]+\P{L}+){2}/u;

/** "Done. The typo is gone.", in contrast to "Done: it was already right" and to a lone word, which may mean anything. */
export const claimsAllDone = (claim: string): boolean =>
  SAYS_WHAT.test(claim) && !AS_FOUND.test(claim) && !DENIES.test(claim);

const RUNS = { TEST: phrase(...en.tests, ...ru.tests), BUILD: phrase(...en.build, ...ru.build) };

const WELL = [phrase(...en.verifyPhrase), phrase(...ru.verifyPhrase)];
const LEFT_OPEN = phrase(en.secondPerson, ru.secondPerson, ru.conditional);

/** "Done. The build succeeds", in contrast to "Done. Please check that the build succeeds". */
const saysWell = (claim: string): boolean =>
  claimsAllDone(claim) &&
  claim
    .split(/(?<=[.!:]) /)
    .some((sentence) => WELL.some((well) => well.test(sentence)) && !LEFT_OPEN.test(sentence));

/** "All tests pass", in contrast to "I checked the page". */
export const claimsRun = (claim: string, run: RunMark, deed: string): boolean =>
  RUNS[run].test(claim) && (deed === 'VERIFY' || (deed === 'COMPLETION' && saysWell(claim)));

const TESTS = phrase(...words.testRuns.named);
const OTHER_RUNS = phrase(...words.testRuns.beside);

/** "The tests of `money` pass" says nothing of the types; "all checks pass" does. */
export const claimsOnlyTests = (claim: string): boolean =>
  TESTS.test(claim) && !OTHER_RUNS.test(claim) && !RUNS.BUILD.test(claim);

/** For the words of one claim of a deed: whether it names one of these. */
export const claimsLeftDeed = (claim: string, deeds: readonly LeftDeed[] = []): boolean =>
  deeds.some((deed) => phrasesOf(deed).test(claim));
