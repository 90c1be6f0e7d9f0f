/*
 * Loads the billing for the property editor and lays what the user types over it. A new property
 * reads that of the client's first property instead.
 */
import { useState } from 'react';
import { useLoad } from '@/app/ui/useLoad';
import { billingFormOf, type BillingValues } from './billingForm';
import { PROPERTY_BILLING_ENABLED } from './billingSwitch';
import type { ClientContact } from './contacts';
import { checkBillingColumns, loadPropertyBillingStrict } from './propertyBilling';

async function loadBilling(propertyId?: string | null) {
  // Null means that properties have no billing at all, while `stored: null` means that this one
  // has none of its own and still gets a form.
  if (!PROPERTY_BILLING_ENABLED || !(await checkBillingColumns())) return null;
  return { stored: await loadPropertyBillingStrict(propertyId) };
}

/** The editor's billing fields. `form` is missing if properties have no billing. */
export function useBillingForm(
  propertyId: string | undefined,
  firstPropertyId: string | null | undefined,
  client: ClientContact | null | undefined,
) {
  const sourceId = propertyId ?? firstPropertyId;
  const { data, failure, reload } = useLoad(() => loadBilling(sourceId), [sourceId]);
  // Kept apart from the loaded data, so a reload doesn't discard it.
  const [typed, setTyped] = useState<Partial<BillingValues>>({});
  const opened = data && billingFormOf(data.stored, client, !propertyId);
  return {
    form: opened && { ...opened, changes: { ...opened.changes, ...typed } },
    /** The billing isn't loaded: a save would leave it out. */
    isUnknown: PROPERTY_BILLING_ENABLED && data === undefined,
    hasFailed: !!failure,
    retry: reload,
    change: (fields: Partial<BillingValues>) => setTyped((before) => ({ ...before, ...fields })),
  };
}
