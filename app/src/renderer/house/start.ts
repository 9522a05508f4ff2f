/*
 * Passes the stored length unit on, then registers the house kind, whose modules load on demand.
 */
import { addStudioKind } from '../studio/studio-table.ts';
import { tellUnit } from './show.ts';

export function startHouse(): void {
  tellUnit();
  addStudioKind('arch', {
    load: async () => (await import('./sheet.ts')).houseSheet,
    rules: async () => [(await import('../../shared/house/ai-rule.ts')).ARCH_AI_RULE],
  });
}
