// The files that the agent tried to create, change, move or delete in a turn, and that still are as they were. The
// person reads their names under the answer, whatever the answer says.
import { homedir } from 'node:os';
import { basename, dirname, extname, relative, resolve, sep } from 'node:path';
import {
  claimsUntouchedFile,
  fileNameRef,
} from '../../../../control-core/truthfulness/created-file-claims.ts';
import { archIsHouseFile } from '../../../../shared/house/model.ts';
import { MEDIA_FOLDERS } from '../../../../shared/media/names.ts';
import { attempt } from '../../../core/attempt.ts';
import { namesFile } from '../../../core/document-links.ts';
import { firstNames } from '../../../core/first-names.ts';
import { t } from '../../../core/i18n.ts';
import { stampOf } from '../../../core/look-up.ts';
import { disk, isWithin, resolveSafe } from '../../../core/safe/index.ts';
import { studioOf } from '../../../core/studio-place.ts';
import { LIBRARIES } from '../../commands/copies/libraries.ts';
import { asListed, isAllowedPath, realRoots } from '../../files/index.ts';

const DEEDS = ['created', 'changed', 'moved', 'deleted'] as const;
export type Deed = (typeof DEEDS)[number];
export const NAMES_MAX = 5;

/** "If one is there, the new one is saved as `report-2.docx`" */
const SUPPOSES = /(?<!\p{L})(?:if|would|could|если|бы|եթե)(?!\p{L})/iu;
const SENTENCE_END = /(?<=[.!?։])\s+|\n/;

interface Try {
  readonly deed: Deed;
  readonly stamp: string;
  /** The task whose confirmed plan named the file then. */
  readonly taskId: string | undefined;
  /**
   * Only a plan was missing: the one that was confirmed then, or none. One that the person has confirmed since says what they
   * want.
   */
  readonly without?: { readonly hash: string | undefined };
}

export interface Unmade {
  readonly lines: readonly string[];
  /** New files of which the answer speaks. What became of others the window knows from their steps. */
  readonly missing: readonly string[];
}

/** The plan that the person has confirmed, and the files in it. */
interface Confirmed {
  readonly taskId: string;
  readonly hash: string;
  readonly targets: readonly string[];
}

/**
 * When a file that only a run's copy has is told as missing: where it is named, also where a build is spoken of, or only
 * where the answer says that it was made or changed.
 */
type BesideTold = 'NAMED' | 'BUILD' | 'CLAIMED';

/** For a line under the answer. What lies in another open project is named with that. */
export function firstPaths(root: string, paths: readonly string[]): string {
  const folder = resolveSafe(root);
  const others = realRoots().sort((a, b) => b.length - a.length);
  const names = paths.map((path) => {
    if (isWithin(path, folder)) return relative(folder, path);
    const other = others.find((each) => isWithin(path, each));
    return other ? relative(dirname(other), path) : path;
  });
  return firstNames(names, NAMES_MAX);
}

const SPEAKS_OF_BUILD =
  /(?<!\p{L})(?:(?:re)?buil[dt]|deploy|upload|(?:пере)?соб(?:ер|ра)|сборк|выклад|կառուց|հավաք|վերբեռն)/iu;
export const ORDERS_DELETION =
  /(?<!\p{L})(?:delet|remov|clear|clean|discard|удал|убер|убра|очист|стер|сотр|ջնջ|հեռաց|մաքր)/iu;
/** With that line the person has what the libraries lack. */
const GIVES_INSTALL = /\b(?:npm|pnpm|yarn|bun) (?:add|ci|i|install|link)\b/;
/** A path, also in the middle of a sentence. */
const PATHS = /[\w@.-]*\/[\w@./-]*\w/g;

/** "From `2026-01.html` to `2026-12.html`" speaks of those between them, too. */
export const isAlike = (path: string) => (other: string) =>
  dirname(other) === dirname(path) && extname(other) === extname(path);

export function triedFiles(root: string, confirmed: () => Confirmed | undefined, order = () => '') {
  const tried = new Map<string, Try>();
  /** The person said no to these, or they were made, wherever they have gone since. Neither needs a word. */
  const settled = new Set<string>();
  /** What runs have left only in their own copy. Nobody misses that, unless it is spoken of. */
  const besides = new Map<
    string,
    {
      readonly told: BesideTold;
      readonly stamp: string;
      readonly since: number;
      readonly run: readonly string[];
    }
  >();
  /** What each run would have brought, had it not been held. */
  const held: string[][] = [];
  const realOf = (path: string) => resolveSafe(resolve(root, path));
  /** It was to leave its place. That it was edited there since is no move, and no deletion that somebody has ordered. */
  const isToGo = (path: string) => {
    const deed = tried.get(path)?.deed;
    return deed === 'moved' || (deed === 'deleted' && ORDERS_DELETION.test(order()));
  };

  /**
   * A house, an edit of the film, or an order of a picture, sound or video: the studio shows what comes of it. A chat that
   * was moved to another project keeps its studio in the first one.
   */
  function isShown(path: string): boolean {
    const place = realRoots()
      .map((folder) => relative(folder, path))
      .find(studioOf);
    return place !== undefined && (archIsHouseFile(place) || place.split(sep)[2] === MEDIA_FOLDERS.media);
  }

  const names = (plan: Confirmed | undefined, path: string) =>
    plan?.targets.some((target) => realOf(target) === path) === true;

  function leftOf(deed: Deed): string[] {
    const plan = confirmed();
    /** The person has since agreed to do without it. */
    const isDropped = (path: string) => {
      const { taskId, without } = tried.get(path) ?? {};
      const isPlannedSince = without !== undefined && without.hash !== plan?.hash;
      return (isPlannedSince || taskId === plan?.taskId) && !names(plan, path);
    };
    const isAsItWas = (path: string) =>
      isToGo(path) ? stampOf(path) !== '' : stampOf(path) === tried.get(path)?.stamp;
    const isLeft = (path: string) => !settled.has(path) && isAsItWas(path) && !(plan && isDropped(path));
    return [...tried.keys()].filter((path) => tried.get(path)?.deed === deed && isLeft(path));
  }

  const lines = () =>
    DEEDS.flatMap((deed) => {
      const files = firstPaths(root, leftOf(deed));
      return files ? [t(`main.tasks.not.${deed}`, { files })] : [];
    });

  /** Before each try, whatever becomes of it: the first one shows how the file stood. */
  const note = (deed: Deed, given: string, lacksPlan = false): void =>
    void attempt('[tasks] try not noted', () => {
      if (!given) return;
      const path = realOf(given);
      const stamp = stampOf(path);
      const stays = ['created', 'changed'].includes(deed);
      // It has changed in this turn, whatever else was to come into it.
      if (stays && settled.has(path) && tried.get(path)?.stamp !== stamp) return;
      // A file that was made in this turn may still be there against the agent's will.
      const isAgain = settled.delete(path);
      if (deed !== 'deleted' && !isAgain && tried.has(path)) return;
      // Nobody misses a script that was meant for the system's temporary folder.
      if (!isAllowedPath(path) && !isWithin(path, resolveSafe(homedir()))) return;
      const plan = confirmed();
      const taskId = names(plan, path) ? plan?.taskId : undefined;
      if (stamp || deed === 'created')
        tried.set(path, {
          ...{ deed: stamp && deed === 'created' ? 'changed' : deed, stamp, taskId },
          ...(lacksPlan && { without: { hash: plan?.hash } }),
        });
    });

  return {
    lines,
    note,
    /** `run`: all that the same run has left. Who takes one of them for made means the others, too. */
    noteBeside(given: string, told: BesideTold, run: readonly string[] = []): void {
      const path = realOf(given);
      if (!besides.has(path) && !settled.has(path))
        besides.set(path, { told, stamp: stampOf(path), since: Date.now(), run });
    },
    settle(given: string, deed?: Deed): void {
      const path = realOf(given);
      besides.delete(path);
      if (deed !== 'changed' || !isToGo(path)) settled.add(path);
    },
    noteHeld: (paths: readonly string[]): void => void held.push(paths.map(realOf)),
    /**
     * A later run brought these. What the earlier one would have left or deleted beside them, and nobody has asked for, were
     * its helpers, or a slip: the agent has cleared them away, or lets the file be.
     */
    settleHelpers(brought: readonly string[], order: string): void {
      const made = new Set(brought.map(realOf));
      const beside = held.filter((paths) => paths.some((path) => made.has(path))).flat();
      const isHelper = (path: string) =>
        tried.get(path)?.deed === 'deleted' ? !ORDERS_DELETION.test(order) : !stampOf(path);
      for (const path of beside)
        if (isHelper(path) && !names(confirmed(), path) && !order.includes(basename(path))) settled.add(path);
    },
    /** Whether all that was planned or tried is made, and shown by the studio beside the chat. */
    isAllShown: (planned: readonly string[]): boolean =>
      tried.size > 0 &&
      [...tried.keys(), ...planned.map(realOf)].every(
        (path) => isShown(path) && stampOf(path) !== (tried.get(path)?.stamp ?? ''),
      ),
    /** Whether none of it is made, as the person wanted: they took the wish back, or said no to each file. */
    isCalledOff: (isTakenBack: boolean): boolean =>
      (isTakenBack || tried.size > 0) &&
      [...tried].every(([path, { stamp }]) => (isTakenBack || settled.has(path)) && stampOf(path) === stamp),
    /** Each try is told of once. */
    take(asked = '', answer = ''): Unmade {
      const said = answer.split(SENTENCE_END).filter((sentence) => !SUPPOSES.test(sentence));
      const words = said.join('\n');
      // A file that never was is its agent's own affair, unless the answer speaks of it.
      const created = answer ? leftOf('created') : [];
      const toldOf = created.filter((path) => namesFile(said.join('\n'), path));
      for (const path of created) if (!toldOf.some(isAlike(path))) settled.add(path);
      for (const [place, { told, stamp, since, run }] of besides) {
        const isUntouched = (path: string) => stampOf(path) === besides.get(path)?.stamp;
        if (told === 'CLAIMED') {
          const isClaimed = isUntouched(place) && claimsUntouchedFile(answer, [fileNameRef(place)]);
          for (const path of isClaimed ? [place, ...run.map(realOf).filter(isUntouched)] : [])
            note('created', path);
          continue;
        }
        const within = (words.match(PATHS) ?? []).map(realOf).filter((path) => isWithin(path, place));
        const named = extname(place) && namesFile(words, place) ? [place] : within;
        const isTold =
          told === 'BUILD' && SPEAKS_OF_BUILD.test(`${asked}\n${words}`) && stampOf(place) === stamp;
        // It has moved since, as `slots.rs` to `berths.rs`.
        const hasGone = stamp !== '' && stampOf(place) === '';
        const missed = (named.length > 0 ? named : isTold ? [place] : []).filter(
          (path) => !hasGone && !((disk().stat(path)?.mtimeMs ?? 0) > since),
        );
        const others = missed.length > 0 ? run.map(realOf) : [];
        for (const path of [...missed, ...others.filter(isUntouched)]) note('created', path);
      }
      besides.clear();
      if (GIVES_INSTALL.test(words))
        for (const path of tried.keys()) if (LIBRARIES.test(path)) settled.add(path);
      const taken = { lines: lines(), missing: leftOf('created').map(asListed) };
      tried.clear();
      settled.clear();
      return taken;
    },
  };
}
