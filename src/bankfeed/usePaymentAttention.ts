import { useCallback, useState } from 'react';
import { getCachedBusinessId } from '@/core/identity';
import { bankFeedBadge, countBankFeedAttention, loadBankFeedAttention } from './paymentAttention';

interface Figures {
  /** Payments that ask for an answer, or were reversed. Null until they are counted. */
  count: number | null;
  broken: boolean;
  isLinked: boolean;
  /** Whether the last `refresh` failed. */
  stale: boolean;
}

const UNKNOWN: Figures = { count: null, broken: false, isLinked: false, stale: false };

/** The figures for the bank feed's badges. They load only when `refresh` is called, which never throws. */
export function usePaymentAttention() {
  const [figures, setFigures] = useState(UNKNOWN);

  const refresh = useCallback(async (): Promise<void> => {
    const businessId = getCachedBusinessId();
    if (!businessId) return setFigures(UNKNOWN);
    try {
      const attention = await loadBankFeedAttention();
      const { count, alert, isLinked } = attention
        ? bankFeedBadge(attention)
        : await countBankFeedAttention(businessId);
      if (getCachedBusinessId() === businessId) setFigures({ count, broken: alert, isLinked, stale: false });
    } catch {
      setFigures((before) => ({ ...before, stale: true }));
    }
  }, []);

  return { ...figures, refresh };
}
