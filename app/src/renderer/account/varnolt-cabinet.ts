// The person's own account page. All of it lives in the account service.
import type { AccountAnswer } from '../../shared/channels/account.ts';
import { STRINGS } from '../../shared/strings-dict.ts';
import { listOf, recordOf, textOf } from '../../shared/values.ts';
import { button, named } from '../base/buttons.ts';
import { ownerTable } from '../base/data-table.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { makeSetRow, setCard, setHint, textField } from '../base/setting-row.ts';
import { refreshAccountName } from '../frame/account-line.ts';
import { mediaCredits } from '../media-kit/money.ts';
import type { SettingsPlace } from '../state/settings.ts';
import {
  offlineCard,
  unsetCard,
  vadmBlock,
  vadmBtn,
  vadmDate,
  vadmEditor,
  vadmMoney,
  waitingLine,
} from './vadm.ts';
import { followAccount, varnoltAsk } from './varnolt-ask.ts';
import { varnoltEnter } from './varnolt-gate.ts';

const VCAB_AVATAR_PX = 128;
const VCAB_ERRORS = ['avatar', 'offline'];

/**
 * Returns the page at once with a waiting line, and `load` fills it later. The note's line lies
 * outside `body`, so replacing the content leaves it in place.
 */
export function buildVarnoltCabinet(place: Pick<SettingsPlace, 'onClose'>): HTMLElement {
  const body = el('div', 'set-slot', waitingLine());
  const { note, vadmAct, fail } = vadmEditor({
    op: 'cabinet',
    errors: VCAB_ERRORS,
    prefix: 'vcab.err.',
    load,
  });

  async function load(): Promise<void> {
    const me = await varnoltAsk('cabinet', { do: 'get' });
    // Only this question ends a session that the service no longer knows.
    if (me.error === 'out') await varnoltAsk('state');
    note.say();
    // An error replaces both blocks with one card, so no old profile or balance stays on show
    // after a sign-out.
    body.replaceChildren(...(me.error ? [closedCard(me.error)] : [profileBlock(me), balanceBlock(me)]));
    void refreshAccountName();
  }

  // Only `unset` and `out` have cards of their own; any other error is shown as offline.
  function closedCard(error: string): HTMLElement {
    if (error === 'unset') return unsetCard();
    if (error !== 'out') return offlineCard(load);
    const signIn = vadmBtn('vcab.login', () => varnoltEnter(load), 'primary');
    return setCard(makeSetRow(t('vcab.out'), t('vcab.outSub'), signIn));
  }

  async function sendPhoto(file: File): Promise<void> {
    // An empty text means the file gave no picture: nothing is sent and the old photo stays.
    const avatar = await vcabShrink(file);
    if (avatar) await vadmAct('profile', { avatar });
    else fail('avatar');
  }

  function profileBlock(me: AccountAnswer): HTMLElement {
    const profile = recordOf(me.profile);
    const email = textOf(me.email);
    // `save` is declared further down, which works because the callback reads it only when it
    // runs. Going through its click keeps one path for saving.
    const { field, input } = textField(t('vcab.name'), t('vcab.name'), () => save.click());
    input.value = textOf(profile.name);
    const save = vadmBtn('common.save', (pressed) => vadmAct('profile', { name: input.value }, pressed));
    const signOut = vadmBtn('gate.logout', () => varnoltAsk('logout').then(load), 'quiet');
    // Without a name the email lends the photo button its first letter.
    const photo = photoButton(textOf(profile.avatar), input.value || email, sendPhoto);
    return vadmBlock(
      'vcab.profile',
      '',
      setCard(el('div', 'set-row vcab-profile', ...photo, field, save, signOut)),
      setHint(t('vcab.profileSub', { email, date: vadmDate(profile.since) })),
    );
  }

  void load();
  followAccount(load, place);
  return el('div', 'vadm', body, note.line);
}

function photoButton(avatar: string, name: string, onChosen: (file: File) => unknown): HTMLElement[] {
  const accept = 'image/png,image/jpeg,image/webp';
  const chooser = Object.assign(el('input', ''), { type: 'file', accept, hidden: true });
  chooser.addEventListener('change', () => {
    // Taken before the value is cleared, since clearing also empties `files`. A cancelled choice
    // gives no file and nothing is sent.
    const file = chooser.files?.[0];
    // Else the same file could not be chosen a second time.
    chooser.value = '';
    if (file) onChosen(file);
  });
  // Only an embedded image is shown as a picture; any other text, the empty one included, gives
  // the initial. Spreading the name splits it by code points, so a first character made of two
  // UTF-16 units is not cut in half.
  const face = avatar.startsWith('data:image/')
    ? Object.assign(el('img', ''), { src: avatar, alt: '' })
    : ([...name][0]?.toUpperCase() ?? '');
  return [
    named(
      button('avatar vcab-photo', () => chooser.click(), face),
      t('vcab.avatar'),
    ),
    chooser,
  ];
}

/** The picture's middle square as a small JPEG; the empty text for what is no picture. The file itself never leaves. */
async function vcabShrink(file: File): Promise<string> {
  // A file that can't be decoded rejects here and ends as the empty text, which `sendPhoto`
  // reports.
  const picture = await createImageBitmap(file).catch(() => undefined);
  const canvas = Object.assign(el('canvas', ''), { width: VCAB_AVATAR_PX, height: VCAB_AVATAR_PX });
  const pen = canvas.getContext('2d');
  if (!picture || !pen) return '';
  const side = Math.min(picture.width, picture.height);
  // A picture of 400 × 300 has side 300, left 50 and top 0: 50 pixels go from each end, and the
  // square is scaled to 128 × 128. A smaller picture is scaled up.
  const [left, top] = [(picture.width - side) / 2, (picture.height - side) / 2];
  pen.imageSmoothingQuality = 'high';
  pen.drawImage(picture, left, top, side, side, 0, 0, VCAB_AVATAR_PX, VCAB_AVATAR_PX);
  // Frees the decoded pixels, and must come after the drawing, as a closed bitmap can't be drawn.
  picture.close();
  // JPEG has no transparency: clear parts of a PNG or WebP come out black.
  return canvas.toDataURL('image/jpeg', 0.85);
}

/**
 * Turns one ledger entry into the table's four texts, in the order of `heads` in `balanceBlock`.
 * An amount that is no number counts as 0. The sign is set apart from the size, so -2 becomes `−`
 * and the credits for 2. A kind without a text in `STRINGS` is shown raw.
 */
function ledgerRow(entry: unknown): string[] {
  const { at, kind, amount, note } = recordOf(entry);
  const dollars = Number(amount) || 0;
  const key = `vcab.ledger.${textOf(kind)}`;
  const sum = (dollars > 0 ? '+' : '−') + mediaCredits(Math.abs(dollars));
  return [vadmDate(at), key in STRINGS ? t(key) : textOf(kind), sum, textOf(note)];
}

function balanceBlock({ balance, ledger }: AccountAnswer): HTMLElement {
  const rows = listOf(ledger).map(ledgerRow);
  const heads = ['vadm.col.date', 'vcab.col.what', 'vadm.col.sum', 'vadm.col.note'];
  return vadmBlock(
    'vcab.balance',
    'vcab.balanceHint',
    setCard(makeSetRow(`${mediaCredits(Number(balance) || 0)} (${vadmMoney(balance)})`)),
    rows.length > 0 ? ownerTable(heads, rows, [2]) : setHint(t('vcab.ledger.empty')),
  );
}
