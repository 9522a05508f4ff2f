/**
 * Turns a chat into one text: a heading, then a labelled block for each message that isn't blank,
 * with an empty line between them.
 */
interface ChatText {
  readonly title?: string | undefined;
  readonly messages: readonly { readonly role?: string; readonly text?: string }[];
  readonly labels?: { readonly you?: string; readonly agent?: string } | undefined;
  readonly format?: 'txt' | 'md';
}

/** A chat as Markdown or plain text. What the messages hold is left as it is. */
export function formatChat({ title, messages, labels, format = 'md' }: ChatText): string {
  const plain = format === 'txt';
  const heading = title || 'Чат';
  const blocks = messages
    .filter(({ text }) => typeof text === 'string' && text.trim() !== '')
    .map(({ role, text = '' }) => {
      // Any role but `user`, even a missing one, gets the agent's label; an empty label falls back
      // too.
      const label = role === 'user' ? labels?.you || 'Ты:' : labels?.agent || 'Агент:';
      return plain ? `${label}\n${text.trim()}` : `**${label}**\n\n${text.trim()}`;
    });
  return `${[plain ? heading : `# ${heading}`, ...blocks].join('\n\n')}\n`;
}
