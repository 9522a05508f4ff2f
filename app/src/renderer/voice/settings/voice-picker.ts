// A list of voices in groups, each with a button that plays its sample.
import { iconButton, named } from '../../base/buttons.ts';
import { createDropdown } from '../../base/dropdown.ts';
import { el, icon } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { menuRow, menuTitle } from '../../base/menu-pop.ts';
import type { SettingsPlace } from '../../state/settings.ts';
import { stopPreview } from '../read-aloud.ts';
import type { SoundHooks } from '../sound-channel.ts';

/**
 * Plays a sample. The button follows the hooks and doesn't wait for the promise.
 */
type Preview = (hooks: SoundHooks) => Promise<void>;

export interface VoiceGroup {
  readonly titleKey: string;
  readonly voices: readonly { readonly value: string; readonly label: string; readonly preview: Preview }[];
}

/**
 * What a caller supplies to fill the list. The functions are asked again at each drawing, so they
 * must answer from the current state.
 */
interface Picker {
  readonly label: string;
  /** The first entry, which stands for no choice. */
  readonly noChoice: string;
  groups(): readonly VoiceGroup[];
  /** Stands under the first entry while there are no voices. */
  emptyText(): string;
  chosen(): { readonly value: string; readonly name: string } | undefined;
  choose(value: string): void;
}

/**
 * The look follows the sound and not the press: it turns to "stop" on `onStart` and back on
 * `onEnd`. A second press calls the same `preview`, which stops its sample if that still sounds.
 */
function makePreviewButton(preview: Preview): HTMLElement {
  const show = (isPlaying: boolean) => {
    play.classList.toggle('playing', isPlaying);
    play.replaceChildren(icon(isPlaying ? 'stop' : 'speaker'));
    named(play, t(isPlaying ? 'voice.read.stopSample' : 'voice.read.preview'));
  };
  const hooks = { onStart: () => show(true), onEnd: () => show(false) };
  const play = iconButton('speaker', t('voice.read.preview'), () => void preview(hooks));
  return play;
}

export function createVoicePicker({ overlay, content }: SettingsPlace, picker: Picker) {
  function entry(value: string, label: string, preview?: Preview): HTMLElement {
    // The choice is stored first, since `updateText` reads it back for the closed control. Closing
    // the list then also stops a sample.
    const choose = () => {
      picker.choose(value);
      list.updateText();
      list.close();
    };
    // No choice counts as the empty value, which is the value of the first entry, so that one is
    // ticked.
    const pick = menuRow(null, label, choose, { checked: value === (picker.chosen()?.value ?? '') });
    return el('div', 'voice-option', pick, preview ? makePreviewButton(preview) : '');
  }

  function fillPanel(panel: HTMLElement): void {
    // Groups without voices would leave bare titles. If none remains, the note stands in their
    // place.
    const groups = picker.groups().filter(({ voices }) => voices.length > 0);
    panel.append(entry('', picker.noChoice));
    if (groups.length === 0) panel.append(el('p', 'set-hint', picker.emptyText()));
    for (const { titleKey, voices } of groups)
      panel.append(
        menuTitle(titleKey),
        ...voices.map(({ value, label, preview }) => entry(value, label, preview)),
      );
  }

  // An empty name falls back as well: the system picker gives an object with empty strings when
  // nothing is chosen.
  const getText = () => picker.chosen()?.name || picker.noChoice;
  const list = createDropdown({
    label: picker.label,
    getText,
    fillPanel,
    overlay,
    content,
    onClose: stopPreview,
  });
  list.panel.role = 'menu';
  list.panel.classList.add('voice-panel');

  /** For voices that come late. */
  function refresh(): void {
    // Asked before the rebuild, which may take the focused button away. The focus then goes to the
    // first button, but only if it was in the panel, so late voices don't pull it from elsewhere.
    const hadFocus = list.panel.contains(document.activeElement);
    if (list.isOpen()) list.rebuild();
    else list.updateText();
    if (hadFocus) list.panel.querySelector('button')?.focus();
  }

  return { control: list.control, refresh };
}
