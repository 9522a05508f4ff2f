import { t } from '../../base/i18n.ts';
import { buildProviderKeyRow } from '../../settings/connections/key-rows.ts';
import { tellPricesChanged } from '../chat-quotes.ts';

/** The person's own keys of the four providers that make pictures, sounds and videos. A key decides the prices too. */
export const buildMediaKeyRows = (): HTMLElement[] =>
  Object.entries({
    wavespeed: 'WaveSpeed',
    fal: 'fal',
    kie: 'Kie.ai (Suno)',
    apimart: 'APIMart',
  }).map(([id, name]) =>
    buildProviderKeyRow(id, name, t(`conn.${id}.sub`), t(`conn.${id}.hint`), tellPricesChanged),
  );
