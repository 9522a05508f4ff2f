import { isRecord, listOf, recordOf, textOf } from '../../../../shared/values.ts';
import { isThere } from '../../../core/safe/index.ts';
import { fileSnapshot } from '../reads/disk-snapshots.ts';
import type { AgentChange } from './agent-change.ts';

/** Claude names the pieces of a CR LF file with bare line feeds, and writes them with the file's own line ends. */
function lineEndsOf(path: string): (piece: unknown) => string {
  const text = fileSnapshot(path)?.text ?? '';
  const isCrLf = text.split('\r\n').length > text.split(/(?<!\r)\n/).length;
  return (piece) => (isCrLf ? textOf(piece).replace(/\r?\n/g, '\r\n') : textOf(piece));
}

/** The change that a tool call of Claude proposes; null when the call is no change of a file's text. */
export function claudeToolChange(name: string, input: unknown): AgentChange | null {
  const call = recordOf(input);
  const path = textOf(call.file_path).trim();
  if (path === '') return null;
  if (name === 'Write') {
    const kind = isThere(path) ? 'EDIT' : 'CREATE';
    return {
      kind,
      path,
      oldTexts: null,
      oldLineEnd: null,
      newText: textOf(call.content),
      format: 'WHOLE_FILE',
    };
  }
  if (name !== 'Edit' && name !== 'MultiEdit') return null;
  const inFile = lineEndsOf(path);
  const replacements = (name === 'Edit' ? [call] : listOf(call.edits).filter(isRecord)).map((edit) => ({
    oldText: inFile(edit.old_string),
    newText: inFile(edit.new_string),
    replaceAll: edit.replace_all === true,
  }));
  return {
    kind: 'EDIT',
    path,
    oldTexts: replacements.map(({ oldText }) => oldText),
    oldLineEnd: null,
    newText: replacements.map(({ newText }) => newText).join('\n'),
    format: 'REPLACEMENTS',
    replacements,
  };
}
