/** What an import may leave off, or write in place of a file's own ending. */
const ENDINGS: readonly (readonly [real: string, written: string])[] = [
  ...['', '.js', '.cjs', '.mjs', '.ts', '.tsx', '.jsx', '.json'].map((ending) => [ending, ''] as const),
  ...['/index.js', '/index.ts', '/index.tsx', '/index.jsx'].map((ending) => [ending, ''] as const),
  // Typed projects import a file by the name it will have once it is built.
  ['.ts', '.js'],
  ['.tsx', '.js'],
  ['.mts', '.mjs'],
  ['.cts', '.cjs'],
];

/** The paths under which this file is required or imported. */
export const importCandidates = (real: string): string[] =>
  ENDINGS.filter(([ending]) => real.endsWith(ending)).map(
    ([ending, written]) => real.slice(0, real.length - ending.length) + written,
  );

/** What stands before a place in the own package: `@/cart/price`, `@cart/price`, `~/cart/price`, `$lib/price`. */
const ALIAS_MARKS = ['', ...['@', '~', '#', '$'].flatMap((mark) => [mark, `${mark}/`])];

/** The same for a file by its place in its package, such as `/src/cart/price.ts`. */
export function packageCandidates(place: string, packageName: string) {
  const places = importCandidates(place).flatMap((path) => [path, path.replace(/^\/src(?=\/|$)/, '')]);
  return {
    /** To the other packages of its repository. */
    names: packageName ? places.map((path) => packageName + path) : [],
    /** To its own package. A name without a folder could be anybody's. */
    aliases: places
      .filter((path) => path.lastIndexOf('/') > 0)
      .flatMap((path) => ALIAS_MARKS.map((mark) => mark + path.slice(1))),
  };
}
