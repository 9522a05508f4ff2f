import { closedList } from '../reports/facts.ts';

/** How a look across the project ended: finished, stopped at its ceiling, or failed. The worst stands last. */
export const LOOK_STATES = closedList('SCANNED', 'SCAN_LIMIT', 'SCAN_FAILED');
export const SCAN_STATES = closedList(...LOOK_STATES, 'NOT_APPLICABLE');
export type ScanState = (typeof SCAN_STATES)[number];
