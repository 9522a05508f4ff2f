// Screenshots that an answer shows. The chat keeps only their ids.
import { randomUUID } from 'node:crypto';
import { mkdirSync, rmSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { MediaEvent } from '../../../../shared/turn-events.ts';
import { listOf, recordOf, textOf } from '../../../../shared/values.ts';
import { orElse } from '../../../core/attempt.ts';
import { userDataDir } from '../../../core/user-data.ts';
import { COMPUTER_SERVER } from '../../engines/tool-labels.ts';
import { writeFileAtomic } from '../../files/index.ts';

export const SHOT_TOOL = `mcp__${COMPUTER_SERVER}__screenshot`;
const SHOT_ID_RE = /^[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$/;

const shotsFolder = () => join(userDataDir(), 'chat-shots');

/** Null when it could not be kept: the picture is then shown only live. */
function saveShot(dataBase64: string): string | null {
  if (!dataBase64) return null;
  const id = randomUUID();
  return orElse(() => {
    mkdirSync(shotsFolder(), { recursive: true, mode: 0o700 });
    writeFileAtomic(join(shotsFolder(), `${id}.jpg`), Buffer.from(dataBase64, 'base64'), { mode: 0o600 });
    return id;
  }, null);
}

export function removeShots(ids: readonly string[]): void {
  for (const id of ids) if (SHOT_ID_RE.test(id)) rmSync(join(shotsFolder(), `${id}.jpg`), { force: true });
}

export async function readShot(id: unknown): Promise<{ ok: boolean; dataBase64?: string }> {
  if (!SHOT_ID_RE.test(textOf(id))) return { ok: false };
  return readFile(join(shotsFolder(), `${id}.jpg`), 'base64').then(
    (dataBase64) => ({ ok: true, dataBase64 }),
    () => ({ ok: false }),
  );
}

/** Saves the picture of the screenshot tool's answer and gives the event that shows it. Claude nests it in `source`. */
export function shotEvent(content: unknown): MediaEvent | undefined {
  const picture = listOf(content)
    .map(recordOf)
    .find(({ type }) => type === 'image');
  const dataBase64 = textOf(picture?.data ?? recordOf(picture?.source).data);
  if (!dataBase64) return undefined;
  const shotId = saveShot(dataBase64);
  return { type: 'media', mediaKind: 'image', mime: 'image/jpeg', dataBase64, ...(shotId && { shotId }) };
}
