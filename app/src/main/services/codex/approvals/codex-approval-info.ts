import { isAbsolute } from 'node:path';
import texts from '../../../../../data/task-tools.json' with { type: 'json' };
import { cmdParse } from '../../../../shared/cmd-parse.ts';
import { isRecord, listOf, recordOf, textOf } from '../../../../shared/values.ts';
import { t } from '../../../core/i18n.ts';
import { baseName, isSecretFile } from '../../../core/safe/index.ts';
import { alwaysAsk, opensPackedSecret, toolPathOperands } from '../../access/access-levels.ts';
import { commandBulkSafe, commandPlaces, commandTargetTaken } from '../../access/bulk-safe.ts';
import { openedText } from '../../access/opened-words.ts';
import { getPolicy } from '../../access/perm-policy.ts';
import { secretsNamed, secretTestAt, wordsOf } from '../../access/secret-patterns.ts';
import { outsideReadable } from '../../engines/claude-cage.ts';
import { keptCopiesWord } from '../../engines/kept-copies.ts';
import { closedToShells, secretsIn, trackedSecrets } from '../../engines/project-secrets.ts';
import { turnBelt } from '../../engines/turn-belt.ts';
import { enabledRoots, isWritablePath } from '../../files/index.ts';
import type { Frame } from '../server/codex-frames.ts';
import { cmdShellBody, cmdText, codexCmdLabel } from '../stream/codex-cmd-labels.ts';
import type { CodexTurn } from '../turn/codex-turn.ts';
import type { CardInfo } from './codex-door.ts';

const OPENS_CLOSED = 'This line was not run, because it opens a closed file. Leave that out to run the rest.';
const SHOWN_BLANK =
  'Your own shell shows these blank: {files}. Where you need them, run the line with varnolt_command: there the user is asked.';
const DETAIL_CHARS = 500;
const SHOWN_FILES = 3;
/** The kinds of change that take no file away. */
const PATCH_SAFE_KINDS: ReadonlySet<string> = new Set(['add', 'update']);
/** Deeper shapes than the real ones aren't examined, so they are never let through in bulk. */
const PATCH_SCAN_DEPTH = 3;

/** What a card says of an approval; `params` hold the announced action, not the request's own copy. */
export function approvalCardInfo(
  method: string,
  params: Frame,
  isProtected: (path: string) => boolean,
): CardInfo {
  const item = recordOf(params.item);
  const raw = params.command ?? item.command;
  const command = cmdText(raw);
  if (command) return commandInfo(raw, command, textOf(params.cwd) || textOf(item.cwd));
  const changes = params.fileChanges ?? params.changes ?? item.changes;
  const files = changedFiles(changes);
  if (files.length > 0 || /applyPatch|fileChange/i.test(method)) return editInfo(changes, files, isProtected);
  const input = isRecord(params.arguments) ? params.arguments : params;
  return { kind: 'tool', label: method, detail: '', input };
}

function commandInfo(raw: unknown, command: string, folder: string): CardInfo {
  const argv = Array.isArray(raw) ? raw.map((word) => String(word ?? '')) : undefined;
  const cwd = folder || undefined;
  // The server wraps every command in a login shell, of which a card could only say that it runs one.
  const body = cmdShellBody(raw);
  const ownWords = body === command ? argv : undefined;
  return {
    kind: 'command',
    label: codexCmdLabel(command),
    detail: body,
    cwd,
    bulkSafe: commandBulkSafe(argv ?? command, { cwd, isSafePath: isWritablePath }),
    dstTaken: commandTargetTaken(ownWords ?? body, { cwd }),
    closedFiles: secretsIn(body, closedToShells),
    ...(ownWords && { argv: ownWords }),
  };
}

function editInfo(changes: unknown, files: string[], isProtected: (path: string) => boolean): CardInfo {
  const names = files.slice(0, SHOWN_FILES).map(baseName);
  const isInside = files.every((file) => isWritablePath(file) && !isProtected(file));
  return {
    kind: 'edit',
    label: names.join(', ') || t('main.perm.editFiles'),
    detail: files.join('\n').slice(0, DETAIL_CHARS),
    bulkSafe: files.length > 0 && isInside && patchBulkSafe(changes),
    changes: listOf(changes).map((change) => ({ newText: textOf(recordOf(change).diff) })),
  };
}

function changedFiles(changes: unknown): string[] {
  const paths = Array.isArray(changes)
    ? changes.map((change) => textOf(recordOf(change).path))
    : Object.keys(recordOf(changes));
  return paths.filter(Boolean);
}

/** True when a patch only adds and changes files, each in its place. */
export function patchBulkSafe(changes: unknown): boolean {
  const all = Array.isArray(changes) ? changes : Object.values(recordOf(changes));
  return all.length > 0 && all.every((each) => PATCH_SAFE_KINDS.has(kindName(each, 0)) && !hasMove(each, 0));
}

/** A change names its kind in `type`, in `kind`, or as its only member. */
function kindName(change: unknown, depth: number): string {
  if (typeof change === 'string') return change.trim().toLowerCase();
  if (!isRecord(change) || depth > PATCH_SCAN_DEPTH) return '';
  const named = change.type ?? change.kind;
  if (named !== undefined) return kindName(named, depth + 1);
  const [only = '', ...more] = Object.keys(change);
  return more.length > 0 ? '' : only.toLowerCase();
}

function hasMove(change: unknown, depth: number): boolean {
  if (typeof change !== 'object' || change === null) return false;
  if (depth > PATCH_SCAN_DEPTH) return true;
  const { move_path, movePath } = change as Frame;
  if ((move_path ?? movePath ?? null) !== null) return true;
  return Object.values(change).some((member) => hasMove(member, depth + 1));
}

type Rights = Pick<CodexTurn, 'level' | 'autonomous'>;

/** The person's word now, not at the turn's start. */
export const isAutonomous = ({ autonomous }: Rights): boolean => autonomous && getPolicy('codex') === 'auto';

/** Whether this turn may read outside the enabled folders without asking, and what. */
export const readAnywhereOf = (turn: Rights): ((path: string) => boolean) | undefined =>
  turn.level === 'full' && isAutonomous(turn) ? outsideReadable : undefined;

/** Whether the person must see a card also in the autonomous mode. */
export function approvalAlwaysAsk(
  info: CardInfo | undefined,
  turn: Rights & Pick<CodexTurn, 'ag' | 'rec'>,
): boolean {
  if (!info) return true;
  if (info.kind === 'edit') return info.bulkSafe !== true;
  const isOpen = readAnywhereOf(turn);
  const isAtHome = turnBelt(turn.ag, turn.rec.chatId);
  const deps = {
    isSafePath: isWritablePath,
    isSecretPath: isSecretFile,
    parseCmd: cmdParse,
    readAnywhere: (path: string) => isAtHome(path) || isOpen?.(path) === true,
  };
  if (info.kind === 'command') {
    const targetTaken = info.dstTaken === true;
    const command = cmdShellBody(info.argv ?? info.detail);
    const folders = [textOf(info.cwd), ...commandPlaces(command, info.cwd)];
    return alwaysAsk(
      'command',
      { command },
      {
        ...deps,
        isSecretPath: secretTestAt(info.cwd),
        targetTaken,
        secretsNamed: (words) => secretsNamed(words, folders),
      },
    );
  }
  const readOnly = info.readOnly === true;
  return alwaysAsk('tool', { outsideTool: true, paths: toolPathOperands(info.input), readOnly }, deps);
}

/** Without it the agent would take the files that its cage hides for missing or empty. */
export function closedFilesWord(files: string): string {
  const tracked = new Set(trackedSecrets(enabledRoots()).map(baseName));
  const word = files.split(', ').some((name) => tracked.has(name)) ? SHOWN_BLANK : texts.words.closedFiles;
  return word.replace('{files}', () => files);
}

/** For a read that opens only what the cage hides: no yes of the person would help it. */
export function wordForVainRead({ detail, cwd }: CardInfo): string | undefined {
  const opened = openedText(detail);
  if (opensPackedSecret(opened)) return;
  const found = secretsNamed(wordsOf(opened), [textOf(cwd), ...commandPlaces(detail, cwd)]);
  const hidden = closedToShells(enabledRoots());
  if (found.length === 0 || !found.every((path) => hidden.includes(path))) return;
  return `${OPENS_CLOSED} ${closedFilesWord([...new Set(found.map(baseName))].join(', '))}`;
}

/** For the workspace's copies of replaced files, which no right opens. */
export function wordForKeptCopies({ kind, detail, cwd }: CardInfo, turn: Pick<CodexTurn, 'ag' | 'rec'>) {
  if (kind !== 'command') return undefined;
  return keptCopiesWord(commandPlaces(detail, cwd), turnBelt(turn.ag, turn.rec.chatId ?? ''));
}

export const absoluteTargets = (input: unknown): string[] =>
  toolPathOperands(input).filter((path) => isAbsolute(path));
