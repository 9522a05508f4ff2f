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
