// Builds the catalogue's tables from its data file. The rules see to it that a receipt can be compared with
// a templated claim on every field, and that no claim consists of a parameter alone.
import { type ErrorDetails, refuseAdmission } from '../records/control-core-error.ts';
import {
  deepFreezeExactJson,
  exactOwnKeys,
  isRecord,
  makeFrozenNullRecord,
} from '../records/inert-record.ts';
import { MIN_VERBATIM_BYTES } from './g11-self-evidence-walls.ts';
import type { ReceiptFields } from './material-types.ts';
import {
  type FieldDomain,
  isInDomain,
  type OperationClass,
  type OperationClasses,
} from './receipt-operations.ts';
import { isReference } from './reference-forms.ts';

/**
 * One row of the data file with its placeholders already extracted. Together, rendered and implied
 * cover each field of the operation once; assertTemplate sees to that.
 */
export type ClaimTemplate = Readonly<{
  operationRef: string;
  text: string;
  /** The fields of the placeholders, in the order of the text. */
  rendered: readonly string[];
  /** The outcome fields that the text presumes without showing them. */
  implied: ReceiptFields;
}>;

type Table<T> = Readonly<Record<string, T>>;
/** By listed field and value: the words that a claim shows. */
type Renderings = Table<Table<unknown>>;

/**
 * Taken from the other module, so that the two minimums change together.
 */
const MIN_FIXED_TEMPLATE_BYTES = MIN_VERBATIM_BYTES;
/**
 * The global flag is required: matchAll throws without it, and replace would fill just the first
 * placeholder.
 */
export const PLACEHOLDER = /\{([a-z][A-Za-z0-9]*)\}/g;
/**
 * The same form as inside PLACEHOLDER, so that a declared field can be written as a placeholder.
 * Change both together.
 */
const FIELD_NAME = /^[a-z][A-Za-z0-9]*$/;

function demand(holds: unknown, message: string, details?: ErrorDetails): asserts holds {
  if (!holds) refuseAdmission('G11_CATALOG_SHAPE_INVALID', message, details);
}

/**
 * Looks at own keys only, because the operations and the tables inside the file may inherit names
 * such as constructor.
 */
const own = <T>(table: Table<T>, key: unknown): T | undefined =>
  typeof key === 'string' && Object.hasOwn(table, key) ? table[key] : undefined;
const isDistinct = (list: readonly unknown[]) => new Set(list).size === list.length;
/**
 * The reader gets the value first and the key second. The result is frozen and has no prototype.
 */
const mapTable = <T>(table: Table<unknown>, read: (value: unknown, key: string) => T): Table<T> =>
  makeFrozenNullRecord(Object.entries(table).map(([key, value]) => [key, read(value, key)] as const));

export const operationIn = (operations: OperationClasses, operationRef: unknown): OperationClass =>
  own(operations, operationRef) ??
  refuseAdmission('G11_OPERATION_UNKNOWN', 'No receipt operation has this reference.', { operationRef });

/**
 * An ENUM needs at least one value and no repeats. A numeric range needs whole bounds in order;
 * equal bounds are allowed and admit a single number.
 */
function isClosedDomain(domain: FieldDomain): boolean {
  if (domain.domain === 'ENUM') return domain.values.length > 0 && isDistinct(domain.values);
  if (domain.domain === 'DATE') return true;
  return [domain.minimum, domain.maximum].every(Number.isSafeInteger) && domain.minimum <= domain.maximum;
}

/**
 * Tests the definition of an operation and the words for its values together, since the listed
 * values decide which words must exist.
 */
function assertOperation(operationRef: string, operation: OperationClass, renderings: Renderings): void {
  const { fields, subjectFields, contradictions } = operation;
  demand(isReference(operationRef), 'An operation reference has an unusable form.', { operationRef });
  for (const [field, domain] of Object.entries(fields))
    demand(
      FIELD_NAME.test(field) && isClosedDomain(domain),
      'A receipt field needs a name and a closed domain.',
      { operationRef, field },
    );
  demand(
    isDistinct(subjectFields) && subjectFields.every((field) => own(fields, field)),
    'Subject fields must be declared, each once.',
    { operationRef },
  );
  // Comparing the counts is enough because the subject fields were just found to be declared and
  // distinct: three fields with two subjects leave one outcome.
  demand(Object.keys(fields).length > subjectFields.length, 'An operation needs an outcome field.', {
    operationRef,
  });
  for (const [field, table] of Object.entries(contradictions)) {
    // A subject field gets no domain on purpose, so that the demand below refuses contradictions
    // about it.
    const domain = subjectFields.includes(field) ? undefined : own(fields, field);
    // A value may not contradict itself. Claimed values are object keys and hence strings, so a
    // count field cannot have contradictions.
    const sound = Object.entries(table).every(
      ([claimed, values]) =>
        !values.includes(claimed) && [claimed, ...values].every((value) => isInDomain(domain, value)),
    );
    demand(domain && sound, 'Contradictions stand between the values of an outcome field.', {
      operationRef,
      field,
    });
  }
  // Both key sets are walked, so a listed field without words and words for an undeclared field
  // are both found.
  for (const field of new Set([...Object.keys(fields), ...Object.keys(renderings)])) {
    const domain = own(fields, field);
    const words = own(renderings, field);
    // An ENUM field needs non-empty words for exactly its values; another field must have none.
    // Words for the number 0 of blockedCount are therefore refused.
    const fits =
      domain?.domain === 'ENUM'
        ? words &&
          exactOwnKeys(words, domain.values) &&
          Object.values(words).every((word) => typeof word === 'string' && word)
        : !words;
    demand(fits, 'Exactly the listed values have words to be shown with.', { operationRef, field });
  }
}

/**
 * Holds a template to its operation. The order counts: later tests rely on the placeholders being
 * declared and distinct.
 */
function assertTemplate(templateRef: string, template: ClaimTemplate, operations: OperationClasses): void {
  const { text, rendered, implied } = template;
  demand(isReference(templateRef), 'A template reference has an unusable form.', { templateRef });
  const { fields, subjectFields } = operationIn(operations, template.operationRef);
  // indexOf gives the first position, so the second of two equal placeholders has index 1 but
  // finds 0 and is refused.
  rendered.forEach((field, index) => {
    demand(
      own(fields, field) && rendered.indexOf(field) === index,
      'A placeholder names a declared field, once.',
      { templateRef, field },
    );
  });
  // Counted in UTF-8 bytes without the placeholders, so a Cyrillic letter counts as two and a long
  // value cannot make up for a short text.
  const fixedBytes = Buffer.byteLength(text.replace(PLACEHOLDER, ''));
  demand(fixedBytes >= MIN_FIXED_TEMPLATE_BYTES, 'The fixed text of a template is too short.', {
    templateRef,
  });
  for (const [field, value] of Object.entries(implied)) {
    // A subject has to be shown, because a text that silently presumed it would not tell what it
    // is about.
    const free = !rendered.includes(field) && !subjectFields.includes(field);
    demand(
      free && isInDomain(own(fields, field), value),
      'Only an outcome field that is not shown can be implied.',
      { templateRef, field },
    );
  }
  // A field left out on both sides could not be compared with a receipt. A text that shows just
  // featureRef and implies nothing leaves availability unbound.
  const unboundFields = Object.keys(fields).filter(
    (field) => !rendered.includes(field) && !Object.hasOwn(implied, field),
  );
  demand(unboundFields.length === 0, 'A template must bind every field of its operation.', {
    templateRef,
    unboundFields,
  });
}

/**
 * Tests just that the tables are records. Whether the words fit the listed values is left to
 * assertOperation.
 */
function readRenderings(tables: unknown, operationRef: string): Renderings {
  demand(isRecord(tables), 'The renderings of an operation must be a record.', { operationRef });
  return mapTable(tables, (words, field) => {
    demand(isRecord(words), 'A rendering table must be a record.', { operationRef, field });
    return words;
  });
}

function readTemplate(row: unknown, templateRef: string): ClaimTemplate {
  demand(
    isRecord(row) &&
      exactOwnKeys(row, ['operationRef', 'text', 'implied']) &&
      typeof row.text === 'string' &&
      isRecord(row.implied),
    'A template is an operation, a text and its implied values.',
    { templateRef },
  );
  // Cuts the braces off, so {featureRef} gives featureRef. Repeats are kept, because
  // assertTemplate has to see them to refuse them.
  const rendered = Object.freeze(
    [...row.text.matchAll(PLACEHOLDER)].map(([placeholder]) => placeholder.slice(1, -1)),
  );
  // The operation and the implied values are tested with the template's rules.
  return Object.freeze({
    operationRef: row.operationRef,
    text: row.text,
    rendered,
    implied: row.implied,
  }) as ClaimTemplate;
}

/**
 * Reads the shape of the whole file first and then applies the rules, which need the finished
 * tables. Nothing is returned unless each step holds.
 */
export function buildTemplateTables(
  operations: OperationClasses,
  file: unknown,
): Readonly<{ renderings: Table<Renderings>; templates: Table<ClaimTemplate> }> {
  // Freezes the caller's object in place. The templates keep its implied records by reference, so
  // they must not change later.
  deepFreezeExactJson(file);
  demand(
    isRecord(file) &&
      exactOwnKeys(file, ['schemaVersion', 'kind', 'renderings', 'templates']) &&
      file.schemaVersion === '2' &&
      file.kind === 'G11_CLAIM_TEMPLATES' &&
      isRecord(file.renderings) &&
      isRecord(file.templates),
    'The claim templates are not a file of this kind and version.',
  );
  const renderings = mapTable(file.renderings, readRenderings);
  const templates = mapTable(file.templates, readTemplate);
  // Without this pass, renderings for an unknown operation would go unnoticed, as the next loop
  // visits only known ones.
  for (const operationRef of Object.keys(renderings)) operationIn(operations, operationRef);
  // An operation without renderings is tested against an empty table, which holds only if it has
  // no ENUM field.
  for (const [ref, operation] of Object.entries(operations))
    assertOperation(ref, operation, renderings[ref] ?? {});
  for (const [ref, template] of Object.entries(templates)) assertTemplate(ref, template, operations);
  return { renderings, templates };
}
