// How the agent looks at a picture by itself. The program's own tool is switched off: it would open whatever the cage
// shows, also what was attached in another chat, and ask nobody.
import { recordOf, textOf } from '../../../../shared/values.ts';
import { resolveSafe } from '../../../core/safe/index.ts';
import { readPicture } from '../../engines/message-picture.ts';
import { turnBelt } from '../../engines/turn-belt.ts';
import { settleProjects } from '../../files/index.ts';
import { readAnywhereOf } from '../approvals/codex-approval-info.ts';
import type { CodexTurn } from './codex-turn.ts';

/** Under the name by which the models know it. */
export const PICTURE_TOOL = {
  type: 'function',
  name: 'view_image',
  description:
    'Look at a picture file (PNG, JPEG, GIF or WebP): one of the open folders, or one that was attached in this chat.',
  inputSchema: {
    type: 'object',
    properties: { path: { type: 'string', description: 'The full path of the file' } },
    required: ['path'],
    additionalProperties: false,
  },
};

const TYPES = { '.png': 'image/png', '.jpg': 'image/jpeg', '.gif': 'image/gif', '.webp': 'image/webp' };
const MAX_SIDE = 2048;

const CLOSED =
  'Nothing was shown: this path lies outside what is open to this chat. Open are the enabled folders and the files attached in this chat. Give the full path of a picture there, or ask the user to attach the one that you need.';
const WORDS = {
  unreadable:
    'Nothing was shown: there is no PNG, JPEG, GIF or WebP picture at this path. Check the full path, or make a PNG of the file.',
  tooBig: 'Nothing was shown: this picture is larger than 10 MB. Make a smaller copy and look at that.',
};

export async function showPicture(turn: CodexTurn, input: unknown): Promise<object> {
  await settleProjects();
  const path = resolveSafe(textOf(recordOf(input).path));
  const isOpen = (file: string) =>
    turnBelt(turn.ag, turn.rec.chatId)(file) || readAnywhereOf(turn)?.(file) === true;
  if (!isOpen(path)) return told(CLOSED);
  const picture = readPicture(path, { types: TYPES, maxSide: MAX_SIDE, isOurs: isOpen });
  if ('error' in picture) return told(WORDS[picture.error]);
  // The server makes of it what the model takes.
  const imageUrl = `data:${picture.type};base64,${picture.base64}`;
  return { contentItems: [{ type: 'inputImage', imageUrl }], success: true };
}

const told = (text: string) => ({ contentItems: [{ type: 'inputText', text }], success: false });
