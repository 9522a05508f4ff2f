// npm run voice [MODEL]: builds the speech server, and fetches its model into the data folder.
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import {
  createReadStream,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
} from 'node:fs';
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { installPrograms } from './setup.mjs';
import { buildSpeechServer, speechSource } from './speech-server.mjs';

/**
 * Only silences the closing hint; without an argument or variable the model is still `small`.
 */
const PREFERRED = 'large-v3-turbo';

/**
 * Never returns, so it can stand as the last operand where a model's row is looked up.
 */
function fail(text) {
  console.error(text);
  process.exit(1);
}

/** As the workspace finds it. */
function dataFolder() {
  const { VARNOLT_USER_DATA, XDG_DATA_HOME } = process.env;
  const system =
    process.platform === 'darwin'
      ? join(homedir(), 'Library', 'Application Support')
      : XDG_DATA_HOME || join(homedir(), '.local', 'share');
  // `||` lets an empty variable count as unset. A relative path is taken from the current folder.
  return resolve(VARNOLT_USER_DATA || join(system, 'varnolt'));
}

async function sha1Of(file) {
  // The file goes through the hash in pieces, so a large model is never held in memory whole.
  const hash = createHash('sha1');
  await pipeline(createReadStream(file), hash);
  return hash.digest('hex');
}

const name = process.argv[2] ?? process.env.PLV_WHISPER_MODEL_NAME ?? 'small';
const scripts = join(speechSource(), 'models');
const table = readFileSync(join(scripts, 'README.md'), 'utf8');
/**
 * A row such as "| tiny | 75 MiB | `<40 hex digits>` |" gives the name `tiny`, the size `75 MiB`
 * and the sum. The table's heading has no such sum and drops out.
 */
const rows = [...table.matchAll(/^\| *(\S+) *\| *([^|]+?) *\| *`([0-9a-f]{40})` *\|/gm)];
const [, , size, sha1] =
  rows.find((row) => row[1] === name) ??
  fail(`There is no model "${name}". These are known: ${rows.map((row) => row[1]).join(', ')}.`);
// Comes before the download, so a failed build costs no fetched model.
if (!buildSpeechServer()) process.exit(1);

const folder = join(dataFolder(), 'models');
const fileName = `ggml-${name}.bin`;
const model = join(folder, fileName);
mkdirSync(folder, { recursive: true, mode: 0o700 });

/** The download script checks nothing, so the file gets its name only after its sum. Answers what went wrong. */
async function fetchModel() {
  installPrograms([{ names: ['curl', 'wget'], debian: 'curl', needed: false }]);
  // One name for every try: what an interrupted one left goes with the next.
  const incoming = join(folder, '.incoming');
  // Must come first: `mkdirSync` without `recursive` throws when the folder is still there.
  rmSync(incoming, { recursive: true, force: true });
  mkdirSync(incoming);
  try {
    console.log(`Fetching the model "${name}" (${size}).`);
    const script = [join(scripts, 'download-ggml-model.sh'), name, incoming];
    const { status } = spawnSync('sh', script, { stdio: ['ignore', 'ignore', 'inherit'] });
    const fetched = join(incoming, fileName);
    if (status !== 0 || !existsSync(fetched)) return 'The model could not be fetched.';
    if ((await sha1Of(fetched)) !== sha1) return 'What was fetched is not that model, and is thrown away.';
    // Both paths lie under the same folder, so this is a plain rename, and it replaces a model
    // whose sum was wrong. Nothing is returned, which the caller reads as success.
    renameSync(fetched, model);
  } finally {
    rmSync(incoming, { recursive: true, force: true });
  }
}

// A model with the right sum is kept, so a second run downloads nothing.
if (!existsSync(model) || (await sha1Of(model)) !== sha1) {
  const problem = await fetchModel();
  if (problem)
    fail(
      `${problem}\nGet whisper.cpp's ${fileName} (${size}, SHA-1 ${sha1}) elsewhere, and put it at\n  ${model}`,
    );
}

console.log(`Dictation is ready: ${model}`);
/**
 * Counts the model just made ready too, so more than one means there is another to choose from.
 */
const models = readdirSync(folder).filter((file) => /^ggml-.+\.bin$/.test(file));
if (models.length > 1 && name !== PREFERRED)
  console.log(`Several models lie there. To use this one:\n  PLV_WHISPER_MODEL_NAME=${name} npm start`);
