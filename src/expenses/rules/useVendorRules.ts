import { useEffect, useState } from 'react';
import { isMissingRelationError } from '@/core/dbErrors';
import { confirmDialog, toastError } from '@/core/dialogs';
import { getCachedBusinessId } from '@/core/identity';
import { t } from '@/i18n/messages';
import { categoryLabel } from '../list/filters';
import { deleteVendorRule, fetchVendorRules, prettyVendor, type VendorRule } from './ruleData';

/** Loaded anew at each opening. After a failure the last ones stay. */
export function useVendorRules(isOpen: boolean) {
  const [rules, setRules] = useState<VendorRule[]>([]);
  const [loading, setLoading] = useState(false);
  const [isUnavailable, setIsUnavailable] = useState(false);

  useEffect(() => {
    const businessId = getCachedBusinessId();
    if (!isOpen || !businessId) return;
    let isCurrent = true;
    async function load(id: string): Promise<void> {
      setLoading(true);
      let isMissing = false;
      try {
        const found = await fetchVendorRules(id);
        if (isCurrent) setRules(found);
      } catch (error) {
        if (!isCurrent) return;
        isMissing = isMissingRelationError(error);
        if (isMissing) setRules([]);
        else toastError(t('expenses.rulesCouldNotLoad'));
      }
      if (!isCurrent) return;
      setIsUnavailable(isMissing);
      setLoading(false);
    }
    void load(businessId);
    return () => void (isCurrent = false);
  }, [isOpen]);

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
    const without = (now: VendorRule[]) => now.filter(({ id }) => id !== rule.id);
    setRules(without);
    try {
      await deleteVendorRule(rule.id, getCachedBusinessId() ?? '');
    } catch {
      setRules((now) =>
        [...without(now), rule].sort((one, other) => one.vendor_key.localeCompare(other.vendor_key)),
      );
      toastError(t('expenses.ruleNotDeleted'));
    }
  }

  return { rules, loading, isUnavailable, remove };
}
