/** Said for a person who sent files without a word; agents get it in this form whatever the interface language. */
export const ONLY_ATTACHMENTS = 'Посмотри прикреплённое.';

/** The person's part of an agent turn: what was quoted, then the words, or the fallback when there are none. */
export function buildAskText(
  text: string,
  quotes: readonly { readonly text: string }[],
  fallback: string,
): string {
  const quoted = quotes.map((quote) => quote.text.replace(/^/gm, '> '));
  return [...quoted, text || fallback].filter(Boolean).join('\n\n');
}

interface TextFile {
  readonly name?: string;
  readonly kind?: string;
  readonly content?: string;
  readonly truncated?: boolean;
  readonly path?: string;
}

/**
 * Else a model would count the lines that it sees, and take them for all. Of a document its text stands above, and lies
 * whole beside the copy.
 */
function restOf({ content = '', truncated, path }: TextFile): string {
  if (!path || content.includes(path)) return '';
  const isDocument = /\.(?:docx|pdf|pptx|xlsx|od[tsp])$/i.test(path);
  const whole = isDocument ? `${path}.txt` : path;
  const rest = `\nOnly the beginning of this file stands above. The whole of it lies at ${whole}, where your tools can read it. Without tools, say that you know only the beginning.`;
  const itself = `\n${content ? '' : 'Nothing of it stands above. '}The file itself lies at ${path}, for your commands.`;
  return (truncated ? rest : '') + (isDocument || !truncated ? itself : '');
}

/** The attached texts, each between marks that name it. */
export const fileBlocks = (files: readonly TextFile[]): string[] =>
  files.flatMap((file) => {
    const { kind, name = '', content = '', truncated } = file;
    const mark = truncated ? ' cut="true"' : '';
    return kind === 'text'
      ? [`<file name=${JSON.stringify(name)}${mark}>\n${content}\n</file>${restOf(file)}`]
      : [];
  });
