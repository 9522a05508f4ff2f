// What the Media view sends along with a chat's messages. It loads no section.
import { AUDIO_RE, IMG_RE, isRecorded } from '../../shared/media/names.ts';
import { ask } from '../base/ask.ts';
import { sundrel } from '../base/sundrel.ts';
import { takeJobNotes } from '../media-kit/job-notes.ts';
import type { Chat } from '../state/chats.ts';
import type { Attachment } from '../state/windows.ts';

const NOTES_HEAD =
  'Media jobs finished since your last turn (the app already wrote this into the job files):';
const PRICES_HEAD = 'Media prices changed: use only these from now on.';
const TAKEN_HEAD =
  'The app has already put the attached files into this Studio. Use these paths; do not copy the attachments yourself:';

/** The revision of the prices, and the one that each chat's agent was last told. */
const prices = { revision: 0, seen: new WeakMap<Chat, number>() };

/** Open Media views reload, and agents hear the new prices with their next message. */
export const tellPricesChanged = () => window.dispatchEvent(new Event('media-markup'));

export function mediaPricesChanged(): void {
  prices.revision += 1;
}

/** `fresh`: the whole rules go with this message, and the prices with them. */
export async function mediaSendQuotes(chat: Chat, fresh: boolean): Promise<string[]> {
  const notes = takeJobNotes(chat);
  const hasOldPrices = !fresh && prices.seen.get(chat) !== prices.revision;
  prices.seen.set(chat, prices.revision);
  const lines = hasOldPrices ? await (await import('./agent-rules.ts')).mediaGuideRules() : [];
  return [
    ...(notes.length > 0 ? [[NOTES_HEAD, ...notes].join('\n')] : []),
    ...(lines.length > 0 ? [[PRICES_HEAD, ...lines].join('\n')] : []),
  ];
}

function importerOf(dir: string, path: string, name: string) {
  if (IMG_RE.test(path)) return () => sundrel().mediaImport(dir, [path]);
  if (AUDIO_RE.test(path)) return () => sundrel().soundImport(dir, [path], name);
  return isRecorded(path) ? () => sundrel().videoImport(dir, [path], name) : undefined;
}

/** Puts a message's pictures, sounds and videos into the library. What can't be taken is skipped. */
export async function studioTakeAtts(dir: string, atts: readonly Attachment[]): Promise<string> {
  const lines = [];
  for (const attachment of atts) {
    const take = importerOf(dir, ('path' in attachment && attachment.path) || '', attachment.name);
    const taken = take && (await ask(take));
    if (taken?.ok && taken.files[0]) lines.push(`- «${attachment.name}» → \`${taken.files[0]}\``);
  }
  return lines.length > 0 ? [TAKEN_HEAD, ...lines].join('\n') : '';
}
