import { spawnSync } from 'node:child_process';
import { existsSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { ENGINE_REL } from '../src/main/services/voice/whisper-files.ts';
import { tempFolder } from './temp-folder.ts';

// With the server and its source there, the command has only the model to fetch.
test.runIf(existsSync(ENGINE_REL) && existsSync('engines/source/node_modules')).each([
  ['another file', 'tiny', 'echo other > "$5"', /not that model.*\n.*\n.*models\/ggml-tiny\.bin/],
  ['no network', 'small', 'exit 4', /could not be fetched.*\n.*466 MiB.*\n.*models\/ggml-small\.bin/],
  ['an unknown name', '../x', 'exit 0', /no model "\.\.\/x".*large-v3-turbo/],
])('%s leaves no model, and the command says what to do', (_name, model, download, words) => {
  const tools = tempFolder();
  const data = tempFolder();
  // The first program that the download script looks for.
  for (const name of ['wget2', 'wget'])
    writeFileSync(join(tools, name), `#!/bin/sh\n${download}\n`, { mode: 0o755 });
  const env = { ...process.env, PATH: `${tools}:${process.env.PATH}`, VARNOLT_USER_DATA: data };
  const { status, stderr } = spawnSync(process.execPath, ['scripts/voice.mjs', model], {
    env,
    encoding: 'utf8',
  });
  expect([status, stderr]).toEqual([1, expect.stringMatching(words)]);
  // The listing is recursive, so a left-over `models/ggml-tiny.bin` would stay in it and fail the
  // test; only the bare folder `models` may remain.
  expect(readdirSync(data, { recursive: true }).filter((name) => name !== 'models')).toEqual([]);
});
