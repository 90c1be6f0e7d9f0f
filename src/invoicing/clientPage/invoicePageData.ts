import { callPublicFunction, findInRegions } from '@/app/site/siteData';
import type {
  AcceptAnswer,
  InvoicePage,
  PageRequest,
  PayAnswer,
  ReadAnswer,
} from '../../../supabase/functions/_shared/documents/wire';

export interface FoundPage extends InvoicePage {
  token: string;
  /** The backend that has the document. */
  backendUrl: string;
}

const call = <Answer>(backendUrl: string, request: PageRequest) =>
  callPublicFunction<Answer>(backendUrl, 'invoice-page', request);

/** Null for a token that no region knows. */
export const findInvoicePage = (token: string): Promise<FoundPage | null> =>
  findInRegions(async (backendUrl) => {
    const answer = await call<ReadAnswer>(backendUrl, { action: 'read', token });
    return answer.success ? { ...answer, token, backendUrl } : null;
  });

export const acceptQuote = ({ backendUrl, token, version }: FoundPage) =>
  call<AcceptAnswer>(backendUrl, { action: 'accept', token, version });

export const requestPayPage = ({ backendUrl, token }: FoundPage) =>
  call<PayAnswer>(backendUrl, { action: 'pay', token });
