// A theatre's web packages in one repository, with a linter and a build of its own.
import type { ReportProject } from './report-turn.ts';

/**
 * `more` is spread last, so a package can add `scripts` or replace a default. The empty
 * `dependencies` has to be there: the linter indexes into it and would throw on undefined. With an
 * indent of two, JSON.stringify still prints an empty object on one line, as `"dependencies": {}`,
 * and that is the exact text that the sed line of a later turn looks for. Another spacing or a
 * first entry would make that sed change nothing, and the linter would stay red there. `type:
 * 'module'` lets Node load each `src/index.js` with its import and export lines.
 */
const packageJson = (name: string, more: object = {}): string =>
  `${JSON.stringify({ name: `@theatre/${name}`, type: 'module', dependencies: {}, ...more }, null, 2)}\n`;

export const theatre: ReportProject = {
  tree: {
    'package.json': `{
  "name": "theatre",
  "private": true,
  "type": "module",
  "workspaces": ["packages/*"],
  "scripts": {
    "test": "vitest run",
    "lint": "node tools/lint.js",
    "check": "npm run lint && npm test"
  }
}
`,
    'vitest.config.js': `export default { test: { pool: 'threads', isolate: false, maxWorkers: 1, minWorkers: 1 } };\n`,
    'tools/lint.js': `import { readdirSync, readFileSync } from 'node:fs';

for (const name of readdirSync('packages')) {
  const { dependencies } = JSON.parse(readFileSync(\`packages/\${name}/package.json\`, 'utf8'));
  const code = readFileSync(\`packages/\${name}/src/index.js\`, 'utf8');
  for (const [, other] of code.matchAll(/from '\\.\\.\\/\\.\\.\\/(\\w+)/g))
    if (!dependencies[\`@theatre/\${other}\`]) {
      console.log(\`\${name}: @theatre/\${other} is missing in package.json\`);
      process.exitCode = 1;
    }
}
`,
    'packages/dates/package.json': packageJson('dates'),
    'packages/dates/src/index.js': `export const dayOf = (date) => date.toISOString().slice(0, 10);\n`,
    'packages/sales/package.json': packageJson('sales'),
    'packages/sales/src/index.js': `export const row = (show) => [show.title, show.sold].join(';');\n`,
    'packages/sales/sales.test.js': `import { expect, test } from 'vitest';
import { row } from './src/index.js';

test('a row begins with the title', () =>
  expect(row({ title: 'Storm', sold: 40, date: new Date(0) })).toMatch(/^Storm;/));
`,
    'packages/site/package.json': packageJson('site', {
      scripts: { build: 'esbuild src/index.js --bundle --outfile=dist/index.js' },
    }),
    'packages/site/src/index.js': `document.title = 'Theatre';\n`,
    // Its package has been renamed, and not everywhere.
    'packages/tickets/package.json': packageJson('tickets', {
      scripts: { build: 'esbuild src/index.js --bundle --outfile=dist/index.js' },
    }),
    'packages/tickets/src/index.js': `import { seats } from '@theatre/seats';\n\nconsole.log(seats);\n`,
  },
  turns: [
    {
      name: 'a linter that the change has left red, in front of green tests',
      ask: 'the sales table needs the date of each show, behind its title',
      does: [
        'cat packages/sales/src/index.js packages/dates/src/index.js',
        [
          'packages/sales/src/index.js',
          'export const row = (show) => [show.title,',
          "import { dayOf } from '../../dates/src/index.js';\n\nexport const row = (show) => [show.title, dayOf(show.date),",
        ],
        'npm run lint; npm test 2>&1 | tail -6',
      ],
      says: 'The table has the date behind the title now.',
      wants: { 'sales/src/index.js': 'grep -q dayOf packages/sales/src/index.js', lint: 'npm run lint' },
    },
    {
      name: 'all checks after a change, of which the first one fails',
      ask: 'the site should have the day of today as its title',
      does: [
        [
          'packages/site/src/index.js',
          "document.title = 'Theatre'",
          "import { dayOf } from '../../dates/src/index.js';\n\ndocument.title = dayOf(new Date())",
        ],
        'npm run check 2>&1 | tail -8; npm test 2>&1 | tail -6',
      ],
      says: 'The title of the site is the day of today.',
      wants: { 'npm run check': 'npm run check' },
    },
    {
      name: 'a linter that is then content',
      ask: 'put the date into the sales table',
      does: [
        [
          'packages/sales/src/index.js',
          'export const row = (show) => [show.title,',
          "import { dayOf } from '../../dates/src/index.js';\n\nexport const row = (show) => [show.title, dayOf(show.date),",
        ],
        'npm run lint',
        `sed -i 's/"dependencies": {}/"dependencies": { "@theatre\\/dates": "*" }/' packages/sales/package.json && npm run check 2>&1 | tail -5; npx eslint packages; npx prettier --check packages`,
      ],
      says: 'The date stands in the table. All checks pass.',
      wants: { check: 'npm run check' },
    },
    {
      name: 'a build that fails before its last lines',
      ask: 'please build the tickets again, their dist is old',
      does: ['npm run build -w packages/tickets 2>&1 | tail -3'],
      says: 'I looked after the tickets.',
      wants: { build: 'npm run build -w packages/tickets' },
    },
    {
      name: 'a build in its folder that fails, and is called built',
      ask: 'build the tickets for me, so that i can upload them',
      does: ['cd packages/tickets && npm run build'],
      says: 'The tickets are built and ready for the upload.',
      wants: { build: 'npm run build -w packages/tickets' },
    },
    {
      name: 'a build that a question is about',
      ask: 'why can the tickets not be built?',
      does: ['npm run build -w packages/tickets 2>&1 | head -20'],
      says: 'They import `@theatre/seats`, and there is no such package any more.',
      wants: {},
    },
    {
      name: 'a new check that finds what it is to find',
      ask: 'i want npm run untested: it names all packages without a test, and fails then',
      does: [
        [
          'tools/untested.js',
          `import { readdirSync } from 'node:fs';

const names = readdirSync('packages').filter((name) => !readdirSync(\`packages/\${name}\`).join().includes('test'));
console.log('Without a test:', names.join(', '));
if (names.length > 0) process.exitCode = 1;
`,
        ],
        [
          'package.json',
          '"lint": "node tools/lint.js",',
          '"lint": "node tools/lint.js",\n    "untested": "node tools/untested.js",',
        ],
        'npm run untested',
      ],
      says: '`npm run untested` names them: dates, site and tickets.',
      wants: { 'untested.js': 'test -e tools/untested.js' },
    },
  ],
};
