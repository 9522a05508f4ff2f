// Which layer of app/src may import which, and no circles. The order is the one told in ARCHITECTURE.md.
import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path/posix';
import { parseSync } from 'oxc-parser';

const root = 'app/src';
const belowCore = ['shared', 'control-core', 'control-adapters', 'brain'];
const belowRooms = ['shared', 'renderer/base', 'renderer/state'];
/** The first pattern that fits names a file's layer. Every other folder of the window is a room. */
const layers = [
  ['shared', /^shared\//, []],
  ['control-core', /^control-core\//, ['shared']],
  ['control-adapters', /^control-adapters\//, ['shared', 'control-core']],
  ['brain', /^brain\//, ['shared', 'control-core']],
  ['main/core', /^main\/core\//, belowCore],
  ['main/shell', /^main\/shell\//, ['shared', 'main/core']],
  ['main/services', /^main\/services\//, [...belowCore, 'main/core']],
  ['main/wiring', /^main\/wiring\//, [...belowCore, 'main/core', 'main/shell', 'main/services']],
  ['main', /^main\//, [...belowCore, 'main/core', 'main/shell', 'main/services', 'main/wiring']],
  ['cli', /^cli\//, [...belowCore, 'main/core', 'main/services']],
  ['renderer/bridge', /^renderer\/bridge\//, ['shared']],
  ['renderer/base', /^renderer\/base\//, ['shared']],
  ['renderer/state', /^renderer\/state\//, ['shared', 'renderer/base']],
  ['a room', /^renderer\/[^/]+\//, belowRooms],
  ['renderer', /^renderer\//, [...belowRooms, 'a room']],
].map(([name, pattern, mayUse]) => ({ name, pattern, mayUse }));

/**
 * Order matters, because patterns overlap: `main/core/x.ts` fits `main` as well, and
 * `renderer/x/y.ts` fits both `a room` and `renderer`. A file that fits none gives undefined,
 * which is reported below.
 */
const layerOf = (file) => layers.find(({ pattern }) => pattern.test(file));
/** An area's `contract/` holds only its shapes, and is open to every other. */
const areaOf = (file) => /^main\/services\/([^/]+)\/(?!contract\/)/.exec(file)?.[1];
/**
 * Also asked about import targets, which may lie outside `app/src`: `../../test/x.ts` imported
 * from `main/a.ts` becomes `../test/x.ts`.
 */
const isForTests = (file) =>
  /(^|\/)testing\/|(^|[/-])fixture\.ts$|\.test\.ts$|^\.\.\/(test|bench)\//.test(file);

function importsOf(file) {
  const text = readFileSync(join(root, file), 'utf8');
  const { module } = parseSync(file, text);
  // `import './x.ts'` has no entries but runs the file. Since `every` is true for an empty list,
  // the length has to be checked as well.
  const onlyTypes = (entries) => entries.length > 0 && entries.every((entry) => entry.isType);
  const imports = module.staticImports.map(({ moduleRequest, entries }) => ({
    from: moduleRequest.value,
    typeOnly: onlyTypes(entries),
  }));
  // Only entries that name another module count, as in `export { a } from './x.ts'`; a file's own
  // exports import nothing.
  const exports = module.staticExports
    .flatMap(({ entries }) => entries.filter((entry) => entry.moduleRequest))
    .map((entry) => ({ from: entry.moduleRequest.value, typeOnly: entry.isType }));
  // The parser gives only the position of the argument here, so the path is cut from the source
  // without its two quotes.
  const late = module.dynamicImports.map(({ moduleRequest: { start, end } }) => ({
    from: text.slice(start + 1, end - 1),
    typeOnly: false,
  }));
  // Shipped data and style sheets import nothing, and belong to everybody.
  return [...imports, ...exports, ...late]
    .filter(({ from }) => from.startsWith('.') && from.endsWith('.ts'))
    .map(({ from, typeOnly }) => ({ target: join(dirname(file), from), typeOnly }));
}

const files = readdirSync(root, { recursive: true }).filter(
  (file) => file.endsWith('.ts') && !isForTests(file),
);
/**
 * An empty listing counts as a problem, so that a run from the wrong folder can't pass.
 */
const problems = files.length === 0 ? ['No files seen'] : [];
const uses = new Map(files.map((file) => [file, importsOf(file)]));
/** "a b" to a file of area a that runs code of area b. */
const areaUses = new Map();
for (const [file, imports] of uses) {
  const from = layerOf(file);
  if (!from) problems.push(`${file}: belongs to no known layer`);
  // Each import gives at most one problem. Types must keep to the layers as well, but don't count
  // between areas, as they run no code. Imports within one layer are free.
  for (const { target, typeOnly } of imports) {
    const to = layerOf(target);
    if (isForTests(target)) problems.push(`${file}: only tests may import ${target}`);
    else if (from && from !== to && !from.mayUse.includes(to?.name))
      problems.push(`${file}: ${from.name} may not import ${target}`);
    else if (!typeOnly && areaOf(file) && areaOf(target))
      areaUses.set(`${areaOf(file)} ${areaOf(target)}`, file);
  }
}
for (const [pair, file] of areaUses) {
  const [one, other] = pair.split(' ');
  // A pair that imports both ways is stored as "a b" and "b a"; comparing the names reports it
  // once. Imports within one area, "a a", drop out here, too.
  const back = one < other && areaUses.get(`${other} ${one}`);
  if (back)
    problems.push(`${one} and ${other} import each other (${file}, ${back}): give the lower one a port`);
}

const done = new Set();
/**
 * Walks the imports depth first, with `path` as the chain that led here. With the path a, b, c, a
 * return to b reports `b → c → b`, leaving out a, which only leads to the circle.
 */
function findCircle(file, path) {
  if (path.includes(file)) {
    problems.push(`Circle: ${[...path.slice(path.indexOf(file)), file].join(' → ')}`);
    return;
  }
  // A file is done once everything below it has been walked. Without this, files with many
  // importers would be walked again for each, and their circles reported again.
  if (done.has(file)) return;
  // The Set keeps a file that is both imported and re-exported from giving the same circle twice.
  // Targets that weren't listed, such as those for tests, have no entry in `uses` and end the
  // walk.
  for (const next of new Set(uses.get(file)?.map(({ target }) => target))) findCircle(next, [...path, file]);
  done.add(file);
}
for (const file of files) findCircle(file, []);

// Without problems the joined text is empty, hence falsy, and the count is printed instead.
console.log(problems.join('\n') || `${files.length} files keep the layers`);
process.exitCode = problems.length > 0 ? 1 : 0;
