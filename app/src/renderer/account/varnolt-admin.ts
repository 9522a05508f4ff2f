// The owner's pane of the account service: its keys, its providers with the assistant's models, and the prices.
import type { AccountAnswer } from '../../shared/channels/account.ts';
import { recordOf } from '../../shared/values.ts';
import { ownerTable } from '../base/data-table.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { buildLookPick } from '../base/look-picks.ts';
import { makeSetRow, setCard, setHint } from '../base/setting-row.ts';
import { buildMediaKeyRows } from '../media/owner/key-rows.ts';
import { buildMediaPricesPane, buildProvidersPane } from '../media/owner/owner-panes.ts';
import { SHOW_KEY } from '../settings/connections/typed-keys.ts';
import type { SettingsPlace } from '../state/settings.ts';
import { serviceKeyBlocks } from './service-keys.ts';
import { offlineCard, unsetCard, type VadmAct, vadmBlock, vadmBtn, vadmEditor, waitingLine } from './vadm.ts';
import { followAccount, varnoltAsk } from './varnolt-ask.ts';
import { varnoltEnter } from './varnolt-gate.ts';

/**
 * The order counts: the tab buttons are made from this list, and the `SHOW_KEY` listener matches
 * each button to its value by position.
 */
const VADM_TABS = ['keys', 'providers', 'prices'] as const;
const VADM_ERRORS = ['value', 'offline'];
const VADM_BRAIN: ReadonlyMap<string, string> = new Map([
  ['deepseek-flash', 'DeepSeek V4.1 Flash'],
  ['claude-haiku-5-5', 'Claude Haiku 5.5 (APIMart)'],
]);

/** Nothing for whoever is not the owner. */
export async function buildVarnoltAdminPane(
  place: Pick<SettingsPlace, 'onClose'>,
): Promise<HTMLElement | null> {
  // The prices pane doubles as the owner test: on null the build ends before any request, listener
  // or account subscription of its own. The same pane then serves the prices tab.
  const prices = await buildMediaPricesPane();
  if (!prices) return null;
  let tab: (typeof VADM_TABS)[number] = 'keys';
  let data: AccountAnswer | undefined;
  // Number of the latest draw. Say draw 1 waits for the providers pane and a press on prices
  // starts draw 2: draw 1 wakes with `own` 1 against `draws` 2 and leaves the body alone.
  let draws = 0;
  /** Stays in the page, since what is typed there is saved when the settings close. */
  const keys = el('div', '');
  const body = el('div', '');
  const { note, vadmAct } = vadmEditor({ op: 'owner', errors: VADM_ERRORS, prefix: 'vadm.err.', load });

  // Keeps the whole answer, errors too, so that a change of tab draws from `data` without asking
  // the account again.
  async function load(): Promise<void> {
    data = await varnoltAsk('owner', { do: 'all' });
    await draw();
  }

  function showKeys(isShown: boolean): void {
    keys.hidden = !isShown;
    body.hidden = isShown;
  }

  async function draw(): Promise<void> {
    const own = ++draws;
    showKeys(tab === 'keys');
    if (tab === 'keys') return drawKeys();
    // `prices` can't be null here, but TypeScript does not carry the check above into a hoisted
    // function, hence the fallback.
    if (tab === 'prices') return body.replaceChildren(prices ?? '');
    body.replaceChildren(waitingLine());
    const providers = await buildProvidersPane(() => void prices?.reload());
    if (own === draws) body.replaceChildren(providers, data && !data.error ? modelOrder(data, vadmAct) : '');
  }

  // Builds the key rows anew without losing half-typed keys. Values are carried over by
  // `aria-label`, so labels must differ within the tab: of two equal ones the last value wins. The
  // `input` event lets whatever listens for typing see the restored text, which setting `value`
  // alone would not announce.
  function drawKeys(): void {
    const typed = new Map(
      [...keys.querySelectorAll('input')].map((input) => [input.getAttribute('aria-label'), input.value]),
    );
    keys.replaceChildren(...keysTab());
    for (const input of keys.querySelectorAll('input')) {
      input.value = typed.get(input.getAttribute('aria-label')) ?? '';
      input.dispatchEvent(new Event('input'));
    }
  }

  // The media keys appear once any answer is in, even a failed one; an error closes only the
  // service's own block.
  function keysTab(): HTMLElement[] {
    if (!data) return [waitingLine()];
    const held = data.error
      ? [vadmBlock('vadm.keys.title', 'vadm.keys.hint', closedCard(data.error, load))]
      : serviceKeyBlocks(data.keys, vadmAct);
    return [...held, vadmBlock('mprices.keys', 'mprices.keysHint', setCard(...buildMediaKeyRows()))];
  }

  const tabs = buildLookPick(
    VADM_TABS.map((value) => ({ value, name: t(`vadm.tab.${value}`) })),
    tab,
    (picked) => {
      tab = picked;
      note.say();
      void draw();
    },
  );
  tabs.classList.add('small');
  keys.addEventListener(SHOW_KEY, () => {
    tab = 'keys';
    // `tab` was set here and not by a press, so the pressed marks must be moved by hand.
    for (const [at, each] of [...tabs.children].entries()) each.ariaPressed = String(VADM_TABS[at] === tab);
    // Not drawn anew: the answer comes into the row that is there.
    showKeys(true);
  });
  // Runs as far as the waiting line before the first answer; `load` draws again when it is in.
  void draw();
  void load();
  followAccount(load, place);
  return el('div', 'vadm', tabs, note.line, keys, body);
}

/**
 * Picks a card by error: `unset` and `out` have their own, `owner` means signed in as somebody
 * else and offers a sign-out, and any other error counts as offline.
 */
function closedCard(error: string, load: () => Promise<void>): HTMLElement {
  const card = (line: string, action: HTMLElement) => setCard(makeSetRow('', t(line), action));
  if (error === 'unset') return unsetCard();
  if (error === 'out')
    return card(
      'vadm.needLogin',
      vadmBtn('vadm.login', () => varnoltEnter(load)),
    );
  if (error !== 'owner') return offlineCard(load);
  return card(
    'vadm.notOwner',
    vadmBtn('gate.logout', () => varnoltAsk('logout').then(load)),
  );
}

function modelOrder({ settings }: AccountAnswer, act: VadmAct): HTMLElement {
  const { order } = recordOf(recordOf(settings).assistant);
  const block = (content: HTMLElement) => vadmBlock('vadm.brain.title', 'vadm.brain.hint', content);
  if (!Array.isArray(order)) return block(setHint(t('mprov.oldService')));
  const makeMain = (id: unknown) =>
    vadmBtn('vadm.brain.makeMain', (pressed) =>
      act('settings', { assistant: { order: [id, ...order.filter((other) => other !== id)] } }, pressed),
    );
  // The first id is the main model and so has no button. An id without an entry in `VADM_BRAIN` is
  // shown as it stands.
  const rows = order.map((id, at) => [
    VADM_BRAIN.get(id) ?? String(id),
    t(at === 0 ? 'vadm.brain.main' : 'vadm.brain.backup'),
    at === 0 ? '' : makeMain(id),
  ]);
  return block(ownerTable(['mprices.col.model', 'vadm.brain.role', ''], rows, [2]));
}
