import { join } from 'node:path';
import { build, type Plugin } from 'esbuild';
import { tempFolder } from './temp-folder.ts';

/** Nobody reads what such a program says, and the dictionary is most of what its start costs. */
const withoutTexts: Plugin = {
  name: 'without-texts',
  setup({ onLoad }) {
    onLoad({ filter: /shared\/strings\/areas\.ts$/ }, () => ({ contents: 'export const STRINGS = {};' }));
  },
};

/** Makes a part of the workspace a program of its own, which a test can kill at any moment. Gives its path. */
export async function buildChild(...source: string[]): Promise<string> {
  const outfile = join(tempFolder(), 'child.mjs');
  await build({
    entryPoints: [join(...source)],
    outfile,
    bundle: true,
    platform: 'node',
    format: 'esm',
    plugins: [withoutTexts],
  });
  return outfile;
}
