import type { StudioKind } from '../studio-docs.ts';
import { BARE_NO, invoke } from './contract.ts';

export interface StudioDoc {
  readonly name: string;
  readonly path: string;
  readonly kind: StudioKind;
  readonly born: number;
  readonly mtimeMs: number;
  readonly size: number;
  /** The name that the person gave a house or a design system; its file keeps the one that it was made under. */
  readonly title?: string;
}

export interface StudioListing {
  readonly docs: readonly StudioDoc[];
  /** The folder can't be read; `why` is there when that is so of its whole project. */
  readonly gone?: true;
  readonly why?: string;
}

/** `error` is a short code (`projectOff`, `busy`, `gone`, `color`, `empty`) or the system's message, `why` what the person reads of that. */
export type StudioAnswer<Done = unknown> =
  | ({ readonly ok: true } & Done)
  | { readonly ok: false; readonly error?: string; readonly why?: string; readonly canceled?: true };

export const studioBridge = {
  /** `instead`: a studio, of this project or another, that it takes the place of. It has to be empty. */
  studioCreate: invoke<[project: string, chatName: string, instead?: string], StudioAnswer<{ dir: string }>>(
    'studio:create',
    BARE_NO,
  ),
  /** Makes a chat's own folder anew, under the same name. */
  studioAnew: invoke<[dir: string], StudioAnswer<{ dir: string }>>('studio:anew', BARE_NO),
  /** Takes away a studio in which there is nothing. */
  studioDrop: invoke<[dir: string], StudioAnswer>('studio:drop', BARE_NO),
  studioList: invoke<[dir: string], StudioAnswer<StudioListing>>('studio:list', BARE_NO),
  studioOpenPage: invoke<[dir: string, path: string], StudioAnswer>('studio:open-page', BARE_NO),
  studioDesignNew: invoke<[dir: string, name: string, brand: string], StudioAnswer<{ path: string }>>(
    'studio:design-new',
    BARE_NO,
  ),
  /** `texts`: what goes into the archive in place of these documents' own text, by their names. */
  studioZip: invoke<[dir: string, texts?: Readonly<Record<string, string>>], StudioAnswer<{ path: string }>>(
    'studio:zip',
    BARE_NO,
  ),
};
