/*
 * Builds the picker for the length of generated music and stores each choice as milliseconds.
 */
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { makeSetRow, setCard, setSection } from '../../base/setting-row.ts';
import { getElevenMusicLen, MUSIC_LENGTHS_MS, setElevenMusicLen } from '../../state/media-modes.ts';

export function buildElevenMusicSection(): HTMLElement {
  const options = MUSIC_LENGTHS_MS.map((ms) => {
    // Lengths below a minute are named in seconds: 30,000 gives the key ending in '30s', and
    // 120,000 the one ending in '2m'.
    const name = t(`eleven.musicLen.${ms < 60_000 ? `${ms / 1000}s` : `${ms / 60_000}m`}`);
    return Object.assign(el('option', '', name), { value: String(ms) });
  });
  // The options go in first, because a select can only take a value that one of them has.
  const select = Object.assign(el('select', '', ...options), { value: String(getElevenMusicLen()) });
  select.addEventListener('change', () => setElevenMusicLen(Number(select.value)));
  const row = makeSetRow(
    t('eleven.musicLen.title'),
    t('eleven.musicLen.hint'),
    el('label', 'field small select', select),
  );
  return setSection(t('eleven.music'), setCard(row));
}
