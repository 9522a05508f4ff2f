// What of a studio belongs to its site.
import type { Dirent } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { filesShownBy } from '../../../shared/page-files.ts';
import { kindOf } from '../../../shared/studio-docs.ts';
import { orElse } from '../../core/attempt.ts';
import { readdirSync, readFileSync, statSync } from '../../core/safe/patient-fs.ts';
import { shortPictures } from '../files/index.ts';

const SITE_FILES_MAX = 300;
const SITE_BYTES_MAX = 50 * 1024 * 1024;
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

/** What leads on from a page: other pages, and scripts, which may hold the menu of them all. */
const LINK_END = /\.(?:html?|m?js)(?![a-z])/gi;
const LINK_MAX = 800;
const linksIn = (path: string): string[] => {
  const text = readFileSync(path, 'utf8');
  return [...text.matchAll(LINK_END)].map(({ index, 0: { length } }) =>
    text.slice(Math.max(0, index - LINK_MAX), index + length),
  );
};

/** "menu.html" stands in "old-menu.html", too. */
const leadsTo = (link: string, { rel }: SiteFile): boolean =>
  [rel, encodeURI(rel)].some(
    (name) => link.endsWith(name) && /["'`/=(]/.test(link.at(-name.length - 1) ?? ''),
  );

/** The pages of a site that can't be reached from this one by their names. */
export function pagesBeside(page: string, site: readonly SiteFile[]): SiteFile[] {
  let [reached, beside] = [
    [page],
    site.filter(({ rel, abs }) => abs !== page && /\.(?:html?|m?js)$/i.test(rel)),
  ];
  while (reached.length > 0) {
    const links = reached.flatMap(linksIn);
    const found = beside.filter((file) => links.some((link) => leadsTo(link, file)));
    beside = beside.filter((file) => !found.includes(file));
    reached = found.map(({ abs }) => abs);
  }
  return beside.filter(({ rel }) => /\.html?$/i.test(rel));
}

/** Asked for by browsers and search engines, without a link. */
const ASKED_FOR = /^(?:favicon\.ico|robots\.txt|sitemap\.xml)$/i;

/** "list.json" stands in "price-list.json", too. */
const names = (text: string, name: string): boolean =>
  text
    .split(name)
    .slice(0, -1)
    .some((before) => !/[\p{L}\p{N}_.-]/u.test(before.at(-1) ?? ''));

/** What lies among the pages and nothing they load names: notes, a photo, the script that made an invoice and its data. */
export function filesBeside(site: readonly SiteFile[]): SiteFile[] {
  const isOfSite = ({ rel }: SiteFile) => /\/|\.(?:html?|css)$/i.test(rel) || ASKED_FOR.test(rel);
  let [reached, beside] = [site.filter(isOfSite), site.filter((file) => !isOfSite(file))];
  while (reached.length > 0 && beside.length > 0) {
    const texts = reached
      .filter(({ rel }) => /\.(?:html?|css|m?js|json)$/i.test(rel))
      .map(({ abs }) => shortPictures(readFileSync(abs, 'utf8')).shown);
    const isNamed = (name: string) => texts.some((text) => names(text, name));
    reached = beside.filter(({ rel }) => isNamed(rel) || isNamed(encodeURI(rel)));
    beside = beside.filter((file) => !reached.includes(file));
  }
  return beside;
}

/**
 * What the pages of a site show and the site lacks, since it lies elsewhere: a visitor would see a gap. The site is
 * published by then, whatever has become of a page since.
 */
export function missingFrom(site: readonly SiteFile[]): string[] {
  const known = new Set(site.map(({ rel }) => rel));
  const shown = site
    .filter(({ rel }) => /\.html?$/i.test(rel))
    .flatMap(({ rel, abs }) =>
      filesShownBy(orElse(() => readFileSync(abs, 'utf8'), '')).map((name) => join(dirname(rel), name)),
    );
  return [...new Set(shown)].filter((name) => !known.has(name)).map((name) => basename(name));
}
