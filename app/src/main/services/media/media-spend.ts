// The one gate of every paid run. Its test and its hold are one step, so two runs never pass a limit together.

import { randomBytes } from 'node:crypto';
import {
  type MediaSpendState,
  type Quote,
  type RunFailure,
  SECTIONS,
  type Section,
} from '../../../shared/media/runs.ts';
import { numberText } from '../../../shared/ui-lang.ts';
import { crashHold } from '../../core/crash-hold.ts';
import { dropOldest } from '../../core/drop-oldest.ts';
import { t } from '../../core/i18n.ts';
import { userDataDir } from '../../core/user-data.ts';
import { isOwner } from './media-account.ts';
import { bySection, credits } from './media-prices.ts';
import { money } from './media-util.ts';
import { createSpendBook, localDay } from './spend-book.ts';

export { SECTIONS };

const WEEK = 7;
const PERMIT_TTL_MS = 30 * 60_000;
const PERMITS_MAX = 300;
const EPS = 1e-9;
const dollars = (amount: number) => numberText(amount.toFixed(2));

interface SpendPermit {
  readonly section: Section;
  left: number;
  readonly exp: number;
  /** What it was offered for, so that a job card keeps its permit from listing to listing. */
  readonly key: string;
}

/** The money that one run holds. */
export interface SpendHold {
  /** A provider has taken a task. */
  pay(amount: number): void;
  /** Holds more, for a dearer fallback. That needs no new card, but must fit the limits: else their refusal. */
  widen(amount: number): RunFailure | undefined;
  /** Releases what was not paid. */
  done(): void;
}

const isPrice = (cost: number): boolean => Number.isFinite(cost) && cost >= 0;
const sum = (dollars: Readonly<Record<string, number>> = {}): number =>
  money(Object.values(dollars).reduce((total, amount) => total + amount, 0));

export function createSpendGate(folder: () => string) {
  const book = createSpendBook(folder);
  const held = { photo: 0, video: 0, sound: 0 };
  const permits = new Map<string, SpendPermit>();

  const needsCard = (cost: number): boolean => cost > book.readLimits().threshold + EPS;

  /** Why this much more can't be spent today, or the empty text. */
  function overLimit(section: Section, cost: number): string {
    if (!isPrice(cost)) return t('main.mstudio.badPrice');
    // A result that is paid for is fetched on any day.
    if (cost === 0) return '';
    const { daily, sections } = book.readLimits();
    const today = book.readDays()[localDay()];
    const spent = money(sum(today) + sum(held));
    if (spent + cost > daily + EPS)
      return t('main.mstudio.dayLimit', { spent: dollars(spent), daily: dollars(daily) });
    const own = sections[section];
    const mine = money((today?.[section] ?? 0) + held[section]);
    if (own === 0 || mine + cost <= own + EPS) return '';
    const name = t(`main.mstudio.section.${section}`);
    return t('main.mstudio.sectionLimit', { section: name, spent: dollars(mine), daily: dollars(own) });
  }

  function limitRefusal(section: Section, cost: number): RunFailure | undefined {
    const error = crashHold() ? t('main.errnet.hold') : overLimit(section, cost);
    return error ? { ok: false, limit: true, error } : undefined;
  }

  const covers = (permit: SpendPermit, section: Section, cost: number): boolean =>
    permit.section === section && permit.exp >= Date.now() && permit.left + EPS >= cost;

  function usePermit(id: unknown, section: Section, cost: number): boolean {
    const permit = permits.get(id as string);
    if (!permit || !covers(permit, section, cost)) return false;
    permit.left = money(permit.left - cost);
    if (permit.left <= EPS) permits.delete(id as string);
    return true;
  }

  function permitFor(section: Section, cost: number, key = ''): string {
    for (const [id, permit] of permits) {
      if (permit.exp < Date.now()) permits.delete(id);
      else if (key && permit.key === key && covers(permit, section, cost)) return id;
    }
    const id = randomBytes(12).toString('hex');
    permits.set(id, { section, left: money(cost), exp: Date.now() + PERMIT_TTL_MS, key });
    dropOldest(permits, PERMITS_MAX);
    return id;
  }

  function holdOf(section: Section, cost: number): SpendHold {
    let left = 0;
    function change(amount: number): void {
      left = money(left + amount);
      held[section] = Math.max(0, money(held[section] + amount));
    }
    change(cost);
    return {
      pay(amount) {
        if (!isPrice(amount)) return;
        book.addSpent(section, amount);
        change(-Math.min(left, amount));
      },
      widen(amount) {
        const refusal = amount <= EPS ? undefined : limitRefusal(section, amount);
        if (!refusal) change(Math.max(0, amount));
        return refusal;
      },
      done: () => change(-left),
    };
  }

  /** `cost` is the run's whole purchase price; `quote` is what a price card shows the person. */
  function holdSpend(
    section: Section,
    cost: number,
    permit: unknown,
    quote: Quote,
  ): SpendHold | { refuse: RunFailure } {
    const refuse = limitRefusal(section, cost);
    if (refuse) return { refuse };
    if (needsCard(cost) && !usePermit(permit, section, cost))
      return { refuse: { ok: false, needConfirm: true, quote, permit: permitFor(section, cost) } };
    return holdOf(section, cost);
  }

  function spendState(): MediaSpendState {
    if (!isOwner()) return { owner: false, credits: credits() };
    const days = book.readDays();
    const week = Array.from({ length: WEEK }, (_, daysAgo) => {
      const day = localDay(daysAgo);
      return { day, ...bySection((section) => days[day]?.[section] ?? 0), total: sum(days[day]) };
    });
    return { owner: true, credits: credits(), ...book.readLimits(), today: sum(days[localDay()]), week };
  }

  return {
    holdSpend,
    spendState,
    overLimit,
    /** The permit for a card, when this price needs one. The limits are the gate's to test, at the run. */
    offer: (section: Section, cost: number, key?: string): { needConfirm: boolean; permit?: string } =>
      needsCard(cost) ? { needConfirm: true, permit: permitFor(section, cost, key) } : { needConfirm: false },
    autoOk: (section: Section, cost: number): boolean => !needsCard(cost) && !overLimit(section, cost),
    writeLimits: book.writeLimits,
    flushSpend: book.flush,
  };
}

export const { holdSpend, spendState, overLimit, offer, autoOk, writeLimits, flushSpend } = createSpendGate(
  () => userDataDir(),
);
