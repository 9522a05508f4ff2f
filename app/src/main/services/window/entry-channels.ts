import { appBridge, type MeasureState } from '../../../shared/channels/app.ts';
import { type SpellPartition, setUiLang, t } from '../../core/i18n.ts';
import { warn } from '../../core/log.ts';
import { isFolder } from '../../core/look-up.ts';
import { type Registry, serve } from '../../core/serve.ts';
import { stripPromptEcho } from '../../core/text.ts';
import { keepTheme } from '../../core/window-ground.ts';
import * as measureDir from '../usage/measure-dir.ts';
import { dictationEditor } from './dictation-editor.ts';

type Cleaned = { readonly ok: true; readonly text: string } | { readonly ok: false; readonly error: string };

export interface EntryDeps {
  getDocumentsDir(): string;
  /** The system's folder dialog, the only trusted source of a folder; nothing when it was closed. */
  pickFolder(start: string): Promise<string | undefined>;
  /** Only folders that the person chose can be enabled. */
  gate(paths: unknown, allPaths?: unknown): { readonly accepted: string[]; readonly rejected: string[] };
  /** The new roots take effect here, before the window is answered. */
  enableRoots(roots: readonly string[]): void;
  /** Every folder of the panel: the phone sorts chats into them, and one that is off stays closed in an open one. */
  rememberProjects(paths: unknown): void;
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

    setProjects: (_event, paths, allPaths) => {
      const { accepted, rejected } = deps.gate(paths, allPaths);
      if (rejected.length > 0) warn(`[projects:set] пути не одобрены, отклонены: ${rejected.join(', ')}`);
      const roots = accepted.filter(isFolder);
      // A tree that is listed names only the enabled projects.
      if (allPaths) deps.rememberProjects(allPaths);
      deps.enableRoots(roots);
      const [projectDir = deps.fallbackDir, ...extra] = roots;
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
