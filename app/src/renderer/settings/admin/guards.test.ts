// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest';
import semantics from '../../../../data/control/check-semantics.json' with { type: 'json' };
import texts from '../../../../data/guard-texts.json' with { type: 'json' };
import { GUARD_IDS } from '../../../shared/guard-ids.ts';
import { guardJournalRows } from './guard-journal.ts';
import { reasonText } from './guard-texts.ts';

// The expected route labels below are English sentences, so the language is fixed before each
// test.
beforeEach(() => localStorage.setItem('ui:lang', 'en'));

test('every guard has its texts and every reason its sentence, in three languages', () => {
  // The reason codes are derived from the conditions: each `CONDITION-G…` has a `REASON-G…` of the
  // same ending.
  const conditions = JSON.stringify(semantics).match(/CONDITION-G\d\d[A-Z0-9-]+/g) ?? [];
  const codes = conditions.map((condition) => condition.replace('CONDITION', 'REASON'));
  // Without this a pattern that finds nothing would leave an empty list, and the next check would
  // pass on it.
  expect(codes.length).toBeGreaterThan(200);
  // `reasonText` gives the code back where it finds no sentence, so a code equal to its own text
  // is one that lacks it.
  expect(codes.filter((code) => reasonText(code) === code)).toEqual([]);
  const fields = ['actions', 'lead', 'green', 'yellow', 'red', 'inputs', 'evidence'];
  expect(
    GUARD_IDS.flatMap((id) => fields.map((field) => `guard.${id}.${field}`)).filter((key) => !(key in texts)),
  ).toEqual([]);
  expect(Object.entries(texts).filter(([, { ru, en, hy }]) => !(ru && en && hy))).toEqual([]);
  // Neither a text of its own nor one of the shared failure endings fits this code, so it comes
  // back unchanged.
  expect(reasonText('REASON-G11-NEW')).toBe('REASON-G11-NEW');
});

const G11 = 'G11_COMMUNICATION';
/**
 * Makes a record whose checks all belong to G11, one for each word.
 */
const decided = (...words: string[]) => ({ checkDecisions: words.map((word) => `CHECK-G11-X=${word}`) });

// Each case names only the fields it is about. The refusal has no checks at all and is RED through
// its code. `BLUE` is no known colour, so GREEN remains, and without `recordedAt` the time is
// empty.
test.each([
  ['the worst check wins', decided('YELLOW', 'RED', 'GREEN'), { colour: 'RED' }],
  ['an unknown word raises nothing', decided('BLUE', 'GREEN'), { colour: 'GREEN', time: '' }],
  ['switched off', { ...decided('NOT_JUDGED'), disabledGuardIds: [G11] }, { isOff: true }],
  ['not judged', decided('NOT_JUDGED'), { colour: 'NOT_JUDGED', isOff: false }],
  [
    'a refusal in its name',
    { guardId: G11, refusalCode: 'NO' },
    { colour: 'RED', route: "a tool's refusal" },
  ],
  [
    'its own reasons, then advice on style',
    {
      ...decided('GREEN'),
      checkReasonCodes: ['REASON-G08-A', 'REASON-G11-B'],
      styleReasonCodes: ['REASON-G11-C'],
    },
    { colour: 'GREEN', reasons: ['REASON-G11-B', 'REASON-G11-C'] },
  ],
  [
    'the road by its name',
    { ...decided('GREEN'), providerId: 'gpt', routeBindingId: 'ROUTE-BINDING-GPT-SUBSCRIPTION-ANSWER-V1' },
    { route: "gpt · agent's answer" },
  ],
])('a row of the journal: %s', (_name, record, row) => {
  // The list must hold exactly one row, but that row may have more fields than the case names.
  expect(guardJournalRows([record], G11)).toMatchObject([row]);
  // The same record must say nothing to another guard, whether it holds checks or a refusal.
  expect(guardJournalRows([record], 'G12_VALUE_SCOPE')).toEqual([]);
});

test('the twenty newest rows, newest first', () => {
  const records = Array.from({ length: 25 }, (_, at) => ({ ...decided('GREEN'), routeBindingId: `R${at}` }));
  const routes = guardJournalRows(records, G11).map(({ route }) => route);
  // Of R0 to R24 the last twenty remain, from R24 down to R5.
  expect([routes.length, routes[0], routes.at(-1)]).toEqual([20, 'R24', 'R5']);
});
