// The person's three settings of the guards, in one sealed file. A damaged file never takes a judgement away.
import { isAbsolute, join, resolve } from 'node:path';
import type { JudgeChoice } from '../../../../shared/channels/guards.ts';
import { type GuardId, isGuardId } from '../../../../shared/guard-ids.ts';
import { isValidOllamaModelName } from '../../../../shared/ollama-model-name.ts';
import { ollamaBaseUrl } from '../../../../shared/ollama-url.ts';
import { listOf, recordOf, textOf } from '../../../../shared/values.ts';
import { attempt } from '../../../core/attempt.ts';
import { PATH_MAX_LEN } from '../../../core/safe/index.ts';
import { indented, recordFile, type Seal } from '../../files/index.ts';

/**
 * A file with any other version isn't of a known shape, so a new number here also shuts out the
 * files already written.
 */
const STORE_VERSION = 1;
const ZONES_MAX = 200;

interface GuardSettings {
  readonly disabled: readonly GuardId[];
  readonly meaningJudge: JudgeChoice;
  readonly projectZones: readonly string[];
}

/**
 * Both ways pass through here, from the file and into it, so no unknown guard, double entry or
 * relative path gets into the settings in memory.
 */
export const cleanSettings = (
  stored: { readonly [Key in keyof GuardSettings]?: unknown },
): GuardSettings => ({
  disabled: Object.freeze([...new Set(listOf(stored.disabled).filter(isGuardId))]),
  meaningJudge: cleanJudge(stored.meaningJudge),
  projectZones: cleanZones(stored.projectZones),
});

/**
 * Model and address stand or fall together: without a valid model name the address is dropped as
 * well.
 */
function cleanJudge(choice: unknown): JudgeChoice {
  const { model, serverUrl } = recordOf(choice);
  return isValidOllamaModelName(model)
    ? { model, serverUrl: ollamaBaseUrl(serverUrl) }
    : { model: null, serverUrl: null };
}

/**
 * The order matters. A relative path is dropped before `resolve` could tie it to the current
 * folder, and doubles are removed after it, when `/a/b/` and `/a/b` have become equal. The limit
 * comes last, so doubles don't use it up.
 */
export function cleanZones(zones: unknown): string[] {
  const paths = listOf(zones)
    .map((zone) => textOf(zone).trim())
    .filter((zone) => isAbsolute(zone) && zone.length <= PATH_MAX_LEN && !zone.includes('\0'))
    .map((zone) => resolve(zone));
  return [...new Set(paths)].slice(0, ZONES_MAX);
}

export function openGuardStore(getUserDataDir: () => string, seal: Seal) {
  const file = recordFile(() => join(getUserDataDir(), 'control-guards.json'), {
    damaged: 'setAside',
    mode: 0o600,
    toText: (record) => `${indented(record)}\n`,
    isKnownShape: ({ version }) => version === STORE_VERSION,
    seal,
  });
  let settings: GuardSettings | undefined;

  function read(): GuardSettings {
    // The file is read at the first call and then kept, so a later change to it from outside isn't
    // seen by this store.
    settings ??= cleanSettings(file.read());
    return settings;
  }

  /** The file first, then the memory. False when nothing changed. */
  function write(change: { readonly [Key in keyof GuardSettings]?: unknown }): boolean {
    // Laid over the present settings, so a change of one key leaves the other two as they are.
    const next = cleanSettings({ ...read(), ...change });
    // A judge without a model and an empty list of zones are left out; cleaning gives the same
    // values back when they are absent.
    const record = {
      version: STORE_VERSION,
      disabled: next.disabled,
      ...(next.meaningJudge.model !== null && { meaningJudge: next.meaningJudge }),
      ...(next.projectZones.length > 0 && { projectZones: next.projectZones }),
    };
    attempt('[control-guards] not saved', () => {
      file.write(record);
      settings = next;
    });
    // `next` is a new object on each call, so the two are the same only if the line after
    // `file.write` was reached.
    return settings === next;
  }

  return { read, write };
}

export type GuardStore = ReturnType<typeof openGuardStore>;
