import { applyAppearance } from './base/appearance.ts';
import { startI18n } from './base/i18n.ts';

// Lower rooms first: each may use what stands above it.
const STARTS: readonly (() => void)[] = [startI18n, applyAppearance];

for (const start of STARTS) start();
