// The most that AutoPay may charge at a time. The limit saved with the client's card or bank account decides. It never
// exceeds what the client agreed to.

/**
 * `usual` applies if neither the client nor the business has a limit. The settings' `AutopayLimit` and the text
 * `client.invalidLimit` name these numbers too.
 */
export const AUTOPAY_LIMIT = { usual: 200, least: 50, most: 10_000 };

export const isAllowedLimit = (limit: number): boolean =>
  limit >= AUTOPAY_LIMIT.least && limit <= AUTOPAY_LIMIT.most;

interface Limited {
  autopay_limit?: number | null;
}

type Client = Limited | null | undefined;
type Business = { default_autopay_limit?: number | null } | null | undefined;

/** The owner's limit for the client, else for all clients. Null if the owner has set none. */
export const chosenLimit = (client: Client, business: Business): number | null =>
  client?.autopay_limit || business?.default_autopay_limit || null;

/** The limit that a new setup starts from. */
export const usualLimit = (client: Client, business: Business): number =>
  chosenLimit(client, business) ?? AUTOPAY_LIMIT.usual;

export const coversCharge = (
  { max_amount_cents }: { max_amount_cents: number | null },
  cents: number,
): boolean => max_amount_cents === null || cents <= max_amount_cents;
