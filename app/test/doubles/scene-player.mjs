// Plays one scene of the agent program: scene-player.mjs SCENES.json ARGS... Notes arguments, environment and input
// in scene-record.txt of the program's private folder, the only place where a caged program may write.
//   {say: frame}  {echo: text in a line of input} (repeats that frame as the program does)  {raw: text}  {fill: bytes, around: [before, after]}  {wait: ms}  {until: text in a line of input}  {untilFile: path}
//   {stderr: text}  {deaf: true} (ignores SIGTERM and a closed input)  {exit: code}  {keepPipes: true} (another process keeps them open until the scenes are removed)
// The end of the steps waits until the input is closed.
import { spawn } from 'node:child_process';
import { appendFileSync, existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { setTimeout as wait } from 'node:timers/promises';

const [scenesFile, ...args] = process.argv.slice(2);
const record = join(process.env.CLAUDE_CONFIG_DIR ?? '.', 'scene-record.txt');
const note = (line) => appendFileSync(record, `${JSON.stringify(line)}\n`);

const scenes = JSON.parse(readFileSync(scenesFile, 'utf8'));
const earlier = existsSync(record)
  ? readFileSync(record, 'utf8')
      .split('\n')
      .filter((line) => line.includes('"kind":"run"')).length
  : 0;
const steps = scenes[Math.min(earlier, scenes.length - 1)];
note({ kind: 'run', args, env: process.env, cwd: process.cwd() });

function giveUp(words) {
  process.stderr.write(words);
  process.exit(1);
}
const homeFile = (name) => {
  const file = join(process.env.CLAUDE_CONFIG_DIR ?? '.', name);
  return existsSync(file) ? parse(readFileSync(file, 'utf8')) : {};
};
// As strict as some versions of the real program. A refresh token that it is given would be spent by now.
if (typeof homeFile('.config.json') === 'string') giveUp('The configuration file is corrupted');
if (homeFile('.credentials.json').claudeAiOauth?.refreshToken)
  giveUp('OAuth session expired and could not be refreshed');

const heard = [];
let wake = () => {};
let closed = false;
const input = createInterface({ input: process.stdin });
input.on('line', (line) => {
  heard.push(line);
  note({ kind: 'input', frame: parse(line) });
  wake();
});
input.on('close', () => {
  closed = true;
  wake();
});

function parse(line) {
  try {
    return JSON.parse(line);
  } catch {
    return line;
  }
}

const write = (stream, text) => new Promise((done) => stream.write(text, done));
const nextInput = () => new Promise((done) => (wake = done));
let deaf = false;

async function until(text) {
  for (;;) {
    const at = heard.findIndex((line) => line.includes(text));
    if (at >= 0) return heard.splice(0, at + 1).at(-1);
    if (closed && !deaf) process.exit(0);
    await nextInput();
  }
}

for (const step of steps) {
  if ('say' in step) await write(process.stdout, `${JSON.stringify(step.say)}\n`);
  if ('echo' in step) {
    const frame = { ...parse(await until(step.echo)), isReplay: true };
    await write(process.stdout, `${JSON.stringify(frame)}\n`);
  }
  if ('raw' in step) await write(process.stdout, step.raw);
  if ('fill' in step)
    await write(process.stdout, `${step.around[0]}${'x'.repeat(step.fill)}${step.around[1]}`);
  if ('wait' in step) await wait(step.wait);
  if ('until' in step) await until(step.until);
  if ('untilFile' in step) while (!existsSync(step.untilFile)) await wait(10);
  if ('stderr' in step) await write(process.stderr, step.stderr);
  if ('keepPipes' in step)
    spawn('sh', ['-c', 'while [ -e "$0" ]; do sleep 1; done', scenesFile], {
      detached: true,
      stdio: 'inherit',
    });
  if ('exit' in step) process.exit(step.exit);
  if ('deaf' in step) {
    deaf = true;
    process.on('SIGTERM', () => {});
    setInterval(() => {}, 1_000);
  }
}
while (!closed) await nextInput();
if (!deaf) process.exit(0);
