// Files that may not go to the trash: the clips would leave their film with them, and no undo brings those back.
import { CHAT_AGENTS } from '../../shared/agent-names.ts';
import { cutNormalize } from '../../shared/montage/normalize.ts';
import { videoInCut } from '../../shared/montage/used-files.ts';
import { parseRecord } from '../../shared/values.ts';
import { ask } from '../base/ask.ts';
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import { chatDisplayTitle } from '../state/chat-record.ts';
import { chatsOf } from '../state/chats.ts';
import { videoCutRead } from './cut-file.ts';
import type { VideoState } from './video-state.ts';

const folderOf = (path: string) => path.replace(/[/\\][^/\\]+$/, '');

async function filmHas(studio: string, name: string): Promise<boolean> {
  const film = await ask(() => sundrel().videoLoadCut(studio));
  return film.ok && videoInCut({ cut: cutNormalize(parseRecord(film.text)) }, name);
}

/** Which film has the file in it: this one, or that of another chat, since a project's chats share one library. */
export async function videoWhyKept(film: VideoState, name: string): Promise<string> {
  await videoCutRead(film);
  if (videoInCut(film, name)) return t('mvideo.bin.inUse');
  const chats = CHAT_AGENTS.flatMap(chatsOf).filter(
    ({ studio }) => studio && studio !== film.studio && folderOf(studio) === folderOf(film.studio),
  );
  const have = await Promise.all(chats.map(({ studio = '' }) => filmHas(studio, name)));
  const chat = chats.find((_, at) => have[at]);
  return chat ? t('mvideo.bin.inOther', { chat: chatDisplayTitle(chat) }) : '';
}
