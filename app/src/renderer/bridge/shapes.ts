import { FB_TEXT_MAX } from '../../shared/channels/feedback.ts';
import { recordOf } from '../../shared/values.ts';
import {
  CHAT_LIST_ITEMS_CAP,
  CHAT_MIGRATE_ITEMS_CAP,
  chatCapError,
  chatListOverCap,
  chatMetaStrOverCap,
  chatMsgOverCap,
} from './caps.ts';
import { permReply } from './perm-reply.ts';
import type { Wire } from './wire.ts';

type Call = (...args: unknown[]) => unknown;
type Shape = (call: Call, wire: Wire) => Call;

/** Refuses a call whose argument at `place` is too large; the refusal never crosses. */
const capped =
  (place: number, overCap: (value: unknown) => boolean): Shape =>
  (call) =>
  async (...args) =>
    overCap(args[place]) ? chatCapError() : call(...args);

type Find = (item: unknown, wire: Wire) => string | Promise<string>;

/** A text is no dropped file: with one the page itself could open any folder. */
const droppedFile: Find = (item, wire) =>
  typeof item === 'string' ? '' : wire.pathOf(item as File).catch(() => '');
const fileOrPath: Find = (item, wire) => (typeof item === 'string' ? item : droppedFile(item, wire));

const filePaths = async (items: unknown, find: Find, wire: Wire): Promise<string[]> => {
  const found = Array.from(items as ArrayLike<unknown>, (item) => find(item, wire));
  return (await Promise.all(found)).filter((path) => path !== '');
};

/** Without files the main process opens its own dialog. */
const importDropped: Shape =
  (call, wire) =>
  async (folder, files, name, ...more) => {
    const paths = files ? await filePaths(files, fileOrPath, wire) : undefined;
    if (paths?.length === 0) return { ok: false };
    return call(folder, paths, typeof name === 'string' ? name : '', ...more);
  };

/** These fields cross as texts, whatever the page gave. */
const cutTexts =
  (...names: string[]): Shape =>
  (call) =>
  (entry) => {
    const given = recordOf(entry);
    const cut = (name: string) => [name, String(given[name] ?? '').slice(0, FB_TEXT_MAX)];
    return call({ ...given, ...Object.fromEntries(names.map(cut)) });
  };

/** The methods that measure or shape what they send. All others pass their arguments as they are. */
export const SHAPES: Readonly<Record<string, Shape>> = {
  chatsAppend: capped(2, chatMsgOverCap),
  chatsPatch: capped(3, chatMetaStrOverCap),
  chatsUpdateMeta: capped(2, chatMetaStrOverCap),
  chatsReplace: capped(2, (messages) => chatListOverCap(messages, CHAT_LIST_ITEMS_CAP)),
  chatsMigrate: capped(1, (chats) => chatListOverCap(chats, CHAT_MIGRATE_ITEMS_CAP)),
  attachDropped:
    (call, wire) =>
    async (files, ...options) =>
      call(await filePaths(files, droppedFile, wire), ...options),
  projectFromDrop: (call, wire) => async (files) => {
    const [path] = await filePaths(files, droppedFile, wire);
    return path === undefined ? null : call(path);
  },
  compactClaude: (call) => (id, opts) => call({ id, opts }),
  ollamaPull: (call) => (id, model, serverUrl) => call({ id, model, serverUrl }),
  saveFeedback: cutTexts('comment', 'answerExcerpt'),
  submitFeedback: cutTexts('text'),
  mediaImport: importDropped,
  soundImport: importDropped,
  videoImport: importDropped,
  sendPermReply:
    (call) =>
    (...args) =>
      call(permReply(...(args as Parameters<typeof permReply>))),
};
