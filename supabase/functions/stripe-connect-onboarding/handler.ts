import { z } from 'zod';
import { bodyOf } from '../_shared/answer.ts';
import { ensureAccount } from '../_shared/cards/account.ts';
import { beginAccountSetup, returnUrlOf, setupHandler } from '../_shared/cards/accountSetup.ts';
import type { AccountLinkAnswer } from '../_shared/cards/accountWire.ts';
import { processorOf } from '../_shared/cards/processor.ts';

/** Returns the URL of the processor's pages on which the owner completes the business's card account. */
export const handler = setupHandler(async (cards, merchant, request) => {
  const { returnUrl } = await bodyOf(request, z.object({ returnUrl: z.literal(returnUrlOf(cards.env)) }));
  const account = await ensureAccount(cards, merchant);
  const back = `${returnUrl}?state=${await beginAccountSetup(cards, merchant, 'hosted', request)}`;
  const { url } = await processorOf(cards).accountLinks.create({
    account,
    type: 'account_onboarding',
    return_url: back,
    // Links that were used or have expired lead here. The owner starts again from the app.
    refresh_url: `${back}&error=setup_failed`,
  });
  return { success: true, url } satisfies AccountLinkAnswer;
});
