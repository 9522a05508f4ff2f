// Rules of our own for app/src, which neither the compiler nor the linter knows.
import { readdirSync, readFileSync } from 'node:fs';
import { parseSync, Visitor } from 'oxc-parser';

const root = 'app/src';
/** These have a fixed order of arguments. Everything else takes options by name. */
const BY_PLACE = ['sendPermReply', 'skillRow', 'soundSwitch', 'studioSave'];

const placeOf = (file, text, { start }) => `${root}/${file}:${text.slice(0, start).split('\n').length}`;

const isBare = ({ value, name }) => typeof value === 'boolean' || name === 'undefined';

/** Only such a file is worth a closer look. */
const mayHaveBare = (text) =>
  /[(,]\s*(true|false|undefined),[^;]*[,\s](true|false|undefined)\s*[,)]/.test(text);

function bareCalls(file, text) {
  const found = [];
  const look = (call) => {
    const { name } = call.callee.property ?? call.callee;
    if (call.arguments.filter(isBare).length < 2 || BY_PLACE.includes(name)) return;
    found.push(
      `${placeOf(file, text, call)}: two true, false or undefined by place; ${name} needs options by name`,
    );
  };
  new Visitor({ CallExpression: look, NewExpression: look }).visit(parseSync(file, text).program);
  return found;
}

/** These give a text of the dictionary: it changes with the language, and may be reworded at any time. */
const SAYS = ['t', 'tp', 'agent'];
const LOOKS_FOR = ['startsWith', 'endsWith', 'includes', 'indexOf', 'some', 'has', 'get'];

const maySay = (text) => /\b(tp?|agent)\(/.test(text);

function comparedTexts(file, text) {
  const found = [];
  const blocks = [];
  /** The constants that hold a text, each with the block in which it is known. */
  const kept = [];
  const isKept = ({ name, start }) =>
    kept.some((one) => one.name === name && one.block.start <= start && start < one.block.end);
  const isText = (node) =>
    SAYS.includes(node?.callee?.name) ||
    (node?.type === 'Identifier' && isKept(node)) ||
    (node?.expressions ?? node?.elements ?? []).some(isText);
  const look = (node, ...sides) => {
    if (!sides.some(isText)) return;
    found.push(`${placeOf(file, text, node)}: hangs on a text of the dictionary; decide by a field or a key`);
  };
  const enter = (block) => void blocks.push(block);
  const leave = () => void blocks.pop();
  new Visitor({
    ...{ Program: enter, 'Program:exit': leave, BlockStatement: enter, 'BlockStatement:exit': leave },
    VariableDeclarator({ id, init }) {
      if (isText(init)) kept.push({ name: id.name, block: blocks.at(-1) });
    },
    BinaryExpression(node) {
      const sides = [node.left, node.right];
      // Drawing anew only what has changed decides nothing.
      if (sides.some(({ property }) => property?.name === 'textContent')) return;
      if (['===', '!=='].includes(node.operator)) look(node, ...sides);
    },
    CallExpression(node) {
      const { object, property } = node.callee;
      const list = object?.type === 'ArrayExpression' ? object.elements : [];
      if (LOOKS_FOR.includes(property?.name)) look(node, ...list, ...node.arguments);
    },
  }).visit(parseSync(file, text).program);
  return found;
}

const files = readdirSync(root, { recursive: true }).filter((file) => /(?<!\.test)\.ts$/.test(file));
const problems = files.flatMap((file) => {
  const text = readFileSync(`${root}/${file}`, 'utf8');
  return [
    ...(mayHaveBare(text) ? bareCalls(file, text) : []),
    ...(maySay(text) ? comparedTexts(file, text) : []),
  ];
});
if (files.length === 0) problems.push('No files seen');

console.log(problems.join('\n') || `${files.length} files keep the house rules`);
process.exitCode = problems.length > 0 ? 1 : 0;
