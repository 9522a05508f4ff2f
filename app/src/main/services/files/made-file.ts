// A chart, a table for Excel, a letter, a cut recording or a table of a million rows that a script makes. Nobody can judge
// such bytes, so a command may bring only the kinds that are looked at and never run, and their bytes have to be what the
// name says. A document that its script never closed lacks its end.
import { basename, extname } from 'node:path';
import { isImageBytes } from '../../core/img.ts';
import { JUDGED_MAX_BYTES } from './text-file.ts';

/** Of one command, or of the old ones in whose place they come. Each is held in memory while it is looked at. */
export const MADE_MAX_BYTES = 128 * 1024 * 1024;

const ZIP = ['PK\x03\x04', 'PK\x05\x06'] as const;
/** What they begin and end with. */
const DOCUMENTS: Readonly<Record<string, readonly [head: string, end: string]>> = {
  '.pdf': ['%PDF', '%%EOF'],
  '.docx': ZIP,
  '.xlsx': ZIP,
  '.pptx': ZIP,
  // What runs in a document is looked at, too.
  '.docm': ZIP,
  '.xlsm': ZIP,
  '.pptm': ZIP,
  // LibreOffice's own.
  '.odt': ZIP,
  '.ods': ZIP,
  '.odp': ZIP,
  // So is what lies in an archive.
  '.zip': ZIP,
};
const SQLITE = /^53514c69746520666f726d6174/;
/** How many films, and photos from phones begin. */
const FILM = /^.{8}66747970/;
const WEB_FILM = /^1a45dfa3/;
const SCAN = /^(?:49492a00|4d4d002a)/;
/** What sounds, films, databases and other pictures than those of pages begin with, in hexadecimal. */
const HEADS: Readonly<Record<string, RegExp>> = {
  '.ico': /^00000100/,
  '.mp3': /^(?:494433|ff[ef])/,
  '.wav': /^52494646.{8}57415645/,
  '.ogg': /^4f676753/,
  '.flac': /^664c6143/,
  '.m4a': FILM,
  '.mp4': FILM,
  '.mov': FILM,
  '.webm': WEB_FILM,
  '.mkv': WEB_FILM,
  '.avif': FILM,
  '.heic': FILM,
  '.tif': SCAN,
  '.tiff': SCAN,
  '.bmp': /^424d/,
  '.db': SQLITE,
  '.sqlite': SQLITE,
  '.sqlite3': SQLITE,
};
const HEAD_BYTES = 13;
/** The end of a ZIP file may stand before a comment of that length. */
const END_BYTES = 65_557;
const KINDS = new Set([...Object.keys({ ...DOCUMENTS, ...HEADS }), '.png', '.jpg', '.jpeg', '.webp', '.gif']);

export const isMadeKind = (path: string): boolean => KINDS.has(extname(path).toLowerCase());

/** Letters, bills and tables for people. */
export const isOfficeKind = (path: string): boolean => /\.(?:pdf|(?:doc|ppt|xls)[mx]|od[tsp])$/i.test(path);

/** What a script or an application notes in it, its next run counts on. */
export const isDatabase = (path: string): boolean => HEADS[extname(path).toLowerCase()] === SQLITE;

/**
 * As bundlers name a picture: `logo-BSCNiteP.png`, `logo.8a3f01c2.png`. People put words and years there: `my-holidays.png`,
 * `chart-2026-Q4.png`.
 */
const HASHED =
  /[-.](?![a-zA-Z\d]*(?:19|20)\d\d)(?![a-zA-Z\d]*[a-z]{5})(?=\w*[a-z])(?=\w*[\dA-Z])[a-zA-Z\d]{8,}\.\w+$/;
/** With what a compiler has made comes its record of that: by an old one it would take the old program for the new. */
const BUILT =
  /\.(?:[cm]?js|css|map|html?|d\.[cm]?ts|pyc|class|jar|o|a|so|dylib|dll|exe|rlib|rmeta|wasm|tsbuildinfo)$/i;
export const hasHashedName = (path: string): boolean =>
  HASHED.test(basename(path)) && !isOfficeKind(path) && !isData(path);
/** What builds are made of. Where git ignores it, nobody works in it. */
export const isBuiltKind = (path: string): boolean => BUILT.test(path) || hasHashedName(path);

export const isPageKind = (path: string): boolean => /\.(?:html?|md|txt)$/i.test(path);

/** A draft, maybe with whole documents in it. */
export const isMail = (path: string): boolean => /\.eml$/i.test(path);

/** A person types into it though a program has made it, and would miss that when the program makes it anew. */
export const isTypedKind = (path: string): boolean =>
  isPageKind(path) || /\.(?:eml|ics|vcf|rtf|tex|rst|adoc|org|svg|[ct]sv|ipynb)$/i.test(path);

/** With a release come its checksums, maybe signed. */
const DATA =
  /\.(?:[ct]sv|tab|jsonl?|ndjson|geojson|xml|gpx|kml|ics|vcf|eml|sql|txt|log|(?:md5|sha\d+)(?:sums?)?)$|(?:^|\/)(?:MD5|SHA\d+|CHECK)SUMS(?:\.(?:asc|sig))?$/i;
/** Programs obey these, so they are judged, and none is as long as a table. */
const STEERING =
  /^(?:package|composer|npm-shrinkwrap|deno|pom|build|CMakeLists|.*(?:[.-]lock|config|settings|requirements).*)\.(?:json|xml|txt)$/i;
const IN_HIDDEN = /(?:^|\/)\.[^/.][^/]*\/[^/]*$/;

/** A table or another text that nobody reads whole once it is long. */
export const isData = (path: string): boolean =>
  DATA.test(path) && !STEERING.test(basename(path)) && !IN_HIDDEN.test(path);

export const isTable = (path: string): boolean => /\.(?:[ct]sv|tab)$/i.test(path);

export const isLongData = (path: string, size: number): boolean => size > JUDGED_MAX_BYTES && isData(path);

/** Without a text, it is what a script keeps for its next run, such as a fast copy of a table. No plan could name it. */
export const isKeptKind = (path: string): boolean => !(isMadeKind(path) || isData(path) || isBuiltKind(path));

export function isMadeFile(path: string, bytes: Buffer): boolean {
  const ext = extname(path).toLowerCase();
  const media = HEADS[ext];
  if (media) return media.test(bytes.toString('hex', 0, HEAD_BYTES));
  const [head, end] = DOCUMENTS[ext] ?? [];
  if (!head || !end) return isImageBytes(bytes, ext);
  return bytes.toString('latin1', 0, head.length) === head && bytes.subarray(-END_BYTES).includes(end);
}
