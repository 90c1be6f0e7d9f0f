import { bankFeedHandler } from '../_shared/bank/feedHandler.ts';

export const handler = bankFeedHandler('AU');
