// Nobody can judge the bytes of a font, an archive or a very long table. What lies in the project already brings nothing
// new, though: neither as a copy, nor packed into a ZIP, nor unpacked from one.
import { basename, extname, join } from 'node:path';
import { gunzipSync } from 'node:zlib';
import { orElse } from '../../../core/attempt.ts';
import { breathe } from '../../../core/breathe.ts';
import { isSecretFile, isSurelySecret, readPlainFile, redactSecrets } from '../../../core/safe/index.ts';
import { isZip, zipEntries } from '../../../core/zip-entries.ts';
import {
  type Acting,
  actingIn,
  actsLike,
  isMacroKind,
  isOfficeKind,
  MADE_MAX_BYTES,
} from '../../files/index.ts';
import { isCode } from '../project/project-snapshot-facts.ts';
import { CLONE_BYTES_MAX, fileState, haveSameBytes, inBatches, projectFiles } from './project-files.ts';

const isZipName = (path: string) => extname(path).toLowerCase() === '.zip';
const entriesOf = (zip: Buffer) => orElse(() => [...zipEntries(zip)], undefined);
type Entry = NonNullable<ReturnType<typeof entriesOf>>[number];
/** A small archive may claim to hold gigabytes. */
const unpacked = ({ size, read }: Entry) =>
  size <= CLONE_BYTES_MAX ? orElse(() => read(size), undefined) : undefined;

const isGzip = (bytes: Buffer) => bytes.length > 2 && bytes.readUInt16BE(0) === 0x1f8b;

/** What is packed in it, with the names as far as the archive tells them. */
function* partsOf(bytes: Buffer): Generator<readonly [name: string, part: Buffer | undefined]> {
  if (isZip(bytes)) for (const entry of entriesOf(bytes) ?? []) yield [entry.name, unpacked(entry)];
  if (isGzip(bytes))
    yield ['', orElse(() => gunzipSync(bytes, { maxOutputLength: CLONE_BYTES_MAX }), undefined)];
}

/** As much is searched at one go; a key that begins there ends in what follows. */
const PIECE_BYTES = 2 ** 20;
const KEY_BYTES = 2 ** 14;
/** An archive in an archive in an archive. */
const DEPTH_MAX = 3;

const isEnvironment = (name: string) => basename(name).startsWith('.env') && isSurelySecret(name);

/** Somewhere in it, however long it is and however deep that is packed. */
export async function hasKeyWithin(bytes: Buffer, alive: () => void, depth = 1): Promise<boolean> {
  for (let at = 0; at < bytes.length; at += PIECE_BYTES) {
    await breathe();
    alive();
    if (holdsKey(bytes.subarray(at, at + PIECE_BYTES + KEY_BYTES))) return true;
  }
  if (depth === DEPTH_MAX) return false;
  for (const [name, part] of partsOf(bytes))
    if (part?.length && (isEnvironment(name) || (await hasKeyWithin(part, alive, depth + 1)))) return true;
  return false;
}

export function holdsKey(bytes: Buffer): boolean {
  const text = bytes.toString();
  return redactSecrets(text) !== text;
}

export interface Places {
  readonly project: string;
  /** Where the files that a command wrote lie, by the same names as in the project. */
  readonly folder: string;
  readonly files: readonly string[];
  /** What the person sent along in the chat. */
  readonly attached?: readonly string[];
  /** Throws when the caller's turn has ended. */
  alive(): void;
}

const OBEYED =
  /(?:^|\/)(?:[^/.]+|\.[^/]+)$|\.(?:[bcz]?sh|pl|mk|php\d?|phtml|bat|cmd|ps1|desktop|service|conf|ini|toml|ya?ml)$/i;
/** Nothing obeys these, also under a hidden name: `.clean.pkl`. */
const DATA_FORMATS =
  /\.(?:arrow|[ct]sv|db|feather|gz|h(?:df)?5|joblib|log|np[yz]|parquet|pickle|pkl|rds|sqlite3?|zst)$/i;
export const isDataFormat = (path: string): boolean => DATA_FORMATS.test(path);
/** A shell, `make` or another tool does what stands in it, whatever other bytes are there, too. */
export const isObeyed = (path: string): boolean => !isDataFormat(path) && (OBEYED.test(path) || isCode(path));

/**
 * Whoever opens these only looks or listens, and no tool takes orders from them. Any other kind may run: a system or an editor
 * does what stands in a `.command`, a `setup.cfg` or a `.reg`, whatever other bytes are there, too.
 */
const LOOKED_AT = new Set(
  [
    'azw azw3 cb7 cbr cbz djv djvu epub fb2 mobi oxps ps eps vsdx xps apkg colpkg msg numbers pages',
    'eot otf pfb ttc ttf woff woff2',
    'aac ac3 aif aifc aiff amr ape au caf m4b m4r mid midi mka mscz mxl oga opus sf2 wma wv gp gp3 gp4 gp5 gpx it mod s3m xm',
    '3gp avi flv m2ts m4v mpeg mpg mts ogv vob wmv srt sub',
    'ai ani apng arw cdr cr2 cr3 cur dds dng emf exr hdr heif icns indd jfif jp2 jxl kra nef ora pbm pcx pgm pnm ppm psb psd',
    'raf raw sketch tga wmf xcf fig afdesign afphoto',
    '3dm 3ds 3mf blend bgcode dwg dxf f3d fbx glb iges igs ifc obj ply skp step stl stp usd usdc usdz vox dst pes jef exp',
    'cpg dbf gpkg grb grib grib2 hgt kmz las laz mbtiles pbf pmtiles prj qix sbn sbx shp shx fit',
    'ann avro bin bson cbor cdf ckpt dat data db3 dcm dta duckdb edf faiss fits fst gguf hdf idx index mat mmdb mo model msgpack',
    'nc nc4 nii onnx orc pb por pt pth qm rda rdata safetensors sas7bdat sav save tfrecord tflite keras wal xpt zsav',
    'fcstd ggb kar ktx ktx2 mp2 mpc nbt orf pcap pcapng pef qt rfa rom rvt rw2 sb3 schem sh3d sh3f svgz vrm xmind',
    '7z bz2 lz4 rar tar tgz xz br',
  ]
    .join(' ')
    .split(' '),
);
/** `prices.xls.bak` is of the kind of its file. */
const kindOf = (path: string) =>
  extname(path.replace(/(?:~|\.(?:bak|backup|old|orig|\d[\d-]*))$/i, '')).toLowerCase();
const isLookedAt = (path: string) => isDataFormat(path) || LOOKED_AT.has(kindOf(path).slice(1));
/** Under the name of another kind, bytes that nobody has judged could run. */
export const isOfSameKind = (path: string, other: string): boolean => kindOf(path) === kindOf(other);

const PROGRAM = /^(?:7f454c46|feedfac|c[ef]faedfe|cafebabe|4d5a)/;
export const beginsAsProgram = (bytes: Buffer): boolean => PROGRAM.test(bytes.toString('hex', 0, 4));

/** A book, a song, a model for a printer: nobody can judge its bytes, but whoever opens it only looks at it. */
export const isOnlyLookedAt = (path: string, bytes: Buffer): boolean =>
  isLookedAt(path) && !beginsAsProgram(bytes) && bytes.toString('latin1', 0, 2) !== '#!';

export function knownBytes({ project, folder, files: written, attached = [], alive }: Places) {
  let listing: Promise<string[]> | undefined;
  let sizing: Promise<Map<number, string[]>> | undefined;
  let archives: Promise<string[]> | undefined;
  const namesIn = new Map<string, ReadonlySet<string>>();
  const acting = new Map<string, Acting | undefined>();
  /** One archive at a time: together they may be larger than the memory. */
  let opened: { readonly zip: string; readonly entries: readonly Entry[] } | undefined;

  function files(): Promise<string[]> {
    listing ??= projectFiles(project).then(({ names }) =>
      [...names.map((name) => join(project, name)), ...attached].filter((path) => !isSecretFile(path)),
    );
    return listing;
  }

  /** A build may write thousands of such files, and each is looked for among them. */
  async function filesBySize(): Promise<Map<number, string[]>> {
    const found = new Map<number, string[]>();
    await inBatches(await files(), async (path) => {
      const { size = -1 } = (await fileState(path)) ?? {};
      const same = found.get(size);
      if (same) same.push(path);
      else found.set(size, [path]);
    });
    return found;
  }

  async function isPacked(name: string, size: number, read: () => Buffer): Promise<boolean> {
    archives ??= files().then((paths) => paths.filter(isZipName));
    for (const zip of await archives) {
      await breathe();
      alive();
      if (namesIn.get(zip)?.has(name) === false) continue;
      if (opened?.zip !== zip) {
        const isSmall = ((await fileState(zip))?.size ?? Infinity) <= CLONE_BYTES_MAX;
        opened = { zip, entries: (isSmall && entriesOf(readPlainFile(zip))) || [] };
        namesIn.set(zip, new Set(opened.entries.map((entry) => basename(entry.name))));
      }
      const isIt = (entry: Entry) =>
        basename(entry.name) === name && entry.size === size && unpacked(entry)?.equals(read());
      if (opened.entries.some(isIt)) return true;
    }
    return false;
  }

  /** What keeps a file of an archive out of the project, where only these have its name. */
  async function faultOf(entry: Entry, namesakes: readonly string[]): Promise<string | undefined> {
    const bytes = unpacked(entry);
    // Folders, and the files that are closed to commands.
    if (bytes?.length === 0) return undefined;
    if (isSurelySecret(entry.name) || namesakes.some(isSecretFile))
      return 'is a file of secrets: leave it out';
    let isKnown = false;
    for (const file of namesakes)
      isKnown ||= (await fileState(file))?.size === entry.size && bytes?.equals(readPlainFile(file)) === true;
    if (!bytes || !(isKnown || (await isPacked(basename(entry.name), bytes.length, () => bytes))))
      return 'is no file of the project: save it there, too, or leave it out';
    return (await hasKeyWithin(bytes, alive)) ? 'holds a key: leave it out' : undefined;
  }

  async function actingOf(file: string): Promise<Acting | undefined> {
    const isSmall = ((await fileState(file))?.size ?? Infinity) <= MADE_MAX_BYTES;
    return isSmall ? actingIn(file, readPlainFile(file)) : undefined;
  }

  /** Nothing may run or be loaded that no file here has, but a new letter is made from the firm's own. */
  async function faultInDocument(path: string, target: string): Promise<string | undefined> {
    const now = await actingOf(path);
    if (!now) return 'damaged: does the script close it?';
    const isPlain = now.macros.size + now.others.size === 0;
    if (isPlain && !isMacroKind(path)) return undefined;
    for (const file of [target, ...(await files())]) {
      if (!isOfSameKind(file, path)) continue;
      await breathe();
      alive();
      if (!acting.has(file)) acting.set(file, await actingOf(file));
      const old = acting.get(file);
      if (old && actsLike(now, old))
        return now.macros.size < old.macros.size
          ? 'has lost macros, which openpyxl keeps where load_workbook is told keep_vba=True'
          : undefined;
    }
    return isPlain
      ? 'has no macros: such a file needs another name, as .xlsx'
      : `brings a macro, a DDE link or a template from the internet that no ${extname(path)} here has`;
  }

  /** It is there to be sent on, so no secret may go along. */
  async function faultInZip(path: string): Promise<string | undefined> {
    const entries = entriesOf(readPlainFile(path));
    if (!entries) return 'a damaged archive';
    const namesakes = new Map<string, string[]>(entries.map(({ name }) => [basename(name), []]));
    for (const file of [...(await files()), ...written.map((name) => join(folder, name))])
      namesakes.get(basename(file))?.push(file);
    for (const entry of entries) {
      await breathe();
      alive();
      const fault = await faultOf(entry, namesakes.get(basename(entry.name)) ?? []);
      if (fault) return `${entry.name} in it ${fault}`;
    }
    return undefined;
  }

  return {
    /** Why an archive or a document can't come into the place `target`. */
    async faultIn(path: string, target: string): Promise<string | undefined> {
      if (isZipName(path)) return faultInZip(path);
      return isOfficeKind(path) ? faultInDocument(path, target) : undefined;
    },

    async isCopy(path: string, size: number): Promise<boolean> {
      alive();
      sizing ??= filesBySize();
      const isKind = (file: string) => isLookedAt(path) || isOfSameKind(file, path);
      for (const file of (await sizing).get(size) ?? [])
        if (isKind(file) && (await haveSameBytes(path, file))) return true;
      return isPacked(basename(path), size, () => readPlainFile(path));
    },
  };
}

export type KnownBytes = ReturnType<typeof knownBytes>;
