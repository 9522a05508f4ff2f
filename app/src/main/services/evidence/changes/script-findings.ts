/*
 * Reads one script's syntax tree for what can be told without running it: syntax errors, unused
 * top-level names, writes into other modules' objects, debt marks and a signature of the exports.
 * `scriptFindings` first gathers the top-level declarations, then walks the tree once for uses and
 * writes and a second time for comments. Both walks share one deadline on the processor clock, and
 * when either runs out the whole result is null, never a partial one.
 */
import type { Expression, Identifier, Node, SourceFile } from '@typescript/typescript6';
import { capped, counted } from '../../../../control-core/reports/counts.ts';
import { type Parser, parseSource, sourceParser } from '../../../core/source-parser.ts';
import { carriesDebtMark, DEBT_MARK_ANYWHERE, lineAt, type StaticFindings } from './text-findings.ts';
import { declarationsOf, exportsOf, hasModuleMarker, isExported, isNamed, isRelative } from './top-level.ts';

/**
 * Reading the clock at every node would cost more than it guards against, so a walk may overrun
 * the deadline by up to this many nodes.
 */
const CLOCK_EVERY_NODES = 1024;
/** The compiler turns every JSX element into a call of one of these. */
const JSX_FACTORIES = ['React', 'h', 'jsx', 'Fragment'];
/**
 * Methods of `Object` that write into their first argument.
 */
const OBJECT_WRITERS = new Set(['assign', 'defineProperty', 'defineProperties']);

/** Milliseconds of processor time so far. On a busy machine the wait for a core is not the text's fault. */
export function workedMs(): number {
  // Node gives both in microseconds. They cover the whole process since its start, so a deadline
  // is a point on this clock, not a duration.
  const { user, system } = process.cpuUsage();
  return (user + system) / 1000;
}

/** Null when the work clock passes `deadline` first, or the parser gives up on the text. */
export function scriptFindings(name: string, text: string, deadline: number): StaticFindings | null {
  // Parsed with the default options, unlike in `declarationFacts`, which turns off parents and doc
  // comments: `isReference` reads `parent`, and the walk below reads `jsDoc`.
  const parsed = parseSource(name, text);
  if (!parsed || workedMs() > deadline) return null;
  const ts = sourceParser();
  const { tree, syntaxErrors } = parsed;
  const declarations = tree.statements.flatMap(declarationsOf);
  const declared = new Map(declarations.map((declaration) => [declaration.name.text, declaration]));
  // Holds the name nodes themselves, not their text, so that a declaration doesn't count as a use
  // of its own name.
  const declaring = new Set<Node>(declarations.map(({ name }) => name));
  const exported = tree.statements.filter(isExported).flatMap(declarationsOf);
  // Exported names start out as used, since their users may be in other files.
  const referenced = new Set(exported.map(({ name }) => name.text));
  const written: string[] = [];

  const finished = walk(tree, deadline, (node, enter) => {
    if (ts.isIdentifier(node)) {
      if (declared.has(node.text) && !declaring.has(node) && isReference(ts, node)) referenced.add(node.text);
      return;
    }
    if (ts.isJsxOpeningLikeElement(node) || ts.isJsxFragment(node))
      for (const name of JSX_FACTORIES) referenced.add(name);
    // For a name `cfg` whose `wholeModule` is `./cfg`, `cfg.x = 1` adds `./cfg`. Repeats stay in
    // the list, so `foreignWrites` counts writes while `foreignSpecs` names each module once.
    const owner = declared.get(writtenRoot(ts, node) ?? '')?.wholeModule;
    if (owner && isRelative(owner)) written.push(owner);
    // A name that only a documentation comment uses is used.
    (node as { jsDoc?: Node[] }).jsDoc?.forEach(enter);
    ts.forEachChild(node, enter);
  });
  const debtMarks = finished ? countDebtMarks(ts, tree, deadline) : null;
  if (debtMarks === null) return null;

  const isModule = tree.statements.some(hasModuleMarker);
  // Without a module marker the top-level names are global and another script may use them, so
  // only imports can be called unused there.
  const unusedNames = [...declared]
    .filter(([name, { role }]) => !referenced.has(name) && (isModule || role === 'IMPORT'))
    .map(([name]) => name);
  const [firstError] = syntaxErrors;
  // The exports are sorted, so moving a declaration within the file leaves the signature the same.
  return {
    syntaxErrors: counted(syntaxErrors),
    errorLine: firstError ? lineAt(text, firstError.start) : null,
    unusedNames,
    foreignWrites: counted(written),
    foreignSpecs: [...new Set(written)],
    debtMarks: capped(debtMarks),
    exportSignature: tree.statements
      .flatMap((statement) => exportsOf(statement, tree) ?? [])
      .sort()
      .join('\n'),
  };
}

/** In the order of the text, and without recursion: a long chain of calls is deeper than the stack. */
function walk(
  tree: Node,
  deadline: number,
  visit: (node: Node, enter: (child: Node) => void) => void,
): boolean {
  // `visit` hands over children in order, and emptying that list from its end puts the first child
  // on top of the stack. With children a and b, b is pushed first and a is popped next. A node
  // whose visitor never calls `enter` is not descended into.
  const stack = [tree];
  const children: Node[] = [];
  const enter = (child: Node) => void children.push(child);
  let visited = 0;
  for (let node = stack.pop(); node; node = stack.pop()) {
    visited += 1;
    if (visited % CLOCK_EVERY_NODES === 0 && workedMs() > deadline) return false;
    visit(node, enter);
    for (let child = children.pop(); child; child = children.pop()) stack.push(child);
  }
  return true;
}

/** Comments stand between tokens, and making tokens is dear: only what holds a mark's word is taken apart. */
function countDebtMarks(ts: Parser, tree: SourceFile, deadline: number): number | null {
  const { text } = tree;
  // Keyed by where a comment starts, because one comment can be met more than once: at position 0
  // both range calls below find it.
  const marked = new Set<number>();
  // The `void` matters: TypeScript's comment iteration stops at the first truthy result, and `add`
  // returns the set.
  const examine = (start: number, end: number) =>
    void (carriesDebtMark(text.slice(start, end)) && marked.add(start));
  const finished = walk(tree, deadline, (node, enter) => {
    // JSX text is content, where `//` opens no comment. A doc comment also stands before a token,
    // where the range calls find it.
    if (ts.isJsxText(node) || ts.isJSDoc(node) || !DEBT_MARK_ANYWHERE.test(text.slice(node.pos, node.end)))
      return;
    // `getChildren` yields the tokens too, which `forEachChild` leaves out, and comments hang on
    // those.
    if (!ts.isToken(node)) return node.getChildren(tree).forEach(enter);
    // A token's `pos` is the end of the token before it. What follows on the same line is a
    // trailing range and what comes after the line break a leading one, so both calls are needed.
    ts.forEachTrailingCommentRange(text, node.pos, examine);
    ts.forEachLeadingCommentRange(text, node.pos, examine);
  });
  return finished ? marked.size : null;
}

/** An inner name that shadows a top-level one counts for it: dead names are under-counted, never over-counted. */
function isReference(ts: Parser, node: Identifier): boolean {
  const { parent } = node;
  // In `{ a: b }` or `import { a as b }` the `a` names something in the source, not a name of this
  // file.
  if (ts.isBindingElement(parent) || ts.isImportSpecifier(parent)) return parent.propertyName !== node;
  // In `export { a as b }` only `a` is a use; without `as` the single name is.
  if (ts.isExportSpecifier(parent)) return (parent.propertyName ?? parent.name) === node;
  if (ts.isLabeledStatement(parent) || ts.isBreakOrContinueStatement(parent) || ts.isJsxAttribute(parent))
    return false;
  const namesMember =
    ts.isPropertyAccessExpression(parent) ||
    ts.isPropertyAssignment(parent) ||
    ts.isMethodDeclaration(parent) ||
    ts.isPropertyDeclaration(parent) ||
    ts.isPropertySignature(parent) ||
    ts.isEnumMember(parent) ||
    ts.isAccessor(parent);
  // In `order.price` the `price` is no use of a top-level `price`, but `order` is one. The
  // shorthand `{ price }` isn't among these parents and so counts as a use.
  return !namesMember || parent.name !== node;
}

/** The name into whose properties this node writes. */
function writtenRoot(ts: Parser, node: Node): string | undefined {
  const { FirstAssignment, LastAssignment, PlusPlusToken, MinusMinusToken } = ts.SyntaxKind;
  if (ts.isBinaryExpression(node)) {
    const { kind } = node.operatorToken;
    // The kinds between these two bounds are `=` and the compound assignments such as `+=` and
    // `??=`.
    return kind >= FirstAssignment && kind <= LastAssignment ? chainRoot(ts, node.left) : undefined;
  }
  if (ts.isPrefixUnaryExpression(node) || ts.isPostfixUnaryExpression(node)) {
    // Other unary operators, such as `!` and `-`, only read.
    return node.operator === PlusPlusToken || node.operator === MinusMinusToken
      ? chainRoot(ts, node.operand)
      : undefined;
  }
  if (ts.isDeleteExpression(node)) return chainRoot(ts, node.expression);
  if (!ts.isCallExpression(node) || !ts.isPropertyAccessExpression(node.expression)) return undefined;
  const [target] = node.arguments;
  if (
    !target ||
    !OBJECT_WRITERS.has(node.expression.name.text) ||
    !isNamed(node.expression.expression, 'Object')
  )
    return undefined;
  // A bare name is enough here, as the call writes into the object itself, while `x = 1` would
  // only rebind the name.
  return ts.isIdentifier(target) ? target.text : chainRoot(ts, target);
}

/**
 * Follows accesses, `!` and parentheses down to the leftmost name: `(a.b!)['c']` gives `a`. A
 * plain `a` gives undefined, as no property is reached, and so does `f().x`, whose root is a call.
 */
function chainRoot(ts: Parser, expression: Expression): string | undefined {
  let node = expression;
  let passedAccess = false;
  for (;;) {
    if (ts.isPropertyAccessExpression(node) || ts.isElementAccessExpression(node)) passedAccess = true;
    else if (!ts.isNonNullExpression(node) && !ts.isParenthesizedExpression(node)) break;
    node = node.expression;
  }
  return passedAccess && ts.isIdentifier(node) ? node.text : undefined;
}
