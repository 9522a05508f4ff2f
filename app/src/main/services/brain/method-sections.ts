// A method or a list of sources, cut at its "## " headings.
import { fenceAfter } from '../../../shared/code-blocks.ts';

interface Section {
  readonly id: string;
  readonly title: string;
  readonly when: string | null;
  readonly text: string;
}

function namesOf(heading: string): { id: string; title: string } {
  const [, id, title] = /^\[([a-z][a-z0-9-]*)\]\s+(.+)/.exec(heading) ?? [];
  if (id && title) return { id, title };
  return { id: /^(\d+)[.\s]/.exec(heading)?.[1] ?? heading, title: heading };
}

/** Nothing for a text without a heading or with a code block left open. */
export function cutSections(whole: string): Section[] | undefined {
  const entry = { id: 'entry', title: 'Skill entry', when: 'On selecting this skill', text: '' };
  const headed: { id: string; title: string; text: string }[] = [];
  let open = '';
  for (const line of whole.split(/(?<=\n)/)) {
    const heading = !open && /^## (.+)/.exec(line)?.[1];
    if (heading) headed.push({ ...namesOf(heading.trimEnd()), text: '' });
    open = fenceAfter(line, open);
    (headed.at(-1) ?? entry).text += line;
  }
  if (open || headed.length === 0) return undefined;
  const sections = headed.map((part) => ({ ...part, when: /^When:\s*(\S.*)/m.exec(part.text)?.[1] ?? null }));
  return entry.text.trim() ? [entry, ...sections] : sections;
}
