import type { StripeSetup } from '../autopay/useStripeSetup';
import type { ClientPage } from '../data/useClientDetails';

/** What the actions work on: `{ clientId, navigation, prepaid, ...useClientDetails(id), ...useStripeSetup(id) }`. */
export interface ActionScope
  extends
    Pick<ClientPage, 'client' | 'userProfile' | 'authority' | 'refetch' | 'updateAuthority'>,
    Pick<StripeSetup, 'sendSetupLink' | 'linkSentRecently'> {
  clientId: string;
  /** The visits that the client has prepaid. Until they have been read, there may be some. */
  prepaid: { data?: unknown[]; reload: () => Promise<void> };
  navigation: { goBack(): void; isFocused(): boolean };
}
