import { callPublicFunction } from '@/app/site/siteData';
import { sessionHeaders } from '@/app/site/siteSession';
import type { CrewPayAnswer, CrewPayRequest } from '../../../supabase/functions/books-crew-pay/wire';
import type { ReportRequest } from '../loader';

/** The crew pay that isn't in the expenses. The server computes it, as accountants may see only the sum. */
export const crewPayReader =
  (backendUrl: string, session: string): NonNullable<ReportRequest['crewOf']> =>
  async ({ businessId, startKey, endKey }, figures) => {
    const { isRegistered } = await figures;
    const request: CrewPayRequest = { businessId, startKey, endKey, isRegistered };
    const headers = sessionHeaders(session);
    const answer = await callPublicFunction<CrewPayAnswer>(backendUrl, 'books-crew-pay', request, headers);
    if (!answer.success) throw new Error(answer.code);
    const { crew } = answer;
    // No names: screens only count the members without a rate.
    return crew && { total: crew.total, missingRateNames: Array<string>(crew.missingRates).fill('') };
  };
