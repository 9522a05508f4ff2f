// The studios of a project whose folder the person has found in another place.
import { isRecord } from '../../shared/values.ts';
import { readStored, readStoredRecord, writeStored } from '../base/stored.ts';
import { everyChat } from '../chats/chat-pool.ts';
import { moveRuns } from '../media-kit/progress.ts';
import { closePlanWindow, planChatOf } from '../plan/plan-stage.ts';
import { calls } from '../state/calls/index.ts';
import { moveMediaChats } from './media-chat.ts';
import { liesIn, moveWaiting } from './studio-folder.ts';
import { openStudios } from './studio-state.ts';

/** What the page has stored of each studio or document, by its path. */
const BY_PATH = [
  ...['vnt.videoPrefs', 'vnt.unfinishedFilms', 'vnt.photoDrafts'],
  ...['vnt.studioItems', 'vnt.devPick'],
];

/** Takes along what only the page has. The answer opens the studios again, once the project is in its new place. */
export function moveStudios(from: string, to: string): () => void {
  const placeOf = (path: string) => (liesIn(path, from) ? to + path.slice(from.length) : path);
  const open = openStudios().filter(({ folder }) => liesIn(folder, from));
  const shown = open.filter(({ col, folder }) => planChatOf(col).chat?.studio === folder);
  // Also those of chats that were moved to another project meanwhile.
  for (const { agent, chat } of everyChat())
    if (chat.studio && liesIn(chat.studio, from)) {
      chat.studio = placeOf(chat.studio);
      calls.persistChatMeta(agent, chat);
    }
  // An open film would go on storing its edits under the old place.
  for (const { stage } of open) closePlanWindow(stage);
  moveRuns(placeOf);
  moveWaiting(from, to);
  moveMediaChats(from, to);
  // The end of a run is told to the windows on its studio's folder.
  for (const studio of open) studio.folder = placeOf(studio.folder);
  const follow = (_key: string, value: unknown) =>
    isRecord(value)
      ? Object.fromEntries(
          // What the new place has of its own stays.
          Object.entries(value).map(([path, of]) => [placeOf(path) in value ? path : placeOf(path), of]),
        )
      : value;
  for (const key of BY_PATH)
    if (readStored(key))
      writeStored(key, JSON.stringify(JSON.parse(JSON.stringify(readStoredRecord(key)), follow)));
  return () => {
    for (const { col, view, at } of shown)
      calls.openStudio(col, view === 'docs' && at ? placeOf(at) : null, view);
  };
}
