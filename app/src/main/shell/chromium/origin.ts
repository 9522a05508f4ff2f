import { readFile } from 'node:fs/promises';
import { extname, join, relative, sep } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import type { UiLang } from '../../../shared/ui-lang.ts';

/** The page's address inside the browser. It never leaves the machine: every request to it is answered here. */
export const ORIGIN = 'https://varnolt.invalid';

const DICTIONARY = `${ORIGIN}/strings.json`;

/** Pages of the shell itself: the start of every window, and message boxes. */
export const EMPTY = `${ORIGIN}/.empty/`;
const EMPTY_PAGE = `<!doctype html><meta charset="utf-8"><meta name="google" content="notranslate"><title>VARNOLT</title>
<link rel="stylesheet" href="/look/fonts.css"><link rel="stylesheet" href="/look/tokens.css"><link rel="stylesheet" href="/look/components.css">
<style>body { background: var(--float); } .message-box { padding-top: 20px; zoom: clamp(0.9, var(--app-zoom, 1), 1.5); } .modal-title { padding: 0 24px; }</style><body>`;

const TYPES: Readonly<Record<string, string>> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
  '.wasm': 'application/wasm',
  '.mp3': 'audio/mpeg',
  '.mp4': 'video/mp4',
};

export interface Answer {
  status: number;
  headers: Record<string, string>;
  body: Buffer;
}

export const NOT_FOUND: Answer = { status: 404, headers: {}, body: Buffer.alloc(0) };
const found = (type: string, body: Buffer): Answer => ({
  status: 200,
  headers: { 'content-type': type },
  body,
});

/** The files under one folder, at a private https address: `file:` pages may have no workers, modules or lasting storage. */
export interface Origin {
  addressOf(file: string): string;
  /** The file address behind a private one; any other address stays as it is. */
  fileAddress(address: string): string;
  /** A page that has told its language gets the dictionary of that one alone. */
  answer(address: string, lang?: UiLang): Promise<Answer>;
}

/** `icon` stands for every page: the browser asks for it by itself and puts it on the window. */
export function createOrigin(folder: string, icon: string, change: (html: string) => string): Origin {
  const fileOf = (address: string) => fileURLToPath(`file://${join('/', new URL(address).pathname)}`);
  return {
    addressOf(file) {
      const inside = relative(folder, file);
      if (inside.startsWith('..')) throw new Error(`${file} is not a page of the workspace`);
      return ORIGIN + pathToFileURL(join('/', inside.split(sep).join('/'))).pathname;
    },
    fileAddress(address) {
      if (!address.startsWith(`${ORIGIN}/`)) return address;
      const { pathname, search, hash } = new URL(address);
      return pathToFileURL(folder).href + pathname + search + hash;
    },
    async answer(asked, lang) {
      const address = lang && asked === DICTIONARY ? `${ORIGIN}/strings-${lang}.json` : asked;
      if (address.startsWith(EMPTY)) return found('text/html', Buffer.from(EMPTY_PAGE));
      try {
        // The address parser has removed every step up, so the file stays inside the folder.
        const file = address === `${ORIGIN}/favicon.ico` ? icon : join(folder, fileOf(address));
        const type = TYPES[extname(file)];
        if (!type) throw new Error('not a page file');
        const body = await readFile(file);
        return found(type, extname(file) === '.html' ? Buffer.from(change(body.toString())) : body);
      } catch {
        return NOT_FOUND;
      }
    },
  };
}
