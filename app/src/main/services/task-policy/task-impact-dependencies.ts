// The connections between modules, read from their texts alone: nothing is run, and the disk is not asked.
import { posix } from 'node:path';
import type { CompilerOptions, ModuleResolutionHost } from '@typescript/typescript6';
import { parseSource, sourceParser } from '../../core/source-parser.ts';
import { hasControlLetter, isCodePath, isProfilePath } from './profile-paths.ts';
import { type ReferenceList, sourceReferences } from './source-references.ts';

export { type ReferenceList, sourceReferences };

export interface DependencyEdge {
  /** A package as it is written, or the path of a collected source. */
  readonly target: string;
  readonly external: boolean;
}

interface DependencySnapshot {
  readonly complete: boolean;
  readonly dependencies: readonly DependencyEdge[];
  readonly unknown: readonly string[];
}

/** The text of every collected source by its path in the project. */
export type Sources = ReadonlyMap<string, string>;

export const MAX_SOURCE_LENGTH = 262_144;
const MAX_NODES = 100_000;
const ROOT = '/__varnolt_g03__/';

const isSourceText = (text: unknown): text is string =>
  typeof text === 'string' && text.length <= MAX_SOURCE_LENGTH;
const unread = (word: string): DependencySnapshot => ({ complete: false, dependencies: [], unknown: [word] });

/** A text that can't be read is told by its words, never thrown. */
export function moduleReferences(filename: string, content: unknown, relocation = false): ReferenceList {
  if (!isCodePath(filename) || !isSourceText(content))
    return { references: [], unknown: ['UNSUPPORTED_SOURCE'] };
  const parsed = parseSource(filename, content);
  if (!parsed || parsed.syntaxErrors.length > 0) return { references: [], unknown: ['SOURCE_SYNTAX_ERROR'] };
  return sourceReferences(parsed.tree, relocation, MAX_NODES);
}

export const dependencySnapshot = (
  filename: string,
  content: unknown,
  sources: Sources,
  resolution: string,
): DependencySnapshot => snapshotsAmong(sources, resolution)(filename, moduleReferences(filename, content));

/** For the files of one project: the tree of its sources is laid out once, and each brings its references. */
export function snapshotsAmong(
  sources: Sources,
  resolution: string,
): (filename: string, named: ReferenceList) => DependencySnapshot {
  const options = sources instanceof Map ? optionsFor(resolution) : null;
  const host = options && treeOf(sources);
  return (filename, named) => {
    if (!options || !isProfilePath(filename)) return unread('RESOLUTION_PROFILE_REQUIRED');
    if (!host) return unread('INVALID_SOURCE_INVENTORY');
    const unknown = new Set(named.unknown);
    const edges = new Map<string, DependencyEdge>();
    for (const specifier of named.references) {
      if (/^$|^[/#]|\\/.test(specifier) || hasControlLetter(specifier)) {
        unknown.add('MODULE_SPECIFIER_UNSUPPORTED');
      } else if (!specifier.startsWith('.')) {
        edges.set(`package ${specifier}`, { target: specifier, external: true });
      } else {
        const { resolvedModule } = sourceParser().resolveModuleName(
          specifier,
          ROOT + filename,
          options,
          host,
        );
        const found = resolvedModule?.resolvedFileName ?? '';
        if (host.fileExists(found)) edges.set(found, { target: found.slice(ROOT.length), external: false });
        else unknown.add('MODULE_TARGET_UNRESOLVED');
      }
    }
    return { complete: unknown.size === 0, dependencies: [...edges.values()], unknown: [...unknown].sort() };
  };
}

function optionsFor(resolution: string): CompilerOptions | null {
  const { ModuleKind, ModuleResolutionKind } = sourceParser();
  const common = { allowJs: true, resolveJsonModule: true };
  if (resolution === 'NODE_NEXT')
    return { ...common, module: ModuleKind.NodeNext, moduleResolution: ModuleResolutionKind.NodeNext };
  if (resolution === 'BUNDLER')
    return { ...common, module: ModuleKind.ESNext, moduleResolution: ModuleResolutionKind.Bundler };
  return null;
}

/** All that module resolution gets to see; null when a source has a bad name or text. */
function treeOf(sources: Sources): ModuleResolutionHost | null {
  const files = new Map<string, string>();
  const folders = new Set([ROOT.slice(0, -1)]);
  for (const [name, text] of sources) {
    if (!isProfilePath(name) || !isSourceText(text)) return null;
    files.set(ROOT + name, text);
    for (let folder = posix.dirname(ROOT + name); !folders.has(folder); folder = posix.dirname(folder))
      folders.add(folder);
  }
  return {
    fileExists: (path) => files.has(path),
    readFile: (path) => files.get(path),
    directoryExists: (path) => folders.has(path.replace(/\/$/, '')),
    getCurrentDirectory: () => ROOT,
    realpath: (path) => path,
    useCaseSensitiveFileNames: true,
  };
}
