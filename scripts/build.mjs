// Bundles the main process and the window's page into dist/.
import { cpSync, mkdirSync, rmSync } from 'node:fs';
import { pathToFileURL } from 'node:url';
import { needWriting } from './need-writing.mjs';

/** The scripts that put the bridge into the page: two for Chromium, one for the other shell. */
function bridgeScripts(common, bundle) {
  const browser = {
    ...common,
    sourcemap: false,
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

export async function build() {
  needWriting('.', 'dist');
  const { build: bundle, stop } = await import('esbuild');
  const common = { bundle: true, logLevel: 'warning', sourcemap: 'linked', legalComments: 'none' };
  rmSync('dist', { recursive: true, force: true });
  mkdirSync('dist/renderer', { recursive: true });
  cpSync('app/src/renderer/index.html', 'dist/renderer/index.html');
  cpSync('app/src/renderer/look', 'dist/renderer/look', { recursive: true });
  await Promise.all([
    bundle({
      ...common,
      entryPoints: { main: 'app/src/main/main.ts', 'publish-update': 'app/src/cli/publish-update.ts' },
      outdir: 'dist',
      outExtension: { '.js': '.mjs' },
      platform: 'node',
      target: 'node20',
      format: 'esm',
      packages: 'external',
    }),
    bundle({
      ...common,
      entryPoints: { page: 'app/src/renderer/main.ts' },
      outdir: 'dist/renderer',
      platform: 'browser',
      target: 'chrome130',
      format: 'iife',
    }),
    ...bridgeScripts(common, bundle),
  ]);
  // Else the builder would stay for as long as the workspace is open.
  await stop();
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) await build();
