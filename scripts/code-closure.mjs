// The files whose every byte is measured at admission: the guards' checks, what they read, and all they import.
import { existsSync, readdirSync } from 'node:fs';
import { basename, relative } from 'node:path';
import { build } from 'esbuild';

/**
 * Splits on any run of whitespace, so the lists below may wrap over lines: `names(' a\n b ',
 * '.ts')` gives `a.ts` and `b.ts`. Without the trim, the edges would add a bare `.ts`.
 */
const names = (text, ending) =>
  text
    .trim()
    .split(/\s+/)
    .map((name) => name + ending);

/**
 * Compared with base names at any depth below `data/control/`. A name that fits no file adds
 * nothing and raises no error, so a renamed file has to be renamed here, too.
 */
const MEASURED_DATA = [
  ...names(
    `claim-templates file-kinds g11-style-words order-words send-words step-effect-words step-verb-words
    verification-run-words`,
    '.json',
  ),
  ...names(
    `attempt-report command-dispatch-report context-report document-move-report execution-trace g11-material
    impact-report intent-report redaction-report response-candidate step-effect-report task-completion-report
    task-mutation-report task-state-report turn-duplicate-report turn-quality-report verification-plan-report`,
    '.schema.json',
  ),
];

/** Beside what the checks import: what mints their evidence, and what validates and measures them. */
const MEASURED_CORE = names(
  `action-derived-ref action-report-codec attempt-report claim-template-catalog command-dispatch-report
  context-navigation-words context-report control-core-error control-hash-recipes document-move-report
  document-words duplicate-words evidence-supply exact-json-canonical exact-json-parser exact-json
  execution-trace g07-step-signals g11-context g11-material-assembler g11-relation-builder
  g11-self-evidence-walls g11-trace-facts gate-contract-roots hash-profile-catalog hash-profiles impact-report
  inert-record intent-report pinned-schema-compiler protection-words quality-report-words redaction-report
  registry-projector schema-capability-state step-effect-loops step-effect-report step-evidence
  step-verb-signals task-completion-report task-mutation-report task-state-report trust-root-catalog
  trust-root-record trusted-check-resolver turn-duplicate-report turn-quality-report
  verification-plan-report verification-run-signals`,
  '.ts',
);

const isCheck = (name) => name.endsWith('.ts') && !/\.test\.ts$|fixture/.test(name);

/**
 * `folder` must end in a slash, as it is simply put before each name. A folder that doesn't exist
 * gives an empty list.
 */
const filesIn = (folder, wanted) =>
  (existsSync(`app/${folder}`) ? readdirSync(`app/${folder}`, { recursive: true }) : [])
    .map((file) => folder + file)
    .filter((file) => !file.includes('/testing/') && wanted(basename(file)));

/** Paths relative to `app/`, sorted. */
export async function codeClosure() {
  // Core files are picked by the list, checks by the form of their name: a new check is measured
  // without any edit here, a new core file only if it is listed or imported.
  const modules = [
    ...filesIn('src/control-core/', (name) => MEASURED_CORE.includes(name)),
    ...filesIn('src/control-adapters/checks/', isCheck),
  ];
  // Run for its metafile alone, which lists each file that the entry points reach; `write: false`
  // keeps the bundle off the disk. External packages don't become inputs, so the closure stays
  // within the project's own files.
  const { metafile } = await build({
    entryPoints: modules.map((file) => `app/${file}`),
    // It holds the pins: if it were measured, each new pin would change the registries again.
    external: ['*/trust-root-specs.ts'],
    packages: 'external',
    platform: 'node',
    format: 'esm',
    bundle: true,
    splitting: true,
    metafile: true,
    write: false,
    outdir: 'dist',
  });
  // An import with attributes has a key such as `app/data/x.json with { type: 'json' }`. Cut and
  // made relative to `app`, it becomes `data/x.json`, the form that `filesIn` gives, too.
  const imported = Object.keys(metafile.inputs).map((input) =>
    relative('app', input.replace(/ with \{.*/, '')),
  );
  // A data file may be both imported and listed; the Set keeps it once. The fixed order keeps the
  // generated pins the same as long as no file changes.
  return [
    ...new Set([...imported, ...filesIn('data/control/', (name) => MEASURED_DATA.includes(name))]),
  ].sort();
}
