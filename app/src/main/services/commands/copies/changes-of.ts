import { join } from 'node:path';
import { outputOf } from '../../../../control-core/commands/program-output.ts';
import type { CopyChange } from '../../actions/manifest.ts';
import { type Collection, ignoredOf } from '../../evidence/runs/native-run-check.ts';
import { isBuiltKind, isKeptKind } from '../../files/index.ts';
import { builtBy } from './ignored-files.ts';

type Carried = Exclude<Collection, { readonly code: unknown }>;

const NEW_FOLDER = { operation: 'create_directory', beforeRevision: null, content: null } as const;

/** What a command made, by its places in the project. */
export async function changesOf(
  { directories, changes }: Carried,
  root: string,
  line: string,
  own?: readonly string[],
): Promise<CopyChange[]> {
  const isOutput = outputOf(line);
  const isBuilt = builtBy(line, own);
  // A name that stands in no line is a program's, if one ran.
  const runsProgram = isOutput('\0', true);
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
  return all.map(({ relative, names, ...change }) => {
    const isIgnored = names.every((name) => ignored.has(name));
    const isBuild = isIgnored && names.every(isBuiltKind);
    const isKept = isIgnored && 'made' in change && isKeptKind(relative);
    const kind = isKept || (isIgnored && names.every(isBuilt)) ? 'IGNORED' : isBuild ? 'BUILD' : true;
    return {
      path: join(root, relative),
      ...change,
      ...((isKept || isOutput(relative, isBuild)) && ({ isOutput: kind } as const)),
      ...(runsProgram && ({ mayBeOutput: true } as const)),
    };
  });
}
