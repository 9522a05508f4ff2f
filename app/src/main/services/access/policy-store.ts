/*
 * Builds a store that holds one value per agent on a scale from strict to weak, cached in memory
 * and kept in a JSON file. A request from a window goes through `change`, which asks for a yes
 * before weakening, then `write`, then `save`. The cache and the retry timer are shared by all of
 * these, and `init` resets both when it reopens the file with a seal.
 */
import { join } from 'node:path';
import type { PolicyAnswer, PolicyChange } from '../../../shared/channels/access.ts';
import type { Method } from '../../../shared/channels/contract.ts';
import { messageOf } from '../../../shared/errors.ts';
import { recordOf } from '../../../shared/values.ts';
import { t } from '../../core/i18n.ts';
import { warn } from '../../core/log.ts';
import { whyNotSaved } from '../../core/not-saved.ts';
import { redactSecrets } from '../../core/safe/index.ts';
import { type Registry, serve } from '../../core/serve.ts';
import type { Page } from '../../core/shell-types.ts';
import { userDataDir } from '../../core/user-data.ts';
import { recordFile, type Seal } from '../files/index.ts';
import type { ConfirmDangerous, DangerousQuestion } from './native-confirm.ts';

interface PolicyConfig<Value extends string> {
  /** Stands in brackets before the log lines. */
  tag: string;
  fileName: string;
  /** The member of the file that holds the values. */
  storeKey: string;
  agents: readonly string[];
  /** From strict to weak. The first is the default and stands for every unknown word. */
  values: readonly [Value, ...Value[]];
  readonly channels: {
    readonly get: Method<'invoke', [agent: string], PolicyAnswer<Value>>;
    readonly set: Method<'invoke', [change: PolicyChange], PolicyAnswer<Value>>;
  };
  logRead: string;
  logWrite: string;
  confirmTexts(agent: string, wanted: Value): ConfirmTexts;
}

type ConfirmTexts = Omit<DangerousQuestion, 'wc' | 'cancelLabel'>;

interface PolicyEvent {
  sender: Page;
}

interface PolicyDeps {
  confirmDangerous?: ConfirmDangerous;
}

interface Written<Value> {
  ok: boolean;
  /** The value in force after the call. */
  value: Value;
  error?: string;
}

const AGAIN_MS = 10_000;

/** One switch for each agent. Windows ask for a change; only a yes in the system's own dialog weakens it. */
export function createPolicyStore<Value extends string>(config: PolicyConfig<Value>) {
  const { agents, values } = config;
  const safeValue = values[0];
  // Compares with the known words instead of casting, so a missing member, a number or a misspelt
  // word all end up as the strictest value.
  const onScale = (value: unknown): Value => values.find((known) => known === value) ?? safeValue;
  const log = (words: string, error: unknown) =>
    warn(`[${config.tag}] ${words}: ${redactSecrets(messageOf(error))}`);

  const open = (seal?: Seal) =>
    recordFile(() => join(userDataDir(), config.fileName), {
      damaged: 'setAside',
      mode: 0o600,
      seal,
      tellDamage: (error) => log(config.logRead, error),
    });
  let file = open();
  let cache: Record<string, Value> | undefined;
  /** Runs while the cache is stricter than the file. */
  let again: NodeJS.Timeout | undefined;

  function load(): Record<string, Value> {
    if (cache) return cache;
    const stored = recordOf(file.read()[config.storeKey]);
    // Built from the configured agents, not from the file: an agent missing there gets the
    // strictest value, and an entry for an unlisted one is dropped at the next save.
    cache = Object.fromEntries(agents.map((agent) => [agent, onScale(stored[agent])]));
    return cache;
  }

  const get = (agent: string): Value => (agents.includes(agent) ? onScale(load()[agent]) : safeValue);

  function save(next: Record<string, Value>): void {
    // The write comes before the cache: if it throws, the cache and a waiting retry stay as they
    // were.
    file.write({ version: 1, [config.storeKey]: next });
    cache = next;
    // The file now holds the whole cache, so a waiting retry has nothing left to do.
    clearTimeout(again);
    again = undefined;
  }

  function saveLater(): void {
    clearTimeout(again);
    again = setTimeout(() => {
      try {
        // Takes the cache as it is when the timer fires, so changes made during the wait are
        // included.
        save(load());
      } catch {
        saveLater();
      }
    }, AGAIN_MS).unref();
  }

  /** A weaker value is in force only once it is on the disk; a stricter one at once, also when a full disk doesn't take it. */
  function write(agent: string, value: Value): Written<Value> {
    const current = get(agent);
    // With a retry waiting, the file is behind the cache, so even an unchanged value is written
    // again.
    if (current === value && !again) return { ok: true, value };
    const next = { ...load(), [agent]: value };
    try {
      save(next);
    } catch (error) {
      log(config.logWrite, error);
      // With `ask`, `edits`, `auto`: if saving fails on the way from `auto` to `ask`, 0 < 2 puts
      // `ask` in force and starts the retries. From `ask` to `auto`, 2 < 0 is false and `ask`
      // stays.
      if (values.indexOf(value) < values.indexOf(current)) {
        cache = next;
        saveLater();
      }
      return { ok: false, value: get(agent), error: whyNotSaved(error) };
    }
    return { ok: true, value };
  }

  async function change(
    agent: string,
    wanted: Value,
    confirm: (texts: ConfirmTexts) => Promise<boolean>,
  ): Promise<PolicyAnswer<Value>> {
    const current = get(agent);
    const isWeaker = values.indexOf(wanted) > values.indexOf(current);
    if (isWeaker && !(await confirm(config.confirmTexts(agent, wanted)))) {
      // Read again, because another request may have changed the value while the dialog was open.
      return { ok: true, value: get(agent), changed: false };
    }
    const written = write(agent, wanted);
    return { ...written, changed: written.value !== current };
  }

  return {
    get,
    init(deps: { seal?: Seal } = {}): void {
      file = open(deps.seal);
      cache = undefined;
      clearTimeout(again);
      again = undefined;
    },
    register<Event extends PolicyEvent>(registry: Registry<Event>, { confirmDangerous }: PolicyDeps): void {
      serve(registry, config.channels, {
        get: (_event, agent) => ({ ok: true, value: get(agent) }),
        async set(event, asked) {
          // An unlisted agent is turned down before any dialog. An unknown value isn't: it becomes
          // the strictest one, which needs no yes.
          if (!agents.includes(asked?.agent)) return { ok: false };
          return change(asked.agent, onScale(asked.value), async (texts) =>
            confirmDangerous
              ? confirmDangerous({ ...texts, wc: event.sender, cancelLabel: t('main.confirm.cancel') })
              : false,
          );
        },
      });
    },
  };
}
