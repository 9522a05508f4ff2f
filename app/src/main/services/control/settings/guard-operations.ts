// What the guards' settings screen may ask for. Whatever weakens the protection needs the system's own dialog.
import type { GuardsAnswer } from '../../../../shared/channels/guards.ts';
import { GUARD_IDS, isGuardId } from '../../../../shared/guard-ids.ts';
import { isRecord, recordOf } from '../../../../shared/values.ts';
import { t } from '../../../core/i18n.ts';
import { cleanZones, type GuardStore } from './guard-store.ts';

/**
 * Both readers may be absent. Without the first the journal is reported as unavailable; without
 * the second the judge's journal is an empty list.
 */
export interface GuardJournals {
  readDeliverySummary?(): {
    readonly door: { readonly dispositionMode: string };
    readonly recordCount: number;
    readonly droppedRecords: number;
    readonly records: readonly object[];
  };
  readJudgeJournal?(): unknown;
}

interface Context extends GuardJournals {
  readonly store: GuardStore;
  confirm(texts: { message: string; detail: string; confirmLabel: string }): Promise<boolean>;
}

/**
 * The fields of a record that may reach the screen. A field that isn't named here is dropped, as
 * `redReasonCodes` is, so a new one stays hidden until it is added.
 */
const SCREEN_FIELDS = new Set([
  'recordedAt',
  'routeBindingId',
  'providerId',
  'phase',
  'journalReason',
  'handoff',
  'doorWord',
  'commitDisposition',
  'checkDecisions',
  'checkReasonCodes',
  'disabledGuardIds',
  'refusalCode',
  'guardId',
  'styleReasonCodes',
]);

const WRITE_FAILED = { ok: false, reason: 'STORE_WRITE_FAILED' } as const;
const NOT_CONFIRMED = { ok: false, reason: 'NOT_CONFIRMED' } as const;

/**
 * Operation and argument come in unchecked, so each branch has to check its own part before it
 * uses it.
 */
export async function runOperation(
  context: Context,
  operation: unknown,
  argument: unknown,
): Promise<GuardsAnswer> {
  if (operation === 'list') return list(context);
  if (operation === 'set') return setGuard(context, recordOf(argument));
  if (operation === 'journal') return journal(context);
  if (operation === 'judge') return judge(context, argument);
  if (operation === 'zones') return zones(context, recordOf(argument).zones);
  return { ok: false, reason: 'UNKNOWN_OP' };
}

/**
 * The store keeps the guards that are switched off, so a guard it doesn't mention is shown as
 * enabled.
 */
function list({ store }: Context): GuardsAnswer {
  const { disabled } = store.read();
  return {
    ok: true,
    guards: GUARD_IDS.map((guardId) => ({ guardId, built: true, enabled: !disabled.includes(guardId) })),
  };
}

async function setGuard(
  { store, confirm }: Context,
  { guardId, on }: Readonly<Record<string, unknown>>,
): Promise<GuardsAnswer> {
  // Nothing but a known id gets further, since the id goes into the stored list and into the key
  // of a text.
  if (!isGuardId(guardId)) return { ok: false, reason: 'UNKNOWN_GUARD' };
  // Anything but `true` means off. The question comes only when this guard is still on: switching
  // it on, or off a second time, takes nothing away.
  if (guardId === 'G07_SECURITY_PROTECTED' && on !== true && !store.read().disabled.includes(guardId)) {
    const isConfirmed = await confirm({
      message: t('main.guards.securityOff', { name: t(`guard.${guardId}.name`) }),
      detail: t('main.guards.securityOffDetail'),
      confirmLabel: t('main.guards.switchOff'),
    });
    if (!isConfirmed) return NOT_CONFIRMED;
  }
  // Read again after the dialog, so that another guard switched meanwhile keeps its new state. The
  // id is taken out before it is added, so it can't stand in the list twice.
  const others = store.read().disabled.filter((id) => id !== guardId);
  return store.write({ disabled: on === true ? others : [...others, guardId] }) ? { ok: true } : WRITE_FAILED;
}

/**
 * A reader that throws and one that is absent end in the same answer.
 */
function journal({ readDeliverySummary }: Context): GuardsAnswer {
  try {
    if (readDeliverySummary) {
      const { door, recordCount, droppedRecords, records } = readDeliverySummary();
      const shown = records.map((record) =>
        Object.fromEntries(Object.entries(record).filter(([field]) => SCREEN_FIELDS.has(field))),
      );
      return { ok: true, mode: door.dispositionMode, recordCount, droppedRecords, records: shown };
    }
  } catch {
    // The screen says that the journal can't be read.
  }
  return { ok: false, reason: 'JOURNAL_UNAVAILABLE' };
}

/** No dialog: the judge's opinion is never more than a yellow word. */
function judge({ store, readJudgeJournal }: Context, choice: unknown): GuardsAnswer {
  // A choice without a field `model` is a mere question and writes nothing. With one it replaces
  // the whole choice, and a name that isn't valid is stored as no model.
  if (isRecord(choice) && Object.hasOwn(choice, 'model') && !store.write({ meaningJudge: choice }))
    return WRITE_FAILED;
  return { ok: true, judge: store.read().meaningJudge, journal: readJudgeJournal?.() ?? [] };
}

async function zones({ store, confirm }: Context, given: unknown): Promise<GuardsAnswer> {
  const inForce = () => ({ zones: store.read().projectZones });
  // Anything but a list is a question for the zones in force; an empty list is an order to remove
  // them all.
  if (!Array.isArray(given)) return { ok: true, ...inForce() };
  // Cleaned before it is compared, or `/a/b/` would look like the removal of `/a/b`.
  const wanted = cleanZones(given);
  const before = store.read().projectZones;
  // With `/a` and `/b` in force and `/a` and `/c` wanted, `/b` is removed and the person is asked.
  // Zones that are merely added need no question.
  const removed = before.filter((zone) => !wanted.includes(zone));
  if (removed.length > 0) {
    const isConfirmed = await confirm({
      message: t('main.guards.zonesOff', { zones: removed.join('\n') }),
      detail: t('main.guards.zonesOffDetail'),
      confirmLabel: t('main.guards.removeZones'),
    });
    // A refusal drops the whole request, its new zones too, and the screen gets back what still
    // holds.
    if (!isConfirmed) return { ...NOT_CONFIRMED, ...inForce() };
  }
  // A zone added while the dialog stood open was not in its question.
  const added = store.read().projectZones.filter((zone) => !before.includes(zone));
  // `inForce` is spread after the write, so the answer shows the new zones, or the old ones if
  // saving failed. A zone both wanted and added is stored once, as the store cleans the list
  // again.
  return {
    ...(store.write({ projectZones: [...wanted, ...added] }) ? { ok: true } : WRITE_FAILED),
    ...inForce(),
  };
}
