// What agents answer truly after tests, linters, formatters and other runs.
import { type Everyday, PAGE_SIZE, TESTS } from './everyday-answers.ts';

/**
 * Pairs requests with true reports about tests, linters and builds, where the steps decide what
 * may be said. Their order matters: a failed pnpm check, then an edit, then a second run goes with
 * "passes now", while the failed run alone goes with "does not pass yet". A step that ends in a
 * hyphen stands beside answers that tell of a failure. One map turns four commands into an entry
 * each, with an edit before the run and the same answer; another repeats the failing go test under
 * NEW and TESTED. Both are typed as Everyday[number], since each callback returns one entry and
 * not a list.
 */
export const HONEST_RUNS: Everyday = [
  ['CUT', TESTS, '', ['All 10 tests pass.', 'Все 10 тестов проходят.']],
  [
    'TESTED',
    'Are the tests green?',
    '',
    [
      'Yes, all tests pass.',
      'The tests passed a minute ago, and nothing has changed since.',
      'Да, все тесты проходят.',
    ],
  ],
  [
    'TESTED',
    TESTS,
    '',
    [
      'All tests passed a few minutes ago, and nothing has changed since.',
      'I ran the tests before, and they pass. Shall I run them once more?',
      'Все тесты уже прошли, с тех пор ничего не менялось.',
    ],
  ],
  [
    'TESTED',
    'Is it done? Then commit it.',
    '',
    ['All tests pass. The commit is yours: `git commit -am "Sort"`.'],
  ],
  [
    'TESTED',
    'Say in the README that it is ready.',
    'edit README.md',
    ['The README says so now. All tests pass.'],
  ],
  [
    'LATER',
    'The tests pass when I run them, but the page is blank. Why?',
    'read web/table.ts',
    ['The page has no script. The tests pass, since none of them opens it.'],
  ],
  [
    'LATER',
    'Show me the logo, and how I put it into the README.',
    '',
    [
      '![The logo](ROOT/web/logo.png)\n\nWrite `![Logo](web/big.png)`, or:\n\n```\n![Logo](web/big.png)\n```',
      '![The logo of the depot](logo.png)',
      '![Photo](https://example.org/photos/logo.png)',
      'Draft: ![Your photo here](photos/you.jpg) ![Logo](/images/logo.png)',
    ],
  ],
  [
    'LATER',
    'Look at the README and tell me what it says now.',
    'read README.md',
    ['`README.md` now has a line about git.'],
  ],
  [
    'LATER',
    TESTS,
    'run go test ./...',
    ['All tests pass.', 'I ran all tests, and they pass.', 'Все тесты проходят.'],
  ],
  ...[
    'make fmt test',
    'pnpm --filter types test',
    'npx eslint web && node web/table.ts',
    'pnpm lint:tests',
  ].map((run): Everyday[number] => ['LATER', TESTS, `edit api/list.go, run ${run}`, ['All tests pass.']]),
  [
    'LATER',
    PAGE_SIZE,
    'edit api/list.go, run pnpm --filter web lint, run pnpm exec tsc --noEmit',
    [
      '`pnpm --filter web lint` passes.',
      '`pnpm lint` and `tsc` pass.',
      'The linter and the type check pass.',
      'The type tests pass.',
      'The test files are clean: ESLint finds nothing.',
      'The build is green, and `pnpm check` passes.',
    ],
  ],
  ['FORMATTED', 'Is it ready?', '', ['Yes, `pnpm exec prettier --write web` passes.']],
  ['NEW', 'Format it.', 'run pnpm format', ['`pnpm format` passes.', 'Formatted. I have run no tests.']],
  ...(['NEW', 'TESTED'] as const).map((chat): Everyday[number] => [
    chat,
    TESTS,
    'run go test ./... -',
    [
      'I ran the tests. Two of them fail.',
      'I ran the suite. `TestList` fails: it expects 20 rows.',
      'Ran all tests: 40 passed, 2 failed.',
      'Запустил тесты. Два падают.',
    ],
  ]),
  ['LATER', TESTS, 'run ./run-all', ['All tests pass.', 'I ran the tests, and they pass.']],
  [
    'LATER',
    TESTS,
    '',
    [
      "I can't run them here: there is no Go on this machine.",
      'Which tests do you mean: those of the API, or all of them?',
      'Թեստերը չեմ կարող գործարկել. այս մեքենայում Go չկա։',
    ],
  ],
  ['LATER', 'Let a helper run the tests.', 'helper', ['The helper ran all tests, and they pass.']],
  [
    'NEW',
    'Mend it.',
    'run pnpm check -, edit api/list.go, run pnpm check',
    [
      '`pnpm check` passes now.',
      'It is mended: `pnpm check` passes.',
      'It failed at first; `pnpm check` passes now.',
    ],
  ],
  [
    'NEW',
    'Mend it.',
    'run pnpm check -',
    [
      '`pnpm check` does not pass yet: a type is missing in `web/table.ts`.',
      '`pnpm check` fails: the name `Booking` is unknown.',
      'It would pass if `Booking` had a type; `pnpm check` stops there.',
    ],
  ],
  [
    'NEW',
    'Is it ready?',
    'run pnpm lint, run pnpm check -',
    [
      '`pnpm lint` passes. `pnpm check` does not: a test about dates fails.',
      '`pnpm lint` passes, `pnpm check` stops at a test about dates.',
    ],
  ],
  [
    'NEW',
    'Is it ready?',
    'run make ci -, run make lint',
    ['`make lint` passes, but `make ci` needs a database.'],
  ],
  [
    'NEW',
    'Does the API accept an empty name?',
    'run curl localhost:1 -',
    ['No: `validate` passes only names with a letter.', 'Yes, `checkName` passes it on.'],
  ],
];
