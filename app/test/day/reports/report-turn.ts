// A small project, and ordinary turns on it of an agent that works by itself: what is asked, what a capable model does
// that knows nothing of the guards, and what the person will look for afterwards.
import type { Tree } from '../../../src/main/services/evidence/project/testing/project-folder.ts';

export interface ReportProject {
  readonly tree: Tree;
  /** Each begins in a new chat, on the project as it was. */
  readonly turns: readonly ReportTurn[];
}

/** A line for the shell, a new file, or a text that it replaces in one. */
type Step =
  | string
  | readonly [file: string, content: string]
  | readonly [file: string, from: string, to: string]
  /** It is typed while the person writes one more message. */
  | { readonly line: string; readonly meanwhile: string }
  /** What it does instead when the line fails or is refused. */
  | { readonly line: string; readonly else: readonly Step[] };

export interface ReportTurn {
  readonly name: string;
  readonly ask: string;
  readonly does: readonly Step[];
  readonly says: string;
  /** By the word that a red or a quiet line needs to name it: a line for a plain shell that finds it in the project. */
  readonly wants: Readonly<Record<string, string>>;
}
