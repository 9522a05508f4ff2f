import { createRequire } from 'node:module';
import type TypeScript from '@typescript/typescript6';

export type Parser = typeof TypeScript;

const SCRIPT_KINDS = new Map<string, 'JS' | 'JSX' | 'TS' | 'TSX'>([
  ['js', 'JS'],
  ['mjs', 'JS'],
  ['cjs', 'JS'],
  ['jsx', 'JSX'],
  ['ts', 'TS'],
  ['mts', 'TS'],
  ['cts', 'TS'],
  ['tsx', 'TSX'],
]);

const scriptKindOf = (filename: string) =>
  SCRIPT_KINDS.get(filename.slice(filename.lastIndexOf('.') + 1).toLowerCase());
export const isScriptName = (filename: string): boolean => scriptKindOf(filename) !== undefined;

let loaded: Parser | undefined;

/** The one parser of the person's JavaScript and TypeScript. Loading it takes half a second, so it waits. */
export function sourceParser(): Parser {
  loaded ??= createRequire(import.meta.url)('@typescript/typescript6') as Parser;
  return loaded;
}

interface ParsedSource {
  /** With parent links, unless they were declined; a broken text has a tree too. */
  tree: TypeScript.SourceFile;
  syntaxErrors: readonly TypeScript.DiagnosticWithLocation[];
}

/** Null for a file that is no script, and for a text nested so deeply that the parser gives up. */
export function parseSource(
  filename: string,
  content: string,
  { docComments = true, parents = true } = {},
): ParsedSource | null {
  const kind = scriptKindOf(filename);
  if (!kind) return null;
  const ts = sourceParser();
  try {
    const jsDocParsingMode = docComments ? ts.JSDocParsingMode.ParseAll : ts.JSDocParsingMode.ParseNone;
    const options = { languageVersion: ts.ScriptTarget.Latest, jsDocParsingMode };
    const tree = ts.createSourceFile(filename, content, options, parents, ts.ScriptKind[kind]);
    const { parseDiagnostics } = tree as unknown as { parseDiagnostics: ParsedSource['syntaxErrors'] };
    return { tree, syntaxErrors: parseDiagnostics };
  } catch {
    // The parser keeps state from one text to the next and clears it only at the end of a finished one.
    ts.createSourceFile('empty.ts', '', ts.ScriptTarget.Latest);
    return null;
  }
}
