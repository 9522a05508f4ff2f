// How the agent looks at a picture by itself. The program's own tool is switched off: it would open whatever the cage
// shows, also what was attached in another chat, and ask nobody.
import { recordOf, textOf } from '../../../../shared/values.ts';
import { resolveSafe } from '../../../core/safe/index.ts';
import { keptCopiesWord } from '../../engines/kept-copies.ts';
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
    'Look at a picture file (PNG, JPEG, GIF or WebP): one of the open folders, one that was attached in this chat, or one that a command of this turn left in /tmp.',
  inputSchema: {
    type: 'object',
    properties: { path: { type: 'string', description: 'The full path of the file' } },
    required: ['path'],
    additionalProperties: false,
  },
};

const TYPES = { '.png': 'image/png', '.jpg': 'image/jpeg', '.gif': 'image/gif', '.webp': 'image/webp' };
const MAX_SIDE = 2048;

/**
 * Read by the model, so each says what to do next. The last two keys are the error names that
 * readPicture gives, and lookAt uses them as the index; a new error there needs its sentence here.
 */
const WORDS = {
  closed:
    'Nothing was shown: this path lies outside what is open to this chat. Open are the enabled folders and the files attached in this chat. Give the full path of a picture there, or ask the user to attach the one that you need.',
  unreadable:
    'Nothing was shown: there is no PNG, JPEG, GIF or WebP picture at this path. Check the full path, or make a PNG of the file.',
  tooBig: 'Nothing was shown: this picture is larger than 10 MB. Make a smaller copy and look at that.',
};

/**
 * Only a refusal has text, and both callers tell the two apart by that key.
 */
type Look = { readonly type: string; readonly base64: string } | { readonly text: string };

async function lookAt(turn: CodexTurn, input: unknown): Promise<Look> {
  // Awaited before anything is judged, because what is open is asked right after.
  await settleProjects();
  const asked = textOf(recordOf(input).path);
  const belt = turnBelt(turn.ag, turn.rec.chatId);
  // Open is what the chat's belt lets through, or what the turn's wider reading right allows.
  // Without such a right the call gives undefined, which doesn't count as true.
  const isOpen = (file: string) => belt(file) || readAnywhereOf(turn)?.(file) === true;
  // The turn's task gets the first say, for files that a command left in the temporary folder;
  // when it has no path to give, the asked one is resolved in the usual way.
  const path = turn.task?.showTemporary(asked, belt) ?? resolveSafe(asked);
  // The resolved path is checked, not the one that was asked for, and readPicture gets the same
  // rule for the file that it opens.
  if (!isOpen(path)) return { text: keptCopiesWord([path], isOpen) ?? WORDS.closed };
  const picture = readPicture(path, { types: TYPES, maxSide: MAX_SIDE, isOurs: isOpen });
  return 'error' in picture ? { text: WORDS[picture.error] } : picture;
}

/** The server makes of the picture what the model takes. */
export async function showPicture(turn: CodexTurn, input: unknown): Promise<object> {
  // A refusal comes back as text with success false instead of an exception, so the model can read
  // the reason and try another path.
  const look = await lookAt(turn, input);
  if ('text' in look) return { contentItems: [{ type: 'inputText', text: look.text }], success: false };
  const imageUrl = `data:${look.type};base64,${look.base64}`;
  return { contentItems: [{ type: 'inputImage', imageUrl }], success: true };
}

export async function showOverMcp(turn: CodexTurn | undefined, input: unknown) {
  // A call over MCP may come without a turn or after its end. No rights are left to judge by then,
  // so the path isn't even looked at.
  const look = turn && !turn.finished ? await lookAt(turn, input) : { text: WORDS.closed };
  if ('text' in look) return { content: [{ type: 'text', text: look.text }], isError: true };
  // Here the bytes and their type go in separate fields, not as one data URL, and isError is the
  // reverse of success above.
  return { content: [{ type: 'image', data: look.base64, mimeType: look.type }], isError: false };
}
