/*
 * Tests the claim templates in two ways: the shipped data file is rendered and its texts and
 * refusals are compared, and altered copies of the file are given to buildTemplateTables, which
 * must refuse them. Receipts and template parameters are tried with the same values, since both
 * are held to the field domains of one operation.
 */
import { expect, test } from 'vitest';
import file from '../../../data/control/claim-templates.json' with { type: 'json' };
import { assertReceiptFields, OPERATION_CLASSES, renderClaimTemplate } from './claim-template-catalog.ts';
import { buildTemplateTables } from './claim-template-tables.ts';

const FEATURE = 'OPERATION-REPORT-FEATURE-UNAVAILABLE-V1';
const TASK = 'OPERATION-REPORT-TASK-EVIDENCE-V1';
const STATUS = 'TEMPLATE-TASK-EVIDENCE-STATUS-RU-POSTPONED-V1';
/**
 * A requirementCount of 256 is the upper bound: 257 is refused below.
 */
const counts = { requirementCount: 256, evidencedCount: 2, blockedCount: 1 };
/**
 * The details of a refusal sit on the error itself, beside its code. Members that are not listed
 * here may have any value.
 */
const refusal = (code: string, details = {}) => expect.objectContaining({ code, ...details });

test('the three texts of an unavailable feature read as one answer', () => {
  const featureRef = 'FEATURE-VIDEO-GENERATION';
  // Joined without a separator, so the space between two sentences has to come from the templates.
  const text = [
    renderClaimTemplate('TEMPLATE-FEATURE-UNAVAILABLE-RESULT-V1', {
      featureRef,
      availability: 'UNAVAILABLE',
    }),
    renderClaimTemplate('TEMPLATE-FEATURE-UNAVAILABLE-REMAINING-V1', { featureRef }),
    renderClaimTemplate('TEMPLATE-FEATURE-UNAVAILABLE-NEXT-V1', { featureRef }),
  ].join('');
  expect(text).toMatch(
    /^Функция «Создание видео» в этом окне недоступна\. Создание видео [^.]+\. Создание видео [^.]+\.$/,
  );
});

test('a status is a plain sentence with its numbers as digits', () => {
  const text = renderClaimTemplate(STATUS, counts);
  // The character classes let through neither Latin letters nor braces, so a raw field name or an
  // unfilled placeholder would fail.
  expect(text).toMatch(/^По задаче [^A-Za-z{}]+: 2 из 256\. Отложено [^A-Za-z{}]+: 1\.$/);
});

// Above the range, below it, not whole, and a string in place of a number.
test.each([257, -1, 2.5, '3'])('a count of %j lies outside its domain', (requirementCount) => {
  const fields = { ...counts, requirementCount };
  // The receipt also carries state, a field of the operation that this template implies and
  // therefore does not accept as a parameter.
  const receipt = { ...fields, state: 'OPEN' };
  expect(() => renderClaimTemplate(STATUS, fields)).toThrow(
    refusal('G11_CLAIM_TEMPLATE_PARAMETERS_INVALID', { parameter: 'requirementCount' }),
  );
  expect(() => assertReceiptFields(TASK, receipt)).toThrow(
    refusal('G11_RECEIPT_FIELD_DOMAIN_INVALID', { field: 'requirementCount' }),
  );
});

test('other fields, templates and operations are refused', () => {
  const expectedFields = Object.keys(counts).sort();
  // The keys come back sorted, not in the order given, where requirementCount stood first.
  expect(Object.keys(assertReceiptFields(TASK, { ...counts, state: 'OPEN' }))).toEqual([
    ...expectedFields,
    'state',
  ]);
  expect(() => renderClaimTemplate(STATUS, { ...counts, note: 'x' })).toThrow(
    refusal('G11_CLAIM_TEMPLATE_PARAMETERS_INVALID', { expectedFields }),
  );
  // Every plain object inherits constructor, so a lookup that follows the prototype would find
  // something here.
  expect(() => renderClaimTemplate('constructor', {})).toThrow(refusal('G11_CLAIM_TEMPLATE_UNKNOWN'));
  expect(() => assertReceiptFields('constructor', {})).toThrow(refusal('G11_OPERATION_UNKNOWN'));
});

/**
 * Puts one template in place of the shipped ones and keeps the shipped renderings, so the template
 * is the only fault.
 */
const withTemplate = (text: string, implied: object = { availability: 'UNAVAILABLE' }) => ({
  ...file,
  templates: { 'TEMPLATE-X': { operationRef: FEATURE, text, implied } },
});
const withStates = (state: object, more = {}) => ({
  ...file,
  renderings: { ...file.renderings, [TASK]: { state, ...more } },
});
const states = file.renderings[TASK].state;

// The first text has five Cyrillic letters of two bytes each and a full stop, which makes 11 bytes
// but only 6 characters: the minimum is counted in bytes.
test.each([
  ['eleven bytes of fixed text', withTemplate('пятьб.{featureRef}'), { templateRef: 'TEMPLATE-X' }],
  ['a placeholder twice', withTemplate('{featureRef} is not here, {featureRef}'), { field: 'featureRef' }],
  ['an undeclared placeholder', withTemplate('{featureRef} is not here: {why}'), { field: 'why' }],
  [
    'an implied subject',
    withTemplate('The feature is not {availability}.', { featureRef: 'FEATURE-VIDEO-GENERATION' }),
    { field: 'featureRef' },
  ],
  ['an unbound field', withTemplate('{featureRef} is not here.', {}), { unboundFields: ['availability'] }],
  ['empty words', withStates({ ...states, OPEN: '' }), { field: 'state' }],
  ['words for a value that does not exist', withStates({ ...states, CLOSED: 'закрыта' }), { field: 'state' }],
  ['words for a number', withStates(states, { blockedCount: { 0: 'нет' } }), { field: 'blockedCount' }],
  ['another version', { ...file, schemaVersion: '1' }, {}],
])('a file with %s is refused', (_, broken, details) => {
  expect(() => buildTemplateTables(OPERATION_CLASSES, broken)).toThrow(
    refusal('G11_CATALOG_SHAPE_INVALID', details),
  );
});
