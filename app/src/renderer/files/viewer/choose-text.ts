// The person and another program have written at the same place of a file: both texts are shown, and one is chosen.
import { changedPieces } from '../../../shared/changed-pieces.ts';
import type { Side } from '../../../shared/merge-text.ts';
import { button } from '../../base/buttons.ts';
import { openDialog } from '../../base/dialog.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';

const WORDS = /(?<=\s)/;

/** The lines of one side, with the words that the other lacks marked. */
function shownText(label: string, lines: readonly string[], others: readonly string[]): HTMLElement {
  const words = lines.join('\n').split(WORDS);
  const shown: (Node | string)[] = [];
  let done = 0;
  for (const { at, go } of changedPieces(words, others.join('\n').split(WORDS))) {
    shown.push(words.slice(done, at).join(''), el('mark', '', go.join('')));
    done = at + go.length;
  }
  shown.push(words.slice(done).join(''));
  const text = lines.some((line) => line.trim()) ? el('p', '', ...shown) : el('i', '', t('files.clashGone'));
  return el('div', 'clash-text', el('small', '', t(label)), text);
}

/** `own` and `other` are whole texts that differ only at these places. Nothing when neither is chosen. */
export function chooseText(
  title: string,
  own: string,
  other: string,
  trigger: HTMLElement,
): Promise<Side | undefined> {
  return new Promise((resolve) => {
    let chosen: Side | undefined;
    const choice = (side: Side, label: string) =>
      button(
        'btn',
        () => {
          chosen = side;
          dialog.close();
        },
        t(label),
      );
    const places = changedPieces(other.split('\n'), own.split('\n'));
    const cancel = button('btn quiet', () => dialog.close(), t('common.cancel'));
    const dialog = openDialog({
      title,
      className: 'clash',
      body: [
        t('files.clash'),
        ...places.map(({ go, come }) =>
          el(
            'div',
            'clash-place',
            shownText('files.clashOwn', come, go),
            shownText('files.clashOther', go, come),
          ),
        ),
      ],
      foot: [cancel, choice('other', 'files.clashTakeOther'), choice('own', 'files.clashKeepOwn')],
      initialFocus: cancel,
      trigger,
      onClose: () => resolve(chosen),
    });
  });
}
