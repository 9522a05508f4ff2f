// What one top-level statement of a script declares and exports.
import type {
  BindingName,
  Expression,
  Identifier,
  Node,
  SourceFile,
  Statement,
} from '@typescript/typescript6';
import { sourceParser } from '../../../core/source-parser.ts';

const UNNAMED_EXPORT_CHARS = 64;

export interface Declaration {
  readonly name: Identifier;
  readonly role: 'IMPORT' | 'OWN';
  /** The module that the name holds as a whole, not a part of. */
  readonly wholeModule?: string | undefined;
}

export const isRelative = (specifier: string): boolean => /^\.\.?(?:\/|$)/.test(specifier);

export function isNamed(node: Node, name: string): boolean {
  return sourceParser().isIdentifier(node) && node.text === name;
}

export function isExported(statement: Statement): boolean {
  const ts = sourceParser();
  const modifiers = ts.canHaveModifiers(statement) ? ts.getModifiers(statement) : undefined;
  return modifiers?.some(({ kind }) => kind === ts.SyntaxKind.ExportKeyword) === true;
}

function requiredBy(node: Expression | undefined): string | undefined {
  const ts = sourceParser();
  if (!node || !ts.isCallExpression(node) || !isNamed(node.expression, 'require')) return undefined;
  const [only, ...more] = node.arguments;
  return only && more.length === 0 && ts.isStringLiteral(only) ? only.text : undefined;
}

function namesBoundBy(name: BindingName): Identifier[] {
  const ts = sourceParser();
  if (ts.isIdentifier(name)) return [name];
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
  const whole = [name, bindings && ts.isNamespaceImport(bindings) ? bindings.name : undefined];
  const parts = bindings && ts.isNamedImports(bindings) ? bindings.elements : [];
  return [
    ...whole.flatMap((name): Declaration[] => (name ? [{ name, role: 'IMPORT', wholeModule }] : [])),
    ...parts.map(({ name }): Declaration => ({ name, role: 'IMPORT' })),
  ];
}

const oneLine = (node: Node, tree: SourceFile): string => node.getText(tree).replace(/\s+/g, ' ');

/** What the statement gives to other files; undefined when it is no export at all. */
export function exportsOf(statement: Statement, tree: SourceFile): string[] | undefined {
  const ts = sourceParser();
  if (ts.isExpressionStatement(statement)) return assignedExports(statement.expression, tree);
  if (ts.isExportAssignment(statement)) return [`default=${oneLine(statement.expression, tree)}`];
  if (ts.isExportDeclaration(statement)) {
    const { exportClause: clause, moduleSpecifier } = statement;
    if (clause && ts.isNamedExports(clause)) return clause.elements.map(({ name }) => name.text);
    return [`*${moduleSpecifier?.getText(tree) ?? ''}`];
  }
  if (!isExported(statement)) return undefined;
  const names = declarationsOf(statement).map(({ name }) => name.text);
  return names.length > 0 ? names : [statement.getText(tree).slice(0, UNNAMED_EXPORT_CHARS)];
}

function assignedExports(expression: Expression, tree: SourceFile): string[] | undefined {
  const ts = sourceParser();
  if (!ts.isBinaryExpression(expression) || expression.operatorToken.kind !== ts.SyntaxKind.EqualsToken)
    return undefined;
  const { left, right } = expression;
  const isModuleExports = (node: Node) =>
    ts.isPropertyAccessExpression(node) && isNamed(node.expression, 'module') && node.name.text === 'exports';
  if (isModuleExports(left)) {
    if (!ts.isObjectLiteralExpression(right)) return [`=${oneLine(right, tree)}`];
    return right.properties.map((property) => (property.name ?? property).getText(tree));
  }
  if (!ts.isPropertyAccessExpression(left)) return undefined;
  return isModuleExports(left.expression) || isNamed(left.expression, 'exports')
    ? [left.name.text]
    : undefined;
}

/** A file without any such statement is a page's script, which shares its top-level names with the others. */
export function hasModuleMarker(statement: Statement, tree: SourceFile): boolean {
  const ts = sourceParser();
  if (ts.isImportDeclaration(statement) || exportsOf(statement, tree)) return true;
  if (ts.isExpressionStatement(statement)) return requiredBy(statement.expression) !== undefined;
  return declarationsOf(statement).some(({ role }) => role === 'IMPORT');
}
