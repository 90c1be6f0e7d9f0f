import { Device } from '../device';

const loadMoney = async () => ({
  ...(await import('@/bankfeed/connections/liveFeedData')),
  ...(await import('@/closure/actions/batch')),
  ...(await import('@/core/identity')),
  ...(await import('@/invoicing/financials')),
  ...(await import('@/invoicing/wizard/engine/loadWizard')),
  ...(await import('@/invoicing/wizard/engine/run/runWizard')),
  ...(await import('@/payments/actionSheet/entries')),
  ...(await import('@/payments/workspace/actions/paymentStatus')),
  ...(await import('@/payments/workspace/actions/removal')),
  ...(await import('@/payments/workspace/actions/statusChoices')),
  ...(await import('@/payments/workspace/collect')),
  ...(await import('@/payments/workspace/history/historyStore')),
  ...(await import('@/payments/workspace/rows')),
});

/** A phone with all that its members do with money. */
export const newPhone = () => new Device(loadMoney);
export type Phone = ReturnType<typeof newPhone>;
export type App = Parameters<Parameters<Phone['use']>[0]>[0];
