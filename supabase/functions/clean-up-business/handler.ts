/*
 * Takes deleted businesses one at a time while the run has room, and starts all the removals for a
 * business together. A removal reports failure by throwing. The outcomes are gathered once every
 * removal has settled, and the business's row is deleted only if none failed. Otherwise the row
 * stays, as it holds the references that another attempt needs.
 */
import { type AppleSignIn, endAppleSignIn } from '../_shared/appleSignIn.ts';
import { type BankCountry, bankServiceFor } from '../_shared/bank/importService.ts';
import { removeCustomers, unlinkAccount } from '../_shared/cards/leaving.ts';
import { revoke } from '../_shared/mail/mailboxProvider.ts';
import { type Mailbox, openedKeys } from '../_shared/mail/ownMailbox.ts';
import { type Run, scheduled } from '../_shared/scheduled.ts';

interface DeletedBusiness {
  id: string;
  banks: { country: BankCountry; account_ref: string; consent_ref: string | null }[];
  mailboxes: Mailbox[];
  card_customers: string[];
  card_account: string | null;
  apple_sign_ins: AppleSignIn[];
}

/**
 * Removes what deleted businesses have outside the database: files, clients' saved cards, and our access to accounts
 * elsewhere.
 */
export const handler = scheduled(async (run) => {
  while (run.hasRoom()) {
    const claim = run.server.rpc('claim_deleted_business').maybeSingle();
    const { data: business } = await claim.throwOnError();
    if (!business) break;
    if (await cleanUp(run, business))
      await run.server.from('deleted_businesses').delete().eq('id', business.id).throwOnError();
  }
});

/** Returns whether everything was removed. One step that fails doesn't hold up the others, and each can be repeated. */
async function cleanUp(run: Run, business: DeletedBusiness): Promise<boolean> {
  const steps = [
    removeFiles(run, business.id),
    // One after another, as several bank accounts can share one consent.
    (async () => {
      for (const bank of business.banks) await bankServiceFor(bank.country, run).disconnect(bank, []);
    })(),
    ...business.mailboxes.map(async (mailbox) => {
      const keys = await openedKeys(run.env, mailbox);
      // A mailbox that yields no keys counts as done, so it doesn't keep the row from being
      // deleted.
      if (keys) await revoke(run.env, mailbox.kind, keys);
    }),
    removeClients(run, business),
    unlinkAccount(run, business.card_account),
    ...business.apple_sign_ins.map((signIn) => endAppleSignIn(run.env, signIn)),
  ];
  const outcomes = await Promise.allSettled(steps);
  const failures = outcomes.filter((outcome) => outcome.status === 'rejected');
  for (const { reason } of failures)
    console.error(`Business ${business.id} left something behind: ${(reason as Error).message}`);
  return !failures.length;
}

async function removeClients(run: Run, { id, card_customers }: DeletedBusiness) {
  const left = await removeCustomers(run, card_customers);
  if (!left.length) return;
  // The shorter list is stored before the error is thrown, so another attempt asks only for those
  // still left: with 2 of 5 left, the row keeps those 2 and the step counts as failed.
  const note = run.server.from('deleted_businesses').update({ card_customers: left }).eq('id', id);
  await note.throwOnError();
  throw new Error(`${left.length} clients are still at the card processor`);
}

async function removeFiles({ server, hasRoom }: Run, businessId: string): Promise<void> {
  for (;;) {
    const read = server.rpc('files_left_behind', { p_business_id: businessId });
    const files: { bucket_id: string; name: string }[] = (await read.throwOnError()).data;
    if (!files.length) return;
    // Checked after the empty answer, so a run that uses up its room on the last files still
    // succeeds.
    if (!hasRoom()) throw new Error(`Business ${businessId} had too many files for one run`);
    // One call to storage covers one bucket. With files in buckets A, A and B, this round removes
    // the two in A, and a later read brings up the one in B.
    const bucket = files[0]!.bucket_id;
    const names = files.filter(({ bucket_id }) => bucket_id === bucket).map(({ name }) => name);
    const { error } = await server.storage.from(bucket).remove(names);
    if (error) throw error;
  }
}
