// Bundles the main process and the window's page into dist/.
import { cpSync, mkdirSync, rmSync } from 'node:fs';
import { pathToFileURL } from 'node:url';

export async function build() {
  const { build: bundle } = await import('esbuild');
  const common = { bundle: true, logLevel: 'warning', sourcemap: 'linked', legalComments: 'none' };
  rmSync('dist', { recursive: true, force: true });
  mkdirSync('dist/renderer', { recursive: true });
  cpSync('app/src/renderer/index.html', 'dist/renderer/index.html');
  cpSync('app/src/renderer/look', 'dist/renderer/look', { recursive: true });
  await Promise.all([
    bundle({
      ...common,
      entryPoints: { main: 'app/src/main/main.ts' },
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
  ]);
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) await build();
