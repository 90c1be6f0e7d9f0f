/*
 * Loads what the wizard needs, lays the user's edits over it and derives the items, fees and
 * totals from the result. `useWizardLoad` freezes the input when the wizard opens or its key
 * changes, and gives each such opening a `loadId`. Edits are tied to that id, so a new load drops
 * them, while a typed note has a key of its own and can outlast a load. Everything derived is
 * computed again at each render, so it always fits the current draft.
 */
import { useState } from 'react';
import { useLoad } from '@/app/ui/useLoad';
import { propertyPassFees } from '@/clients/properties/addressee';
import { canChargeCards, currentBusinessId } from '@/core/identity';
import { hasAgreedPrice } from '../../../../supabase/functions/_shared/contracts/agreedPrice';
import { resolvePassFees } from '../../../../supabase/functions/_shared/fees/surcharge';
import { computeWizardFinancials } from '../../financials';
import { canReviewLines } from '../entry';
import { type Draft, EMPTY_DRAFT, itemsOf, linesDiffer, wizardStartOf } from './draft';
import { loadWizard } from './loadWizard';
import { reachOf } from './reach';
import type { InvoiceWizardInput, WizardData } from './types';
import { useValueWhenShown, useResettingState } from './useResettingState';
import { fetchRecentServices } from './wizardData';

/** The loaded data, the user's edits, and all that follows from both. */
export function useWizardData(input: InvoiceWizardInput) {
  const { job, profile, mode, isQuote = false } = input;
  const { loadId, loaded, presets, ...loading } = useWizardLoad(input);
  const rows = loaded?.rows ?? null;
  const start = loaded?.start ?? null;

  // Holds only the fields that the user has changed. The rest still come from the loaded draft, or
  // from `EMPTY_DRAFT` until there is one.
  const [edits, edit] = useResettingState<Partial<Draft>>(loadId, {});
  const draft = { ...(start?.draft ?? EMPTY_DRAFT), ...edits };
  // If the wizard loads its data again for a new invoice, a typed note stays, unless `mode` changes.
  const savedNote = rows?.saved?.invoice_note ?? '';
  // `useValueWhenShown` takes only null as hidden, hence `|| null` for a false `visible`. Its id
  // grows at each showing, so a typed note doesn't carry over to the next one, and a different
  // saved note replaces it as well.
  const noteKey = [useValueWhenShown(input.visible || null).id, mode, savedNote].join('|');
  const [{ typedNote }, editNote] = useResettingState<{ typedNote?: string }>(noteKey, {});
  const storedNote = start?.storedNote ?? '';
  // With `??`, a note that the user has cleared stays empty instead of turning back into the
  // stored one.
  const invoiceNote = typedNote ?? storedNote;

  // What the load finds out about the document outweighs the `isQuote` that the screen passed in.
  const isQuoteRow = start?.isQuoteRow ?? isQuote;
  const activeJob = rows?.job ?? job;
  const effectiveItems = itemsOf(draft);
  const isPriceAgreed = !!activeJob && hasAgreedPrice(activeJob, activeJob.clients?.contracts);
  const effectivePassFees = resolvePassFees({
    country: profile?.country,
    isPriceAgreed,
    invoiceOverride: draft.passFeesOverride,
    jobOverride: activeJob?.pass_fees_to_client,
    clientPref: propertyPassFees(activeJob?.clients?.pass_fees, rows?.propertyBilling),
    businessDefault: profile?.default_pass_fees,
  });
  const financials = computeWizardFinancials({
    items: effectiveItems,
    profile,
    clientTaxRate: activeJob?.clients?.custom_tax_rate,
    isTaxInclusive: draft.isTaxInclusive,
    gstFree: draft.gstFree,
    passFees: effectivePassFees,
    authorityBrand: rows?.authority?.brand,
    isQuote: isQuoteRow,
  });

  // The spreads come first, so the fields named below them win. For a quote, `reachOf` is told
  // that cards can't be charged, whatever `canChargeCards` says.
  const data: WizardData = {
    ...loading,
    ...draft,
    ...reachOf(rows, profile, !isQuoteRow && canChargeCards()),
    dataReady: !!rows,
    activeJob,
    saved: rows?.saved ?? null,
    appendTarget: rows?.appendTarget ?? null,
    appendFallbackReason: rows?.appendFallbackReason ?? null,
    appendAlreadyDone: loaded?.appendAlreadyDone ?? null,
    propertyBilling: rows?.propertyBilling ?? null,
    presets,
    canProceedFromLineItems: canReviewLines(draft.lines, isQuoteRow),
    effectiveItems,
    effectivePassFees,
    isPriceAgreed,
    financials,
    chargeFinancials: financials,
    invoiceNote,
    storedNote,
    setInvoiceNote: (note) => editNote({ typedNote: note }),
    setLines: (lines) => edit({ lines }),
    setPrepaidVisits: (prepaidVisits) => edit({ prepaidVisits }),
    setGstFree: (gstFree) => edit({ gstFree }),
    setIsTaxInclusive: (isTaxInclusive) => edit({ isTaxInclusive }),
    setPassFeesOverride: (passFeesOverride) => edit({ passFeesOverride }),
  };
  // Compares with what is stored, not with the draft that the wizard started from, so typing a
  // note and then restoring it leaves nothing to discard. Until the load is done this is false.
  const isEdited = !!start && (linesDiffer(start.storedLines, draft.lines) || invoiceNote !== storedNote);
  return { data, loadId, start, isQuoteRow, isEdited };
}

function useWizardLoad(input: InvoiceWizardInput) {
  const { visible, job, profile, mode, isQuote = false, startQuoteAtReview = false } = input;
  // Null until the wizard is shown and both job and profile are there. `useValueWhenShown` then
  // keeps the last opening, so the content stays while the wizard is hidden.
  const wanted =
    visible && job && profile ? { record: job, profile, mode, isQuote, startQuoteAtReview } : null;
  const [retries, setRetries] = useState(0);
  // Not `job` itself: screens create it again whenever they reload, as at each return to the app.
  const key = [
    job?.id,
    job?.invoice_id,
    !!job?._visitMatchConfirmed,
    mode,
    isQuote,
    startQuoteAtReview,
    retries,
  ];
  // `opening` stays the same object until the key changes or the wizard is shown again, so the
  // loads below don't repeat at each render. A new `job` object with the same id and `invoice_id`
  // is therefore not picked up.
  const { id: loadId, value: opening } = useValueWhenShown(wanted, key.join('|'));

  // Loaded apart from the document, so the wizard needn't wait for the presets, and a failure here
  // doesn't set `loadError`.
  const { latest: presets } = useLoad(
    async () => (opening ? fetchRecentServices(currentBusinessId()) : []),
    [opening],
  );
  const { data: loaded, failure } = useLoad(async () => {
    if (!opening) return null;
    const rows = await loadWizard(opening.record, opening.mode);
    // The follow-up is already on the invoice, so there is nothing to edit. `loaded` is set but
    // `rows` is null, which ends `loadingData` while `dataReady` stays false.
    if ('appendAlreadyDone' in rows) return { ...rows, rows: null, start: null };
    return { appendAlreadyDone: null, rows, start: wizardStartOf(rows, opening) };
  }, [opening]);

  return {
    loadId,
    loaded,
    presets: presets ?? [],
    loadingData: !!opening && !loaded && !failure,
    loadError: !!failure,
    // The count is part of the key, so raising it makes a new opening with a new `loadId`: the
    // data load again and earlier edits are dropped.
    retryLoad: () => setRetries((count) => count + 1),
  };
}
