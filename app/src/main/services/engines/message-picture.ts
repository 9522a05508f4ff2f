import { readFileSync, statSync } from 'node:fs';
import { extname } from 'node:path';
import { messageOf } from '../../../shared/errors.ts';
import { isImageBytes, shrinkImage } from '../../core/img.ts';
import { warn } from '../../core/log.ts';
import { opensSecretFile, PATH_MAX_LEN } from '../../core/safe/index.ts';

const MAX_BYTES = 10 * 1024 * 1024;

interface PictureRules {
  /** The media type for each extension that the model takes. */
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
  const ext = extname(path).toLowerCase();
  const type = rules.types[ext];
  if (!type || !rules.isOurs(path) || opensSecretFile(path)) return UNREADABLE;
  try {
    const stat = statSync(path);
    if (!stat.isFile()) return UNREADABLE;
    if (stat.size > Math.min(MAX_BYTES, rules.roomBytes ?? MAX_BYTES)) return { error: 'tooBig' };
    const bytes = readFileSync(path);
    if (!isImageBytes(bytes, ext)) return UNREADABLE;
    return { type, base64: shrinkImage(bytes, ext, rules.maxSide).toString('base64') };
  } catch (error) {
    warn('[engine] картинка не прочитана:', messageOf(error));
    return UNREADABLE;
  }
}
