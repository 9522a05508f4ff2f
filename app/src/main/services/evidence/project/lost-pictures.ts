// "![Money that came in](/home/me/shop/reports/money.png)": where no such file is, the person sees only the caption.
import { dirname, isAbsolute, join } from 'node:path';
import { linkPaths, withoutCode } from '../../../core/document-links.ts';
import { isFar } from '../../../core/mounts.ts';
import { isThere, isWithin } from '../../../core/safe/index.ts';
import { realRoots, silentRoots } from '../../files/index.ts';
import { filesAt } from './untouched-files.ts';

const PICTURE = /!\[[^\]\n]{0,1000}\]\((?:[^()\n]|\([^()\n]{0,1024}\)){1,4096}\)/g;

/** As they are written, the pictures of an answer that lie nowhere. In a draft some may still be to come: "photos/you.jpg". */
export function lostPictures(answer: string): string[] {
  if (!answer.includes('![')) return [];
  const roots = realRoots();
  if (silentRoots().length > 0 || roots.some(isFar)) return [];
  const isOfProject = (path: string) =>
    roots.some((root) =>
      isAbsolute(path) ? isWithin(path, root) : path.includes('/') && isThere(join(root, dirname(path))),
    );
  return [...withoutCode(answer).matchAll(PICTURE)].flatMap(([picture]) =>
    linkPaths(picture).some((path) => isOfProject(path) && filesAt(path, roots).length === 0) ? picture : [],
  );
}
