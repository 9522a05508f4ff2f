// What a shell line moves or deletes. A sub-command that the readers can't read is not seen here.
import { basename, isAbsolute, join } from 'node:path';
import { programName, scanArguments } from '../../../../control-core/commands/line-scanner.ts';
import { cmdParse } from '../../../../shared/cmd-parse.ts';
import { isFolder } from '../../../core/look-up.ts';
import { claudeReadPath } from '../reads/command-receipts.ts';

/** Real paths. `to` is null for a deletion; `gone` says that a run has already deleted the source. */
export interface Move {
  readonly from: string;
  readonly to: string | null;
  readonly gone?: boolean;
}

/** Flags that don't change what moves where. The `-n` of git is a dry run, and stays to make the line unreadable. */
const QUIET_FLAGS = { mv: /^-[finv]+$/, gitMv: /^-[fkv]+$/ };

function commandWords(words: readonly string[]): readonly string[] {
  const isGit = programName(words[0] ?? '') === 'git' && (words[1] === 'mv' || words[1] === 'rm');
  const plain = isGit ? words.slice(1) : words;
  if (programName(plain[0] ?? '') !== 'mv') return plain;
  return plain.filter((word) => !QUIET_FLAGS[isGit ? 'gitMv' : 'mv'].test(word));
}

/** Relative paths are placed only while the working folder is known. */
export function movesOfLine(line: string, startFolder: unknown): Move[] {
  let cwd = typeof startFolder === 'string' && isAbsolute(startFolder) ? startFolder : null;
  const created = new Set<string>();
  return (scanArguments(line) ?? []).flatMap((words): Move[] => {
    if (programName(words[0] ?? '') === 'cd') {
      cwd = words.length === 2 && !words[1]?.startsWith('-') ? claudeReadPath(words[1], cwd) : null;
      return [];
    }
    const { code, links } = cmdParse(commandWords(words));
    if (code !== 'move' && code !== 'delete' && code !== 'mkdir') return [];
    const written = links?.[0]?.paths ?? [];
    const places = written.map((word) => claudeReadPath(word, cwd)).filter((place) => place !== null);
    if (places.length < written.length) return [];
    if (code === 'delete') return places.map((from) => ({ from, to: null }));
    if (code === 'mkdir') {
      for (const place of places) created.add(place);
      return [];
    }
    const to = places.pop() ?? '';
    const goInside = places.length > 1 || written.at(-1)?.endsWith('/') || created.has(to) || isFolder(to);
    return places.map((from) => ({ from, to: goInside ? join(to, basename(from)) : to }));
  });
}
