import { ensureAccount, platformOf } from '../_shared/cards/account.ts';
import { setupHandler, setupRefusal } from '../_shared/cards/accountSetup.ts';
import type { AccountSessionAnswer } from '../_shared/cards/accountWire.ts';
import { processorOf } from '../_shared/cards/processor.ts';

/** The secret with which the owner's phone shows the processor's own views of the business's account. */
export const handler = setupHandler(async (cards, merchant) => {
  const publishable_key = cards.env('CARDS_PUBLISHABLE_KEY');
  if (!publishable_key) throw setupRefusal('not_configured');
  const { client_secret } = await processorOf(cards).accountSessions.create({
    account: await ensureAccount(cards, merchant),
    components: {
      account_onboarding: { enabled: true },
      payments: { enabled: true },
      // The setup checklist sends American owners here to turn on automatic payouts.
      payouts: { enabled: true, features: { edit_payout_schedule: true, standard_payouts: true } },
    },
  });
  return {
    success: true,
    client_secret,
    publishable_key,
    platform: platformOf(merchant),
  } satisfies AccountSessionAnswer;
});
