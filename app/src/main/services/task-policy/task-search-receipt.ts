// The agent's written word that it searched before creating: where, what it found, why that won't do.
import type { ErrorObject } from 'ajv';
import { deepFreezeExactJson } from '../../../control-core/records/inert-record.ts';
import {
  described,
  exactCopy,
  hasRepeats,
  lazyValidator,
  listShape,
  recordShape,
  refusePart,
  schemaDocument,
  setShape,
  wordsShape,
} from './plan-part.ts';

/**
 * `target` alone ties a receipt to a file, and readSearchReceipts refuses a repeated one, so all
 * that was found for one file belongs in one receipt.
 */
export interface SearchReceipt {
  readonly target: string;
  readonly searched: readonly string[];
  readonly found: readonly string[];
  readonly whyNotReuse: string;
}

export type SearchReceipts = readonly SearchReceipt[];

export interface ReceiptWord {
  state: 'ABSENT' | 'PRESENT';
  /** What was found by path, as real paths. */
  paths: string[];
  /** What was found by its bare file name, folded. */
  names: string[];
}

/**
 * Handed to exactCopy, ahead of the schema. Valid receipts nest three deep: the list, a receipt,
 * its list of words.
 */
const LIMITS = { maxBytes: 1_048_576, maxDepth: 8 };
const SHAPE = 'TASK_SEARCH_RECEIPT_SHAPE';

const receipt = recordShape({
  target: described(
    wordsShape(4096),
    'The file this plan creates or changes, as in plan.impact[].target: a path relative to the project root, or absolute.',
  ),
  searched: described(
    setShape(described(wordsShape(4096), 'One place or query.'), 1, 64),
    'Where you looked before writing anew: folders, file names, symbol names or search queries. At least one.',
  ),
  found: described(
    setShape(described(wordsShape(4096), 'A path or a file name.'), 0, 64),
    'Every existing file, function, document or rule you found that could already do this job — by its path relative to the project root, or by its file name. List every candidate the application reports for this target; an empty list says you found nothing.',
  ),
  whyNotReuse: described(
    wordsShape(16_384),
    'Why none of the found can be extended or reused, so a new owner is justified. When nothing was found, say so.',
  ),
});

/**
 * Exported and also the source of the validator below, so an edit here shifts what
 * readSearchReceipts accepts too.
 */
export const schema = schemaDocument(
  'VARNOLT:TASK_SEARCH_RECEIPTS:1',
  'Optional search receipts (G04 duplicates guard): one per target that creates something new — a file, a function, a rule — or that the application reports candidates for. Search first, then write anew. When the application finds a namesake, a look-alike, a title twin, an exported function of the same name or copied lines for a target of a confirmed plan, the change is held until the receipt of that target names each of them; a confirmed plan without any receipt for such a target is refused as a creation without search. OMIT searchReceipts when the plan creates nothing new.',
  listShape(receipt, 1, 256),
);

const validator = lazyValidator<SearchReceipts>(schema);

/**
 * Each step after exactCopy works on its result, not on `input`. The shape is checked before
 * repeats, since reading `target` needs receipts that passed the schema.
 */
export function readSearchReceipts(input: unknown): SearchReceipts {
  const receipts = exactCopy(input, LIMITS);
  const validate = validator();
  if (!validate(receipts)) return refusePart(SHAPE, validate.errors?.map(shapeFields)[0]);
  if (hasRepeats(receipts.map(({ target }) => target))) refusePart('TASK_SEARCH_RECEIPT_TARGET_DUPLICATE');
  return deepFreezeExactJson(receipts, SHAPE);
}

/**
 * Turns the first schema error into a place in the plan: `/0/searched/2` becomes
 * `plan.searchReceipts[0].searched[2]`. Indexes are rewritten first, while their slash is still
 * there to find them by.
 */
function shapeFields({ instancePath, message, params }: ErrorObject): Record<string, string> {
  // Ajv's message for an unknown key does not name it, so the key is added.
  const extra = params.additionalProperty === undefined ? '' : `: ${params.additionalProperty}`;
  return {
    at: `plan.searchReceipts${instancePath.replace(/\/(\d+)/g, '[$1]').replaceAll('/', '.')}`,
    rule: `Each receipt is { target, searched: [at least one place], found: [paths or names], whyNotReuse }; here: ${message}${extra}.`,
  };
}

/**
 * `sum.ts` is bare; `./sum.ts` and `src\sum.ts` count as paths.
 */
const isBareName = (entry: string) => !/[/\\]/.test(entry);

/** `resolve` gives the real path of a name in the plan, or null when it can't be placed. */
export function searchReceiptFor(
  receipts: SearchReceipts | null | undefined,
  resolve: (name: string) => string | null,
  targetPath: string,
): ReceiptWord {
  // Compares resolved paths, so the plan may spell the target differently. A target that resolves
  // to null matches nothing, and the first match wins.
  const found = receipts?.find(({ target }) => resolve(target) === targetPath)?.found;
  // An empty `found` is still truthy: a receipt that found nothing is PRESENT with two empty
  // lists, unlike no receipt.
  if (!found) return { state: 'ABSENT', paths: [], names: [] };
  // Paths that can't be placed drop out without a word. Names are folded, ` Utils.TS ` to
  // `utils.ts`, so whoever compares them must fold the same way.
  return {
    state: 'PRESENT',
    paths: found.filter((entry) => !isBareName(entry)).flatMap((entry) => resolve(entry) ?? []),
    names: found.filter(isBareName).map((name) => name.normalize('NFC').trim().toLowerCase()),
  };
}
