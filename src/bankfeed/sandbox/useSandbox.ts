import { useRef, useState } from 'react';
import {
  createFiskilSession,
  fiskilReturn,
  loadFiskilAccounts,
  loadFiskilTransactions,
  type TestAccount,
  type TestTransaction,
} from './sandboxData';

const CLOSED = {
  isOpen: false,
  accounts: [] as TestAccount[],
  accountId: null as string | null,
  transactions: [] as TestTransaction[],
  nextCursor: null as string | null,
  /** The test bank's page, while it is open. */
  page: null as string | null,
  hasPageFailed: false,
  isBusy: false,
  hasFailed: false,
  isLoaded: false,
};
type State = typeof CLOSED;

/** The accounts and payments of the test bank. One thing is loaded at a time. */
export function useSandbox() {
  const [state, setState] = useState(CLOSED);
  const change = (fields: Partial<State>) => setState((before) => ({ ...before, ...fields }));
  const running = useRef<object | null>(null);

  /** Drops answers that arrive after the sheet was closed. */
  async function run(task: () => Promise<Partial<State>>): Promise<void> {
    if (running.current) return;
    const turn = {};
    running.current = turn;
    change({ isBusy: true, hasFailed: false });
    const fields = await task().catch(() => ({ hasFailed: true }));
    if (running.current !== turn) return;
    running.current = null;
    change({ ...fields, isBusy: false });
  }

  const refresh = () =>
    run(async () => {
      const accounts = await loadFiskilAccounts();
      const account = accounts.find(({ id }) => id === state.accountId) ?? accounts[0];
      const found = account
        ? await loadFiskilTransactions(account.id)
        : { transactions: [], nextCursor: null };
      return { accounts, accountId: account?.id ?? null, ...found, isLoaded: true };
    });

  return {
    ...state,
    refresh,
    open: () => {
      change({ isOpen: true });
      void refresh();
    },
    close: () => {
      running.current = null;
      setState(CLOSED);
    },
    select: (accountId: string) =>
      run(async () => ({ accountId, ...(await loadFiskilTransactions(accountId)) })),
    loadMore: () =>
      run(async () => {
        const { transactions, nextCursor } = await loadFiskilTransactions(state.accountId!, state.nextCursor);
        // A line that is listed again keeps its place.
        const byId = new Map([...state.transactions, ...transactions].map((one) => [one.id, one]));
        return { transactions: [...byId.values()], nextCursor };
      }),
    connect: () => run(async () => ({ page: await createFiskilSession(), hasPageFailed: false })),
    leavePage: () => change({ page: null, hasPageFailed: false }),
    failPage: () => change({ hasPageFailed: true }),
    /** Whether the test bank's page may open this address. An address that tells how the owner left closes the page. */
    mayOpen: (address: string): boolean => {
      const returned = fiskilReturn(address);
      if (!returned) return address.startsWith('https://');
      change({ page: null });
      if (returned === 'success') void refresh();
      return false;
    },
  };
}
