// The films of a project's other chats. A file that one of them uses may not go to the trash: its clips would leave
// that film with it, and no undo brings those back.
import { CHAT_AGENTS } from '../../shared/agent-names.ts';
import { cutNormalize } from '../../shared/montage/normalize.ts';
import { videoInCut } from '../../shared/montage/used-files.ts';
import { parseRecord } from '../../shared/values.ts';
import { toNumber } from '../../shared/video/numbers.ts';
import { ask } from '../base/ask.ts';
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import { chatDisplayTitle } from '../state/chat-record.ts';
import { chatsOf } from '../state/chats.ts';
import { videoCutRead } from './cut-file.ts';
import type { VideoState } from './video-state.ts';

const folderOf = (path: string) => path.replace(/[/\\][^/\\]+$/, '');

/** The films of the project's other chats: all share one library. */
async function otherFilms(film: VideoState) {
  const chats = CHAT_AGENTS.flatMap(chatsOf).filter(
    ({ studio }) => studio && studio !== film.studio && folderOf(studio) === folderOf(film.studio),
  );
  return Promise.all(
    chats.map(async (chat) => {
      const file = await ask(() => sundrel().videoLoadCut(chat.studio ?? ''));
      const stored = file.ok ? parseRecord(file.text) : undefined;
      return {
        chat: chatDisplayTitle(chat),
        cut: cutNormalize(stored),
        at: toNumber(stored?.changedAt) || 0,
      };
    }),
  );
}

/** The chat whose film was cut last; the empty text when no other chat has one. */
export async function videoLastFilm(film: VideoState): Promise<string> {
  const films = (await otherFilms(film)).filter(({ cut }) => cut.clips.length > 0);
  return films.sort((a, b) => b.at - a.at)[0]?.chat ?? '';
}

/** Which film has the file in it: this one, or that of another chat. */
export async function videoWhyKept(film: VideoState, name: string): Promise<string> {
  await videoCutRead(film);
  if (videoInCut(film, name)) return t('mvideo.bin.inUse');
  const other = (await otherFilms(film)).find((each) => videoInCut(each, name));
  return other ? t('mvideo.bin.inOther', { chat: other.chat }) : '';
}
