// Rules of our own for app/src, which neither the compiler nor the linter knows.
import { readdirSync, readFileSync } from 'node:fs';
import { parseSync, Visitor } from 'oxc-parser';

const root = 'app/src';
/** These have a fixed order of arguments. Everything else takes options by name. */
const BY_PLACE = ['sendPermReply', 'skillRow', 'soundSwitch', 'studioSave'];

const isBare = ({ value, name }) => typeof value === 'boolean' || name === 'undefined';

/** Only such a file is worth a closer look. */
const mayHaveBare = (text) =>
  /[(,]\s*(true|false|undefined),[^;]*[,\s](true|false|undefined)\s*[,)]/.test(text);

function bareCalls(file, text) {
  const found = [];
  const look = ({ callee, arguments: given, start }) => {
    const { name } = callee.property ?? callee;
    if (given.filter(isBare).length < 2 || BY_PLACE.includes(name)) return;
    const line = text.slice(0, start).split('\n').length;
    found.push(
      `${root}/${file}:${line}: two true, false or undefined by place; ${name} needs options by name`,
    );
  };
  new Visitor({ CallExpression: look, NewExpression: look }).visit(parseSync(file, text).program);
  return found;
}

const files = readdirSync(root, { recursive: true }).filter((file) => /(?<!\.test)\.ts$/.test(file));
const problems = files.flatMap((file) => {
  const text = readFileSync(`${root}/${file}`, 'utf8');
  return mayHaveBare(text) ? bareCalls(file, text) : [];
});
if (files.length === 0) problems.push('No files seen');

console.log(problems.join('\n') || `${files.length} files keep the house rules`);
process.exitCode = problems.length > 0 ? 1 : 0;
