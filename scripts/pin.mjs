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

/** One line of the module of pins for each file that is written by hand. */
const measure = async () => ({
  written: WRITTEN_FILES.map((file) => pinLine(file, read(file))),
  closure: (await codeClosure()).map((file) => `  '${file}': '${sha256(read(file))}',`),
});

/** Relative path to text, for the five registries and the module of pins. */
async function generate({ written, closure }) {
  const pinsWith = (textOf) =>
    pinsModule([...written, ...REGISTRIES.map((file) => pinLine(file, textOf(file)))], closure);
  // The projection reads no pin of a registry, so any will do until they exist.
  const registries = (await loadCore(pinsWith(() => '{}'))).registryFiles();
  return { ...registries, [PINS_MODULE]: pinsWith((file) => registries[file]) };
}

const differingIn = (generated) =>
  Object.keys(generated).filter((file) => textOnDisk(file) !== generated[file]);

/** Names the files that somebody changed; if there are none, the generated ones that differ. */
async function check() {
  const measured = await measure();
  const pinned = textOnDisk(PINS_MODULE);
  const changed = [...measured.written, ...measured.closure]
    .filter((line) => !pinned.includes(line))
    .map((line) => line.split("'")[1]);
  const stale = new Set(changed.length > 0 ? changed : differingIn(await generate(measured)));
  for (const file of stale) console.error(`app/${file} does not match its pin: run npm run pin`);
  if (stale.size > 0) process.exitCode = 1;
}

function assertJson(file) {
  try {
    JSON.parse(textOnDisk(file));
  } catch (cause) {
    throw new Error(`app/${file} is no JSON.`, { cause });
  }
}

async function pin() {
  WRITTEN_FILES.forEach(assertJson);
  const generated = await generate(await measure());
  const differing = differingIn(generated);
  for (const file of differing) writeFileSync(`app/${file}`, generated[file]);
  (await loadCore(generated[PINS_MODULE])).proveAdmission();
  console.log(differing.length > 0 ? `Pinned: ${differing.length} files written` : 'The pins are up to date');
}

try {
  await (process.argv.includes('--check') ? check() : pin());
} catch (error) {
  const { stack: _stack, message, cause, ...details } = error;
  console.error(
    `The control files can't be pinned: ${message}`,
    JSON.stringify(details),
    cause?.message ?? '',
  );
  process.exitCode = 1;
}
