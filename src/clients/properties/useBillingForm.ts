import { useState } from 'react';
import { useLoad } from '@/app/ui/useLoad';
import { openBillingForm, type BillingValues } from './billingForm';
import { PROPERTY_BILLING_ENABLED } from './billingSwitch';
import type { ClientContact } from './contacts';
import { hasBillingColumns, loadPropertyBillingStrict } from './propertyBilling';

async function loadBilling(propertyId?: string | null) {
  if (!PROPERTY_BILLING_ENABLED || !(await hasBillingColumns())) return null;
  return { stored: await loadPropertyBillingStrict(propertyId) };
}

/** The billing fields of one opening of the editor. No `form` if properties have no billing. */
export function useBillingForm(
  propertyId: string | undefined,
  firstPropertyId: string | null | undefined,
  client: ClientContact | null | undefined,
) {
  const sourceId = propertyId ?? firstPropertyId;
  const { data, failure, reload } = useLoad(() => loadBilling(sourceId), [sourceId]);
  const [typed, setTyped] = useState<Partial<BillingValues>>({});
  const opened = data && openBillingForm(data.stored, client, !propertyId);
  return {
    form: opened && { ...opened, changes: { ...opened.changes, ...typed } },
    /** Loading, or failed: a save would overwrite what nobody has seen. */
    isUnknown: PROPERTY_BILLING_ENABLED && data === undefined,
    hasFailed: !!failure,
    retry: reload,
    change: (fields: Partial<BillingValues>) => setTyped((before) => ({ ...before, ...fields })),
  };
}
