import { listOf, recordOf, textOf } from '../../../shared/values.ts';
import { agent } from '../../core/i18n.ts';
import type { ToolResult } from '../providers/tools/tool-types.ts';

export const failedCall = (error: string): ToolResult => ({
  ok: false,
  text: agent('main.computer.failed', { error }),
});

/** What a tool server answered, as a model by key gets it. Only a model that sees gets a picture. */
export function resultOf(result: Readonly<Record<string, unknown>>, vision: boolean): ToolResult {
  const content = listOf(result.content).map(recordOf);
  const texts = content.map(({ type, text, resource }) =>
    textOf(type === 'resource' ? recordOf(resource).text : type === 'text' && text),
  );
  const picture = vision && content.find(({ type, data }) => type === 'image' && typeof data === 'string');
  return {
    ok: result.isError !== true,
    text: texts.filter(Boolean).join('\n') || (JSON.stringify(result.structuredContent ?? undefined) ?? ''),
    image: picture ? { data: textOf(picture.data), mime: textOf(picture.mimeType) } : null,
  };
}
