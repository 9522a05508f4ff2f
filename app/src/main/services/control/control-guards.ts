// The guard switches, the choice of the meaning judge and the person's project zones.
import { isAbsolute, join, relative } from 'node:path';
import { guardsBridge, type JudgeChoice } from '../../../shared/channels/guards.ts';
import type { GuardId } from '../../../shared/guard-ids.ts';
import { t } from '../../core/i18n.ts';
import { isWithin, resolveSafe } from '../../core/safe/index.ts';
import { type Registry, serve } from '../../core/serve.ts';
import type { Page } from '../../core/shell-types.ts';
import type { ConfirmDangerous } from '../access/native-confirm.ts';
import { onProjectMove } from '../files/index.ts';
import * as seal from './control-file-seal.ts';
import { type GuardJournals, runOperation } from './settings/guard-operations.ts';
import { cleanSettings, type GuardStore, openGuardStore } from './settings/guard-store.ts';

interface GuardsDeps extends GuardJournals {
  getUserDataDir(): string;
  confirmDangerous: ConfirmDangerous;
}

let store: GuardStore | undefined;
/**
 * Before `register` has opened the store, every reader here gets what `cleanSettings` makes of an
 * empty object, so an early call doesn't throw.
 */
const settings = () => store?.read() ?? cleanSettings({});

export const readDisabledGuardIds = (): readonly GuardId[] => settings().disabled;

export const readMeaningJudge = (): JudgeChoice => settings().meaningJudge;

/** Whether the path, links followed, is a zone or lies in one. */
export function isProjectZonePath(target: unknown): boolean {
  const zones = settings().projectZones;
  // A relative path or a value that is no string answers false before anything is resolved.
  if (zones.length === 0 || typeof target !== 'string' || !isAbsolute(target)) return false;
  const real = resolveSafe(target);
  // The zone is resolved as well, so one that is itself reached through a link is still compared
  // by its real place.
  return zones.some((zone) => isWithin(real, resolveSafe(zone)));
}

export function register<Event extends { readonly sender: Page }>(
  registry: Registry<Event>,
  deps: GuardsDeps,
): void {
  // The handlers below hold on to `opened`, which is always set, while the readers above go
  // through the module's `store`.
  const opened = openGuardStore(deps.getUserDataDir, seal);
  store = opened;
  onProjectMove((from, to) => {
    const { projectZones } = opened.read();
    // A zone that encloses the moved project isn't matched, only one inside it. Moving `/a/p` to
    // `/b/q` makes the zone `/a/p/keys` gain `/b/q/keys`.
    const moved = projectZones.filter((zone) => isWithin(zone, from));
    if (moved.length === 0) return;
    // Only the person takes a zone away, so the old places stay in the list.
    const there = moved.map((zone) => join(to, relative(from, zone)));
    opened.write({ projectZones: [...projectZones, ...there] });
  });
  serve(registry, guardsBridge, {
    controlGuards(event, operation, argument) {
      const frame = {
        wc: event.sender,
        title: t('main.guards.title'),
        cancelLabel: t('main.confirm.cancel'),
      };
      return runOperation(
        {
          ...deps,
          store: opened,
          // `texts` is spread last, so an operation's own title or label wins over the frame's. A
          // dialog that fails counts as a refusal, so the operation gets false instead of an
          // error.
          confirm: (texts) => deps.confirmDangerous({ ...frame, ...texts }).catch(() => false),
        },
        operation,
        argument,
      );
    },
  });
}
