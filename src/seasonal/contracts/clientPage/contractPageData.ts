/*
 * Finds a contract by its share token across the regions' backends, and sends the client's
 * acceptance or cancellation to the backend that had it.
 */
import { callPublicFunction, findInRegions } from '@/app/site/siteData';
import type {
  ContractPage,
  ContractPageAnswer,
  ContractPageRequest,
  ContractReadAnswer,
} from '../../../../supabase/functions/_shared/contracts/pageWire';

/**
 * Carries what a later action needs, so accepting or cancelling doesn't search the regions again.
 */
export interface FoundContract extends ContractPage {
  token: string;
  /** The backend of the region that has the contract. */
  backendUrl: string;
}

const call = <Answer>(backendUrl: string, request: ContractPageRequest) =>
  callPublicFunction<Answer>(backendUrl, 'contract-page', request);

/** Null for an unknown token or a draft. */
export const findContract = (token: string): Promise<FoundContract | null> =>
  findInRegions(async (backendUrl) => {
    // A refusal becomes null, which tells `findInRegions` that this backend doesn't have the
    // contract.
    const answer = await call<ContractReadAnswer>(backendUrl, { action: 'read', token });
    return answer.success ? { ...answer, token, backendUrl } : null;
  });

export const acceptContract = ({ backendUrl, token }: FoundContract, name: string) =>
  call<ContractPageAnswer>(backendUrl, { action: 'accept', token, name });

export const cancelContract = ({ backendUrl, token }: FoundContract) =>
  call<ContractPageAnswer>(backendUrl, { action: 'cancel', token });
