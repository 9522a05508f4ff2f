// How an agent's jobs ended, kept until its chat's next message.
import { OWN_ORDER, type RunOptions } from '../../shared/media/runs.ts';
import { planChatOf } from '../plan/plan-stage.ts';
import { type Chat, chatsOf } from '../state/chats.ts';
import { projectBaseName } from '../state/projects.ts';
import type { StudioState } from '../studio/studio-state.ts';

const NOTES_MAX = 10;

/**
 * Held weakly, so the notes go when the chat object does. The lists are replaced and not changed,
 * so one already handed out stays as it was.
 */
const mediaNotes = new WeakMap<Chat, readonly string[]>();

interface Outcome {
  readonly ok: boolean;
  readonly needConfirm?: boolean | undefined;
  readonly taken?: boolean | undefined;
  readonly stopped?: boolean | undefined;
  readonly error?: string | undefined;
  readonly file?: string | undefined;
  readonly files?: readonly string[] | undefined;
  readonly paid?: number | undefined;
}

function outcomeText({ ok, stopped, error, file, files, paid }: Outcome): string {
  if (!ok) return stopped ? 'stopped by the user' : `failed: ${error || 'unknown error'}`;
  // An empty `files` counts as none, and then the single `file` is named.
  const names = (files?.length ? files : [file ?? '']).map(projectBaseName).join(', ');
  // The filter drops what is empty, so a `paid` of 0 is not mentioned: files a.png and b.png with
  // 0.3 paid give "done: a.png, b.png; the user paid $0.3". An error beside a success is still
  // told.
  return [`done: ${names}`, paid && `the user paid $${paid}`, error].filter(Boolean).join('; ');
}

/** The note goes to the chat that the studio belongs to, also when its window shows another one by now. */
export function mediaJobNote(
  studio: Pick<StudioState, 'col' | 'folder'>,
  options: RunOptions | undefined,
  answer: Outcome,
): void {
  if (!options?.jobPath || options.jobPath.endsWith(OWN_ORDER)) return;
  if (answer.needConfirm || answer.taken) return;
  const { agent, chat: shown } = planChatOf(studio.col);
  // The shown chat is tried first, so it wins where several have the same studio folder.
  const chat = [shown, ...chatsOf(agent)].find((each) => each?.studio === studio.folder);
  if (!chat) return;
  const line = `- ${projectBaseName(options.jobPath)} — ${outcomeText(answer)}`;
  // Cut after the new line is added, so an eleventh note pushes out the oldest.
  mediaNotes.set(chat, [...(mediaNotes.get(chat) ?? []), line].slice(-NOTES_MAX));
}

/**
 * Reading empties the list: a second call gives nothing until another job ends.
 */
export function takeJobNotes(chat: Chat): readonly string[] {
  const notes = mediaNotes.get(chat) ?? [];
  mediaNotes.delete(chat);
  return notes;
}
