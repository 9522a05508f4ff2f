// The workspace's own lines below an answer: what has become of the turn's files, whatever the agent says of it.
import { attempt, orElse } from '../../../core/attempt.ts';
import { t } from '../../../core/i18n.ts';
import { asListed } from '../../files/index.ts';
import type { TaskSession } from '../session/task-session.ts';
import type { StatusSend } from '../session/task-status.ts';
import type { Unmade } from '../session/tried-files.ts';

interface AsidesOf {
  /** Nothing while the turn has done nothing yet. */
  session(): TaskSession | undefined;
  /** Shows the person something at once. */
  readonly tell: StatusSend;
  /** The files that the turn has changed, and that stand as before. */
  undoneFiles(): readonly string[];
}

export function createTurnAsides({ session, tell, undoneFiles }: AsidesOf) {
  /** Of files that are not made. */
  const unmade: string[] = [];

  function tellUnmade(lines: readonly string[], send: StatusSend): void {
    for (const text of lines) {
      unmade.push(text);
      send({ type: 'note', text, aside: true });
    }
  }

  return {
    unmade,
    /** At once: the person may save it there while the agent works on, or stop the answer. */
    tellOpenElsewhere(): string {
      const files = orElse(() => session()?.takeOpenElsewhere(), '') ?? '';
      if (files) tell({ type: 'note', text: t('main.tasks.openElsewhere', { files }), aside: true });
      return files;
    },
    tellReplaced: () =>
      attempt('[tasks] replaced files not told', () => {
        for (const text of session()?.takeReplaced() ?? []) tell({ type: 'note', text, aside: true });
      }),
    /** Where the answer is cut off: nobody puts back any more what its commands have undone. */
    tellLost: () =>
      attempt('[tasks] lost words not told', () => tellUnmade(session()?.takeLost() ?? [], tell)),

    tellAtEnd(answer: string, send: StatusSend): void {
      let unmade: Unmade = { lines: [], missing: [] };
      attempt('[tasks] unmade changes not told', () => {
        if (session()?.messageDeclined() === false) unmade = session()?.takeUnmadeChanges(answer) ?? unmade;
      });
      attempt('[tasks] undone changes not told', () => {
        const files = [...new Set([...undoneFiles(), ...(session()?.putBack() ?? [])])];
        const { missing } = unmade;
        if (files.length + missing.length > 0)
          send({ type: 'undone', files: files.map(asListed), ...(missing.length > 0 && { missing }) });
      });
      attempt('[tasks] lost pictures not told', () => {
        for (const text of session()?.takeLost() ?? []) send({ type: 'note', text, aside: true });
      });
      tellUnmade(unmade.lines, send);
    },
  };
}
