// What one top-level statement of a script declares and exports.
import type {
  BindingName,
  Expression,
  Identifier,
  InterfaceDeclaration,
  Node,
  SourceFile,
  Statement,
  TypeAliasDeclaration,
} from '@typescript/typescript6';
import { sourceParser } from '../../../core/source-parser.ts';

/**
 * Caps the outline that `exportsOf` falls back on when `declarationsOf` finds no name, as for an
 * enum or `export type Id = string`. Comments and line breaks are gone before the cut, so they use
 * up none of it.
 */
const UNNAMED_EXPORT_CHARS = 64;

interface Declaration {
  readonly name: Identifier;
  readonly role: 'IMPORT' | 'OWN';
  /** The module that the name holds as a whole, not a part of. */
  readonly wholeModule?: string | undefined;
}

/**
 * `.`, `..`, `./a` and `../a` pass; `.env` doesn't, because a slash or the end must follow the
 * dots.
 */
export const isRelative = (specifier: string): boolean => /^\.\.?(?:\/|$)/.test(specifier);

export function isNamed(node: Node, name: string): boolean {
  return sourceParser().isIdentifier(node) && node.text === name;
}

export function isExported(statement: Statement): boolean {
  const ts = sourceParser();
  const modifiers = ts.canHaveModifiers(statement) ? ts.getModifiers(statement) : undefined;
  return modifiers?.some(({ kind }) => kind === ts.SyntaxKind.ExportKeyword) === true;
}

/**
 * Gives the specifier only for `require` with exactly one argument, a string literal. Anything
 * else gives undefined, and `declarationsOf` then counts the variable as the file's own.
 */
function requiredBy(node: Expression | undefined): string | undefined {
  const ts = sourceParser();
  if (!node || !ts.isCallExpression(node) || !isNamed(node.expression, 'require')) return undefined;
  const [only, ...more] = node.arguments;
  return only && more.length === 0 && ts.isStringLiteral(only) ? only.text : undefined;
}

function namesBoundBy(name: BindingName): Identifier[] {
  const ts = sourceParser();
  if (ts.isIdentifier(name)) return [name];
  // Patterns nest, so `{ a, b: [c, , d] }` gives a, c and d. The hole in the array is no binding
  // element and is left out.
  return [...name.elements].flatMap((element) =>
    ts.isBindingElement(element) ? namesBoundBy(element.name) : [],
  );
}

export function declarationsOf(statement: Statement): Declaration[] {
  const ts = sourceParser();
  if (ts.isVariableStatement(statement)) {
    return statement.declarationList.declarations.flatMap(({ name: bound, initializer }) => {
      const required = requiredBy(initializer);
      const role = required === undefined ? 'OWN' : 'IMPORT';
      // `const path = require('node:path')` holds the whole module; `const { join } =
      // require('node:path')` is an import too, but holds only a part.
      const wholeModule = ts.isIdentifier(bound) ? required : undefined;
      return namesBoundBy(bound).map((name): Declaration => ({ name, role, wholeModule }));
    });
  }
  if (ts.isFunctionDeclaration(statement) || ts.isClassDeclaration(statement)) {
    return statement.name ? [{ name: statement.name, role: 'OWN' }] : [];
  }
  if (!ts.isImportDeclaration(statement) || !ts.isStringLiteral(statement.moduleSpecifier)) return [];
  const wholeModule = statement.moduleSpecifier.text;
  const { name, namedBindings: bindings } = statement.importClause ?? {};
  // A default import counts as the whole module, just as `* as name` does. An import without a
  // clause, such as `import './setup'`, ends with an empty list.
  const whole = [name, bindings && ts.isNamespaceImport(bindings) ? bindings.name : undefined];
  const parts = bindings && ts.isNamedImports(bindings) ? bindings.elements : [];
  return [
    ...whole.flatMap((name): Declaration[] => (name ? [{ name, role: 'IMPORT', wholeModule }] : [])),
    ...parts.map(({ name }): Declaration => ({ name, role: 'IMPORT' })),
  ];
}

const COMMENT_OR_SPACE = /\/\*[\s\S]*?\*\/|\/\/.*|\s+/g;

/** What users of a value see of it: its text without comments, line breaks and the bodies of its functions. */
function outline(node: Node, tree: SourceFile): string {
  const ts = sourceParser();
  const pieces: string[] = [];
  let at = node.getStart(tree);
  // Between the leaves of the tree stand only signs, keywords, spaces and comments.
  const skipTo = (start: number) => {
    // Only the gap between leaves is cleaned, so a `//` inside a string, which is a leaf, stays as
    // it is.
    pieces.push(tree.text.slice(at, start).replace(COMMENT_OR_SPACE, ''));
    at = start;
  };
  // A long chain of calls is deeper than the stack, so there is no recursion.
  const open: { readonly node: Node; readonly isBody?: boolean }[] = [{ node }];
  // `at` must only move forward, so nodes have to come off the stack in source order. For `(a:
  // number) => a * 2` the pieces read `( a : number ) =>`, and another calculation in the body
  // leaves the outline the same.
  for (let next = open.pop(); next; next = open.pop()) {
    const children: typeof open = [];
    const body = ts.isFunctionLike(next.node) && 'body' in next.node ? next.node.body : undefined;
    // `forEachChild` stops at the first truthy result and `push` returns the new length, hence the
    // `void`. A body gets no children here, so it is passed over like a leaf, without its text.
    if (!next.isBody)
      ts.forEachChild(next.node, (child) => void children.push({ node: child, isBody: child === body }));
    if (children.length === 0) {
      skipTo(next.node.getStart(tree));
      if (!next.isBody) pieces.push(next.node.getText(tree));
      at = next.node.end;
    }
    // Reversed, because `pop` takes the last one first.
    for (const child of children.toReversed()) open.push(child);
  }
  skipTo(node.end);
  return pieces.join(' ');
}

/** An interface, or a type that is an object: who uses one of its members need not know the others. */
function memberExports(statement: Statement, tree: SourceFile): string[] | undefined {
  const ts = sourceParser();
  const typed = ts.isTypeAliasDeclaration(statement) ? statement.type : statement;
  if (!ts.isInterfaceDeclaration(typed) && !ts.isTypeLiteralNode(typed)) return undefined;
  // The cast holds: a type literal can only have come from an alias, and an interface is the
  // statement itself.
  const { name } = statement as InterfaceDeclaration | TypeAliasDeclaration;
  const members = typed.members.map((member) => {
    // Without its separator a member reads the same whether a comma, a semicolon or nothing
    // follows it.
    const text = outline(member, tree).replace(/[\s,;]+$/, '');
    return `${member.name?.getText(tree) ?? ''}\t${text}`;
  });
  return [name.text, ...members];
}

/** What the statement gives to other files; undefined when it is no export at all. */
export function exportsOf(statement: Statement, tree: SourceFile): string[] | undefined {
  const ts = sourceParser();
  if (ts.isExpressionStatement(statement)) return assignedExports(statement.expression, tree);
  if (ts.isExportAssignment(statement)) return [`default=${outline(statement.expression, tree)}`];
  if (ts.isExportDeclaration(statement)) {
    const { exportClause: clause, moduleSpecifier } = statement;
    // For `export { a as b }` this is `b`, the name that other files import.
    if (clause && ts.isNamedExports(clause)) return clause.elements.map(({ name }) => name.text);
    return [`*${moduleSpecifier?.getText(tree) ?? ''}`];
  }
  if (!isExported(statement)) return undefined;
  const members = memberExports(statement, tree);
  if (members) return members;
  const names = declarationsOf(statement).map(({ name }) => name.text);
  return names.length > 0 ? names : [outline(statement, tree).slice(0, UNNAMED_EXPORT_CHARS)];
}

/** `module.exports`, or what is written onto it or onto `exports`. */
function exportTarget(expression: Expression) {
  const ts = sourceParser();
  if (!ts.isBinaryExpression(expression) || expression.operatorToken.kind !== ts.SyntaxKind.EqualsToken)
    return undefined;
  const { left, right } = expression;
  const isModuleExports = (node: Node) =>
    ts.isPropertyAccessExpression(node) && isNamed(node.expression, 'module') && node.name.text === 'exports';
  // A result without `name` means that `module.exports` is replaced as a whole; `exports.a = 1`
  // and `module.exports.a = 1` both give the name `a`.
  if (isModuleExports(left)) return { right };
  if (!ts.isPropertyAccessExpression(left)) return undefined;
  return isModuleExports(left.expression) || isNamed(left.expression, 'exports')
    ? { right, name: left.name.text }
    : undefined;
}

function assignedExports(expression: Expression, tree: SourceFile): string[] | undefined {
  const target = exportTarget(expression);
  // Without a target, undefined goes on to the caller of `exportsOf` as "no export". A named
  // target gives its name and not its value.
  if (!target || target.name !== undefined) return target && [target.name];
  if (!sourceParser().isObjectLiteralExpression(target.right)) return [`=${outline(target.right, tree)}`];
  // A spread has no name, so its whole text stands for it.
  return target.right.properties.map((property) => outline(property.name ?? property, tree));
}

/** A file without any such statement is a page's script, which shares its top-level names with the others. */
export function hasModuleMarker(statement: Statement): boolean {
  const ts = sourceParser();
  // A bare `require('./x')` marks a module just as a write to `exports` does.
  if (ts.isExpressionStatement(statement))
    return (requiredBy(statement.expression) ?? exportTarget(statement.expression)) !== undefined;
  return (
    ts.isImportDeclaration(statement) ||
    ts.isExportDeclaration(statement) ||
    ts.isExportAssignment(statement) ||
    isExported(statement) ||
    declarationsOf(statement).some(({ role }) => role === 'IMPORT')
  );
}
