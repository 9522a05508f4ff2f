import { homedir } from 'node:os';
import { dirname, isAbsolute } from 'node:path';
import { CMD_VERBS, type CmdParseResult } from '../../../shared/cmd-parse.ts';
import { isFolder } from '../../core/look-up.ts';
import { isSecretFile, isWithin, pathResolved, resolveSafe } from '../../core/safe/index.ts';
import { userDataDir } from '../../core/user-data.ts';
import { homeDenyPaths, personalDirs } from './closed-places.ts';

const READ_TOOLS = ['Read', 'Glob', 'Grep'];
const GRANT_READ_VERBS = ['list', 'read', 'search'];
const GLOB_META_RE = /[*?[{]/;

// In memory only: after a restart the card asks again.
const chatGrants = new Map<string, Set<string>>();

/** The folder that a card's Allow would open, or the empty text: the yes then holds for this one action only. */
export function computeGrantDir(rawPath: unknown): string {
  const path = String(rawPath ?? '');
  // The agent's shell may stand in any folder, so a relative path names no place here.
  if (!isAbsolute(path) || isSecretFile(path)) return '';
  const real = resolveSafe(path);
  if (!pathResolved(real)) return '';
  const folder = isFolder(real) ? real : dirname(real);
  if (folder === dirname(folder) || !isFolder(folder) || isSecretFile(folder)) return '';

  const home = resolveSafe(homedir());
  const keyPlaces = [userDataDir(), ...homeDenyPaths()].map(resolveSafe);
  const landmarks = [home, ...keyPlaces, ...personalDirs().map(resolveSafe)];
  const opensKeys = folder === home || keyPlaces.some((place) => isWithin(folder, place));
  const coversLandmark = landmarks.some((place) => place !== folder && isWithin(place, folder));
  return opensKeys || coversLandmark ? '' : folder;
}

/** Remembers for one chat the folder that its card's button opened. */
export function grantChatRoot(chatId: unknown, rawPath: unknown): string {
  const chat = String(chatId ?? '');
  const folder = chat && computeGrantDir(rawPath);
  if (folder) chatGrants.set(chat, (chatGrants.get(chat) ?? new Set()).add(folder));
  return folder;
}

export const chatRoots = (chatId: unknown): string[] => [...(chatGrants.get(String(chatId ?? '')) ?? [])];

interface GrantDeps {
  /** Whether a path lies in the chat's read belt; without it nothing lies outside. */
  inBelt?(path: string): boolean;
  parseCmd?(command: unknown): CmdParseResult;
}

/** The path outside the belt whose folder Allow would open on this question, or the empty text. */
export function outsideGrantPath(
  toolName: string,
  input: Readonly<Record<string, unknown>> | null | undefined,
  { inBelt, parseCmd }: GrantDeps = {},
): string {
  if (!inBelt) return '';
  const candidates = READ_TOOLS.includes(toolName)
    ? toolPaths(input ?? {})
    : toolName === 'Bash' && parseCmd
      ? commandPaths(input?.command, parseCmd)
      : [];
  return candidates.find((path) => isAbsolute(path) && !inBelt(path)) ?? '';
}

function toolPaths(input: Readonly<Record<string, unknown>>): string[] {
  const named = [input.file_path, input.path, input.notebook_path].filter(
    (path): path is string => typeof path === 'string' && path !== '',
  );
  if (named.length > 0) return named;
  const { pattern } = input;
  if (typeof pattern !== 'string' || !isAbsolute(pattern)) return [];
  const plain = pattern.split(GLOB_META_RE, 1)[0] ?? '';
  // Whole segments only: "/Users/a/Doc*" is a question about "/Users/a/".
  const folder = plain.slice(0, plain.lastIndexOf('/') + 1);
  return folder.length > 1 ? [folder] : [];
}

function commandPaths(command: unknown, parseCmd: NonNullable<GrantDeps['parseCmd']>): string[] {
  if (String(command ?? '').includes('>')) return [];
  const links = parseCmd(command).links ?? [];
  const onlyReads = links.every((link) => GRANT_READ_VERBS.includes(CMD_VERBS.get(link.prog) ?? ''));
  return onlyReads ? links.flatMap((link) => link.paths) : [];
}
