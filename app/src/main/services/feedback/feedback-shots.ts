// Screenshots wait in a private folder until their form is sent. A window knows them by id, never by a path.
import {
  constants,
  copyFileSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { basename, extname, join } from 'node:path';
import type { StagedShot } from '../../../shared/channels/feedback.ts';
import { codeOf } from '../../../shared/errors.ts';
import { listOf } from '../../../shared/values.ts';
import { orElse } from '../../core/attempt.ts';
import { isImageBytes } from '../../core/img.ts';
import { userDataDir } from '../../core/user-data.ts';

export const FB_SHOT_EXT = ['.png', '.jpg', '.jpeg', '.webp'];
const FB_SHOT_MAX = 20;
const FB_SHOT_MAX_BYTES = 20 * 2 ** 20;
const FB_STAGING_QUOTA_BYTES = 150 * 2 ** 20;
const FB_NAME_MAX_RETRY = 50;
const THUMBNAIL_PX = 160;
const STAGED_FOR_MS = 24 * 3_600_000;
const STAGED_NAME = /^fbshot_\d+_\d+\.(png|jpe?g|webp)$/;

/** The picture as a PNG of that width; nothing when it can't be decoded. */
export type Thumbnail = (file: string, width: number) => Promise<Buffer | null>;

export const feedbackStagingDir = (): string => join(userDataDir(), 'feedback-staging');

const entriesOf = (folder: string) => orElse(() => readdirSync(folder), []).map((name) => join(folder, name));

function ensureFeedbackStagingDir(): string {
  const folder = feedbackStagingDir();
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  for (const path of entriesOf(folder))
    orElse(() => Date.now() - lstatSync(path).mtimeMs > STAGED_FOR_MS && rmSync(path), false);
  return folder;
}

function stagingUsage(folder: string) {
  const sizes = entriesOf(folder).map((path) => orElse(() => lstatSync(path).size, 0));
  return { count: sizes.length, bytes: sizes.reduce((sum, size) => sum + size, 0) };
}

/** Only a plain file that was staged here: no path, and no link. */
export function resolveStagingShot(id: unknown): string | undefined {
  if (typeof id !== 'string' || !STAGED_NAME.test(id)) return undefined;
  const path = join(feedbackStagingDir(), id);
  return orElse(() => lstatSync(path).isFile(), false) ? path : undefined;
}

/** The name under which `create` succeeded. Only a name that is taken is worth another try. */
function underFreeName(nextName: () => string, create: (name: string) => void): string | undefined {
  for (let tries = 0; tries < FB_NAME_MAX_RETRY; tries += 1) {
    const name = nextName();
    try {
      create(name);
      return name;
    } catch (error) {
      if (codeOf(error) !== 'EEXIST') break;
    }
  }
  return undefined;
}

export function createStaging(thumbnail: Thumbnail) {
  let stamp = 0;

  /** Null for a picture that is refused. */
  async function stageFeedbackShot(bytes: Buffer, ext: string, name: string): Promise<StagedShot | null> {
    if (bytes.length > FB_SHOT_MAX_BYTES || !isImageBytes(bytes, ext)) return null;
    const folder = ensureFeedbackStagingDir();
    const used = stagingUsage(folder);
    if (used.count >= FB_SHOT_MAX || used.bytes + bytes.length > FB_STAGING_QUOTA_BYTES) return null;
    const id = underFreeName(
      () => `fbshot_${Date.now()}_${stamp++}${ext}`,
      (free) => writeFileSync(join(folder, free), bytes, { flag: 'wx' }),
    );
    if (!id) return null;
    const small = await thumbnail(join(folder, id), THUMBNAIL_PX).catch(() => null);
    return { id, name, dataUrl: small ? `data:image/png;base64,${small.toString('base64')}` : '' };
  }

  /** Once the folder is full, the remaining files are not even read. */
  async function stageFiles(paths: readonly string[]): Promise<StagedShot[]> {
    const free = FB_SHOT_MAX - stagingUsage(ensureFeedbackStagingDir()).count;
    const staged: StagedShot[] = [];
    for (const path of paths) {
      if (staged.length >= free) break;
      const ext = extname(path).toLowerCase();
      const bytes = FB_SHOT_EXT.includes(ext) && orElse(() => readSmall(path), undefined);
      const shot = bytes && (await stageFeedbackShot(bytes, ext, basename(path)));
      if (shot) staged.push(shot);
    }
    return staged;
  }

  return { stageFeedbackShot, stageFiles };
}

function readSmall(path: string): Buffer | undefined {
  const found = statSync(path);
  return found.isFile() && found.size <= FB_SHOT_MAX_BYTES ? readFileSync(path) : undefined;
}

interface CopiedShot {
  readonly staged: string;
  readonly copy: string;
}

/** The folder is asked for only when there is something to copy. A picture that fails costs only itself. */
export function copyFeedbackShots(ids: unknown, shotsDir: () => string): CopiedShot[] {
  const files = [...new Set(listOf(ids).slice(0, FB_SHOT_MAX))].flatMap((id) => resolveStagingShot(id) ?? []);
  const folder = files.length > 0 && orElse(shotsDir, '');
  if (!folder) return [];
  let number = 0;
  return files.flatMap((staged) => {
    const copy = underFreeName(
      () => join(folder, `shot_${Date.now()}_${++number}${extname(staged)}`),
      (free) => copyFileSync(staged, free, constants.COPYFILE_EXCL),
    );
    return copy ? { staged, copy } : [];
  });
}
