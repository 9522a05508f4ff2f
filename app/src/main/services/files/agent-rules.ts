// The rules that a project keeps for agents: they are named beside its folder. No message waits for the look at the disk.
import { join } from 'node:path';
import { diskReader } from '../../core/disk-reader.ts';

const RULES = ['CLAUDE.md', 'AGENTS.md'];

/** By folder, as they were at the last look. */
const found = new Map<string, readonly string[]>();
/** A slow disk is asked once at a time. */
const looking = new Set<string>();

/** Looks anew at the folders that are switched on. */
export function lookForAgentRules(roots: readonly string[]): void {
  for (const root of found.keys()) if (!roots.includes(root)) found.delete(root);
  for (const root of roots) void look(root);
}

async function look(root: string): Promise<void> {
  if (looking.has(root)) return;
  looking.add(root);
  const disk = diskReader(root);
  const files = RULES.map((name) => join(root, name));
  const there = await Promise.all(
    files.map((file) =>
      disk.stat(file).then(
        (entry) => entry?.isFile() === true,
        () => false,
      ),
    ),
  );
  found.set(
    root,
    files.filter((_, at) => there[at]),
  );
  looking.delete(root);
}

/** A folder as agents read it, with its rules. What has changed since the last look stands in the next message. */
export function folderWithRules(root: string): string {
  const rules = found.get(root) ?? [];
  void look(root);
  return rules.length > 0 ? `${root} (rules of this project, read them first: ${rules.join(', ')})` : root;
}
