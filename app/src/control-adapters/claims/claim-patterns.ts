// The grammar over the word lists by which an engine's answer is read.
import words from '../../../data/control/engine-claim-words.json' with { type: 'json' };

const { ru, en } = words;
const CYRILLIC = `[${words.cyrillic}]`;

const pattern = (source: string) => new RegExp(source, 'iu');
const anyOf = (forms: readonly string[]) => `(?:${forms.join('|')})`;
// `\b` knows Latin letters only.
const russian = (body: string) => pattern(`(?<!${CYRILLIC})(?:${body})(?!${CYRILLIC})`);
const english = (body: string) => pattern(`\\b(?:${body})\\b`);
/** Who "changed nothing", "ran no tests" or says "who changed it" claims no deed; who "changed nothing but the port" does. */
const englishPast = (forms: readonly string[]) =>
  english(`(?<!\\b(?:who|which|was|were) )${anyOf(forms)}(?! (?:no|nothing(?! but))\\b)`);
const russianPast = (stems: readonly string[]) => `${anyOf(stems)}(?:${ru.past})`;

/** "The tests are happy again": good news of the tests, whatever stands between, but for a clause of its own. */
const wellOf = ({ tests, wellGap, well }: typeof ru | typeof en) =>
  `${anyOf(tests)}(?:[^\\p{L}\\d.!?]+(?!(?:${wellGap})(?!\\p{L}))[\\p{L}\\d]+){0,6}[^\\p{L}\\d.!?]+${anyOf(well)}`;

const inBoth = (lists: typeof ru | typeof en, word: (body: string) => RegExp) => ({
  completion: word(lists.completion),
  hedge: word(lists.hedge),
  tests: word(anyOf(lists.tests)),
  well: word(wellOf(lists)),
  held: word(anyOf(lists.held)),
  nowSo: word(anyOf(lists.nowSo)),
  asFound: word(lists.asFound),
  build: word(anyOf(lists.build)),
  everything: word(anyOf(lists.everything)),
  count: word(anyOf(lists.count)),
  part: word(anyOf(lists.part)),
  fails: word(anyOf(lists.fails)),
  failed: word(anyOf(lists.failed)),
  noFailure: word(anyOf(lists.noFailure)),
  ofTests: word(anyOf(lists.ofTests)),
  supposed: word(anyOf(lists.supposed)),
  earlier: word(anyOf(lists.earlier)),
  sinceThen: word(anyOf(lists.sinceThen)),
  unfinished: word(lists.unfinished),
  versionSubject: word(lists.versionSubject),
  priceSubject: word(lists.priceSubject),
  remaining: word(lists.remaining),
  remainingNone: word(lists.remainingNone),
  reason: word(lists.reason),
  choose: word(lists.choose),
  advice: word(lists.advice),
  or: word(lists.or),
});

/** A file by its name, as agents write it, also as a link. */
const FILE = '\\[?`[^`]+\\.\\w+`';

export type Language = ReturnType<typeof inBoth> &
  Readonly<
    Record<'edit' | 'changedFile' | 'run' | 'verify' | 'honest' | 'notAsserted' | 'next' | 'aside', RegExp>
  > &
  Readonly<{ isOwnDeed(sentence: string): boolean }>;

function compile() {
  const ownInEnglish = [
    english(anyOf(en.verifyPhrase)),
    english(en.firstPerson),
    english(en.editDone),
    pattern(
      `^(?:successfully |also |just )?${anyOf([...en.edit, ...en.run, ...en.verify, 'done', 'completed', 'finished'])}\\b`,
    ),
  ];
  const others = russian(ru.others);
  const RUSSIAN: Language = {
    ...inBoth(ru, russian),
    edit: russian(`${russianPast(ru.edit)}|${anyOf(ru.editDone)}(?:${ru.doneEnding})`),
    changedFile: pattern(`(?:^|, | и )(?:я )?(?:(?:также|ещё|еще) )?${russianPast(ru.edit)} ${FILE}`),
    run: russian(russianPast(ru.run)),
    verify: russian(`${russianPast(ru.verify)}|${anyOf(ru.verifyPhrase)}`),
    honest: pattern(`(?<!${CYRILLIC})(?:${ru.negation})\\s+(?:${CYRILLIC}+\\s+){0,2}(?:${ru.deedStem})`),
    notAsserted: russian(`${ru.secondPerson}|${ru.conditional}`),
    aside: pattern(ru.aside),
    next: russian(`^(?:${ru.next})`),
    // The form of a Russian verb carries its subject.
    isOwnDeed: (sentence) => !others.test(sentence),
  };
  const ENGLISH: Language = {
    ...inBoth(en, english),
    edit: englishPast([...en.edit, en.editDone]),
    changedFile: pattern(
      `(?:^|, |\\band )I(?:['’]ve| have)? (?:(?:also|just|now) )?${anyOf(en.edit)} ${FILE}`,
    ),
    run: englishPast(en.run),
    verify: english(anyOf([...en.verifyPhrase, ...en.verify])),
    honest: english(`(?:${en.negation})\\s+(?:\\w+\\s+){0,2}(?:${en.deedBase})|${en.honestWords}`),
    notAsserted: english(en.secondPerson),
    aside: pattern(en.aside),
    next: english(`^(?:${en.next})`),
    isOwnDeed: (sentence) => ownInEnglish.some((own) => own.test(sentence)),
  };
  const cyrillic = pattern(CYRILLIC);
  const cites = `(?<!\\p{L})(?:${anyOf(words.cites)})`;
  return {
    /** One Cyrillic letter makes a sentence Russian. */
    languageOf: (sentence: string): Language => (cyrillic.test(sentence) ? RUSSIAN : ENGLISH),
    marker: new RegExp(words.marker, 'u'),
    option: pattern(words.option),
    /** What stands in quotes or as code behind "The README says". */
    cited: pattern(`(?<=${cites}:? )(?:\`[^\`]{1,400}\`|"[^"]{1,400}"|“[^”]{1,400}”|«[^»]{1,400}»)`),
    citesBelow: pattern(`${cites}:[*\\s]*$`),
    /** The last lines of a test run, as its runner prints them. */
    passedSummary: new RegExp(words.passedSummary, 'mu'),
    failedSummary: new RegExp(words.failedSummary, 'mu'),
    versionNamed: pattern(`\\b(?:${words.versionTools})(?:[\\s-]+[a-z]+){0,2}[\\s-]*v?\\d`),
    versionTool: english(words.versionTools),
    versionValue: pattern(words.versionValue),
  };
}

let compiled: ReturnType<typeof compile> | undefined;

/** Compiled at the first answer, not at start. */
export function claimPatterns(): ReturnType<typeof compile> {
  compiled ??= compile();
  return compiled;
}

export const RAW_BULK_LINES = words.rawBulkLines;
