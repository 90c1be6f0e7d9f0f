/** How long a client has to pay, from the day of the invoice. */
export const VISIT_DUE_DAYS = 7;
export const SEASON_DUE_DAYS = 14;
