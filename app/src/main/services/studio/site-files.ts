// What of a studio belongs to its site.
import type { Dirent } from 'node:fs';
import { join } from 'node:path';
import { kindOf } from '../../../shared/studio-docs.ts';
import { readdirSync, readFileSync, statSync } from '../../core/safe/patient-fs.ts';

export const SITE_FILES_MAX = 300;
export const SITE_BYTES_MAX = 50 * 1024 * 1024;
const SITE_DEPTH = 3;
const SITE_EXT =
  /\.(html?|css|m?js|json|txt|xml|svg|png|jpe?g|gif|webp|avif|ico|woff2?|ttf|otf|mp4|webm|mp3|wav|ogg)$/i;
const SITE_DIRS = /^(css|js|img|images|assets|fonts|media|static)$/i;

export interface SiteFile {
  /** Below the studio folder, joined by "/". */
  readonly rel: string;
  readonly abs: string;
}

function entriesOf(dir: string): Dirent[] {
  try {
    return readdirSync(dir, { withFileTypes: true }).filter(({ name }) => !name.startsWith('.'));
  } catch {
    return [];
  }
}

/** Nothing when the site is over its caps. */
export function siteFiles(dir: string, deny: (path: string) => boolean): SiteFile[] | undefined {
  const files: SiteFile[] = [];
  let bytes = 0;
  const take = (parts: readonly string[]) => {
    const abs = join(dir, ...parts);
    try {
      if (deny(abs)) return;
      bytes += statSync(abs).size;
      files.push({ rel: parts.join('/'), abs });
    } catch {
      // It vanished meanwhile.
    }
  };
  const walk = (parts: readonly string[]) => {
    const isTop = parts.length === 0;
    for (const entry of entriesOf(join(dir, ...parts))) {
      if (files.length > SITE_FILES_MAX) return;
      const { name } = entry;
      const isStudiosOwn = isTop && ['design', 'arch'].includes(kindOf(name) ?? '');
      if (entry.isFile() && SITE_EXT.test(name) && !isStudiosOwn) take([...parts, name]);
      if (entry.isDirectory() && parts.length < SITE_DEPTH && (!isTop || SITE_DIRS.test(name)))
        walk([...parts, name]);
    }
  };
  walk([]);
  return files.length > SITE_FILES_MAX || bytes > SITE_BYTES_MAX ? undefined : files;
}

/** The pages of a site that can't be reached from this one by their names. */
export function pagesBeside(page: string, site: readonly SiteFile[]): SiteFile[] {
  const isReached = (text: string, { rel }: SiteFile) => text.includes(rel) || text.includes(encodeURI(rel));
  let [reached, beside] = [[page], site.filter(({ rel, abs }) => /\.html?$/i.test(rel) && abs !== page)];
  while (reached.length > 0) {
    const texts = reached.map((path) => readFileSync(path, 'utf8'));
    const found = beside.filter((file) => texts.some((text) => isReached(text, file)));
    beside = beside.filter((file) => !found.includes(file));
    reached = found.map(({ abs }) => abs);
  }
  return beside;
}
