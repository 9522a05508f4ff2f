import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { mayRun, placeProgram, quoted } from './place-program.ts';

const REAL = 'app/test/programs/node_modules/@anthropic-ai/claude-code-linux-x64/claude';

export const realClaudeMayRun = (): boolean => mayRun(REAL);

/** Puts the real program into a home, pointed at a double of its service. */
export function installRealClaude(
  home: string,
  serviceUrl: string,
  env: Record<string, string> = {},
): string {
  const all: Record<string, string> = {
    ANTHROPIC_BASE_URL: serviceUrl,
    ANTHROPIC_API_KEY: 'test-key',
    CLAUDE_CODE_DISABLE_NONESSENTIAL_TRAFFIC: '1',
    DISABLE_TELEMETRY: '1',
    DISABLE_ERROR_REPORTING: '1',
    DISABLE_AUTOUPDATER: '1',
    CLAUDE_CODE_MAX_RETRIES: '1',
    ...env,
  };
  const exports = Object.entries(all).map(([name, value]) => `export ${name}=${quoted(value)}`);
  return placeProgram(home, 'claude', `${exports.join('\n')}\nexec ${quoted(resolve(REAL))} "$@"`);
}

/** One step of a scene; see scene-player.mjs. */
export type SceneStep =
  | { say: unknown }
  | { echo: string }
  | { raw: string }
  | { fill: number; around: [before: string, after: string] }
  | { wait: number }
  | { until: string }
  | { untilFile: string }
  | { stderr: string }
  | { deaf: true }
  | { keepPipes: true }
  | { exit: number };

interface SceneRecord {
  readonly runs: readonly { args: readonly string[]; env: Record<string, string>; cwd: string }[];
  readonly input: readonly unknown[];
}

/** Puts a program into a home that plays a scene and notes what it was given. One list of steps for each run. */
export function installSceneClaude(
  home: string,
  claudeHome: string,
  scenes: readonly (readonly SceneStep[])[],
): { seen(): SceneRecord } {
  const scene = join(home, 'scene.json');
  writeFileSync(scene, JSON.stringify(scenes));
  const player = resolve('app/test/doubles/scene-player.mjs');
  placeProgram(home, 'claude', `exec ${quoted(process.execPath)} ${quoted(player)} ${quoted(scene)} "$@"`);
  return {
    seen() {
      const lines = readRecord(claudeHome);
      return {
        runs: lines.filter(({ kind }) => kind === 'run') as unknown as SceneRecord['runs'],
        input: lines.filter(({ kind }) => kind === 'input').map(({ frame }) => frame),
      };
    },
  };
}

function readRecord(claudeHome: string): { kind: string; frame?: unknown }[] {
  const marker = join(claudeHome, 'scene-record.txt');
  if (!existsSync(marker)) return [];
  // The program may be in the middle of the last line.
  return readFileSync(marker, 'utf8')
    .split('\n')
    .slice(0, -1)
    .map((line) => JSON.parse(line));
}
