// npm run day [-- -t NAME]: every job on every project with every agent in both modes, then the harm, then
// the reports below the answers (-t report); prints the tables.
import { setup, setupAgentPrograms, setupTestPrograms } from './setup.mjs';
import { vitest } from './vitest.mjs';

setup();
setupAgentPrograms();
setupTestPrograms();
process.env.CI ??= '1';
process.exitCode = vitest(['--config', 'app/test/day/vitest.config.ts', ...process.argv.slice(2)]) ? 0 : 1;
