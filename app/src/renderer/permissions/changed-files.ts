// The files of a change that is allowed as a whole. What happens to one is asked for only when the person opens it.
import type { PermissionCard } from '../../shared/channels/permissions.ts';
import { el } from '../base/el.ts';
import { drawLongList } from '../base/long-list.ts';
import { sundrel } from '../base/sundrel.ts';
import { projectWith } from '../state/projects.ts';
import { detailBlock, scrolling, shortened } from './card-parts.ts';

function fileRow(permId: string, path: string, place: number): HTMLElement {
  const project = projectWith(path)?.path ?? '';
  const row = el(
    'details',
    'perm-changed',
    el('summary', '', shortened(project ? path.replaceAll(`${project}/`, '') : path)),
  );
  row.addEventListener(
    'toggle',
    async () => row.append(detailBlock(await sundrel().permChange(permId, place), 'perm-change')),
    { once: true },
  );
  // One shows what the change is like.
  row.open = place === 0;
  return row;
}

export function changedFiles({ permId, detail }: PermissionCard): HTMLElement {
  const box = scrolling(el('div', 'perm-raw perm-files'));
  const rows = new Map<number, HTMLElement>();
  const paths = detail.split('\n').map((path, place) => ({ path, place }));
  drawLongList(box, paths, ({ path, place }) => {
    const row = rows.get(place) ?? fileRow(permId, path, place);
    rows.set(place, row);
    return row;
  });
  return box;
}
