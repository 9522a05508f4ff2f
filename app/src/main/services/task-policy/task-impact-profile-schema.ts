/*
 * Builds the JSON schema for a plan's impact profile, with descriptions that tell whoever fills it
 * in what each part must hold. Small record shapes are put together first and then nested in the
 * exported document, which readImpactProfile uses as its first check. The schema sees one value at
 * a time, so rules that compare fields, such as a layer id that must be declared, stand here only
 * as words and are enforced afterwards in readImpactProfile. A change to such a rule has to be
 * made in both places.
 */
import {
  described,
  listShape,
  recordShape,
  schemaDocument,
  setShape,
  textShape,
  wordsShape,
} from './plan-part.ts';
import { FILE_FORMATS } from './profile-paths.ts';

const RELATIVE = 'Path relative to the project root: no leading slash, no leading "./", no ".." segment.';
/**
 * Starts with a blank because it is joined to the end of another sentence.
 */
const DECLARED = ' It must be one of the files[].path declared in this profile.';

const name = (description: string) => described(wordsShape(256), description);
const path = (description: string) => described(textShape(4096), description);
/**
 * Lower case only, so one digest has one spelling. The later test that the two revisions of a
 * migration differ is a plain string comparison and relies on this.
 */
const revision = (description: string) => ({ type: 'string', pattern: '^[0-9a-f]{64}$', description });
/**
 * `least` is 1 where an empty list would make no sense, as for owners, and 0 where it carries a
 * meaning, as for a layer that depends on nothing.
 */
const names = (least: number, description: string) =>
  described(
    setShape(name('One non-empty identifier; surrounding blank space is not allowed.'), least, 256),
    description,
  );

/**
 * All ids are gathered before any is looked up, so a layer may name itself or one declared further
 * down the list.
 */
const layer = recordShape({
  id: name('Unique layer id; files[].layer refers to it.'),
  mayDependOn: names(
    0,
    'Layer ids this layer may depend on. Only ids declared in this same layers list are accepted; an unknown id refuses the plan. Use an empty array for a layer that depends on nothing, and include the layer itself when it may depend on itself.',
  ),
});

/**
 * The format repeats what the extension already says, and the two are compared later: src/a.ts
 * given as JAVASCRIPT fits this shape but is refused with FORMAT. The enum follows FILE_FORMATS,
 * while the extensions in the description are written by hand and must be kept in step.
 */
const file = recordShape({
  path: path(`${RELATIVE} The same path may appear only once in files.`),
  owner: name('One of the names declared in owners above.'),
  layer: name('One of the layer ids declared in layers above.'),
  format: described(
    { type: 'string', enum: FILE_FORMATS },
    'The kind of this file; it must MATCH the extension of path: .js/.mjs/.cjs/.jsx is JAVASCRIPT, .ts/.mts/.cts/.tsx is TYPESCRIPT, .json is JSON, .txt is TEXT. A file with any other extension cannot be declared here.',
  ),
});

/**
 * Only the start is barred from being a dot or slash, so "lodash/fp" is accepted and "./lodash" is
 * not.
 */
const externalModule = name(
  'A bare package name (for example "lodash" or "node:fs"): no leading "." or "/", no blank space, no surrounding blank space.',
);

/**
 * One writer per resource is built into the shape, as `writer` is a single path. Readers have to
 * be declared in files too, or the profile is refused with STATE.
 */
const stateOwner = recordShape({
  resource: path(`${RELATIVE}${DECLARED} One entry per resource.`),
  writer: path(`The single file that writes this resource.${DECLARED}`),
  readers: described(
    setShape(path(`One reading file.${DECLARED}`), 0, 256),
    'Files that read this resource; an empty array is allowed.',
  ),
});

const rename = recordShape({
  from: name('The stored field name before this change.'),
  to: name('The stored field name after this change.'),
});

/**
 * `before` and `after` carry no type, so null, false and nested objects all fit. Their size and
 * depth are bounded by the limits that readImpactProfile sets on the whole profile.
 */
const replacement = recordShape({
  field: name('The stored field whose value changes.'),
  before: { description: 'The exact stored value before this change; any JSON value.' },
  after: { description: 'The exact stored value after this change; any JSON value.' },
});

/**
 * Each list may be empty on its own, hence the two zeros; that they aren't both empty is tested in
 * isSoundMigration.
 */
const migration = recordShape({
  resource: path(
    'The resource whose stored shape changes. It must be one of stateOwners[].resource, its extension must be .json, and it may appear once here.',
  ),
  beforeRevision: revision(
    'sha256 of the stored file before the change: 64 lowercase hex characters. It must differ from afterRevision.',
  ),
  afterRevision: revision('sha256 of the stored file after the change: 64 lowercase hex characters.'),
  renames: described(
    listShape(rename, 0, 128),
    'Top-level fields renamed in the stored file. Renames and replacements may not both be empty. A field name may be used once across both lists, and "__proto__", "prototype" and "constructor" are refused.',
  ),
  replacements: described(
    listShape(replacement, 0, 128),
    'Top-level fields whose stored value changes. Renames and replacements may not both be empty.',
  ),
});

/**
 * `activation` has a single permitted value, so the plan must state when the new writer takes over
 * but can't choose another moment.
 */
const transfer = recordShape({
  resource: path(
    'The resource changing hands. It must be one of stateOwners[].resource, named once here, and it may not appear in stateMigrations.',
  ),
  fromWriter: path(
    'The current writer of this resource, exactly as stateOwners declares it. Its extension must be .js or .cjs.',
  ),
  toWriter: path(
    `The new writer.${DECLARED} It must live in the same folder as fromWriter, carry the same extension, differ from it, and write no other resource. Each file may take part in one transfer only.`,
  ),
  implementationRevision: revision(
    'sha256 of the writing implementation being moved: 64 lowercase hex characters.',
  ),
  activation: described(
    { type: 'string', const: 'NEXT_START_ONLY' },
    'The new writer takes over at the next start of the application; a running turn never switches writers.',
  ),
});

/**
 * The fields of the second record may be left out, and readImpactProfile then treats them as empty
 * lists. The ImpactProfile interface spells out the same fields separately, so a field added here
 * belongs there as well.
 */
export const schema = schemaDocument(
  'VARNOLT:TASK_IMPACT_PROFILE:1',
  'Optional map of what this plan changes: its files, their owners and layers, and the stored state they own. OMIT impactProfile entirely unless the plan changes files — a plan without it is accepted. When it is present every rule below is enforced, and one mismatch refuses the whole plan.',
  recordShape(
    {
      version: described({ type: 'integer', const: 1 }, 'Format version of this profile. Always 1.'),
      resolution: described(
        { type: 'string', enum: ['NODE_NEXT', 'BUNDLER'] },
        'How this project resolves module specifiers: NODE_NEXT for Node.js resolution, BUNDLER for a bundler.',
      ),
      sourceRefs: names(
        1,
        'sourceId values taken from varnolt_task_read. Every id must be a source of this turn; an invented id refuses the plan.',
      ),
      owners: names(
        1,
        'Every owner name used by files[].owner. Declare an owner here before naming it on a file.',
      ),
      layers: described(
        listShape(layer, 1, 256),
        'Architecture layers of the changed area. Layer ids must be unique.',
      ),
      files: described(listShape(file, 1, 256), 'Every file the plan changes, each path exactly once.'),
      externalModules: described(
        setShape(externalModule, 0, 256),
        'Packages imported from outside this project. Use an empty array when there are none.',
      ),
      stateOwners: described(
        listShape(stateOwner, 0, 256),
        'Who owns each piece of stored state the plan touches. Use an empty array when it owns none.',
      ),
    },
    {
      stateMigrations: described(
        listShape(migration, 0, 256),
        'Optional. How the stored shape of a JSON resource changes with this plan. Omit the field when nothing stored changes shape.',
      ),
      stateTransfers: described(
        listShape(transfer, 0, 128),
        'Optional. Handing a resource over to a new writer. Omit the field when no writer changes. A resource cannot both migrate and transfer in one plan.',
      ),
    },
  ),
);
