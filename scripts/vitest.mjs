// npm run tests [-- vitest arguments]: the tests alone, on a loopback-only network.
import { spawnSync } from 'node:child_process';
import { existsSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, relative, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { onLoopback } from './loopback.mjs';

/** Whether every test passed. With `whole`, none may have been skipped because its program is missing. */
export function vitest(args, { whole = false } = {}) {
  const list = join(tmpdir(), `varnolt-missing-programs-${process.pid}`);
  rmSync(list, { force: true });
  const { command, env } = onLoopback([process.execPath, 'node_modules/vitest/vitest.mjs', 'run', ...args]);
  const { status } = spawnSync(command[0], command.slice(1), {
    stdio: 'inherit',
    env: { ...env, VARNOLT_MISSING_PROGRAMS: list },
  });
  const isWhole = !existsSync(list);
  if (!isWhole) nameMissing(list);
  return status === 0 && (isWhole || !whole);
}

/** The tests have noted there which program each file lacked: see app/test/needed-program.ts. */
function nameMissing(list) {
  const files = new Map();
  for (const line of readFileSync(list, 'utf8').trim().split('\n')) {
    const [program, file] = line.split('\t');
    files.set(program, (files.get(program) ?? new Set()).add(relative('.', file)));
  }
  rmSync(list);
  for (const [program, without] of files)
    console.error(`Without ${program} tests were skipped in ${[...without].join(', ')}`);
  console.error('`npm test` installs what is missing.');
}

/** The first argument that names no test file. Vitest would answer with every pattern that it looked for. */
function misspelt(args) {
  const tests = ['app/src', 'app/test'].flatMap((folder) =>
    readdirSync(folder, { recursive: true })
      .filter((name) => name.endsWith('.test.ts'))
      .map((name) => join(folder, name).toLowerCase()),
  );
  const isName = (arg, place) => !arg.startsWith('-') && !/^-[^=]*$/.test(args[place - 1] ?? '');
  const pathOf = (name) => relative('.', resolve(name.replace(/:\d+$/, ''))).toLowerCase();
  return args.filter(isName).find((name) => !tests.some((test) => test.includes(pathOf(name))));
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  const args = process.argv.slice(2);
  const wrong = args.includes('--config') ? undefined : misspelt(args);
  if (wrong) console.error(`No test file is called ${wrong}`);
  process.exitCode = !wrong && vitest(args) ? 0 : 1;
}
