// npm test: prepares a fresh clone, checks, builds, runs every test; the last line counts them.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from './build.mjs';
import { setup, setupAgentPrograms, setupTestPrograms } from './setup.mjs';
import { prepareSpeechServer } from './speech-server.mjs';
import { vitest } from './vitest.mjs';

// Built once, and begun first: it works while the rest waits for downloads.
const speechServer =
  prepareSpeechServer() &&
  once(spawn(process.execPath, ['scripts/speech-server.mjs'], { stdio: 'inherit' }), 'exit');
setup();
setupAgentPrograms();
setupTestPrograms();
await build();
const check = once(spawn('npm', ['run', '--silent', 'check'], { stdio: 'inherit' }), 'exit');
// Without it its test would be skipped.
if (speechServer && (await speechServer)[0] !== 0) process.exit(1);

// The whole suite keeps the machine busy, so it waits for a fact as long as on a build server.
process.env.CI ??= '1';
const results = join(tmpdir(), `varnolt-tests-${process.pid}.json`);
const reporters = ['--reporter=default', '--reporter=json', `--outputFile.json=${results}`];
const passed = vitest(reporters, { whole: true });
const { numPassedTests, numFailedTests, numPendingTests, numTodoTests } = JSON.parse(
  readFileSync(results, 'utf8'),
);
rmSync(results);

const checked = (await check)[0] === 0;
const failed = numFailedTests + (checked ? 0 : 1) + (passed || numFailedTests > 0 ? 0 : 1);
const skipped = numPendingTests + numTodoTests;
if (!checked) console.log('The check failed: `npm run check` says why.');
console.log(`${numPassedTests} passed, ${failed} failed${skipped > 0 ? `, ${skipped} skipped` : ''}`);
process.exit(failed > 0 || numPassedTests === 0 ? 1 : 0);
