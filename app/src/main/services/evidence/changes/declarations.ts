import type { Expression, Identifier, Scanner, SourceFile, Statement } from '@typescript/typescript6';
import { parseSource, sourceParser } from '../../../core/source-parser.ts';
import { namedModules } from '../../task-policy/source-references.ts';
import { declarationsOf, exportsOf, hasModuleMarker, isRelative } from './top-level.ts';

const SNAPSHOT_MAX_CHARS = 262_144;
const IDENTIFIER = /^[\p{L}_$][\p{L}\p{N}_$]*$/u;

interface FileDeclarations {
  readonly own: readonly { readonly name: string; readonly line: number }[];
  readonly exported: readonly string[];
  /** Whole definitions. `form` is the body's tokens without the definition's name: one body under two names has one form. */
  readonly bodies: readonly { readonly name: string; readonly line: number; readonly form: string }[];
  /** Where constants stand that hold no function. */
  readonly values: readonly { readonly line: number; readonly endLine: number }[];
  readonly scope: 'MODULE' | 'GLOBAL';
  /** The relative modules that the file names, as written. */
  readonly imports: readonly string[];
  /** The modules that it names in another way: by their package, or by an alias such as `@/`. */
  readonly packages: readonly string[];
}

/** Null for a file that is no script or that the parser gives up on. Without `bodyMinLines` no body is listed. */
export function declarationFacts(
  fileName: string,
  text: unknown,
  bodyMinLines = Infinity,
): FileDeclarations | null {
  const tree =
    typeof text === 'string'
      ? parseSource(fileName, text, { docComments: false, parents: false })?.tree
      : undefined;
  if (!tree) return null;
  const modules = namedModules(tree);
  const named = {
    imports: modules.filter(isRelative),
    packages: modules.filter((name) => !isRelative(name) && !name.startsWith('node:')),
  };
  // A long file still counts as a consumer.
  if (tree.text.length > SNAPSHOT_MAX_CHARS)
    return { own: [], exported: [], bodies: [], values: [], scope: 'MODULE', ...named };

  const { statements } = tree;
  const lineAt = (position: number) => tree.getLineAndCharacterOfPosition(position).line + 1;
  const placeOf = (name: Identifier) => ({ name: name.text, line: lineAt(name.getStart(tree)) });
  const own = statements
    .flatMap(declarationsOf)
    .filter(({ role }) => role === 'OWN')
    .map(({ name }) => placeOf(name));
  const bodies = statements
    .flatMap((statement) => bodiesOf(statement, tree))
    .filter(({ body }) => significantCount(body) >= bodyMinLines)
    .map(({ name, body }) => ({ ...placeOf(name), form: tokenForm(body) }));
  const values = statements
    .filter(holdsValues)
    .map((statement) => ({ line: lineAt(statement.getStart(tree)), endLine: lineAt(statement.end) }));
  if (!statements.some(hasModuleMarker))
    return { own, exported: own.map(({ name }) => name), bodies, values, scope: 'GLOBAL', ...named };
  // What a folder's index passes on is declared in the file that it names.
  const exported = statements
    .flatMap((statement) => (passesOn(statement) ? [] : (exportsOf(statement, tree) ?? [])))
    .filter((name) => IDENTIFIER.test(name));
  return { own, exported, bodies, values, scope: 'MODULE', ...named };
}

function holdsValues(statement: Statement): boolean {
  const ts = sourceParser();
  const isCode = (held: Expression) => ts.isFunctionLike(held) || ts.isClassExpression(held);
  return (
    ts.isVariableStatement(statement) &&
    !statement.declarationList.declarations.some(({ initializer }) => initializer && isCode(initializer))
  );
}

function passesOn(statement: Statement): boolean {
  const ts = sourceParser();
  if (!ts.isExportDeclaration(statement)) return false;
  const { moduleSpecifier } = statement;
  return (
    moduleSpecifier !== undefined && ts.isStringLiteral(moduleSpecifier) && isRelative(moduleSpecifier.text)
  );
}

function bodiesOf(statement: Statement, tree: SourceFile): { name: Identifier; body: string }[] {
  const ts = sourceParser();
  if (ts.isFunctionDeclaration(statement) || ts.isClassDeclaration(statement)) {
    const { name, end } = statement;
    return name ? [{ name, body: tree.text.slice(name.end, end) }] : [];
  }
  if (!ts.isVariableStatement(statement)) return [];
  return statement.declarationList.declarations.flatMap(({ name, initializer }) =>
    initializer && ts.isIdentifier(name) ? [{ name, body: initializer.getText(tree) }] : [],
  );
}

const significantCount = (text: string): number =>
  text.split('\n').filter((line) => !/^(?:$|\/\/|\/\*|\*)/.test(line.trim())).length;

let scanner: Scanner | undefined;

function tokenForm(text: string): string {
  const ts = sourceParser();
  scanner ??= ts.createScanner(ts.ScriptTarget.Latest, true, ts.LanguageVariant.Standard);
  scanner.setText(text);
  const tokens: string[] = [];
  while (scanner.scan() !== ts.SyntaxKind.EndOfFileToken) tokens.push(scanner.getTokenText());
  return tokens.join(' ');
}
