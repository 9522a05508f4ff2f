import { codexManagedBlockState } from '../../engines/codex-config-toml.ts';
import { holdTurn } from '../../engines/codex-foreign-settings.ts';
import { codexHomeDir } from '../../engines/engine-homes.ts';

/** What the person reads when settings in the home, not written by the workspace, would let Codex act unasked. */
export const holdCodexTurn = (): string | undefined =>
  holdTurn({ codexHome: codexHomeDir(), managed: codexManagedBlockState });
