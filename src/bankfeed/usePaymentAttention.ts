interface PaymentAttention {
  /** Payments that ask for an answer, or were reversed. Null until they are counted. */
  count: number | null;
  /** Whether a bank connection is broken. */
  broken: boolean;
  /** Whether the last attempt to find out failed. */
  stale: boolean;
  refresh: () => Promise<void>;
}

const NONE: PaymentAttention = { count: 0, broken: false, stale: false, refresh: async () => {} };

/** No bank can be connected yet, so no payment asks for anything. */
export const usePaymentAttention = (): PaymentAttention => NONE;
