/*
 * Puts a "/" button at the front of a media window's composer actions, with a popover that lists
 * the agent's modes. What differs between the agents comes from one table entry, so the wiring
 * below is shared. The getter marks the current row; a choice goes through the setter, then into
 * the input's placeholder, and then closes the popover.
 */
import { button, named } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { inputOf } from '../send/send-button.ts';
import { getElevenMode, getFalMode, setElevenMode, setFalMode } from '../state/media-modes.ts';
import { choiceRow, menuNote, menuTitle } from './menu-rows.ts';
import { closePopover, togglePopover } from './popover.ts';

/** `placeholders` names the modes in their order; `area` begins the keys of their texts. */
const SWITCHES = {
  elevenlabs: {
    area: 'eleven',
    placeholders: { tts: 'composer.placeholder.elevenlabs', music: 'eleven.mode.music.ph' },
    get: getElevenMode,
    set: setElevenMode,
  },
  fal: {
    area: 'fal',
    placeholders: { image: 'composer.placeholder.fal', video: 'fal.mode.video.ph' },
    get: getFalMode,
    set: setFalMode,
  },
};

/** The "/" of a media window chooses what it answers with; the empty field shows the choice. */
export function wireModeSwitch(col: HTMLElement, agent: keyof typeof SWITCHES): void {
  const { area, placeholders, get, set } = SWITCHES[agent];
  // Keeps the order of the table's keys, which is the order of the rows in the menu.
  const modes = new Map(Object.entries(placeholders));
  const showMode = () => inputOf(col)?.setAttribute('placeholder', t(modes.get(get()) ?? ''));
  const rowOf = (id: string) =>
    choiceRow({ name: t(`${area}.mode.${id}.name`), sub: t(`${area}.mode.${id}.ru`) }, id === get(), () => {
      // Stored first, because showMode reads the mode back through get().
      set(id);
      showMode();
      closePopover();
    });
  const draw = () =>
    el(
      'div',
      'planpop',
      menuTitle(t('composer.section.mode')),
      ...[...modes.keys()].map(rowOf),
      menuNote(t(`${area}.modeNote`)),
    );
  // The handler may name `slash` itself, since it runs only on a press, after the constant is set.
  const slash = button('cbtn slash', () => togglePopover(slash, draw), '/');
  col.querySelector('.composer-actions')?.prepend(named(slash, t(`composer.slash.${area}Mode`)));
  showMode();
}
