import { listOf, textOf } from '../../../shared/values.ts';

/** The folders of the window's project panel, switched on or off. They name a chat's folder and grant no access. */
export function createProjectPaths() {
  let paths: readonly string[] = [];
  return {
    remember(given: unknown): void {
      paths = listOf(given).map(textOf).filter(Boolean);
    },
    list: (): readonly string[] => paths,
  };
}
