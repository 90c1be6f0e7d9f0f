import type { SavedClient } from '@/clients/types';
import type { ContractPlanSeed } from '../../types';
import type { ClientContracts } from '../useClientContracts';

interface Props {
  state: ClientContracts;
  client: SavedClient;
  plan: ContractPlanSeed | null;
  /** `plan` is an offer that isn't booked yet, and has the quote's id. */
  seedIsQuote?: boolean;
  /** Only the contracts of this agreement. */
  scope?: { planId: string | null; quoteId: string | null };
  title?: string;
  autoPayPaused: boolean;
  hasAutoPayAuthority: boolean;
  onPauseAutoPay: () => void;
}

/** A client's contracts with their actions. Draws nothing for now: contracts aren't read yet. */
export const ClientContractsSection = (_props: Props) => null;
