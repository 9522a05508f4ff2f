/*
 * Ties typed methods to the design channels: the default path, a new design, a colour's scale, the
 * catalogue and the app's own CSS. The change event carries no data, so a listener that wants the
 * new CSS has to ask for it.
 */
import { BARE_NO, event, invoke } from './contract.ts';

type Fields = Readonly<Record<string, unknown>>;
/**
 * `Answer<{ path: string }>` is either `{ ok: true, path }` or a bare `{ ok: false }`, so the
 * members of `Done` can be read only after `ok` is checked.
 */
type Answer<Done> = ({ readonly ok: true } & Done) | { readonly ok: false };

export interface ScaleEntry {
  readonly step: number;
  /** "#rrggbb" */
  readonly value: string;
}

/** A refused path is answered with the default that stays. */
interface DefaultAnswer {
  readonly ok: boolean;
  readonly path?: string | null;
}

export const designBridge = {
  designDefaultGet: invoke<[], DefaultAnswer>('design:get-default', BARE_NO),
  designDefaultSet: invoke<[path: string | null], DefaultAnswer>('design:set-default', BARE_NO),
  /** `why` is what the person reads of a failure. */
  designCreate: invoke<[], { ok: true; path: string } | { ok: false; why?: string }>(
    'design:create',
    BARE_NO,
  ),
  designScale: invoke<[colour: string], Answer<{ steps: readonly ScaleEntry[] }>>('design:scale', BARE_NO),
  designCatalog: invoke<[], Answer<{ catalog: Fields; library: Fields }>>('design:catalog', BARE_NO),
  designAppPath: invoke<[], Answer<{ path: string }>>('design:app-path', BARE_NO),
  designAppCss: invoke<[], Answer<{ css: string }>>('design:app-css', BARE_NO),
  onDesignAppCss: event<[]>('design:app-css-changed'),
};
