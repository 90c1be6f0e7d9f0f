import { renewDraft } from '../_shared/billing/renewDraft.ts';
import { scheduled } from '../_shared/scheduled.ts';
import { takeTurns } from '../_shared/turns.ts';

const TURNS = { kind: 'draft', atOnce: 10 };

/** Runs when a draft's visit has changed, or something else that its total depends on. */
export const handler = scheduled(async (run) => {
  const { data } = await run.server.rpc('drafts_to_renew').throwOnError();
  await takeTurns(run, TURNS, data, async ({ id, changed_at }) => {
    const read = run.server.from('invoices').select().eq('id', id).maybeSingle();
    const { data: invoice } = await read.throwOnError();
    if (invoice) await renewDraft(run.server, invoice);
    const done = run.server.from('outdated_drafts').delete();
    await done.match({ invoice_id: id, changed_at }).throwOnError();
  });
});
