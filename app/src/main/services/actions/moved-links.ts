import { dirname, resolve } from 'node:path';
import { orElse } from '../../core/attempt.ts';
import { isThere } from '../../core/safe/index.ts';
import { documentFacts, linkWord } from '../evidence/changes/document-home-facts.ts';
import { readMoves } from '../evidence/changes/move-look.ts';
import { recordFor } from '../evidence/project/project-snapshot.ts';
import { fileSnapshot } from '../evidence/reads/disk-snapshots.ts';
import { NAMED_LIMIT } from '../task-policy/guard-refusal.ts';

interface Moved {
  readonly from: string;
  readonly to: string;
}

const PAGE = /\.html?$/i;
const PAGES_MAX = 50;
/** What a page shows or leads to, beside it: no other site, and nothing that it holds itself. */
const PLACE = /\b(?:src|href|poster)\s*=\s*["']\s*(?![a-z][\w+.-]*:|[/#?\s])([^"'#?]{1,1024})/gi;

function placesIn(page: string): string[] {
  const text = fileSnapshot(page)?.text ?? '';
  return [...text.matchAll(PLACE)].map(([, place = '']) =>
    resolve(dirname(page), orElse(() => decodeURIComponent(place), place).trim()),
  );
}

/** A page whose photo has moved shows a gap there, and so does a page that has moved without it. */
function gapsInPages(moves: readonly Moved[]): string[] {
  const gone = new Set(moves.map(({ from }) => from));
  const known = [...(recordFor(moves[0]?.from ?? '')?.files.keys() ?? [])];
  const pages = new Set([...moves.map(({ to }) => to), ...known].filter((path) => PAGE.test(path)));
  return [...pages].slice(0, PAGES_MAX).flatMap((page) => {
    const hasMoved = moves.some(({ to }) => to === page);
    const lost = placesIn(page).filter((place) => (hasMoved || gone.has(place)) && !isThere(place));
    return [...new Set(lost)].map((place) => linkWord(page, place));
  });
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
  const links = [...(toOld ?? []), ...ofNew, ...gapsInPages(moves)].slice(0, NAMED_LIMIT).join(', ');
  return links && `These links now lead nowhere; point them to the new name: ${links}`;
}
