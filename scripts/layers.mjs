// Which room of app/src may import which, and no cycles. The order is the one told in ARCHITECTURE.md.
import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path/posix';
import { parseSync } from 'oxc-parser';

const root = 'app/src';
const windowRooms = [
  'windows',
  'send',
  'turns',
  'feed',
  'plans',
  'composer',
  'chats',
  'frame',
  'limits',
  'selection',
];
const mayUse = {
  shared: [],
  'control-core': ['shared'],
  'control-adapters': ['shared', 'control-core'],
  brain: ['shared'],
  'renderer/bridge': ['shared'],
  'renderer/base': ['shared'],
  'renderer/state': ['shared', 'renderer/base'],
  ...Object.fromEntries(
    windowRooms.map((room) => [
      `renderer/${room}`,
      ['shared', 'renderer/base', 'renderer/state', ...windowRooms.map((other) => `renderer/${other}`)],
    ]),
  ),
  renderer: ['shared', 'renderer/base', 'renderer/state', ...windowRooms.map((room) => `renderer/${room}`)],
  'main/core': ['shared'],
  'main/shell': ['shared', 'main/core'],
  'main/services': ['shared', 'control-core', 'control-adapters', 'brain', 'main/core'],
  main: ['shared', 'control-core', 'control-adapters', 'brain', 'main/core', 'main/shell', 'main/services'],
  cli: ['shared', 'control-core', 'control-adapters', 'main/core', 'main/services'],
};
const partOf = (file) => Object.keys(mayUse).find((part) => file.startsWith(`${part}/`));

function importsOf(file) {
  const { module } = parseSync(file, readFileSync(join(root, file), 'utf8'));
  const exports = module.staticExports.flatMap(({ entries }) =>
    entries.filter((entry) => entry.moduleRequest),
  );
  const onlyTypes = (entries) => entries.length > 0 && entries.every((entry) => entry.isType);
  return (
    [
      ...module.staticImports.map(({ moduleRequest, entries }) => ({
        from: moduleRequest.value,
        typeOnly: onlyTypes(entries),
      })),
      ...exports.map((entry) => ({ from: entry.moduleRequest.value, typeOnly: entry.isType })),
    ]
      // Shipped data lies outside and belongs to everybody.
      .filter(({ from }) => from.startsWith('.') && !from.endsWith('.json'))
      .map(({ from, typeOnly }) => ({ target: join(dirname(file), from), typeOnly }))
  );
}

const files = readdirSync(root, { recursive: true }).filter(
  (file) => file.endsWith('.ts') && !file.endsWith('.test.ts'),
);
const problems = files.length === 0 ? ['No files seen'] : [];
const uses = new Map();
for (const file of files) {
  const from = partOf(file);
  const imports = importsOf(file);
  if (!from) problems.push(`${file}: belongs to no known part`);
  for (const { target } of imports) {
    const to = partOf(target);
    if (from && from !== to && !mayUse[from].includes(to))
      problems.push(`${file}: ${from} may not import ${target}`);
  }
  uses.set(
    file,
    imports.filter(({ typeOnly }) => !typeOnly).map(({ target }) => target),
  );
}

const done = new Set();
function findCycle(file, path) {
  if (path.includes(file)) {
    problems.push(`Cycle: ${[...path.slice(path.indexOf(file)), file].join(' → ')}`);
    return;
  }
  if (done.has(file)) return;
  for (const next of uses.get(file) ?? []) findCycle(next, [...path, file]);
  done.add(file);
}
for (const file of files) findCycle(file, []);

console.log(problems.join('\n') || `${files.length} files keep the layers`);
process.exitCode = problems.length > 0 ? 1 : 0;
