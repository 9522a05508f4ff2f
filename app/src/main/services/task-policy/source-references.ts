// Which modules a parsed source names, and the closed words that say why the list may be incomplete.
import type { Node, SourceFile } from '@typescript/typescript6';
import { type Parser, sourceParser } from '../../core/source-parser.ts';

export interface ReferenceList {
  readonly references: readonly string[];
  readonly unknown: readonly string[];
}

const RESOURCE_CLASSES = ['URL', 'Worker', 'SharedWorker'];
const INDIRECT_MEMBERS = ['glob', 'createRequire', 'require'];
/** Names by which code can tell in which file, or from where, it runs. */
const EXECUTION_NAMES = [
  ...['__filename', '__dirname', 'eval', 'Function', 'global', 'globalThis', 'process'],
  ...['Error', 'Reflect', 'Proxy', 'constructor', 'caller', 'callee', 'stack'],
];

/** With `relocation` the walk also notes what would behave otherwise in another file. */
export function sourceReferences(
  tree: SourceFile,
  relocation = false,
  maxNodes?: number | null,
): ReferenceList {
  const ts = sourceParser();
  const references = new Set<string>();
  const unknown = new Set<string>();
  if (
    [tree.referencedFiles, tree.typeReferenceDirectives, tree.libReferenceDirectives].some(
      (list) => list.length > 0,
    )
  )
    unknown.add('REFERENCE_DIRECTIVE_UNRESOLVED');

  const pending: Node[] = [tree];
  const children: Node[] = [];
  let visits = 0;
  for (let node = pending.pop(); node; node = pending.pop()) {
    if (maxNodes && ++visits > maxNodes) {
      unknown.add('SOURCE_NODE_LIMIT');
      break;
    }
    if (relocation && dependsOnModule(ts, node)) unknown.add('TRANSFER_MODULE_CONTEXT');
    if (relocation && isNamed(ts, node, EXECUTION_NAMES)) unknown.add('TRANSFER_EXECUTION_CONTEXT');
    const named = namedModule(ts, node);
    if (named?.specifier && ts.isStringLiteral(named.specifier)) references.add(named.specifier.text);
    else if (named) unknown.add(named.otherwise);
    const hidden = hiddenDependency(ts, node);
    if (hidden) unknown.add(hidden);
    // In the order of the text, so that a walk cut short has seen the imports at its top.
    ts.forEachChild(node, (child) => void children.push(child));
    for (let child = children.pop(); child; child = children.pop()) pending.push(child);
  }
  return { references: [...references].sort(), unknown: [...unknown].sort() };
}

/** A name may be written with escapes. */
const MODULE_WORD = /import|export|require|\\u/g;

/** The same references alone, for the walk of a whole project: only the nodes around a module's word are entered. */
export function namedModules(tree: SourceFile): string[] {
  const ts = sourceParser();
  const words = Array.from(tree.text.matchAll(MODULE_WORD), ({ index }) => index);
  const references = new Set<string>();
  const pending: Node[] = [tree];
  const children: Node[] = [];
  let next = 0;
  for (let node = pending.pop(); node; node = pending.pop()) {
    while ((words[next] ?? Infinity) < node.pos) next += 1;
    if ((words[next] ?? Infinity) >= node.end) continue;
    const specifier = namedModule(ts, node)?.specifier;
    if (specifier && ts.isStringLiteral(specifier)) references.add(specifier.text);
    ts.forEachChild(node, (child) => void children.push(child));
    for (let child = children.pop(); child; child = children.pop()) pending.push(child);
  }
  return [...references].sort();
}

const isNamed = (ts: Parser, node: Node, names: readonly string[]) =>
  ts.isIdentifier(node) && names.includes(node.text);

/** Where the node names a module, and the word for a name that is no quoted string. */
function namedModule(ts: Parser, node: Node): { specifier: Node | undefined; otherwise: string } | null {
  if ((ts.isImportDeclaration(node) || ts.isExportDeclaration(node)) && node.moduleSpecifier)
    return { specifier: node.moduleSpecifier, otherwise: 'NON_LITERAL_MODULE' };
  if (ts.isImportEqualsDeclaration(node)) {
    const specifier = ts.isExternalModuleReference(node.moduleReference)
      ? node.moduleReference.expression
      : undefined;
    return { specifier, otherwise: 'IMPORT_ALIAS_UNRESOLVED' };
  }
  if (ts.isImportTypeNode(node)) {
    const specifier = ts.isLiteralTypeNode(node.argument) ? node.argument.literal : undefined;
    return { specifier, otherwise: 'IMPORT_TYPE_UNRESOLVED' };
  }
  if (!ts.isCallExpression(node)) return null;
  if (node.expression.kind !== ts.SyntaxKind.ImportKeyword && !isNamed(ts, node.expression, ['require']))
    return null;
  return {
    specifier: node.arguments.length === 1 ? node.arguments[0] : undefined,
    otherwise: 'DYNAMIC_MODULE',
  };
}

function hiddenDependency(ts: Parser, node: Node): string | null {
  if (ts.isIdentifier(node)) {
    if (node.text === 'eval' || node.text === 'Function') return 'INDIRECT_DEPENDENCY_POSSIBLE';
    return node.text === 'require' && !callOf(ts, node) ? 'REQUIRE_BINDING_UNRESOLVED' : null;
  }
  if (ts.isPropertyAccessExpression(node)) {
    if (node.name.text === 'resolve' && ts.isMetaProperty(node.expression))
      return 'RESOURCE_REFERENCE_UNRESOLVED';
    return INDIRECT_MEMBERS.includes(node.name.text) ? 'INDIRECT_DEPENDENCY_POSSIBLE' : null;
  }
  if (ts.isElementAccessExpression(node) && isNamed(ts, node.expression, ['module', 'require']))
    return 'INDIRECT_DEPENDENCY_POSSIBLE';
  const makesResource = ts.isNewExpression(node) && isNamed(ts, node.expression, RESOURCE_CLASSES);
  return makesResource ? 'RESOURCE_REFERENCE_UNRESOLVED' : null;
}

/** The call whose callee this node is. */
const callOf = (ts: Parser, node: Node) =>
  ts.isCallExpression(node.parent) && node.parent.expression === node ? node.parent : null;

function dependsOnModule(ts: Parser, node: Node): boolean {
  const { parent } = node;
  if (isNamed(ts, node, ['module']))
    return !(
      ts.isPropertyAccessExpression(parent) &&
      parent.expression === node &&
      parent.name.text === 'exports'
    );
  if (isNamed(ts, node, ['require'])) {
    const [only, ...more] = callOf(ts, node)?.arguments ?? [];
    return !only || more.length > 0 || !ts.isStringLiteral(only);
  }
  return (
    ts.isMetaProperty(node) ||
    ts.isElementAccessExpression(node) ||
    ts.isImportDeclaration(node) ||
    ts.isExportDeclaration(node) ||
    ts.isExportAssignment(node) ||
    node.kind === ts.SyntaxKind.ExportKeyword ||
    ts.isImportEqualsDeclaration(node)
  );
}
