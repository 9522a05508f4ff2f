import { dsThemes, dsTokenColor, dsTokens, parseDesignSystem } from '../../shared/design/document.ts';
import { el } from '../base/el.ts';

const MAX_TILES = 12;

/** The first colours of a system, for the card of its file under an answer. */
export function designSystemPreview(text: string): HTMLElement | undefined {
  const ds = parseDesignSystem(text) ?? {};
  const tiles = dsTokens(ds, 'color')
    .slice(0, MAX_TILES)
    .flatMap((token) => {
      const tile = el('i', '');
      tile.style.backgroundColor = dsTokenColor(ds, token, dsThemes(ds)[0].id);
      return tile.style.backgroundColor ? tile : [];
    });
  return tiles.length > 0 ? el('span', 'file-card-colours', ...tiles) : undefined;
}
