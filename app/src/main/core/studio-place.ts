import { sep } from 'node:path';
import { STUDIO_DIR } from '../../shared/file-types.ts';

/** The folder of the chat's studio that holds this path; the empty text outside the studios. */
export function studioOf(relative: string): string {
  const [top = '', studio = '', inside] = relative.split(sep);
  return inside !== undefined && top.normalize() === STUDIO_DIR ? studio : '';
}

/** A document that the person looks at as it is written, not code. */
export const isStudioPage = (relative: string): boolean =>
  /\.html?$/i.test(relative) && studioOf(relative) !== '';
