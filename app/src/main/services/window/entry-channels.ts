import { appBridge, type MeasureState } from '../../../shared/channels/app.ts';
import { setArchUnit } from '../../../shared/house/lengths.ts';
import { type SpellPartition, setUiLang, t } from '../../core/i18n.ts';
import { type Registry, serve } from '../../core/serve.ts';
import { stripPromptEcho } from '../../core/text.ts';
import { keepTheme } from '../../core/window-ground.ts';
import * as measureDir from '../usage/measure-dir.ts';
import { dictationEditor } from './dictation-editor.ts';

type Cleaned = { readonly ok: true; readonly text: string } | { readonly ok: false; readonly error: string };

interface EntryDeps {
  getDocumentsDir(): string;
  /** The system's folder dialog, the only trusted source of a folder; nothing when it was closed. */
  pickFolder(start: string): Promise<string | undefined>;
  /** The new roots take effect here, before the window is answered. `allPaths` is every folder of the panel. */
  setProjects(paths: unknown, allPaths: unknown): Promise<readonly string[]>;
  /** The working folder while no project is enabled. */
  readonly fallbackDir: string;
  /** One call to a model reached by the person's own key. */
  readonly runOnce: (instruction: string) => Promise<Cleaned>;
  readonly promptInstruction: (mode: string, text: string) => string | undefined;
}

const ECHO_MODES = ['prompt', 'media', 'song', 'video', 'scenes'];

/** The channels that belong to no single service. */
export function register<Event extends { readonly sender: { readonly session?: SpellPartition } }>(
  registry: Registry<Event>,
  deps: EntryDeps,
): void {
  const measureState = (): MeasureState => {
    const dir = measureDir.get();
    return { ok: true, dir: dir ?? deps.getDocumentsDir(), isCustom: dir !== null };
  };

  serve(registry, appBridge, {
    setUiLang: (event, lang) => setUiLang(lang, event.sender.session),

    setTheme: (_event, theme) => keepTheme(theme),

    setPlanUnit: (_event, unit) => setArchUnit(unit),

    setProjects: async (_event, paths, allPaths) => {
      const [projectDir = deps.fallbackDir, ...extra] = await deps.setProjects(paths, allPaths);
      return { ok: true, projectDir, extra } as const;
    },

    cleanText: async (_event, raw, mode = 'clean') => {
      const text = String(raw ?? '').trim();
      if (!text) return { ok: false, error: t('main.app.empty') } as const;
      const answer = await deps.runOnce(deps.promptInstruction(mode, text) ?? dictationEditor(text));
      return answer.ok && ECHO_MODES.includes(mode)
        ? { ...answer, text: stripPromptEcho(answer.text) }
        : answer;
    },

    measureDir: measureState,
    resetMeasureDir: () => {
      measureDir.reset();
      return measureState();
    },
    chooseMeasureDir: async () => {
      const dir = await deps.pickFolder(measureState().dir);
      if (!dir) return { ...measureState(), canceled: true } as const;
      measureDir.set(dir);
      return measureState();
    },
  });
}
