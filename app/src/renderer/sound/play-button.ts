import { button, named } from '../base/buttons.ts';
import { t } from '../base/i18n.ts';
import { svgIcon } from '../base/icons.ts';
import { focusKey } from '../media-kit/keep-focus.ts';

export const PLAY_ICON = ['M8 5.5v13l10.5-6.5z'];
const PAUSE_ICON = ['M8 6h2v12H8zM14 6h2v12h-2z'];

export function showPlaying(control: HTMLElement, isPlaying: boolean): void {
  named(control, t(isPlaying ? 'msound.pause' : 'msound.play')).replaceChildren(
    svgIcon(isPlaying ? PAUSE_ICON : PLAY_ICON),
  );
}

/** Its press doesn't reach the row that it lies in. `key` finds it again after a repaint. */
export function playButton(key: string, isPlaying: boolean, onPress: () => unknown): HTMLButtonElement {
  const made = button('iconbtn snd-play', (event) => {
    event.stopPropagation();
    onPress();
  });
  showPlaying(made, isPlaying);
  return focusKey(made, `play-${key}`);
}
