// Bundles the main process and the window's page into dist/.
import { createHash } from 'node:crypto';
import {
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { relative, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { dictionary, onePartAtStart, RENDERER, styleSheets, writeDictionary } from './build-plugins.mjs';
import { needWriting } from './need-writing.mjs';

/** The scripts that put the bridge into the page: two for Chromium, one for the other shell. */
function bridgeScripts(common, bundle) {
  const browser = {
    ...common,
    sourcemap: false,
    minify: true,
    outdir: 'dist/bridge',
    platform: 'browser',
    target: 'chrome130',
  };
  return [
    bundle({
      ...browser,
      entryPoints: {
        isolated: 'app/src/renderer/bridge/isolated.ts',
        page: 'app/src/renderer/bridge/page.ts',
      },
      format: 'iife',
    }),
    bundle({
      ...browser,
      entryPoints: { preload: 'app/src/renderer/bridge/preload.ts' },
      outExtension: { '.js': '.cjs' },
      format: 'cjs',
      external: ['electron'],
    }),
  ];
}

/** The program's name until all else is there, too: a build that was cut off has no program, and is made anew. */
const UNFINISHED = 'main-unfinished';

/** What a build is made from. */
const SOURCES = ['app/src', 'app/data', 'app/assets', 'scripts'];
/** The build writes it, so it is none of them. */
const PASSPORT = 'app/data/build-info.json';

const HOUSE_PHOTOS = 'app/assets/arch3d';

/** The page names the files that it starts with, so that the browser asks for them together with its script. */
function writePage({ outputs }) {
  const links = outputs['dist/renderer/page.js'].imports
    .filter(({ kind }) => kind === 'import-statement')
    .map(({ path }) => `<link rel="modulepreload" href="${relative('dist/renderer', path)}">\n`);
  links.push('<link rel="modulepreload" href="strings.json" as="json">\n');
  const html = readFileSync(`${RENDERER}/index.html`, 'utf8');
  writeFileSync('dist/renderer/index.html', html.replace('<script ', `${links.join('')}<script `));
}

const changedAt = (path) => statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? 0;
/** The folder and all that is in it. */
const pathsIn = (folder) => [
  folder,
  ...readdirSync(folder, { withFileTypes: true }).flatMap((entry) => {
    const path = `${folder}/${entry.name}`;
    return entry.isDirectory() ? pathsIn(path) : path;
  }),
];
const sourcePaths = () => SOURCES.flatMap(pathsIn).filter((path) => path !== PASSPORT);

export const isBuilt = () => Math.max(...sourcePaths().map(changedAt)) <= changedAt('dist/main.mjs');

export async function buildIfChanged() {
  // A test that runs `npm start` would take the build from under the tests beside it.
  if (process.env.VITEST_WORKER_ID) return;
  if (!isBuilt()) await build();
}

/** When this build was made, and a fingerprint of its sources. */
function writePassport() {
  const digest = createHash('sha256');
  for (const file of sourcePaths().sort())
    if (statSync(file).isFile()) digest.update(file).update(readFileSync(file));
  const passport = { builtAt: new Date().toISOString(), hash: digest.digest('hex').slice(0, 12) };
  writeFileSync(PASSPORT, JSON.stringify(passport));
}

/** The built workspace admits its rules from this copy: the shipped data and the measured sources. */
async function copyApplicationFolder() {
  const { codeClosure } = await import('./code-closure.mjs');
  cpSync('app/data', 'dist/app/data', { recursive: true });
  for (const file of await codeClosure()) cpSync(`app/${file}`, `dist/app/${file}`);
}

/** The font files that the look names, with their licences. A file's name begins with that of its package. */
function copyFonts() {
  const sheet = readFileSync(`${RENDERER}/look/fonts.css`, 'utf8');
  for (const font of ['inter', 'noto-sans-armenian']) {
    const from = `node_modules/@fontsource-variable/${font}`;
    cpSync(`${from}/LICENSE`, `dist/renderer/fonts/${font}-LICENSE`);
    for (const [file] of sheet.matchAll(new RegExp(`${font}-[a-z-]+[.]woff2`, 'g')))
      cpSync(`${from}/files/${file}`, `dist/renderer/fonts/${file}`);
  }
}

/** The films of the intro cards and the slides, and photos of a house's materials. The page does without any that are missing. */
function copyAssets() {
  for (const name of ['intro', 'onboarding', 'arch3d'])
    if (existsSync(`app/assets/${name}`))
      cpSync(`app/assets/${name}`, `dist/renderer/assets/${name}`, { recursive: true });
}

export async function build() {
  needWriting('.', 'dist', 'app/data');
  const { build: bundle, stop, transform } = await import('esbuild');
  const maps = { sourcemap: 'linked', sourcesContent: false };
  const common = { bundle: true, logLevel: 'warning', legalComments: 'none', charset: 'utf8', ...maps };
  const forNode = {
    ...common,
    outdir: 'dist',
    outExtension: { '.js': '.mjs' },
    platform: 'node',
    target: 'node20',
    format: 'esm',
    packages: 'external',
    plugins: [dictionary.node],
  };
  writePassport();
  rmSync('dist', { recursive: true, force: true });
  mkdirSync('dist/renderer', { recursive: true });
  cpSync('app/src/renderer/look', 'dist/renderer/look', { recursive: true });
  copyFonts();
  copyAssets();
  await Promise.all([
    // What comes by import() is read only then. The parts lie beside the entry: modules find the program's folder by their own.
    bundle({
      ...forNode,
      entryPoints: { [UNFINISHED]: 'app/src/main/entry.ts' },
      splitting: true,
      chunkNames: 'part-[name]-[hash]',
    }),
    bundle({
      ...forNode,
      entryPoints: {
        'publish-update': 'app/src/cli/publish-update.ts',
        'control-shadow': 'app/src/cli/control-shadow-fixture.ts',
        'doc-extract-worker': 'app/src/main/services/files/documents/doc-extract-worker.ts',
        'asr-engine': 'app/src/main/services/voice/asr-engine.ts',
        'command-worker': 'app/src/main/services/commands/worker/sandbox-command-worker.ts',
      },
    }),
    bundle({
      ...common,
      // Beside the page stand the two modules that tests look into: they get the page's own instances.
      entryPoints: {
        page: `${RENDERER}/main.ts`,
        calls: `${RENDERER}/state/calls/index.ts`,
        styles: `${RENDERER}/base/styles.ts`,
      },
      outdir: 'dist/renderer',
      platform: 'browser',
      target: 'chrome130',
      format: 'esm',
      minify: true,
      splitting: true,
      chunkNames: 'parts/[name]-[hash]',
      define: {
        ARCH3D_PHOTO_SETS: JSON.stringify(
          existsSync(HOUSE_PHOTOS) ? readdirSync(HOUSE_PHOTOS).join('/') : '',
        ),
      },
      plugins: [dictionary.page, styleSheets(transform), onePartAtStart(resolve(RENDERER, 'main.ts'))],
      metafile: true,
    }).then(({ metafile }) => writePage(metafile)),
    // A worklet is a file of its own, and shares no part with the page.
    bundle({
      ...common,
      entryPoints: [`${RENDERER}/voice/capture-worklet.ts`, `${RENDERER}/video/monitor/scrub-worklet.ts`],
      entryNames: '[name]',
      outdir: 'dist/renderer',
      target: 'chrome130',
    }),
    ...bridgeScripts(common, bundle),
    writeDictionary(bundle),
    copyApplicationFolder(),
  ]);
  renameSync(`dist/${UNFINISHED}.mjs`, 'dist/main.mjs');
  // Else the builder would stay for as long as the workspace is open.
  await stop();
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) await build();
