// A card's headline, made of our own words and the names in the command. It never understates what will happen.
import { editPhrase } from './card-review.ts';
import type { PermissionCard } from './channels/permissions.ts';
import { type CmdLink, type CmdParseResult, cmdParse } from './cmd-parse.ts';
import { permBaseName, permInstallWhat } from './perm-steps.ts';
import type { Params } from './strings/entry.ts';
import { t } from './t.ts';

export type ActionClass = 'edit' | 'cmdRead' | 'cmdFiles';
type Form = Readonly<Partial<Record<'one' | 'many' | 'glob' | 'none', string>>>;
type Table<Value> = Readonly<Record<string, Value>>;

const PERM_WHAT_FORM: Table<Form> = {
  list: { one: 'list', many: 'listMany', glob: 'listGlob', none: 'listHere' },
  listDeep: { one: 'listDeep', many: 'listDeepMany', glob: 'listDeepGlob', none: 'listHereDeep' },
  read: { one: 'read', many: 'readMany', glob: 'readGlob' },
  search: { one: 'searchIn' },
  searchDeep: { one: 'searchDeep', none: 'searchHereDeep' },
  mkdir: { one: 'mkdir', many: 'mkdirMany' },
  delete: { one: 'delete', many: 'deleteMany', glob: 'deleteGlob' },
  deleteTree: { one: 'deleteTree', many: 'deleteTreeMany', glob: 'deleteTreeGlob' },
  copy: { one: 'copy' },
  move: { one: 'move' },
  script: { one: 'script' },
};
const PERM_DEEP_FORM: Table<string> = { list: 'listDeep', delete: 'deleteTree', search: 'searchDeep' };
const PERM_CHAIN_FORM: Table<string> = { mkdir: 'mkdirPath', rmdir: 'rmdirPath' };
const PERM_OVER_FORM: Table<string> = { copy: 'copyOver', move: 'moveOver' };
const PERM_CMD_CLASS_PROVEN: Table<ActionClass> = {
  list: 'cmdRead',
  read: 'cmdRead',
  search: 'cmdRead',
  mkdir: 'cmdFiles',
  copy: 'cmdFiles',
};
const PERM_NAMES_MAX = 3;
const PERM_GLOB = /[*?[\]]/;
const PERM_HERE_PATH = /^\.\/*$/;

const say = (key: string | undefined, params?: Params) => (key ? t(`perm.what.${key}`, params) : '');
const permWhereName = (path: string) => (PERM_HERE_PATH.test(path) ? say('hereName') : permBaseName(path));

function permNames(paths: readonly string[], namer = permBaseName): string {
  const names = paths.slice(0, PERM_NAMES_MAX).map(namer).join(', ');
  const left = paths.length - PERM_NAMES_MAX;
  return left > 0 ? `${names} ${say('more', { n: left })}` : names;
}

/** A file that keeps its name goes to a folder. */
function permTargetName(source: string, target: string, { typed }: PermissionCard): string {
  const name = permBaseName(target);
  if (name !== permBaseName(source)) return name;
  const path = typed && !target.startsWith('/') ? `${typed.project}/${typed.folder}/${target}` : target;
  return path.split('/').filter(Boolean).at(-2) ?? name;
}

const folderOf = (path: string) => path.slice(0, path.replace(/\/+$/, '').lastIndexOf('/') + 1);
/** Under a new name in its folder: "Move a.md to b.md" would sound as if b.md were a place. */
const isRenamed = (source: string, target: string) => folderOf(source) === folderOf(target);

/** A cut line is never parsed: its head says nothing about the whole. */
const permCmdOf = (card: PermissionCard): CmdParseResult =>
  card.detailCut === true
    ? { code: 'other', links: null }
    : cmdParse(card.argv ?? (card.detail || card.label));

function permCmdWhat(card: PermissionCard): string {
  const { code, links } = permCmdOf(card);
  const [link, ...filters] = links ?? [];
  if (!link || filters.some(({ paths, deep }) => paths.length > 0 || deep)) return '';
  const form = PERM_WHAT_FORM[(link.deep && PERM_DEEP_FORM[code]) || code] ?? {};
  const { paths, pattern } = link;
  const [path, second] = paths;
  const isHere = !path || (!second && PERM_HERE_PATH.test(path));
  const hasGlob = paths.some((each) => PERM_GLOB.test(each));
  if (code === 'search') {
    if (!pattern || hasGlob) return '';
    const key = (isHere && form.none) || (path && form.one);
    return say(key, { name: pattern, where: permNames(paths, permWhereName) });
  }
  if (!path || (code === 'list' && isHere)) return say(form.none);
  const name = permBaseName(path);
  if (hasGlob) return second ? '' : say(form.glob, { name });
  // With "c", "e" or "m" the program runs the code or module after the flag, and the file is only its argument.
  if (code === 'script') return /[./]/.test(path) && !/[cem]/.test(link.flags) ? say(form.one, { name }) : '';
  if (code in PERM_OVER_FORM) {
    if (!second || paths.length > 2) return '';
    const params = { name, to: permTargetName(path, second, card), gone: permBaseName(second) };
    // A command of the workspace writes nothing over without keeping it.
    if (card.dstTaken === true) return say(card.typed ? `${code}Keeping` : PERM_OVER_FORM[code], params);
    // Else it may be a folder.
    const isFile = /\.[a-z]\w*$/i.test(second);
    return say(code === 'move' && isFile && isRenamed(path, second) ? 'rename' : form.one, params);
  }
  if (isChain(link)) return second ? '' : say(PERM_CHAIN_FORM[link.prog], { name });
  return second ? say(form.many, { names: permNames(paths) }) : say(form.one, { name });
}

const isChain = ({ prog, flags, paths }: CmdLink) =>
  prog in PERM_CHAIN_FORM && flags.includes('p') && paths.some((path) => /\/[^/]/.test(path));

function permEditWhat(card: PermissionCard): string {
  const { label: name, detail, creates, movedFrom, fileCount } = card;
  if (fileCount) return say(editPhrase(card), { n: fileCount });
  if (!name) return say('editAny');
  // A file that is moved among the orders is one, too.
  if (movedFrom && creates !== 'order')
    return say(isRenamed(movedFrom, detail) ? 'rename' : 'move', {
      name: permBaseName(movedFrom),
      to: permTargetName(movedFrom, detail, card),
    });
  return say(editPhrase(card), { name });
}

/** What a command does, in a short phrase; empty where none is honest, and for every other card. */
export const permDeed = (card: PermissionCard): string =>
  card.kind === 'command' ? permInstallWhat(card) || permCmdWhat(card) : '';

/** The goal or the result that a plan's card is about. */
export const permSubject = ({ parts }: PermissionCard): string =>
  parts?.find(({ look }) => look === 'main' || look === 'prose')?.values?.join(', ') ?? '';

export function permWhatText(card: PermissionCard): string {
  const { kind, label = '' } = card;
  if (kind === 'question') return t('perm.card.question.title') + (label ? `: ${label}` : '');
  if (kind === 'edit') return permEditWhat(card);
  if (kind === 'command') return permDeed(card) || say('command');
  // The bare name of a tool tells the person nothing.
  return /\s/.test(label) ? label : say('tool');
}

/** What stands behind the card's disclosure; empty when the phrase says it all. */
export function permRawText({ kind, label, detail, detailCut }: PermissionCard, phrase: string): string {
  const cut = detailCut === true ? '…' : '';
  if (kind === 'edit') return detail && detail !== label ? detail + cut : '';
  if (kind === 'command') return (detail || label || '') + cut;
  return [...new Set([label, detail])].filter((text) => text && text !== phrase).join('\n');
}

/** What may be allowed for the rest of the turn. It rests on the main process's proof: the window sees no disk. */
export function permClassOf(card: PermissionCard): ActionClass | '' {
  if (card.bulkSafe !== true) return '';
  if (card.kind === 'edit') return 'edit';
  return (card.kind === 'command' && PERM_CMD_CLASS_PROVEN[permCmdOf(card).code]) || '';
}
