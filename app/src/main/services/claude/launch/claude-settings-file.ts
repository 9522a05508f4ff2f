import { createHash } from 'node:crypto';
import { readdirSync, rmSync } from 'node:fs';
import { isAbsolute, join } from 'node:path';
import { messageOf } from '../../../../shared/errors.ts';
import { textOf } from '../../../../shared/values.ts';
import { attempt } from '../../../core/attempt.ts';
import { warn } from '../../../core/log.ts';
import { redactSecrets } from '../../../core/safe/index.ts';
import { buildSecretDenyRules } from '../../engines/claude-cage.ts';
import { claudeSealedDir } from '../../engines/engine-homes.ts';
import { keepOwnFile } from './own-file.ts';

const REASON = 'Действие проверяет приложение VARNOLT: ';
const [BEFORE_FOLDER, AFTER_FOLDER] = JSON.stringify({
  hookSpecificOutput: {
    hookEventName: 'PreToolUse',
    permissionDecision: 'ask',
    permissionDecisionReason: `${REASON}@`,
  },
}).split('@');
const GATE_SCRIPT = `#!/bin/sh
# VARNOLT sub-agent gate: "ask" makes the program ask the workspace through can_use_tool, and tell where its shell stands
case "$PWD" in *[\\\\\\"[:cntrl:]]*) folder= ;; *) folder=$PWD ;; esac
printf '%s%s%s' '${BEFORE_FOLDER}' "$folder" '${AFTER_FOLDER}'
exit 0
`;

/** The folder that the gate has put into the program's question. */
export function shellFolder(reason: unknown): string | undefined {
  const folder = textOf(reason).startsWith(REASON) ? textOf(reason).slice(REASON.length) : '';
  return isAbsolute(folder) ? folder : undefined;
}

const STALE =
  /^(?:(?:deny-settings|subagent-gate-settings|settings-[0-9a-f]{16})\.json|rules-[0-9a-f]{16}\.md)$/;

/** The shell takes the path literally, whatever blank, quote or dollar sign it holds. */
const shellQuoted = (path: string) => `'${path.replaceAll("'", `'\\''`)}'`;

/** What an agent with a shell may never run; the rest is asked step by step. */
export function fullModeDisallowed(): string[] {
  const programs = [
    'codex',
    'chmod',
    'chown',
    'sudo',
    'su',
    'doas',
    'rm',
    '/bin/rm',
    '/usr/bin/rm',
    'rmdir',
    'shred',
  ];
  return [...programs.flatMap((program) => [`Bash(${program} *)`]), 'Bash(codex)', 'Bash(sudo)', 'Bash(su)'];
}

/** Named by its content: a start never rewrites the file that another window's process reads. */
function keepByContent(name: string, text: string, ending: string): string {
  const digest = createHash('sha1').update(text).digest('hex').slice(0, 16);
  const file = join(claudeSealedDir(), `${name}-${digest}.${ending}`);
  keepOwnFile(file, text, 0o600);
  return file;
}

/** The rules travel in a file: one argument holds only 128 KiB. Null: no start. */
export function ensureClaudeRules(rules: string): string | null {
  try {
    return keepByContent('rules', rules, 'md');
  } catch (error) {
    warn('[claude] файл правил не записан:', redactSecrets(messageOf(error)));
    return null;
  }
}

/** The only settings the program gets: closed secrets, and the gate through which each step is asked. Null: no start. */
export function ensureClaudeSettings(gateMatcher: string): string | null {
  try {
    const home = claudeSealedDir();
    const gate = join(home, 'subagent-gate.sh');
    const hook = { matcher: gateMatcher, hooks: [{ type: 'command', command: shellQuoted(gate) }] };
    const settings = JSON.stringify({
      permissions: { deny: buildSecretDenyRules() },
      ...(gateMatcher ? { hooks: { PreToolUse: [hook] } } : {}),
    });
    if (gateMatcher) keepOwnFile(gate, GATE_SCRIPT, 0o555);
    return keepByContent('settings', settings, 'json');
  } catch (error) {
    const reason = redactSecrets(messageOf(error));
    warn('[claude] файл защиты доступа (запреты и проверки) не записан:', reason);
    return null;
  }
}

/** Removes settings and rules that no live window uses. */
export function cleanupStaleSettings(home: string, keepBasenames: Iterable<string> = []): void {
  const keep = new Set(keepBasenames);
  attempt('[claude] старые файлы защиты не убраны (не критично)', () => {
    for (const name of readdirSync(home)) {
      if (STALE.test(name) && !keep.has(name)) rmSync(join(home, name), { force: true });
    }
  });
}
