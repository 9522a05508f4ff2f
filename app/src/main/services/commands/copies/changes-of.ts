import { join } from 'node:path';
import { outputOf } from '../../../../control-core/commands/program-output.ts';
import type { CopyChange } from '../../actions/manifest.ts';
import { type Collection, ignoredOf } from '../../evidence/runs/native-run-check.ts';
import { isBuiltKind, isData, isKeptKind } from '../../files/index.ts';
import { builtBy } from './ignored-files.ts';

type Carried = Exclude<Collection, { readonly code: unknown }>;

const NEW_FOLDER = { operation: 'create_directory', beforeRevision: null, content: null } as const;

/** What a command made, by its places in the project. `own`: the programs that the agent itself has written of late. */
export async function changesOf(
  { directories, changes }: Carried,
  root: string,
  line: string,
  own?: readonly string[],
): Promise<CopyChange[]> {
  const changed = changes.flatMap(({ operation, relative }) => (operation === 'edit_file' ? relative : []));
  const [isOutput, isOutputOfOthers] = [outputOf(line, [], changed), outputOf(line, own, changed)];
  const isBuilt = builtBy(line, own, changed);
  const folders = directories.map(({ relative, ...made }) => ({
    ...{ ...NEW_FOLDER, ...made, relative },
    names: [`${relative}/`],
  }));
  const files = changes.map((change) => ({
    ...change,
    ...(change.movedFrom && { movedFrom: join(root, change.movedFrom) }),
    names: [change.relative, change.movedFrom ?? []].flat(),
  }));
  const all = [...folders, ...files];
  const ignored = await ignoredOf(
    root,
    all.flatMap(({ names }) => names),
  );
  const isIgnoredBuild = ({ names }: (typeof all)[number]) =>
    names.every((name) => ignored.has(name) && isBuiltKind(name));
  function kindOf(each: (typeof all)[number]): CopyChange['outputKind'] {
    const { relative, names, ...change } = each;
    const isMade = 'made' in change;
    const isIgnored = names.every((name) => ignored.has(name));
    const isBuild = isIgnoredBuild(each);
    if (isIgnored && isMade && isKeptKind(relative)) return 'IGNORED';
    if (!isOutput(relative, isBuild)) return undefined;
    if (isIgnored && names.every(isBuilt)) return 'IGNORED';
    // A program of the agent's own ran beside it, or `xargs sed` may have meant any file: but nobody writes a build by hand.
    if (isBuild && isOutputOfOthers(relative, true)) return 'IGNORED';
    // What the agent's own program writes are its own words, too: it must have read the text that it changes so.
    const isText = change.operation === 'edit_file' && !isMade && !isData(relative);
    return isText && !isOutputOfOthers(relative) ? undefined : 'PLAIN';
  }
  return all.map((each) => {
    const { relative, names: _, ...change } = each;
    const outputKind = kindOf(each);
    return {
      ...{ path: join(root, relative), ...change },
      ...(outputKind && { outputKind }),
      ...(isIgnoredBuild(each) && ({ isIgnoredBuild: true } as const)),
    };
  });
}
