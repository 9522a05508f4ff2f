// What a publishing would do to the site that is online: which files go, and which page a visitor sees first.
import { existsSync } from 'node:fs';
import { basename, join } from 'node:path';
import { kindOf } from '../../../shared/studio-docs.ts';
import { lastPlaceOf, START_PAGE, startPageAt, studiosAt, unfinishedOf } from './published-sites.ts';
import { filesBeside, pagesBeside, type SiteFile } from './site-files.ts';

/** No name for a file of a site. */
const NOT_SENT = /["\\\r\n]/;

const isStart = ({ rel }: SiteFile) => rel.toLowerCase() === START_PAGE;
const isPage = (name: string) => kindOf(name) === 'page';

/**
 * The page that the site begins with, for a site without a start page of its own. It stays the same one, whichever is in
 * view, whichever studio has it now, and also on another server.
 */
function startOf(site: readonly SiteFile[], page: string, studio: string, place: string) {
  const studios = studiosAt(place);
  const starter = studios.get(START_PAGE);
  const first = starter
    ? startPageAt(place)
    : (unfinishedOf(studio)?.start ?? startPageAt(lastPlaceOf(studio)));
  const same = site.find(({ rel }) => rel === first);
  // The start page of another studio stays. One that is gone can't be asked to publish its own again.
  if (same || (starter && starter !== studio && existsSync(starter))) return same;
  // It was renamed, if just one page is new.
  const added = site.filter(({ rel }) => isPage(rel) && !studios.has(rel));
  return starter && added.length === 1 ? added[0] : site.find(({ abs }) => abs === page);
}

export function planSite(studio: string, page: string, site: readonly SiteFile[], place: string) {
  const [studios, before] = [studiosAt(place), lastPlaceOf(studio)];
  const studiosBefore = studiosAt(before);
  /** What another studio no longer has, and this one has now, was moved here. */
  function ownerOf(name: string): string {
    const owner = studios.get(name) ?? '';
    const source = (name === START_PAGE && startPageAt(place)) || name;
    const isHere = site.some(({ rel }) => rel === source);
    return isHere && existsSync(owner) && !existsSync(join(owner, source)) ? studio : owner;
  }
  // One of the same name may be another that nobody has published yet.
  const wasOnline = ({ rel }: SiteFile) => [studios, studiosBefore].some((at) => at.get(rel) === studio);
  // A page that may not leave under its own name doesn't leave as the start page either.
  const own = site.find(isStart);
  const copied = own ? undefined : startOf(site, page, studio, place);
  const first = own ?? copied ?? site.find(({ abs }) => abs === page);
  const hasOnePage = site.filter(({ rel }) => isPage(rel)).length === 1;
  const began = studios.has(START_PAGE) ? startPageAt(place) || START_PAGE : '';
  // The page in view may be a list of customers, which an agent has made to be printed. Also an only page is asked about when it
  // would take the place of the one with which the site begins.
  const isMeant = own ? !pagesBeside(page, site).includes(own) : hasOnePage && !(copied && began);
  const beside = [
    ...(first && !isMeant ? [first] : []),
    ...pagesBeside(first?.abs ?? page, site),
    ...filesBeside(site),
  ].filter((file) => !wasOnline(file));
  const all = copied ? [...site, { abs: copied.abs, rel: START_PAGE }] : site;
  // The project's own folder may be called «Café "Sun"».
  const files = all.filter(({ abs, rel }) => !NOT_SENT.test(rel) && !/[\r\n]/.test(abs));
  const names = files.map(({ rel }) => rel);

  const hasStart = files.some(isStart);
  const begins = hasStart ? (copied?.rel ?? START_PAGE) : began;

  const replaced = names.map(ownerOf).find((owner) => owner && owner !== studio);
  const neighbours = [studio, ...studiosBefore.values()];
  const stranger = [...studios.values()].find((owner) => !neighbours.includes(owner));
  /** The folder in the server's data was changed for another site, perhaps. */
  const strays = stranger && before && before !== place && ![...studios.values()].includes(studio);

  const isPlain = begins === basename(page) && (begins === began || (!began && hasOnePage));
  return {
    files,
    names,
    copied: copied?.rel,
    beside: beside.map(({ rel }) => rel),
    hasStart,
    /** No start page was sent there from here before. */
    hasFirstStart: hasStart && !began,
    /** What a visitor sees first; the empty text where the person can't but know it. */
    begins: isPlain ? '' : begins,
    /** Pages that the studio no longer has. Nothing is deleted there. */
    left: [...studios].flatMap(([name, owner]) =>
      owner === studio && isPage(name) && !names.includes(name) ? [name] : [],
    ),
    /** To be agreed to, when there is a studio: its files would be replaced, or are of another site than before. */
    question: {
      studio: strays ? stranger : replaced,
      start: begins === began ? '' : begins,
      before: strays ? before : '',
    },
  };
}
