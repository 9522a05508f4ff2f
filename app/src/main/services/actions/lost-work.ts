// What a file has lost in this answer: the agent hears of it at once, and what is still missing at its end the person reads.
import type { FileTurn } from './file-turn.ts';
import { workSince } from './hand-work.ts';
import type { CopyChange } from './manifest.ts';
import { isWorkedIn } from './own-output.ts';

/** Each once: the same row may be told twice, once with fewer of its cells. */
function toldOnce(lines: readonly string[]): string {
  const all = [...new Set(lines)].toSorted((one, other) => other.length - one.length);
  const isTold = (line: string, at: number) =>
    all.slice(0, at).some((longer) => line.split(' · ').every((cell) => longer.includes(cell)));
  return all.filter((line, at) => !isTold(line, at)).join('; ');
}

/** What a file has lost of the person's own work, and where the agent has written it in its own words, also of its looks. */
export function noteLost(lost: FileTurn['lost'], change: CopyChange): void {
  const { path, work, outputKind } = change;
  if (!change.lost && !work?.words) return;
  const { words, things, looks } = change.lost ?? { words: [], things: [], looks: [] };
  const own = work?.words?.lost ?? (isWorkedIn(change) ? [...words, ...looks] : []);
  // What a program leaves out of its own letters beside their work, it has put there.
  const word = !(outputKind && work?.words) ? 'lostLooks' : work.isGuess ? 'likelyWork' : 'lostWork';
  const gone = toldOnce(word === 'lostLooks' ? [...own, ...things, ...looks] : own);
  const missed = toldOnce(word === 'lostLooks' ? [...own, ...things] : own);
  const back = work?.words?.back.join('; ') ?? '';
  lost.delete(path);
  if (gone || back) lost.set(path, { gone, missed, back, word });
  else if (outputKind && work?.isAnew) lost.set(path, { gone, missed, back, word: 'handWork' });
}

/** With a file tool, too, the agent may put back what its command has left out. */
export function notePutBack(turn: FileTurn, path: string, next: string): void {
  const { lost, replaced, replacedWords, copies } = turn;
  const told = lost.get(path);
  const work = told?.missed || told?.back ? workSince(turn, path, next) : undefined;
  if (!told || !work) return;
  const [missed, back] = [toldOnce(work.lost), work.back.join('; ')];
  lost.delete(path);
  if (missed || back) return void lost.set(path, { ...told, gone: missed, missed, back });
  replaced.delete(replacedWords.get(path)?.words ?? '');
  replacedWords.delete(path);
  copies.delete(path);
}
