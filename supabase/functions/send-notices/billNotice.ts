import { z } from 'zod';
import { type PushLanguage, textIn } from '../_shared/pushTexts.ts';

export const BillFacts = z.object({ number: z.number(), client: z.string().nullable() });

/** That a season's bill is for the owner to send. */
export function billWords(facts: z.output<typeof BillFacts>, language: PushLanguage) {
  const params = { ...facts, client: facts.client ?? '—' };
  return {
    title: textIn(language, 'push.unsentBillTitle', params)!,
    body: textIn(language, 'push.unsentBill', params)!,
  };
}
