import { readFileSync, statSync } from 'node:fs';
import { messageOf } from '../../../shared/errors.ts';
import { imageExt, shrinkImage } from '../../core/img.ts';
import { warn } from '../../core/log.ts';
import { opensSecretFile, PATH_MAX_LEN } from '../../core/safe/index.ts';

const MAX_BYTES = 10 * 1024 * 1024;
/** A larger file isn't read, even to make it smaller. */
const READ_MAX_BYTES = 100 * 1024 * 1024;

interface PictureRules {
  /** The media type for each kind of picture that the model takes, by its usual extension. */
  readonly types: Readonly<Record<string, string>>;
  readonly maxSide: number;
  /** What is left of the request, where that is less than a picture may have. */
  readonly roomBytes?: number;
  isOurs(path: string): boolean;
}

type Picture =
  { readonly type: string; readonly base64: string } | { readonly error: 'tooBig' | 'unreadable' };

const UNREADABLE = { error: 'unreadable' } as const;

/** A picture attached to a message, checked and shrunk for a model. */
export function readPicture(path: unknown, rules: PictureRules): Picture {
  if (typeof path !== 'string' || path.length > PATH_MAX_LEN) return UNREADABLE;
  if (!rules.isOurs(path) || opensSecretFile(path)) return UNREADABLE;
  try {
    const stat = statSync(path);
    if (!stat.isFile()) return UNREADABLE;
    if (stat.size > READ_MAX_BYTES) return { error: 'tooBig' };
    const bytes = readFileSync(path);
    const ext = imageExt(bytes);
    const type = ext && rules.types[ext];
    if (!type) return UNREADABLE;
    const small = shrinkImage(bytes, ext, rules.maxSide);
    if (small.length > Math.min(MAX_BYTES, rules.roomBytes ?? MAX_BYTES)) return { error: 'tooBig' };
    return { type, base64: small.toString('base64') };
  } catch (error) {
    warn('[engine] картинка не прочитана:', messageOf(error));
    return UNREADABLE;
  }
}
