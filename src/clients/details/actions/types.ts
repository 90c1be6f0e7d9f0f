import type { StripeSetup } from '../autopay/useStripeSetup';
import type { ClientPage } from '../data/useClientDetails';

/** What the actions work on: `{ clientId, navigation, ...useClientDetails(id), ...useStripeSetup(id) }`. */
export interface ActionScope
  extends
    Pick<ClientPage, 'client' | 'userProfile' | 'authority' | 'refetch' | 'updateAuthority'>,
    Pick<StripeSetup, 'sendSetupLink' | 'linkSentRecently'> {
  clientId: string;
  navigation: { goBack(): void; isFocused(): boolean };
}
