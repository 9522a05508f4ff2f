// A file of a project's media library goes to the trash only when no document of the project's chats shows it.
import { basename, dirname, join } from 'node:path';
import type { Trashed } from '../../../shared/media/runs.ts';
import { kindOf, studioDocTitle } from '../../../shared/studio-docs.ts';
import { orElse } from '../../core/attempt.ts';
import { readdirSync, readFileSync } from '../../core/safe/patient-fs.ts';
import type { Desk } from './media-desk.ts';
import { failure } from './media-net.ts';

/** The name of the first one. A page writes a Russian name in the form of an address. */
function documentWith(studios: string, file: string): string | undefined {
  const names = [`/${basename(file)}`, encodeURI(`/${basename(file)}`)];
  const paths = readdirSync(studios, { withFileTypes: true })
    .filter((entry) => entry.isDirectory())
    .map(({ name }) => join(studios, name))
    .flatMap((dir) => orElse(() => readdirSync(dir), []).map((name) => join(dir, name)))
    .filter((path) => ['doc', 'page'].includes(kindOf(path) ?? ''));
  const found = paths.find((path) => {
    const text = orElse(() => readFileSync(path, 'utf8'), '');
    return names.some((name) => text.includes(name));
  });
  return found && studioDocTitle(basename(found));
}

/** `dir`: the studio folder of a chat. */
export async function trashFromLibrary(desk: Desk, dir: string, file: string): Promise<Trashed> {
  const name = orElse(() => documentWith(dirname(dir), file), undefined);
  return name ? failure('main.mstudio.inDocument', { name }) : desk.trash(file);
}
