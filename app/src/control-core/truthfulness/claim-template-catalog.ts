// The texts from which the workspace's own answers are rendered, and the receipts that can confirm them.
import file from '../../../data/control/claim-templates.json' with { type: 'json' };
import { type ErrorDetails, refuseAdmission } from '../records/control-core-error.ts';
import { exactOwnKeys, isRecord, isStored, makeFrozenNullRecord } from '../records/inert-record.ts';
import {
  buildTemplateTables,
  type ClaimTemplate,
  operationIn,
  PLACEHOLDER,
} from './claim-template-tables.ts';
import type { ReceiptFields } from './material-types.ts';
import { isInDomain, OPERATION_CLASSES, type OperationClass } from './receipt-operations.ts';

export { type ClaimTemplate, OPERATION_CLASSES };

/**
 * Runs when the module is loaded, so a malformed data file stops the import and no text is
 * rendered from it.
 */
const { renderings: RENDERINGS, templates: TEMPLATES } = buildTemplateTables(OPERATION_CLASSES, file);

export const getOperationClass = (operationRef: unknown): OperationClass =>
  operationIn(OPERATION_CLASSES, operationRef);

/**
 * The index needs no test for own keys, because TEMPLATES has no prototype: a reference such as
 * constructor gives undefined and is refused.
 */
export const getClaimTemplate = (templateRef: unknown): ClaimTemplate =>
  (typeof templateRef === 'string' ? TEMPLATES[templateRef] : undefined) ??
  refuseAdmission('G11_CLAIM_TEMPLATE_UNKNOWN', 'No claim template has this reference.', { templateRef });

/** Exactly the named values, each inside the domain of its field, or a refusal that names the first at fault. */
function readValues(
  given: unknown,
  names: readonly string[],
  { fields }: OperationClass,
  detailName: string,
  refuse: (details: ErrorDetails) => never,
): ReceiptFields {
  // The set of names comes first, so a missing or extra member is answered with the whole expected
  // list. toSorted copies, which leaves the template's frozen list as it is.
  if (!isRecord(given) || !exactOwnKeys(given, names)) return refuse({ expectedFields: names.toSorted() });
  return makeFrozenNullRecord(
    names.map((name) => {
      // Reading the descriptor does not run a getter, as given[name] would. A member that isStored
      // turns down goes on as undefined.
      const member = Object.getOwnPropertyDescriptor(given, name);
      const value: unknown = isStored(member) ? member.value : undefined;
      return isInDomain(fields[name], value) ? ([name, value] as const) : refuse({ [detailName]: name });
    }),
  );
}

/**
 * Sorting the names settles which fault is reported first and the key order of the result,
 * whatever order the operation declares.
 */
export function assertReceiptFields(operationRef: unknown, fields: unknown): ReceiptFields {
  const operation = getOperationClass(operationRef);
  return readValues(fields, Object.keys(operation.fields).sort(), operation, 'field', (details) =>
    refuseAdmission(
      'G11_RECEIPT_FIELD_DOMAIN_INVALID',
      'A receipt carries exactly its fields, each inside its domain.',
      {
        operationRef,
        ...details,
      },
    ),
  );
}

/** The same template and parameters always give the same bytes. */
export function renderClaimTemplate(templateRef: unknown, parameters: unknown): string {
  // Only the shown fields are accepted as parameters; a value that the template implies is refused
  // as an extra one.
  const { operationRef, text, rendered } = getClaimTemplate(templateRef);
  const values = readValues(parameters, rendered, getOperationClass(operationRef), 'parameter', (details) =>
    refuseAdmission(
      'G11_CLAIM_TEMPLATE_PARAMETERS_INVALID',
      'A template takes exactly the fields it shows, each inside its domain.',
      {
        templateRef,
        ...details,
      },
    ),
  );
  // A function as replacement puts its result in literally, so a dollar sign in the words has no
  // special meaning.
  return text.replace(PLACEHOLDER, (_, field: string) => {
    const value = String(values[field]);
    // A listed value is shown with its words. Counts and dates have no table and show themselves,
    // so 256 appears as 256.
    return String(RENDERINGS[operationRef]?.[field]?.[value] ?? value);
  });
}
