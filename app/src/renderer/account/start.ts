/*
 * Registers the account's settings tabs and the owner's panes, and connects them to account and
 * brain changes. The code of a tab or pane is imported only when its builder is called, so
 * starting up stays light.
 */
import { sundrel } from '../base/sundrel.ts';
import { onBrainChange } from '../brain/brain-selections.ts';
import type { AccountPerson } from '../state/calls/account.ts';
import { offer } from '../state/calls/index.ts';
import { addAdminPane, addSettingsTab } from '../state/settings.ts';
import { noteAccountChange, varnoltAsk } from './varnolt-ask.ts';

export function startAccount(): void {
  // Stays undefined until the tokens pane is first built. Until then a refresh does nothing, and
  // doesn't load the module either.
  let tokens: typeof import('./cabinet-tokens.ts') | undefined;
  const refreshAgentTokens = () => tokens?.refreshAgentTokens();

  addSettingsTab('cabinet', async (place) =>
    (await import('./varnolt-cabinet.ts')).buildVarnoltCabinet(place),
  );
  addSettingsTab('feedback', async (place) =>
    (await import('./feedback-tab.ts')).buildSettingsFeedbackTab(place),
  );
  addAdminPane('peopleFeedback', async () => (await import('./people-feedback.ts')).buildPeopleFeedback());
  addAdminPane('media', async (place) => (await import('./varnolt-admin.ts')).buildVarnoltAdminPane(place));
  addAdminPane('releases', async () => (await import('./admin-releases.ts')).buildReleasesPane());
  addAdminPane('tokens', async () => {
    // Kept in the outer variable, so that later refreshes reach the module that holds the built
    // block.
    tokens = await import('./cabinet-tokens.ts');
    return tokens.buildAgentTokensBlock();
  });
  offer({ askAccountPerson: (op) => varnoltAsk(op) as Promise<AccountPerson>, refreshAgentTokens });
  onBrainChange(refreshAgentTokens);
  sundrel().onAccountChanged(noteAccountChange);
}
