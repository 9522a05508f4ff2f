/*
 * Builds the card of look settings, and lends its theme and size rows to the setup. The swatches
 * and the shade slider write straight to the shared appearance state and keep no copy of it.
 * Clicks and input then bubble up to the card, where one repaint reads that state back and redraws
 * swatches and slider together.
 */
import { ACCENTS, type Accent, accentRgb } from '../base/accent.ts';
import { getAccent, getAccentShade, getTheme, setAccent, setAccentShade } from '../base/appearance.ts';
import { button, named } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { buildContrastPick, buildDensityPick, buildSizePick, buildThemePick } from '../base/look-picks.ts';
import { setCard } from '../base/setting-row.ts';
import { type SettingsPlace, settingsRows } from '../state/settings.ts';
import { namedRow } from './named-row.ts';
import { slot } from './slot.ts';

/** The setup shows these two as well. */
export const themeAndSizeRows = (): HTMLElement[] => [
  namedRow('theme', buildThemePick()),
  namedRow('size', buildSizePick(true)),
];

/**
 * The theme is read at every call, so a finished colour string goes stale when the theme changes
 * and has to be asked for again.
 */
const colour = (accent: Accent, shade: number) =>
  `rgb(${accentRgb(accent, shade, getTheme() === 'light').join(' ')})`;

export function buildAppearanceTab(place: SettingsPlace): HTMLElement {
  const swatches = ACCENTS.map((accent) => ({
    accent,
    swatch: named(
      button('swatch', () => setAccent(accent)),
      t(`appset.accent.${accent}`),
    ),
  }));
  const shade = Object.assign(el('input', 'slider shade'), { type: 'range', min: '0', max: '100' });
  shade.addEventListener('input', () => setAccentShade(shade.valueAsNumber));

  // Each swatch shows its own accent at the current shade. The slider's track gets the chosen
  // accent at 0 and at 100, the two ends of its range, so it changes with the accent as well.
  function repaint(): void {
    for (const { accent, swatch } of swatches) {
      swatch.setAttribute('aria-pressed', String(accent === getAccent()));
      swatch.style.setProperty('--colour', colour(accent, getAccentShade()));
    }
    shade.value = String(getAccentShade());
    shade.style.setProperty('--ends', `${colour(getAccent(), 0)}, ${colour(getAccent(), 100)}`);
  }

  const card = setCard(
    ...themeAndSizeRows(),
    namedRow('accent', el('div', 'swatches', ...swatches.map(({ swatch }) => swatch))),
    namedRow('shade', shade),
    namedRow('density', buildDensityPick()),
    namedRow('contrast', buildContrastPick()),
    slot(() => settingsRows.get('designSystem')?.(place)),
  );
  // The theme changes the colours too.
  for (const type of ['click', 'input']) card.addEventListener(type, repaint);
  repaint();
  return card;
}
