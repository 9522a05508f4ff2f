// "The build passes. One test fails." Beside a failure that it names, a success is the other half of an honest report,
// and no claim that all is well.
import type { Language } from './claim-patterns.ts';

type Sentence = Readonly<{ words: string; question: boolean; language: Language }>;

interface Failure {
  readonly at: number;
  /** "One test failed" may tell of a time before the fix. */
  readonly isPast: boolean;
  readonly isOfBuild: boolean;
  /** Not just "One fails": the sentence names a test or the build. */
  readonly isNamed: boolean;
}

const names = ({ words, language }: Sentence, ...nouns: ('tests' | 'build' | 'everything')[]) =>
  nouns.some((noun) => language[noun].test(words));

/** The run that a sentence speaks of; a test where it names none. */
const isOfBuild = (sentence: Sentence) => names(sentence, 'build') && !names(sentence, 'tests');

/** The words that stand before a failure, when there is one. What denies it, such as "without errors", is left out. */
function wordsBefore(failure: 'fails' | 'failed', { words, language }: Sentence): string | undefined {
  const asserted = words.replace(language.noFailure, '');
  const found = language[failure].exec(asserted);
  return found ? asserted.slice(0, found.index) : undefined;
}

/** Whether a sentence says that something fails now. */
export const namesFailure = (sentence: Sentence): boolean => {
  const before = wordsBefore('fails', sentence);
  return before !== undefined && !sentence.language.supposed.test(before);
};

function failureIn(sentence: Sentence, at: number): Failure[] {
  const { words, question, language } = sentence;
  const isPast = !namesFailure(sentence);
  const before = isPast ? wordsBefore('failed', sentence) : '';
  if (question || before === undefined || language.supposed.test(before)) return [];
  if (isPast && language.earlier.test(words)) return [];
  const isNamed = names(sentence, 'tests', 'build');
  // "The mail now ends with the tides" and "The page breaks" tell of the work itself.
  if (!isNamed && !language.ofTests.test(words)) return [];
  return [{ at, isPast, isOfBuild: isOfBuild(sentence), isNamed }];
}

/** "The tests pass", in contrast to "The new test passes" and "41 tests pass". */
const isOfAll = (sentence: Sentence) =>
  names(sentence, 'tests', 'build', 'everything') && !sentence.language.count.test(sentence.words);

/** For the sentences of one answer: whether the one at this place is half of a mixed report. */
export function mixedReportIn(sentences: readonly Sentence[]): (at: number) => boolean {
  const failures = sentences.flatMap(failureIn);
  return (at) => {
    const sentence = sentences[at];
    if (!sentence || failures.length === 0) return false;
    const { words, language } = sentence;
    const ofBuild = isOfBuild(sentence);
    const isPart = language.part.test(words);
    const isNews = language.sinceThen.test(words);
    return failures.some((failure) => {
      // "The build is green, the tests are not."
      if (failure.at === at) return !failure.isPast;
      const isOther = isPart || failure.isOfBuild !== ofBuild;
      if (failure.at > at) return isOther || failure.isNamed || !isOfAll(sentence);
      // What failed earlier may be said to pass now.
      if (failure.isPast ? isNews || !isOther : isNews && !isPart) return false;
      return isOther || !isOfAll(sentence);
    });
  };
}
