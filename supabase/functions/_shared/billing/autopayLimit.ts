// How much AutoPay takes at a time. What binds is the limit on the client's saved card or bank account, which never
// goes above what they agreed to at its setup.

/** Where neither the client nor the business has a limit. The settings show it too. */
const USUAL_LIMIT = 200;

interface Limited {
  autopay_limit?: number | null;
}

type Client = Limited | null | undefined;
type Business = { default_autopay_limit?: number | null } | null | undefined;

/** What the owner has set: for the client, else for all. Null where it was left to us. */
export const limitSet = (client: Client, business: Business): number | null =>
  client?.autopay_limit || business?.default_autopay_limit || null;

/** The limit that a new setup starts from. */
export const usualLimit = (client: Client, business: Business): number =>
  limitSet(client, business) ?? USUAL_LIMIT;

/** Whether a saved card or bank account may be charged this much. */
export const coversCharge = (
  { max_amount_cents }: { max_amount_cents: number | null },
  cents: number,
): boolean => max_amount_cents === null || cents <= max_amount_cents;
