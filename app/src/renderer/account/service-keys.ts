// The keys that the account service holds. The workspace sees only their last four characters.
import { recordOf, textOf } from '../../shared/values.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { setCard, textField } from '../base/setting-row.ts';
import { connRow } from '../settings/connections/conn-kit.ts';
import { savedAtClose } from '../settings/connections/typed-keys.ts';
import { type VadmAct, vadmBlock, vadmBtn } from './vadm.ts';

/** A block's title and hint, and its keys with their names; all texts stand under `vadm.keys.`. */
const BLOCKS: readonly (readonly [title: string, hint: string, keys: Readonly<Record<string, string>>])[] = [
  ['title', 'hint', { deepseek: 'place' }],
  ['wsTitle', 'wsHint', { wavespeed: 'wsPlace', apimart: 'amPlace' }],
  [
    'loginTitle',
    'loginHint',
    {
      googleId: 'googleId',
      googleSecret: 'googleSecret',
      yandexId: 'yandexId',
      yandexSecret: 'yandexSecret',
    },
  ],
  ['botTitle', 'botHint', { bot: 'bot' }],
];

/**
 * `held` tells whether the service has this key and how it ends; the key itself can't be shown, so
 * the field always starts empty.
 */
function keyRow(name: string, label: string, held: unknown, act: VadmAct): HTMLElement {
  const { set, tail } = recordOf(held);
  const { row, message, show } = connRow(`service-${name}`, label, '');
  if (set) show('on', t('vadm.keys.on', { tail: textOf(tail) }));
  else show('bad', t('vadm.keys.off'));
  // `save` is declared further down, which works because this runs only on a later event, when the
  // row is complete.
  const { field, input } = textField(label, t('vadm.keys.new'), () => save.click());
  input.type = 'password';
  // Serves the button and the closing of the settings alike. A held key is replaced only by a
  // press, never by closing, and the answer is true only if `act` succeeded.
  const saveKey = savedAtClose(input, async (isClosing) => {
    const value = input.value.trim();
    if (isClosing && set) message.fail(t('conn.keyNotReplaced'));
    else if (!value) input.focus();
    // An empty value would take the key from everybody.
    else return act('key', { name, value }, save);
    return false;
  });
  const save = vadmBtn('common.save', saveKey);
  const form = el('div', 'set-key', field, save);
  // Deleting is sending an empty value, which `saveKey` refuses to do; so it has a button of its
  // own, offered only for a held key.
  if (set)
    form.append(
      vadmBtn('common.delete', (pressed) => act('key', { name, value: '' }, pressed), 'quiet danger'),
    );
  row.append(form, message.line);
  return row;
}

/**
 * Keys that the service doesn't mention still get a row, marked as not set.
 */
export const serviceKeyBlocks = (keys: unknown, act: VadmAct): HTMLElement[] =>
  BLOCKS.map(([title, hint, names]) => {
    const rows = Object.entries(names).map(([name, text]) =>
      keyRow(name, t(`vadm.keys.${text}`), recordOf(keys)[name], act),
    );
    return vadmBlock(`vadm.keys.${title}`, `vadm.keys.${hint}`, setCard(...rows));
  });
