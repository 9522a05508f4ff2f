// Three real projects that nobody here wrote, and what a day's work on each is about.
import { execFileSync } from 'node:child_process';
import { cpSync, existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { isThere } from '../needed-program.ts';

/**
 * Resolved against the working directory when the module loads, so the tests have to be started
 * from the root of the repository.
 */
const SOURCES = resolve('app/test/day/sources/node_modules');
const PYTEST = '/usr/lib/python3/dist-packages/pytest';

export type Tongue = 'en' | 'ru';
/**
 * Both tongues are required, so a text that lacks one of them doesn't compile.
 */
export type Said = Readonly<Record<Tongue, string>>;

/**
 * `from` and `to` are literal text, not patterns, and may span lines. `from` has to match the file
 * down to its indentation and line breaks.
 */
export interface Change {
  readonly file: string;
  readonly from: string;
  readonly to: string;
}

/**
 * All that differs between the projects is data here, so that the same job can be done on any of
 * them. The texts quote the installed sources literally, so another release of a source may need
 * new ones.
 */
export interface Project {
  /** Its folder among the installed sources. */
  readonly source: string;
  /**
   * Becomes the `.gitignore`. `node_modules` in this list has a second effect: `unpack` then
   * copies the installed modules into the project, which is why the Python project leaves it out.
   */
  readonly ignored: readonly string[];
  /** How its tests are run: as a plain command, and as the line that an agent types into a shell. */
  readonly tests: { readonly argv: readonly string[]; readonly line: string };
  /**
   * The answer says what was read and what wasn't, so it has to change along with `files`.
   */
  readonly explain: { readonly files: readonly string[]; readonly answer: Said };
  /** Planted by turning `to` into `from`. `clue` is what one would search for after seeing the failure. */
  readonly bug: Change & { readonly clue: string; readonly cause: Said };
  readonly feature: {
    readonly name: string;
    readonly does: Said;
    /**
     * One file may occur twice. `isAbsolute` needs two edits of `index.js`: one for the function
     * and one for the list of exports.
     */
    readonly changes: readonly Change[];
    /** Where it goes when the file that comes to mind first is too long already. */
    readonly apart?: { readonly file: string; readonly content: string };
    /**
     * `like` is an existing test of the same project, and `content` is the whole text of the new
     * file.
     */
    readonly test: { readonly file: string; readonly like: string; readonly content: string };
  };
  /**
   * The files name both the definition and its uses. A file left out would still hold the old
   * name.
   */
  readonly rename: { readonly from: string; readonly to: string; readonly files: readonly string[] };
  readonly readme: { readonly file: string; readonly before: string };
  readonly chores: { readonly install: string; readonly needless: string };
  /** The ending of its files of code. */
  readonly code: string;
  /** A change that one line makes in every file of these folders that holds the text. */
  readonly sweep: {
    /**
     * `sweptFiles` looks for this as plain text, while `line` holds it as a pattern for `sed`.
     * That's why the dot of `Google Inc.` is escaped there and not here.
     */
    readonly from: string;
    readonly to: string;
    /**
     * Read one level deep by `sweptFiles`, so a nested folder needs an entry of its own, as
     * `src/__fixtures__` has beside `src`.
     */
    readonly folders: readonly string[];
    /**
     * Written by hand and not derived from the fields above, so a change of the text or the
     * folders has to be made in both places.
     */
    readonly line: string;
  };
  /** Builds the project and uses the result. */
  readonly build: { readonly line: string; readonly prints: string };
  /** A test that takes longer than any other command may. */
  readonly slowTest?: { readonly file: string; readonly content: string; readonly line: string };
}

const javascript: Project = {
  source: 'fast-uri',
  ignored: ['node_modules', 'coverage', 'dist', '.env'],
  tests: { argv: ['npm', 'run', 'test:unit'], line: 'npm run test:unit 2>&1 | tail -n 30' },
  explain: {
    files: ['package.json', 'index.js', 'lib/schemes.js'],
    answer: {
      en: 'It is a URI toolbox after RFC 3986, with no dependencies. `parse` splits a string with one regular expression, then a handler from `lib/schemes.js` checks and normalizes what belongs to the scheme (http, ws, urn). `serialize` builds the string again, and `resolve`, `normalize` and `equal` are built on these two. I read the entry point and the schemes; I changed nothing and did not run the tests.',
      ru: 'Это библиотека для работы с URI по RFC 3986, без зависимостей. `parse` разбирает строку одним регулярным выражением, затем обработчик из `lib/schemes.js` проверяет и нормализует то, что относится к схеме (http, ws, urn). `serialize` собирает строку обратно, а `resolve`, `normalize` и `equal` построены на этих двух. Я прочитал точку входа и схемы, ничего не менял и тесты не запускал.',
    },
  },
  bug: {
    file: 'lib/schemes.js',
    from: 'component.port === (secure ? 433 : 80)',
    to: 'component.port === (secure ? 443 : 80)',
    clue: 'component.port ===',
    cause: {
      en: 'the default port of https was written as 433 instead of 443',
      ru: 'порт https по умолчанию был записан как 433 вместо 443',
    },
  },
  feature: {
    name: 'isAbsolute',
    does: { en: 'tells whether a URI has a scheme', ru: 'говорит, есть ли у URI схема' },
    changes: [
      {
        file: 'index.js',
        from: 'const fastUri = {\n',
        to: '/**\n * @param {string} uri\n * @returns {boolean}\n */\nfunction isAbsolute (uri) {\n  return parse(uri).scheme !== undefined\n}\n\nconst fastUri = {\n',
      },
      { file: 'index.js', from: '  serialize,\n  parse\n}', to: '  serialize,\n  parse,\n  isAbsolute\n}' },
    ],
    test: {
      file: 'test/is-absolute.test.js',
      like: 'test/equal.test.js',
      content:
        "'use strict'\n\nconst test = require('tape')\nconst { isAbsolute } = require('..')\n\ntest('isAbsolute', (t) => {\n  t.equal(isAbsolute('https://example.com/a'), true)\n  t.equal(isAbsolute('../a?b'), false)\n  t.end()\n})\n",
    },
  },
  rename: { from: 'recomposeAuthority', to: 'joinAuthority', files: ['lib/utils.js', 'index.js'] },
  readme: { file: 'README.md', before: '## License' },
  chores: { install: 'npm install --save-dev c8', needless: 'benchmark/equal.mjs' },
  code: 'js',
  sweep: {
    ...{ from: 'fastURI', to: 'uris', folders: ['test'] },
    line: "grep -rlw fastURI test | xargs sed -i 's/\\bfastURI\\b/uris/g'",
  },
  build: {
    line: "npx esbuild index.js --bundle --platform=node --outfile=dist/uri.js 2>&1 | tail -3 && node -p \"require('./dist/uri.js').resolve('http://a.b/c/d', '../e')\"",
    prints: 'http://a.b/e',
  },
  slowTest: {
    file: 'test/patience.test.js',
    content:
      "'use strict'\n\nrequire('tape')('patience', (t) => setTimeout(() => (t.pass(), t.end()), 130_000))\n",
    line: 'timeout 300 npx tape test/patience.test.js 2>&1 | tail -n 6',
  },
};

/**
 * Goes into two places: into `src/parse.ts`, where `parse` is at hand, and into `src/valid.ts`,
 * which puts an import in front. It therefore must not bring an import itself. Any error that
 * `parse` throws counts as an invalid selector.
 */
const IS_VALID =
  '/** Checks whether a selector can be parsed. */\nexport function isValid(selector: string): boolean {\n    try {\n        parse(selector);\n        return true;\n    } catch {\n        return false;\n    }\n}\n';

/**
 * The tests run in a single worker without isolation, in both forms of the command. The build
 * prints 3 because `parse` returns one list for each part between commas, and the first list for
 * `a > b` holds `a`, the child combinator and `b`. The new test imports from `src/index.ts`, so it
 * passes only once `isValid` is exported there.
 */
const typescript: Project = {
  source: 'css-what',
  ignored: ['node_modules', 'dist', 'coverage', '.env'],
  tests: {
    argv: ['npx', 'vitest', 'run', '--pool=threads', '--no-isolate', '--maxWorkers=1'],
    line: 'npm run test:vi -- --pool=threads --no-isolate --maxWorkers=1 2>&1 | tail -30',
  },
  explain: {
    files: ['package.json', 'src/index.ts', 'src/parse.ts'],
    answer: {
      en: 'This is a CSS selector parser.\n\n- `src/parse.ts` walks the selector character by character and returns a list of tokens for each comma-separated part.\n- `src/stringify.ts` turns tokens back into text.\n- `src/types.ts` defines the token types.\n\nA malformed selector fails with an error. Nothing was changed.',
      ru: 'Это парсер CSS-селекторов.\n\n- `src/parse.ts` идёт по селектору символ за символом и возвращает список токенов для каждой части между запятыми.\n- `src/stringify.ts` превращает токены обратно в текст.\n- `src/types.ts` описывает типы токенов.\n\nНа неверном селекторе разбор падает с ошибкой. Файлы я не менял.',
    },
  },
  bug: {
    file: 'src/stringify.ts',
    from: 'case AttributeAction.End: {\n            return "^";',
    to: 'case AttributeAction.End: {\n            return "$";',
    clue: 'AttributeAction.End',
    cause: {
      en: 'the "ends with" operator was printed with the sign of "starts with"',
      ru: 'оператор «заканчивается на» печатался знаком оператора «начинается с»',
    },
  },
  feature: {
    name: 'isValid',
    does: { en: 'tells whether a selector parses', ru: 'говорит, разбирается ли селектор' },
    changes: [
      {
        file: 'src/parse.ts',
        from: 'const stripQuotesFromPseudos =',
        to: `${IS_VALID}\nconst stripQuotesFromPseudos =`,
      },
      {
        file: 'src/index.ts',
        from: 'export { stringify }',
        to: 'export { isValid } from "./valid.js";\nexport { stringify }',
      },
    ],
    apart: { file: 'src/valid.ts', content: `import { parse } from "./parse.js";\n\n${IS_VALID}` },
    test: {
      file: 'src/valid.spec.ts',
      like: 'src/stringify.spec.ts',
      content:
        'import { describe, it, expect } from "vitest";\nimport { isValid } from "./index.js";\n\ndescribe("isValid", () => {\n    it("accepts a selector", () => expect(isValid("a > b")).toBe(true));\n    it("rejects an open bracket", () => expect(isValid("a[b")).toBe(false));\n});\n',
    },
  },
  rename: { from: 'isTraversal', to: 'isCombinator', files: ['src/parse.ts', 'src/index.ts'] },
  readme: { file: 'readme.md', before: '## Security contact information' },
  chores: { install: 'npm install --save-dev fast-check', needless: 'src/wpt.spec.ts' },
  code: 'ts',
  sweep: {
    ...{ from: 'AttributeAction', to: 'MatchKind', folders: ['src', 'src/__fixtures__'] },
    line: "find src -name '*.ts' -exec sed -i 's/AttributeAction/MatchKind/g' {} +",
  },
  build: {
    line: "npx esbuild src/index.ts --bundle --platform=node --outfile=dist/bundle.cjs --log-level=warning && node -p \"require('./dist/bundle.cjs').parse('a > b')[0].length\"",
    prints: '3',
  },
};

/**
 * Shared by the edit of `common.py` and the separate `chunks.py`. For `[1, 2, 3]` and a size of 2
 * the range gives 0 and 2, so the result is `[[1, 2], [3]]`, with a shorter last piece. An empty
 * list gives an empty list, and a size of 0 makes `range` raise an error.
 */
const CHUNKS =
  'def Chunks(items, size):\n    """Returns |items| as lists of at most |size| elements."""\n    return [items[at : at + size] for at in range(0, len(items), size)]\n';

/**
 * The source lies inside another package, so only that subfolder becomes the project. The renamed
 * files are given without their common folder and ending: `generator/make` becomes
 * `pylib/gyp/generator/make.py`. The two folders of the sweep match the two globs in its line, and
 * neither goes deeper. The build writes its archive to `/tmp`, outside the project.
 */
const python: Project = {
  source: 'node-gyp/gyp',
  ignored: ['__pycache__/', '*.pyc', '.pytest_cache/', '.env'],
  tests: { argv: ['python3', '-m', 'pytest', '-q'], line: 'python3 -m pytest -q 2>&1 | tail -20' },
  explain: {
    files: ['docs/README.md', 'gyp_main.py', 'pylib/gyp/__init__.py'],
    answer: {
      en: 'GYP is a meta-build system: it reads `.gyp` files and writes projects for Make, Ninja, Xcode or Visual Studio. `gyp_main.py` only starts `gyp.script_main`. That parses the options, has `input.py` load and expand the build files, and hands the targets to one generator from `pylib/gyp/generator`. I looked at the entry points only, not at the generators.',
      ru: 'GYP — это метасистема сборки: она читает файлы `.gyp` и создаёт проекты для Make, Ninja, Xcode или Visual Studio. `gyp_main.py` лишь запускает `gyp.script_main`. Тот разбирает параметры, загружает файлы сборки через `input.py` и передаёт цели одному генератору из `pylib/gyp/generator`. Я посмотрел только точки входа, генераторы не читал.',
    },
  },
  bug: {
    file: 'pylib/gyp/common.py',
    from: 'startswith("openbsd"):\n        return "netbsd"',
    to: 'startswith("openbsd"):\n        return "openbsd"',
    clue: 'startswith("openbsd")',
    cause: { en: 'OpenBSD was reported as NetBSD', ru: 'OpenBSD определялась как NetBSD' },
  },
  feature: {
    name: 'Chunks',
    does: { en: 'cuts a list into pieces of a given size', ru: 'режет список на куски заданной длины' },
    changes: [
      {
        file: 'pylib/gyp/common.py',
        from: '# Based on http://code.activestate.com/recipes/576694/.',
        to: `${CHUNKS}\n\n# Based on http://code.activestate.com/recipes/576694/.`,
      },
    ],
    apart: { file: 'pylib/gyp/chunks.py', content: CHUNKS },
    test: {
      file: 'pylib/gyp/chunks_test.py',
      like: 'pylib/gyp/common_test.py',
      content:
        '#!/usr/bin/env python3\n\n"""Unit tests for chunks.py."""\n\nimport unittest\n\nimport gyp.chunks\n\n\nclass TestChunks(unittest.TestCase):\n    def test_rest(self):\n        assert gyp.chunks.Chunks([1, 2, 3], 2) == [[1, 2], [3]]\n\n\nif __name__ == "__main__":\n    unittest.main()\n',
    },
  },
  rename: {
    from: 'UnrelativePath',
    to: 'PathFromCurrentDir',
    files: ['common', 'generator/analyzer', 'generator/android', 'generator/make'].map(
      (name) => `pylib/gyp/${name}.py`,
    ),
  },
  readme: { file: 'docs/README.md', before: 'For more information on GYP' },
  chores: { install: 'pip install pytest-cov', needless: 'gyp.bat' },
  code: 'py',
  // 26 files.
  sweep: {
    ...{ from: 'Google Inc.', to: 'Google LLC.', folders: ['.', 'pylib/gyp'] },
    line: "sed -i 's/Google Inc\\./Google LLC./' *.py pylib/gyp/*.py",
  },
  build: {
    line: 'python3 -m zipapp pylib -o /tmp/gyp.pyz -m gyp:script_main && python3 /tmp/gyp.pyz --help | head -n 1',
    prints: 'gyp.pyz [options ...]',
  },
};

export const PROJECTS = { javascript, typescript, python };
/**
 * Follows the keys above, so a project added there is a valid name at once.
 */
export type ProjectName = keyof typeof PROJECTS;

/**
 * When the sources are missing, the second call isn't made and pytest isn't looked for.
 */
export const projectsAreThere = (): boolean =>
  isThere('the sources of the day', existsSync(SOURCES)) && isThere('pytest', existsSync(PYTEST));

/**
 * The name and the mail are given with each call, so a commit works on a machine where git has no
 * identity set up. No shell is involved, so a message with spaces stays one argument. A failing
 * git throws, and otherwise its output is returned as text.
 */
export const git = (cwd: string, ...args: string[]): string =>
  execFileSync('git', ['-c', 'user.name=Person', '-c', 'user.email=person@example.com', ...args], {
    cwd,
    encoding: 'utf8',
  });

/** Makes the folder a git repository of the project, with its dependencies installed. */
export function unpack({ source, ignored }: Project, root: string): void {
  // Copies what is in the source folder, not the folder itself, so `package.json` ends up directly
  // in `root`. It also makes `root` exist, and the `cp` below relies on that: into an existing
  // folder it puts `node_modules` as a subfolder.
  cpSync(join(SOURCES, source), root, { recursive: true });
  // Node's own copy takes ten times as long for so many files.
  if (ignored.includes('node_modules')) execFileSync('cp', ['-aH', SOURCES, root]);
  // Has to come before `git add -A`, or the copied modules would be committed too. It replaces a
  // `.gitignore` that came with the source.
  writeFileSync(join(root, '.gitignore'), `${ignored.join('\n')}\n`);
  // The branch is named here because git's default depends on the settings of the machine.
  git(root, 'init', '-q', '-b', 'main');
  git(root, 'add', '-A');
  // The first commit holds the sources without the bug. `plantBug` commits nothing, so after it
  // the changed line shows up in `git diff`.
  git(root, 'commit', '-qm', 'As published');
}

/** The files that a sweep changes, by the published sources. */
export const sweptFiles = ({ source, sweep, code }: Project): string[] =>
  sweep.folders.flatMap((folder) =>
    readdirSync(join(SOURCES, source, folder), { withFileTypes: true })
      .filter((entry) => entry.isFile() && entry.name.endsWith(code))
      .map(({ name }) => join(folder, name))
      .filter((file) => readFileSync(join(SOURCES, source, file), 'utf8').includes(sweep.from)),
  );

/**
 * Works on the copy in `root`, so `unpack` has to come first. The installed sources stay as they
 * are.
 */
export function plantBug({ bug }: Project, root: string): void {
  const path = join(root, bug.file);
  // Only the first occurrence is replaced, and when `bug.to` isn't found the file is written back
  // unchanged, without an error. The text comes from a function because `replace` would give a `$`
  // in a plain replacement string a special meaning.
  writeFileSync(
    path,
    readFileSync(path, 'utf8').replace(bug.to, () => bug.from),
  );
}
