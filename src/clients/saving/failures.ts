/** For the log. */
export const reasonOf = (failure: unknown): string =>
  (failure instanceof Error ? failure.message : String(failure)).slice(0, 80);

/** A save has ended at the AutoPay limit. Its message is for the user. */
export class LimitNotSaved extends Error {}
