// The two tools with which a model looks into the enabled folders.
import { isAbsolute } from 'node:path';
import { textOf } from '../../../../shared/values.ts';
import { resolveSafe } from '../../../core/safe/index.ts';
import { merged, type ReadMap } from '../../evidence/reads/agent-read-map.ts';
import {
  type AiChunk,
  enabledRoots,
  folderWithRules,
  isData,
  listDirSafe,
  readTextForAi,
  shortPictures,
  textMaxBytes,
} from '../../files/index.ts';
import { lengthOfWeight, TOOL_CHARS_PER_TURN } from './tool-budget.ts';
import type { FunctionTool, ReadProgress, ToolInput, ToolResult } from './tool-types.ts';

/** Room for the lines around a portion or a listing; below it there is no room to read at all. */
export const WRAPPER_CHARS = 600;
/**
 * A cap on top of the room: a listing stays within this size even when the turn could still take
 * more.
 */
const LISTING_MAX_CHARS = 40_000;
/** The first portion of a long table: its columns and some lines. Each further step of the answer carries it again. */
const TABLE_START_CHARS = 20_000;

/**
 * These names also decide the path of a call: the turn's runner compares them with the called tool
 * and sends a match through `observeRead`. The descriptions promise the closing line that
 * `readFile` writes, so the two must change together.
 */
export const READ_TOOL_SPECS: readonly FunctionTool[] = [
  {
    type: 'function',
    function: {
      name: 'list_files',
      description:
        'List one folder of the enabled projects: one absolute path a line, folders first and ending in "/". Without "dir" it lists the enabled project folders themselves: start there.',
      parameters: {
        type: 'object',
        properties: { dir: { type: 'string', description: 'Absolute path of the folder.' } },
      },
    },
  },
  {
    type: 'function',
    function: {
      name: 'read_file',
      description:
        'Read a text file of the enabled projects. The last line of the answer says that the file has ended, or names the offset at which to go on. A file counts as read only when you have reached its end. Secrets in it are masked, and the photos inside a page are left out.',
      parameters: {
        type: 'object',
        properties: {
          path: { type: 'string', description: 'Absolute path of the file.' },
          offset: {
            type: 'integer',
            description: 'The character to start at, as the previous answer named it; 0 at first.',
          },
        },
        required: ['path'],
      },
    },
  },
];

/**
 * Names the enabled folders in the refusal, so the model can build a full path without another
 * listing call.
 */
const needsFullPath = (field: string): ToolResult => ({
  ok: false,
  text: `"${field}" must be an absolute path. Repeat the call with the full path. The enabled folders: ${enabledRoots().join(', ')}`,
});

/**
 * What has been handed out of one file so far. The ranges are offsets into the text of that one
 * revision and mean nothing for another.
 */
interface Coverage extends ReadProgress {
  readonly revision: string;
  readonly ranges: ReturnType<typeof merged>;
}

/** `room` is always the number of characters that an answer may have. */
export function createReadTools(readMap: ReadMap, outsideOk: (path: string) => boolean) {
  /** By real path, never by the model's spelling of it. */
  const reads = new Map<string, Coverage>();

  // Adds the portion from the file's offset to `end` to what was handed out before, and stores the
  // sum for the next call.
  function cover(path: string, file: AiChunk, end: number): ReadProgress {
    const { name, revision, offset, totalChars, hidesSecrets: masked } = file;
    const before = reads.get(path);
    // Portions of another revision are dropped, so old and new text never add up to a whole file.
    // With the same revision, 0 to 20000 and then 20000 to 50000 give a `current` of 50000.
    const ranges = merged([...(before?.revision === revision ? before.ranges : []), [offset, end]]);
    const current = ranges.reduce((sum, [from, to]) => sum + to - from, 0);
    // With masked secrets the length of the source counts, where it is known, since the masked
    // text can differ from it in length.
    const total = (masked && file.sourceTotalChars) || totalChars;
    // A masked file is never full, even after its last portion, because the model hasn't seen what
    // was hidden.
    const progress = { path, name, current, total, masked, fullFile: !masked && current === total };
    reads.set(path, { ...progress, revision, ranges });
    return progress;
  }

  function readFile(input: ToolInput, room: number): ToolResult {
    const path = textOf(input.path).trim();
    if (!isAbsolute(path)) return needsFullPath('path');
    const asked = Number(input.offset ?? 0);
    // `asked` is only the wish; everything below works with the offset that the read gives back.
    const file = readTextForAi(path, asked, textMaxBytes(path), outsideOk);
    if (!file.ok) return { ok: false, text: file.error };
    const isLongTable = isData(path) && file.totalChars > TOOL_CHARS_PER_TURN;
    // Only the first portion of a long table is kept small. With 90000 characters and a room of
    // 60000, the size is 20000 at offset 0 and 59400 at a later offset.
    const most = isLongTable && asked === 0 ? TABLE_START_CHARS : room;
    // The lower bound keeps the size positive when the room is smaller than the wrapper.
    const size = Math.max(2, Math.min(most, room - WRAPPER_CHARS));
    const real = resolveSafe(path);
    const before = reads.get(real);
    // Offsets from an older revision would join pieces of two texts. Offset 0 passes, as does a
    // file that was already read in full; `cover` then starts its ranges anew.
    if (asked > 0 && before && !before.fullFile && before.revision !== file.revision)
      return { ok: false, text: 'The file has changed since its last portion. Read it again from offset 0.' };

    const short = shortPictures(file.content);
    // The weight is measured on the text with shortened pictures, while `length` moves the offset
    // on in the file.
    const { content, length } = short.start(lengthOfWeight(short.shown, size));
    const { offset, totalChars } = file;
    const end = offset + length;
    const truncated = end < totalChars;
    // Noted only after the revision check, so a refused portion leaves no trace in the map that
    // the change door shares.
    readMap.noteReadSlice(real, file, {
      offset,
      requestedOffset: asked,
      end,
      truncated,
      nextOffset: truncated ? end : null,
    });
    const progress = cover(real, file, end);
    const head = `[${file.name}: characters ${offset} to ${end} of ${totalChars}]`;
    const more = isLongTable ? ' for the rest. A command or a script goes through all of it at once' : '';
    const mark = truncated ? `[The file goes on: call read_file with offset ${end}${more}]` : '[End of file]';
    return { ok: true, text: `${head}\n${content}\n${mark}`, progress };
  }

  function listFiles(input: ToolInput, room: number): ToolResult {
    const folder = textOf(input.dir).trim();
    if (!folder)
      return {
        ok: true,
        text: `The enabled folders:\n${enabledRoots().map(folderWithRules).join('\n')}`,
      };
    if (!isAbsolute(folder)) return needsFullPath('dir');
    const listing = listDirSafe(folder);
    if (!listing.ok) return { ok: false, text: listing.error };
    const lines = listing.entries.map(({ path, dir }) => (dir ? `${path}/` : path));
    // With a room of 60000 this leaves 39400 characters for the lines.
    let left = Math.min(room, LISTING_MAX_CHARS) - WRAPPER_CHARS;
    const shown = lines.filter((line) => {
      // The line break counts too. `left` also sinks for a line that doesn't fit, so once it is
      // negative no later, shorter line slips in: what is shown is an unbroken start of the
      // listing.
      left -= line.length + 1;
      return left >= 0;
    });
    const more = lines.length - shown.length;
    const text = [...shown, ...(more > 0 ? [`[${more} more entries are not shown]`] : [])].join('\n');
    // The text is empty only for a folder without entries; if no line fitted, the count of hidden
    // ones stands there.
    return { ok: true, text: text || '[The folder is empty]' };
  }

  return { readFile, listFiles };
}
