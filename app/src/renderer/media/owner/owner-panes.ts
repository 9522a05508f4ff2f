// The owner's panes of generation prices and providers. The main process answers nobody else.
import '../../look/studio-kit.css';
import './owner.css';
import type { OwnerPrices, ProviderRow, ProviderSwitches } from '../../../shared/media/price-lists.ts';
import { SECTIONS, type Section } from '../../../shared/media/runs.ts';
import { ownerTable } from '../../base/data-table.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { buildLookPick } from '../../base/look-picks.ts';
import { answerOf, makeSetRow, setCard, setHint, setTitle } from '../../base/setting-row.ts';
import { sundrel } from '../../base/sundrel.ts';
import { soundSeg } from '../../media-kit/widgets.ts';
import { tellPricesChanged } from '../chat-quotes.ts';
import { buildMediaLimitsRow } from './limits-row.ts';
import { MPRICE_NAMES, mpriceMoney, mpriceMulLabel, mpriceTable } from './price-table.ts';

/**
 * Also the order of the groups on screen. Rows whose group is not listed here are not drawn.
 */
export const MPRICE_GROUPS = ['models', 'songs', 'speech', 'sfx', 'edits'] as const;
/**
 * Must keep the order of the cells in cellsOf. The indexes 3 and 4 given to ownerTable count from
 * zero and mean models and balance, so they shift if a column is added before them.
 */
const PROVIDER_COLUMNS = ['name', 'all', 'own', 'models', 'balance', 'on'];

/** Nothing for whoever is not the owner. */
export async function buildMediaPricesPane(): Promise<(HTMLElement & { reload(): Promise<void> }) | null> {
  const first = await answerOf(() => sundrel().mediaPrices());
  if (!first?.ok) return null;
  let prices: OwnerPrices = first;
  let section: Section = 'photo';
  const body = el('div', 'owner-prices');
  // Without a markup this only fetches the prices again. With one it sends the new markup, and
  // chats are told only after a good answer. A failed call keeps the last prices in place.
  const reload = async (markup?: Partial<OwnerPrices['markup']>) => {
    const answer = await answerOf(() => sundrel().mediaPrices(markup));
    if (!answer?.ok) return;
    prices = answer;
    draw();
    if (markup) tellPricesChanged();
  };
  // Rebuilds the body from the current prices and section, so whoever changes either must call it
  // afterwards. The tabs sit outside the body and survive the redraw.
  const draw = () => {
    const mul = prices.markup[section];
    const choice = soundSeg(prices.muls, mul, mpriceMulLabel, (picked) => void reload({ [section]: picked }));
    // An empty array from flatMap drops a group without rows together with its title.
    const groups = MPRICE_GROUPS.flatMap((name) => {
      const rows = prices.table[section].filter(({ group }) => group === name);
      return rows.length > 0 ? [setTitle(t(`mprices.${name}`)), mpriceTable(rows, mul)] : [];
    });
    body.replaceChildren(
      setCard(makeSetRow(t('mprices.markup'), t('mprices.markupHint'), choice)),
      ...groups,
    );
  };
  const sections = SECTIONS.map((value) => ({ value, name: t(`mprices.${value}`) }));
  // The held prices cover each section, so switching tabs redraws without asking the main process
  // again.
  const tabs = buildLookPick(sections, section, (picked) => {
    section = picked;
    draw();
  });
  draw();
  const pane = el(
    'div',
    '',
    setHint(t('mprices.hint')),
    tabs,
    body,
    setTitle(t('mprices.spend')),
    setCard(buildMediaLimitsRow()),
  );
  // The wrapper takes no arguments, so a caller can refresh the pane but cannot pass a markup
  // through it.
  return Object.assign(pane, { reload: () => reload() });
}

/**
 * Rounds to whole cents before formatting: 1.239 becomes 123.9, then 124, then 1.24.
 */
const inCents = (dollars: number) => mpriceMoney(Math.round(dollars * 100) / 100);

/**
 * The order of the checks counts: fal and kie get their fixed text whatever served holds, and null
 * must be caught before the yes or no choice, which would read it as no key. An amount of 0 in
 * ours is still shown, only null hides it.
 */
function servedText({ id, served, ours }: ProviderRow): string {
  if (id === 'fal' || id === 'kie') return t('mprov.ownOnly');
  if (served === null) return '—';
  return t(served ? 'mprov.yes' : 'mprov.noKey') + (ours === null ? '' : ` · ${inCents(ours)}`);
}

export async function buildProvidersPane(onChange?: () => void): Promise<HTMLElement> {
  const body = el('div', '');
  const cellsOf = (row: ProviderRow) => {
    const states = ['on', 'off'].map((value) => ({ value, name: t(`mprov.${value}`) }));
    // Sends the switch of this one provider only. Waiting for load means chats and the caller's
    // onChange hear of it after the main process has answered.
    const choice = buildLookPick(states, row.on ? 'on' : 'off', async (state) => {
      await load({ [row.id]: state === 'on' });
      tellPricesChanged();
      onChange?.();
    });
    choice.classList.add('small');
    const balance = row.balance === null ? '—' : inCents(row.balance);
    return [
      MPRICE_NAMES[row.id],
      servedText(row),
      t(row.own ? 'mprov.yes' : 'mprov.no'),
      String(row.models ?? '—'),
      balance,
      choice,
    ];
  };
  // Used both for the first fill and after a switch. The whole table is rebuilt from the answer,
  // so the switches show the returned state, not the click.
  const load = async (switches?: ProviderSwitches) => {
    const answer = await answerOf(() => sundrel().mediaProviders(switches));
    if (!answer?.ok) return body.replaceChildren(setHint(t('mprov.fail')));
    // An answer can be ok and still carry an error. The rows are then drawn as usual, with the
    // message above them.
    const note = answer.error && t(answer.error === 'unknown' ? 'mprov.oldService' : 'mprov.notSaved');
    const heads = PROVIDER_COLUMNS.map((column) => `mprov.col.${column}`);
    body.replaceChildren(el('p', 'set-message', note), ownerTable(heads, answer.rows.map(cellsOf), [3, 4]));
  };
  // The pane is handed over only once it holds the table or the failure hint.
  await load();
  return el('div', '', setHint(t('mprov.hint')), body);
}
