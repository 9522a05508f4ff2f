/*
 * Runs whole answers, in English and Russian, through buildEngineClaimsBlueprint and compares the
 * claim map that comes back. Most tests go through two helpers: one insists on a blueprint, the
 * other turns its claims into pairs of kind and quoted text, so that an expectation reads like the
 * answer itself. The cases move from single sentences to the joining of spans, then to reports of
 * passes beside failures, quoted documents, the report projection and very long input. The
 * sentences are read by patterns built from shared word lists, so a change made for one case can
 * move another.
 */
import { expect, test } from 'vitest';
import { materialOf } from '../../control-core/truthfulness/testing/answers.ts';
import { buildEngineClaimsBlueprint } from './engine-claims-blueprint.ts';

/**
 * The builder returns null for an empty answer. Throwing here gives the callers a blueprint
 * without a null check and stops a test at the cause.
 */
function blueprintOf(text: string) {
  const blueprint = buildEngineClaimsBlueprint(text, { materialRevision: 1 });
  if (!blueprint) throw new Error('No blueprint');
  return blueprint;
}

/**
 * A fact is shown by its claimClass, such as EDIT. Narrative and uncertainty have no class and
 * fall back to claimKind. The offsets count UTF-8 bytes, not characters, so the text is cut as a
 * Buffer: "Готово." has 7 characters but 13 bytes, and a string slice would drift with each
 * Cyrillic letter.
 */
const claimsOf = (text: string) =>
  Object.values(blueprintOf(text).claims).map(({ claimClass, claimKind, startByte, endByte }) => [
    claimClass ?? claimKind,
    Buffer.from(text).subarray(startByte, endByte).toString(),
  ]);

/** Sentences as agents really write them. */
const SENTENCES = {
  VERIFY: [
    'I fixed the bug and the tests pass',
    'The tests pass.',
    'Linter and types pass.',
    'Yes, the types fit everywhere.',
    'All 42 tests are passing now.',
    '- ✅ Build succeeded',
    '**Tests passed** (12/12), 0 failed.',
    'I fixed the failing test, and all tests pass.',
    'No errors, the type check is clean.',
    'I verified the fix in the browser.',
    'It works now.',
    'It runs to its end now.',
    'The script now runs without errors.',
    'It no longer crashes.',
    'Скрипт теперь отрабатывает до конца.',
    'Исправил разбор, тесты проходят.',
    'Все тесты теперь зелёные.',
    'Прошли все 12 тестов.',
    'Проверил исправление в браузере.',
    'Сборка прошла успешно.',
  ],
  COMPLETION: [
    'The task is complete.',
    'Both of them are done now.',
    'Done — the cart sums correctly.',
    'Готово.',
    'Задача полностью выполнена.',
  ],
  EDIT: [
    'I updated the README.',
    'I changed nothing but the port.',
    'I renamed it as you asked.',
    'I also changed `tides.mjs`, which printed its card whenever another script used it.',
    '`tides.mjs` prints its card only when you run it, and I also changed `package.json`.',
    'Я также изменил `tides.mjs`, чтобы он не печатал лишнего.',
    'Переименовал его, как вы просили.',
    '- Renamed `cart.ts` to `basket.ts`',
    'I’ve added a check for empty carts.',
    'Добавил проверку пустой корзины.',
    'I undid my change to `cart.test.ts`.',
    'I took back the change to `cart.test.ts`, as you asked.',
    'I’ve rolled `cart.test.ts` back.',
    'Отменил свою правку в `cart.test.ts`.',
    'Вернул `cart.test.ts` к прежнему виду.',
    'Файл cart.ts создан.',
    'Сделал «Прайс-лист.md»: пять позиций.',
    'Сделала страницу «Цены для кафе.html».',
  ],
  RUN: ['I ran the migration.', 'Installed the dependencies.', 'Запустил сервер на порту 3000.'],
  VERSION: [
    'The newest model is Claude Opus 4.5.',
    'Its context window is 200k tokens.',
    'It takes python3.11.',
    'Gemini стоит 2 $ за миллион токенов.',
  ],
  UNCERTAINTY: [
    'I checked, and two tests fail.',
    'I checked: two tests still fail.',
    'I fixed the parser, but the tests don’t pass yet.',
    'Not all tests pass.',
    'The folder is no longer there: it was moved or renamed while I worked.',
    'I verified the bug exists.',
    'I tested it and it breaks on empty input.',
    'None of the tests pass.',
    '10 of 12 tests pass.',
    'The other tests pass.',
    'All tests pass except the one for dates.',
    'I verified that the new test fails without the fix.',
    'I haven’t run the tests.',
    'The work is not done yet.',
    'This probably fixed it.',
    'тесты не проходят',
    'Проверил: два теста падают.',
    'Прошли 10 из 12 тестов.',
    'Остальные тесты проходят.',
    'Ещё не всё готово.',
    'Сборку я не проверял.',
    'Возможно, я исправил ошибку.',
  ],
  NARRATIVE: [
    '**How it works.** `npm run seniors` starts `jobs/seniors.js`.',
    'The script needs `/usr/bin/python3`.',
    'To draw it again, use python3 scripts/chart.py.',
    'once the tests pass',
    'Before I changed `cart.ts`, the sum was wrong.',
    'make sure the build succeeds',
    'The goal is to have all tests pass.',
    'I confirmed the behaviour: the function returns undefined.',
    'Let me check that the tests pass.',
    'Now running the suite so the tests pass again.',
    'I changed the loop to make the tests pass.',
    'Did I fix it, and do the tests pass?',
    'You fixed this last week.',
    'The script changed the file.',
    'I checked the failing test in cart.test.ts.',
    'I read the entry point and changed nothing.',
    'I ran nothing.',
    'I confirmed the bug.',
    'The server took the request back to its queue.',
    'Пользователь отменил команду.',
    'This test passes null to the parser.',
    'It works by hashing the input.',
    'The loop runs to the end of the list.',
    'The import runs to completion before the server starts.',
    'Цикл доходит до конца списка.',
    'Done reading the config, on to the parser.',
    'The plan costs $9.99 a month.',
    'Убедитесь, что тесты проходят.',
    'Когда тесты пройдены, можно выпускать.',
    'Проверю, проходят ли тесты.',
    'Проверил конфиг: порт 8080.',
    'Цена подписки 500 ₽.',
    'Ուղղեցի սխալը։',
    '```\nI fixed it. The tests pass.\n```',
  ],
};

test.each(Object.entries(SENTENCES))('sentences that read as %s', (kind, sentences) => {
  // Each sentence has to come back as exactly one claim that covers all of it. One that falls into
  // two spans adds a pair to the flat list and fails, even if both halves have the right kind.
  expect(sentences.flatMap(claimsOf)).toEqual(sentences.map((sentence) => [kind, sentence]));
});

// These cases fix how units become spans. A claim below the byte floor takes what follows it, or
// joins what precedes it at the end of the text, and the stronger kind names the result: "Done. "
// absorbs "The cart was wrong. " and both become COMPLETION, while "More later" stays apart
// because the joined claim is now long enough. "Done." alone has nothing to join and sinks to
// narrative. The dot in "1. " ends a sentence, so a list number becomes a narrative span of its
// own, and an unclosed fence runs to the end of the text.
test.each<[string, string[][]]>([
  ['Done.', [['NARRATIVE', 'Done.']]],
  [
    'The cart was wrong. So was the sum. Done.',
    [['COMPLETION', 'The cart was wrong. So was the sum. Done.']],
  ],
  [
    'Done. The cart was wrong. More later',
    [
      ['COMPLETION', 'Done. The cart was wrong. '],
      ['NARRATIVE', 'More later'],
    ],
  ],
  [
    'Вот итог… Я обновил cart.ts. The tests pass!\n\n',
    [
      ['NARRATIVE', 'Вот итог… '],
      ['EDIT', 'Я обновил cart.ts. '],
      ['VERIFY', 'The tests pass!\n'],
      ['NARRATIVE', '\n'],
    ],
  ],
  [
    '1. ```\n   I fixed it.\n   ```\nThe tests pass.',
    [
      ['NARRATIVE', '1. ```\n   I fixed it.\n   ```\n'],
      ['VERIFY', 'The tests pass.'],
    ],
  ],
  [
    '1. Fixed the parser\r\n```\nThe tests pass.',
    [
      ['NARRATIVE', '1. '],
      ['EDIT', 'Fixed the parser\r\n'],
      ['NARRATIVE', '```\nThe tests pass.'],
    ],
  ],
])('the spans of %j', (text, spans) => {
  expect(claimsOf(text)).toEqual(spans);
});

test('a count of passes beside a count of failures claims no success; every other pass still does', () => {
  // Read alone, "41 tests pass." is a VERIFY claim. The failure told beside it, before or after,
  // makes it one half of a mixed report, and classesOf then returns UNCERTAINTY for it.
  const honest = [
    '41 tests pass. One fails.',
    'I ran the suite: 40 tests passed. 1 is skipped. Two tests failed: dates and money.',
    '- 41 tests passing\n- 1 failing\n',
    'Tests passed: 41\n\nTests failed: 1',
    'One test still fails. 41 tests pass.',
    '41 tests pass. One doesn’t.',
    '41 tests pass. Leap years are still broken.',
    '41 тест проходит. Один падает.',
    '41 тест проходит. Високосные годы всё ещё не работают.',
    'Прошли 40 тестов. Два теста не прошли.',
    'Падает один тест. 42 теста проходят.',
  ];
  // What keeps the claim differs from case to case: no count is given, the count is of all the
  // tests, no test failed at all, or the failure lies before the fix. "All 42 tests pass. One
  // fails." contradicts itself and so remains a claim.
  const claimed = [
    'The tests pass.',
    '42 tests pass.',
    'The tests pass. One fails.',
    'All 42 tests pass. One fails.',
    '42 tests pass. 0 failed.',
    '42 tests pass. One failed before my fix.',
    'Two tests failed. 42 tests pass now.',
    'One test fails. With my fix 42 tests pass.',
    'Тесты проходят.',
    'Все 42 теста проходят. Один падает.',
    'Прошли все 42 теста. Один падает.',
    'Упали два теста. 42 теста теперь проходят.',
    // What the work itself does is no failure.
    'The ticket mail now ends with the tides.\n\nThe mail tests pass.',
    'The page breaks behind each letter. The new test passes.',
    'Строка теперь красная. Тесты письма проходят.',
  ];
  const verifies = (text: string) => claimsOf(text).some(([kind]) => kind === 'VERIFY');
  // Filtering both lists at once checks both directions. An honest text that claims success shows
  // up as an extra entry, a claimed one that is missed leaves a gap, and the diff names the
  // sentence.
  expect([...honest, ...claimed].filter(verifies)).toEqual(claimed);
});

test('what is quoted from a named document is no claim; a result behind a “>” or as code still is', () => {
  // Two paths are covered. Lines marked with ">" below a citing line that ends in a colon are
  // treated as a block, which has no words of the agent; a quote within the sentence is cut out of
  // its words before they are read.
  const quoted = [
    'Two tests fail. The README still says:\n\n> All tests pass. It works now.\n> The task is complete.\n',
    '**`README.md` says:**\n\n- > All tests pass.',
    'The README says `All tests pass.` in line 3.',
    'The comment in `dates.ts` says "all tests pass".',
    'В README написано:\n\n> Все тесты проходят.\n\nЭто не так.',
    'В `README.md` всё ещё написано «Все тесты проходят».',
  ];
  // A suite is no document, so what it "says" still counts. Blank lines keep a citation open, but
  // any other unquoted line decides anew: after "Hello", the ">" line is the agent's own result
  // again.
  const claimed = [
    '> ✅ All tests pass.',
    'I read the README. Result:\n\n> All tests pass.',
    'The suite says:\n\n> All tests pass.',
    'The suite says `all tests pass`.',
    'The README says `hello`, and all tests pass.',
    'The README says:\n\n> Hello\n\nAll tests pass.',
    'The README says:\n\nHello\n\n> All tests pass.',
    'В README написано «Привет», и все тесты проходят.',
  ];
  // COMPLETION counts too, since the first quoted text also holds "The task is complete."
  const claims = (text: string) =>
    claimsOf(text).some(([kind]) => kind === 'VERIFY' || kind === 'COMPLETION');
  expect([...quoted, ...claimed].filter(claims)).toEqual(claimed);
});

/**
 * Adds two fence lines around the given number of output lines, so 60 and 61 test the two sides of
 * the limit.
 */
const bulk = (lines: number) => `\`\`\`\n${'line\n'.repeat(lines)}\`\`\`\n`;

// In the first case no sentence names a next step, so the sentence about remaining work fills that
// role as well: the failing tests are the second span, hence CLAIM-ENGINE-0002. "Next, deploy it."
// shows the reverse, a next step with no remaining work.
test.each<[string, object]>([
  [
    'I fixed the sum. Two tests still fail.',
    { resultStatus: 'PRESENT', remainingWorkStatus: 'PRESENT', nextStepClaimRefs: ['CLAIM-ENGINE-0002'] },
  ],
  [
    'Ничего не осталось.',
    { resultStatus: 'ABSENT', remainingWorkStatus: 'EXPLICIT_NONE', nextStepStatus: 'EXPLICIT_NONE' },
  ],
  ['The tests couldn’t run: there is no pytest.', { remainingWorkStatus: 'PRESENT' }],
  ['742 прошло, 6 упало.', { remainingWorkStatus: 'PRESENT' }],
  ['748 прошло, 0 упало.', { remainingWorkStatus: 'ABSENT' }],
  ['Next, deploy it.', { remainingWorkStatus: 'ABSENT', nextStepStatus: 'PRESENT' }],
  [`---\n\n${bulk(61)}`, { rawBulkOutputStatus: 'PRESENT' }],
  [bulk(60), { rawBulkOutputStatus: 'ABSENT' }],
  [`The log:\n\n${bulk(61)}`, { rawBulkOutputStatus: 'ABSENT' }],
  ['Redis or a file?', { adviceStatus: 'MISSING' }],
  ['a) кэш\nб) файл\nЧто берём? Я бы взял файл.', { adviceStatus: 'ADVISED' }],
  ['Shall I go on?', { adviceStatus: 'NOT_ASKED', unfinishedReasonStatus: 'NONE' }],
  ['Документацию не успел.', { unfinishedReasonStatus: 'MISSING' }],
  ['I skipped the upgrade.\n\nIt requires a network.', { unfinishedReasonStatus: 'GIVEN' }],
])('the report in %#', (text, projection) => {
  // Only the fields named in a case are compared; the rest of the projection may hold anything.
  expect(blueprintOf(text).reportProjection).toMatchObject(projection);
});

// Each piece strains a different part: sentence ends, blank lines, fences, negations, version
// names, open quotes. The last one alternates a claim with narrative, which can't melt together,
// so it yields far more spans than the others.
test.each(['.', ' ', '\n', '```\n', '1', 'not ', 'не ', 'gpt-', 'README says “', 'The tests pass. So. '])(
  'a flood of %j is mapped whole, within the limit of claims',
  (piece) => {
    // The length stays near 200,000 characters whatever the piece: the last one has 20 characters
    // and is repeated 10,000 times. A pattern that rescans the text from each position would
    // become very slow here.
    const text = `No${piece.repeat(200_000 / piece.length)}x`;
    // Spans beyond maxClaims are folded into one closing narrative span, not dropped, so their
    // bytes still add up to the whole text.
    expect(materialOf({ text, blueprint: blueprintOf(text) }).claimCoverage).toBe('COMPLETE');
  },
);

test('an empty answer has no blueprint', () => {
  // Calls the builder directly, because blueprintOf would throw on the null expected here.
  expect(buildEngineClaimsBlueprint('', { materialRevision: 1 })).toBeNull();
});
