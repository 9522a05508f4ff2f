import { documentFacts, linkWord } from '../evidence/changes/document-home-facts.ts';
import { readMoves } from '../evidence/changes/move-look.ts';
import { fileSnapshot } from '../evidence/reads/disk-snapshots.ts';
import { NAMED_LIMIT } from '../task-policy/guard-refusal.ts';

interface Moved {
  readonly from: string;
  readonly to: string;
}

/** Told, not held: a link can't be pointed to the new name before that exists. */
export function linksLeft(moves: readonly Moved[]): string {
  const toOld = readMoves(
    moves.map(({ from, to }) => ({ from, to, gone: true })),
    {},
  )?.params.links;
  const ofNew = moves.flatMap(({ to }) =>
    (documentFacts(to, fileSnapshot(to)?.text ?? null)?.brokenPaths ?? []).map((path) => linkWord(to, path)),
  );
  const links = [...(toOld ?? []), ...ofNew].slice(0, NAMED_LIMIT).join(', ');
  return links && `These links now lead nowhere; point them to the new name: ${links}`;
}
