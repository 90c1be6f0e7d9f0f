import type { StripeSetup } from '../autopay/useStripeSetup';
import type { LoadedDetails } from '../data/useClientDetails';

/**
 * What the actions work on: `{ clientId, navigation, prepaid, refreshSeasons, ...useClientDetails(id),
 * ...useStripeSetup(id) }`.
 */
export interface ActionScope
  extends
    Pick<LoadedDetails, 'client' | 'userProfile' | 'authority' | 'refetch' | 'updateAuthority'>,
    Pick<StripeSetup, 'sendSetupLink' | 'linkSentRecently'> {
  clientId: string;
  /** The client's prepaid visits. Until `data` has loaded, assume that there are some. */
  prepaid: { data?: unknown[]; reload: () => Promise<void> };
  /** Reads the client's seasons again. Never throws. */
  refreshSeasons: () => Promise<void>;
  navigation: { goBack(): void; isFocused(): boolean };
}
