import { z } from 'zod';
import { stateContractRule } from '../_shared/contracts/stateRules.ts';
import type { Language } from '../_shared/language.ts';
import { textIn } from '../_shared/pushTexts.ts';

export const ContractFacts = z.object({
  clientId: z.string(),
  client: z.string(),
  state: z.string().nullable(),
});

/** Tells the owner that a client has cancelled in the cooling-off period, and until when to refund them. */
export const contractWords = (facts: z.output<typeof ContractFacts>, language: Language) => ({
  title: textIn(language, 'push.contractCancelled', facts)!,
  body: textIn(
    language,
    stateContractRule(facts.state).refundCalendarDays
      ? 'contracts.cancelBillingWarningCalendar'
      : 'contracts.cancelBillingWarning',
  )!,
});
