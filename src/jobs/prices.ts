/*
 * Adds up prices, counting missing ones as 0, and rounds the total once.
 */
import { round2Money } from '@/core/money';

export const sumOfPrices = (jobs: readonly { price?: number | null }[]): number =>
  round2Money(jobs.reduce((sum, { price }) => sum + (price || 0), 0));
