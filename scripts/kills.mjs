// npm run kills [-- KILLS [SEED [JOB,JOB]]]: kills the running workspace in the middle of its work, on full disks, too,
// and looks what is lost.
import { vitest } from './vitest.mjs';

const [kills = '20', seed = '1', jobs = ''] = process.argv.slice(2);
if (!/^[1-9]\d*$/.test(kills) || !/^\d+$/.test(seed)) {
  console.error('npm run kills -- KILLS [SEED [JOB,JOB]], as in: npm run kills -- 200 7 claude,house');
  process.exit(2);
}
Object.assign(process.env, { KILLS: kills, KILLS_SEED: seed, KILLS_JOBS: jobs });
process.exitCode = vitest(['--config', 'app/test/kills/vitest.config.ts']) ? 0 : 1;
