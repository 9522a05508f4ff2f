// npm test: prepares a fresh clone, checks, builds, runs every test; the last line counts them.
import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from './build.mjs';
import { setup, setupAgentPrograms, setupTestPrograms } from './setup.mjs';
import { prepareSpeechServer } from './speech-server.mjs';
import { vitest } from './vitest.mjs';

setup();
setupAgentPrograms();
setupTestPrograms();
// Built once, while the check and the build run.
const speechServer =
  prepareSpeechServer() &&
  once(spawn(process.execPath, ['scripts/speech-server.mjs'], { stdio: 'inherit' }), 'exit');
const checked = spawnSync('npm', ['run', '--silent', 'check'], { stdio: 'inherit' }).status === 0;
await build();
// Without it its test would be skipped.
if (speechServer && (await speechServer)[0] !== 0) process.exit(1);

// The whole suite keeps the machine busy, so it waits for a fact as long as on a build server.
process.env.CI ??= '1';
const results = join(tmpdir(), `varnolt-tests-${process.pid}.json`);
const passed = vitest(['--reporter=default', '--reporter=json', `--outputFile.json=${results}`]);
const { numPassedTests, numFailedTests, numPendingTests, numTodoTests } = JSON.parse(
  readFileSync(results, 'utf8'),
);
rmSync(results);

const failed = numFailedTests + (checked ? 0 : 1) + (passed || numFailedTests > 0 ? 0 : 1);
const skipped = numPendingTests + numTodoTests;
if (!checked) console.log('The check failed: see above.');
console.log(`${numPassedTests} passed, ${failed} failed${skipped > 0 ? `, ${skipped} skipped` : ''}`);
process.exit(failed > 0 || numPassedTests === 0 ? 1 : 0);
