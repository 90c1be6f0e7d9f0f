import { round2Money } from '@/invoicing/lines/money';

export const sumOfPrices = (jobs: readonly { price?: number | null }[]): number =>
  round2Money(jobs.reduce((sum, { price }) => sum + (price || 0), 0));
