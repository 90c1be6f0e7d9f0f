/*
 * Keeps the rules for the sheet and deletes them on request. The list lives in its own state,
 * apart from the loader's result, so it outlasts a failed load and can change before the backend
 * answers. The loader's result only tells whether the rules are available.
 */
import { useState } from 'react';
import { useLoad } from '@/app/ui/useLoad';
import { isMissingRelationError } from '@/core/dbErrors';
import { confirmDialog, toastError } from '@/core/dialogs';
import { getCachedBusinessId } from '@/core/identity';
import { t } from '@/i18n/messages';
import { categoryLabel } from '@/tax/expenseCategories';
import { deleteVendorRule, fetchVendorRules, prettyVendor, type VendorRule } from './ruleData';

/** Loads the rules each time the sheet opens. If that fails, the last ones stay. */
export function useVendorRules(isOpen: boolean) {
  const [rules, setRules] = useState<VendorRule[]>([]);
  const { data, failure, reload } = useLoad(
    async (isCurrent) => {
      const businessId = getCachedBusinessId();
      // Closing the sheet runs this too. It returns without touching the rules, so they are still
      // there at the next opening.
      if (!isOpen || !businessId) return 'known';
      // Only a missing table becomes null. Other errors go on to the loader, which reports the
      // failure while the rules stay.
      const found = await fetchVendorRules(businessId).catch((error: unknown) => {
        if (isMissingRelationError(error)) return null;
        throw error;
      });
      // A load that has been overtaken must not overwrite newer rules.
      if (isCurrent()) setRules(found ?? []);
      return found ? 'known' : 'unavailable';
    },
    [isOpen],
  );

  async function remove(rule: VendorRule): Promise<void> {
    const isSure = await confirmDialog({
      title: t('expenses.deleteRuleTitle'),
      message: t('expenses.deleteRuleBody', {
        vendor: prettyVendor(rule.vendor_key),
        category: categoryLabel(rule.category),
      }),
      confirmText: t('common.delete'),
      destructive: true,
    });
    if (!isSure) return;
    // Works on the list as it is at that moment, not as it was when the dialog opened.
    const without = (now: VendorRule[]) => now.filter(({ id }) => id !== rule.id);
    setRules(without);
    try {
      await deleteVendorRule(rule.id, getCachedBusinessId() ?? '');
    } catch {
      // Takes the rule out before adding it, in case a reload has brought it back meanwhile;
      // otherwise it would be listed twice. Sorting returns it to its place, such as "bp" before
      // "telstra".
      setRules((now) =>
        [...without(now), rule].sort((one, other) => one.vendor_key.localeCompare(other.vendor_key)),
      );
      toastError(t('expenses.ruleNotDeleted'));
    }
  }

  return {
    rules,
    loading: !data && !failure,
    hasFailed: !!failure,
    isUnavailable: data === 'unavailable',
    reload,
    remove,
  };
}
