import { z } from 'zod';
import type { Language } from '../_shared/language.ts';
import { textIn } from '../_shared/pushTexts.ts';

export const BillFacts = z.array(z.object({ number: z.number(), client: z.string().nullable() })).min(1);

/** Asks the owner to send season bills that we couldn't send. */
export function billWords(bills: z.output<typeof BillFacts>, language: Language) {
  const named = bills.map(({ number, client }) => ({ number, client: client ?? '—' }));
  const params = {
    ...named[0],
    count: bills.length,
    bills: named.map(({ number, client }) => `#${number} ${client}`).join('\n'),
  };
  return {
    title: textIn(language, 'push.unsentBillTitle', params)!,
    body: textIn(language, 'push.unsentBill', params)!,
  };
}
