// The admission of a producer's blueprint, and the identity by which a candidate names it.
import type { ContentOrigin, SnapshotIdentity } from '../gate/record-types.ts';
import { type ErrorDetails, refuseAdmission } from '../records/control-core-error.ts';
import { canonicalizeJson } from '../records/exact-json.ts';
import { HASH_PROFILE_IDS, hashWithProfile } from '../records/hash-profiles.ts';
import { deepFreezeExactJson, isRecord } from '../records/inert-record.ts';
import { RESOURCE_LIMITS } from '../trust/schema-capability-state.ts';
import { CLAIM_CLASSES, type ClaimBlueprint } from './material-types.ts';
import { actionSuffix, isReference, sortedEntries } from './reference-forms.ts';

/**
 * 8,388,608 bytes are 8 MiB. The bounds apply while the producer's value is turned into text,
 * before anything is parsed from it.
 */
const BLUEPRINT_LIMITS = { maxBytes: 8_388_608, maxDepth: 128 };
/**
 * Claims of these origins must carry a template. An origin that is neither listed here nor
 * ENGINE_OUTPUT may carry neither templates nor narrative or classed claims.
 */
const TEMPLATED_ORIGINS: readonly ContentOrigin[] = [
  'APPLICATION_STATUS',
  'CODE_OWNED_DETERMINISTIC_TEMPLATE',
];

/**
 * These lists are complete key sets, not minimums: a new field is refused until it is added here.
 */
const BLUEPRINT_FIELDS = ['materialRef', 'materialRevision', 'claims', 'reportProjection', 'styleProjection'];
const REPORT_LISTS = ['resultClaimRefs', 'remainingWorkClaimRefs', 'nextStepClaimRefs'];
const REPORT_FIELDS = [
  'resultStatus',
  'remainingWorkStatus',
  'nextStepStatus',
  'rawBulkOutputStatus',
  ...REPORT_LISTS,
];
/**
 * Both extra fields come together or not at all; a report with just one of them matches neither
 * list.
 */
const REPORT_FIELDS_WITH_FORM = [...REPORT_FIELDS, 'adviceStatus', 'unfinishedReasonStatus'];
const STYLE_FIELDS = ['plainLanguageStatus', 'formattingStatus', 'lengthStatus'];
const PLAIN_CLAIM = [
  'claimKind',
  'startByte',
  'endByte',
  'labelStatus',
  'verificationRequirement',
  'reportRoles',
];
const TEMPLATED_CLAIM = [...PLAIN_CLAIM, 'templateRef', 'parameters'];
/**
 * A row with both claimClass and templateRef fits no shape, since this list has no room for the
 * template fields.
 */
const CLASSED_CLAIM = [...PLAIN_CLAIM, 'claimClass'];

/**
 * The declared never lets the compiler narrow the tested value after each call, so the code below
 * needs no return.
 */
function refuse(message: string, details?: ErrorDetails): never {
  refuseAdmission('G11_MATERIAL_BLUEPRINT_INVALID', message, details);
}

/** Only for what was parsed from JSON: it has no hidden members. */
const hasExactly = (value: unknown, fields: readonly string[]): value is Record<string, unknown> =>
  isRecord(value) &&
  Object.keys(value).length === fields.length &&
  fields.every((field) => Object.hasOwn(value, field));

/**
 * Tests the shape of a row. The entries of reportRoles and the contents of parameters are not
 * looked at here.
 */
function isClaimRow(row: unknown): boolean {
  if (!isRecord(row) || !Array.isArray(row.reportRoles)) return false;
  if ('claimClass' in row)
    return (
      hasExactly(row, CLASSED_CLAIM) &&
      row.claimKind === 'FACT' &&
      CLAIM_CLASSES.some((word) => word === row.claimClass)
    );
  if ('templateRef' in row)
    return (
      hasExactly(row, TEMPLATED_CLAIM) &&
      isReference(row.templateRef, 'TEMPLATE-') &&
      isRecord(row.parameters)
    );
  return hasExactly(row, PLAIN_CLAIM);
}

/** The one text of a blueprint. Nothing else of the producer's own objects enters an assembly. */
export function blueprintText(raw: unknown): string {
  try {
    // Callers keep this text and hand it to admitBlueprint, so the producer's objects are read in
    // this one place.
    return canonicalizeJson(raw, BLUEPRINT_LIMITS);
  } catch (cause) {
    refuse('A blueprint must be bounded exact JSON.', { cause });
  }
}

/** Tests the blueprint's form. Its words are tested with the finished material, by the pinned schema. */
export function admitBlueprint(text: string): ClaimBlueprint {
  // Expects the output of blueprintText, as a parse error is not turned into a refusal here.
  // Parsing gives new objects, and freezing them before the tests means that what was tested is
  // what is returned.
  const blueprint: unknown = deepFreezeExactJson(JSON.parse(text));
  if (!hasExactly(blueprint, BLUEPRINT_FIELDS)) refuse('A blueprint has missing or extra fields.');
  const { claims, reportProjection: report, styleProjection: style } = blueprint;
  const isReport = hasExactly(report, REPORT_FIELDS) || hasExactly(report, REPORT_FIELDS_WITH_FORM);
  if (
    !isReport ||
    !REPORT_LISTS.every((list) => Array.isArray(report[list])) ||
    !hasExactly(style, STYLE_FIELDS)
  )
    refuse('A projection of the blueprint has missing or extra fields.');
  // Claims that are not a record become an empty list, which the length test below refuses
  // together with a blueprint that has no claims.
  const rows = isRecord(claims) ? sortedEntries(claims) : [];
  if (
    rows.length === 0 ||
    rows.length > RESOURCE_LIMITS.maxClaims ||
    !rows.every(([ref]) => isReference(ref, 'CLAIM-'))
  )
    refuse('A blueprint must hold a bounded set of well-named claims.');
  for (const [claimRef, row] of rows)
    if (!isClaimRow(row))
      refuse('A claim must be plain, templated, or a fact of a known class.', { claimRef });
  return blueprint as ClaimBlueprint;
}

/** The workspace speaks only through templates, and only an engine narrates or claims a deed. */
export function assertTemplatingRule({ claims }: ClaimBlueprint, contentOrigin: ContentOrigin): void {
  const templatedOrigin = TEMPLATED_ORIGINS.includes(contentOrigin);
  for (const [claimRef, { templateRef, claimKind, claimClass }] of sortedEntries(claims)) {
    // This fault has a code of its own; the two below share the general blueprint code.
    if (templatedOrigin && !templateRef)
      refuseAdmission(
        'G11_MATERIAL_CLAIM_NOT_TEMPLATED',
        'Every claim of a code-owned answer must be templated.',
        { claimRef, contentOrigin },
      );
    if (!templatedOrigin && templateRef)
      refuse('Only a code-owned answer may carry a templated claim.', { claimRef });
    // This also stops a templated claim of kind NARRATIVE, because isClaimRow does not test the
    // kind of a templated row.
    if (contentOrigin !== 'ENGINE_OUTPUT' && (claimKind === 'NARRATIVE' || claimClass))
      refuse('Only an engine answer may carry narrative or classed claims.', { claimRef });
  }
}

/** The gate writes this into the candidate, and the assembler derives it again. Without a blueprint the map is empty. */
export function claimMapSnapshotFor(actionRef: string, blueprint: ClaimBlueprint | null): SnapshotIdentity {
  const claimMapRef = `CLAIM-MAP-${actionSuffix(actionRef)}`;
  // The defaults keep the hashed record in one shape, so an action without a blueprint also gets a
  // repeatable hash. The gate and the assembler must arrive at the same value, so a change to a
  // member here changes it for both.
  const snapshotHash = hashWithProfile(HASH_PROFILE_IDS.G11_CLAIM_MAP, [claimMapRef, 1], {
    claimMapRef,
    claimMapRevision: 1,
    claims: blueprint?.claims ?? {},
    reportProjection: blueprint?.reportProjection ?? null,
    styleProjection: blueprint?.styleProjection ?? null,
  });
  return Object.freeze({ snapshotRef: `SNAPSHOT-${claimMapRef}`, snapshotRevision: 1, snapshotHash });
}
