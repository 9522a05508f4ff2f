// What the build changes in the modules on their way into a bundle.
import { readFileSync, writeFileSync } from 'node:fs';
import { relative, resolve } from 'node:path';

export const RENDERER = 'app/src/renderer';

/** An imported style sheet travels with its room's code, so a room that loads late is never seen without it. */
export const styleSheets = (transform) => ({
  name: 'style-sheets',
  setup(build) {
    build.onLoad({ filter: /\.css$/ }, async ({ path }) => {
      const name = relative(RENDERER, path).replace(/.*node_modules\//, '');
      const options = { loader: 'css', sourcefile: name, minifyWhitespace: true, logLevel: 'warning' };
      const { code } = await transform(readFileSync(path, 'utf8'), options);
      const call = `addStyle(${JSON.stringify(name)}, ${JSON.stringify(code)});`;
      return {
        contents: `import { addStyle } from './base/styles.ts'; ${call}`,
        resolveDir: RENDERER,
        loader: 'js',
      };
    });
  },
});

/**
 * The bundler makes one part for every set of entries that share a module, and the page would start by asking for
 * dozens of them. So each later entry first imports the page, which has run by then: all that the page starts with
 * is shared by all, and becomes one part.
 */
export const onePartAtStart = (page) => ({
  name: 'one-part-at-start',
  setup(build) {
    build.onResolve({ filter: /\.ts$/ }, ({ kind, path, resolveDir }) => {
      const file = resolve(resolveDir, path);
      const isLater = kind === 'dynamic-import' || (kind === 'entry-point' && file !== page);
      return isLater ? { path: relative('.', file), namespace: 'later' } : undefined;
    });
    build.onLoad({ filter: /./, namespace: 'later' }, ({ path }) => ({
      contents: `import ${JSON.stringify(page)}; export * from ${JSON.stringify(resolve(path))};`,
      resolveDir: '.',
    }));
  },
});

/**
 * The dictionary is most of what a start reads, and as JSON it is read several times faster than as code. A page that
 * has told its language gets the file of that language in the place of the whole.
 */
export async function writeDictionary(bundle) {
  const entryPoints = ['app/src/shared/strings-dict.ts'];
  const { outputFiles } = await bundle({ entryPoints, bundle: true, format: 'cjs', write: false });
  const module = {};
  new Function('module', outputFiles[0].text)(module);
  const { STRINGS: strings, inOneLanguage } = module.exports;
  const write = (name, content) => writeFileSync(`dist/renderer/${name}.json`, JSON.stringify(content));
  write('strings', { strings });
  for (const lang of ['ru', 'en', 'hy'])
    write(`strings-${lang}`, { lang, strings: inOneLanguage(strings, lang) });
}

const areasFrom = (contents) => ({
  name: 'dictionary',
  setup(build) {
    build.onLoad({ filter: /shared\/strings\/areas\.ts$/ }, () => ({ contents }));
    build.onResolve({ filter: /\/strings\.json$/ }, () => ({ external: true }));
  },
});

/** How the page's parts, and the programs beside the page's folder, read that file. */
export const dictionary = {
  page: areasFrom(`import dictionary from '../strings.json' with { type: 'json' };
    export const STRINGS = Object.freeze(Object.setPrototypeOf(dictionary.strings, null));
    export const ONLY_LANG = dictionary.lang;`),
  node: areasFrom(`import { createRequire } from 'node:module';
    const { strings } = createRequire(import.meta.url)('./renderer/strings.json');
    export const STRINGS = Object.freeze(Object.setPrototypeOf(strings, null));`),
};
