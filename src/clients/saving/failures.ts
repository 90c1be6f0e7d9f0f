/** For the log. */
export const reasonOf = (failure: unknown): string =>
  (failure instanceof Error ? failure.message : String(failure)).slice(0, 80);

/** The AutoPay limit couldn't be saved. `message` is shown to the user. */
export class LimitNotSaved extends Error {}
