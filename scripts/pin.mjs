// npm run pin: measures the control files, writes the five generated registries, and pins all of them.
// With --check it does the same in memory and names what is stale.
import { createHash } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { pathToFileURL } from 'node:url';
import { build } from 'esbuild';
import { codeClosure } from './code-closure.mjs';

const PINS_MODULE = 'src/control-core/trust/pins.generated.ts';
const REGISTRIES = ['check-semantics', 'check-bindings', 'checks', 'guards', 'rules'].map(
  (name) => `data/control/${name}.json`,
);
const WRITTEN_FILES = [
  'data/brain/core.json',
  'data/control/semantic-block.json',
  ...readdirSync('app/data/control/schemas')
    .filter((name) => name.endsWith('.schema.json'))
    .sort()
    .map((name) => `data/control/schemas/${name}`),
];

const read = (file) => readFileSync(`app/${file}`);
const textOnDisk = (file) => (existsSync(`app/${file}`) ? read(file).toString() : '');
const sha256 = (content) => createHash('sha256').update(content).digest('hex');
const pinLine = (file, content) => `  '${file}': [${Buffer.byteLength(content)}, '${sha256(content)}'],`;

const pinsModule = (
  pinLines,
  closureLines,
) => `// Written by \`npm run pin\`, never by hand. After a merge conflict take either side and pin again.

/** The length and SHA-256 of each pinned file. */
export const FILE_PINS: Readonly<Record<string, readonly [number, string]>> = {
${pinLines.join('\n')}
};

/** The measured code and data, each file with its SHA-256. */
export const CODE_CLOSURE: Readonly<Record<string, string>> = {
${closureLines.join('\n')}
};
`;

/** A fresh instance of the control core that stands on these pins, whatever the module on disk says. */
async function loadCore(pins) {
  const givenPins = {
    name: 'given-pins',
    setup(bundler) {
      bundler.onResolve({ filter: /pins\.generated\.ts$/ }, ({ path }) => ({ path, namespace: 'pins' }));
      bundler.onLoad({ filter: /./, namespace: 'pins' }, () => ({ contents: pins, loader: 'ts' }));
    },
  };
  const { outputFiles } = await build({
    entryPoints: ['app/src/cli/control-registries.ts'],
    // So that it finds the application folder and the packages as it does when run from source.
    define: {
      'import.meta.url': JSON.stringify(
        pathToFileURL('app/src/control-core/trust/application-folder.ts').href,
      ),
    },
    plugins: [givenPins],
    footer: { js: '//# sourceURL=control-core' },
    platform: 'node',
    format: 'esm',
    bundle: true,
    write: false,
  });
  return import(`data:text/javascript;base64,${Buffer.from(outputFiles[0].contents).toString('base64')}`);
}

/** Relative path to text, for the five registries and the module of pins. */
async function generate() {
  const written = WRITTEN_FILES.map((file) => pinLine(file, read(file)));
  const closure = (await codeClosure()).map((file) => `  '${file}': '${sha256(read(file))}',`);
  const pinsWith = (textOf) =>
    pinsModule([...written, ...REGISTRIES.map((file) => pinLine(file, textOf(file)))], closure);
  // The projection reads no pin of a registry, so any will do until they exist.
  const registries = (await loadCore(pinsWith(() => '{}'))).registryFiles();
  return { ...registries, [PINS_MODULE]: pinsWith((file) => registries[file]) };
}

/** The files that somebody changed; if there are none, the generated ones that differ. */
function staleFiles(generated, differing) {
  const pinned = textOnDisk(PINS_MODULE);
  const changed = generated[PINS_MODULE]
    .split('\n')
    .filter((line) => line.startsWith("  '") && !pinned.includes(line))
    .map((line) => line.split("'")[1])
    .filter((file) => !REGISTRIES.includes(file));
  return changed.length > 0 ? [...new Set(changed)] : differing;
}

async function pin(checkOnly) {
  const generated = await generate();
  const differing = Object.keys(generated).filter((file) => textOnDisk(file) !== generated[file]);
  if (checkOnly) {
    for (const file of staleFiles(generated, differing))
      console.error(`app/${file} does not match its pin: run npm run pin`);
    return differing.length === 0;
  }
  for (const file of differing) writeFileSync(`app/${file}`, generated[file]);
  (await loadCore(generated[PINS_MODULE])).proveAdmission();
  console.log(differing.length > 0 ? `Pinned: ${differing.length} files written` : 'The pins are up to date');
  return true;
}

try {
  process.exitCode = (await pin(process.argv.includes('--check'))) ? 0 : 1;
} catch (error) {
  const { stack: _stack, message, cause, ...details } = error;
  console.error(
    `The control files can't be pinned: ${message}`,
    JSON.stringify(details),
    cause?.message ?? '',
  );
  process.exitCode = 1;
}
