// The studios of a project whose folder the person has found in another place.
import { everyChat } from '../chats/chat-pool.ts';
import { moveRuns } from '../media-kit/progress.ts';
import { closePlanWindow, planChatOf } from '../plan/plan-stage.ts';
import { calls } from '../state/calls/index.ts';
import { projects } from '../state/projects.ts';
import { moveMediaChats } from './media-chat.ts';
import { liesIn, moveWaiting } from './studio-folder.ts';
import { moveNotes } from './studio-notes.ts';
import { openStudios } from './studio-state.ts';

/** Tells where a path lies once the project's folder is `to`. What is in another project inside it stays with that one. */
export function placeAfterMove(from: string, to: string): (path: string) => string {
  const inner = projects.map(({ path }) => path).filter((path) => liesIn(path, from));
  const isOwn = (path: string) => liesIn(path, from) && !inner.some((other) => liesIn(path, other));
  return (path) => (isOwn(path) ? to + path.slice(from.length) : path);
}

/** Takes along what only the page has. The answer opens the studios again, once the project is in its new place. */
export function moveStudios(from: string, to: string): () => void {
  const placeOf = placeAfterMove(from, to);
  const open = openStudios().filter(({ folder }) => placeOf(folder) !== folder);
  const shown = open.filter(({ col, folder }) => planChatOf(col).chat?.studio === folder);
  // Also those of chats that were moved to another project meanwhile.
  for (const { agent, chat } of everyChat())
    if (chat.studio && placeOf(chat.studio) !== chat.studio) {
      chat.studio = placeOf(chat.studio);
      calls.persistChatMeta(agent, chat);
    }
  // An open film would go on storing its edits under the old place.
  for (const { stage } of open) closePlanWindow(stage);
  moveRuns(placeOf);
  moveWaiting(placeOf);
  moveMediaChats(from, to);
  // The end of a run is told to the windows on its studio's folder.
  for (const studio of open) studio.folder = placeOf(studio.folder);
  moveNotes(placeOf);
  return () => {
    for (const { col, view, at } of shown)
      calls.openStudio(col, view === 'docs' && at ? placeOf(at) : null, view);
  };
}
