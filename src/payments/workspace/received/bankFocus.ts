/**
 * The `focus` with which other screens ask the workspace to open the bank sheet. Any other `focus` names a bank
 * payment.
 */
export const BANK_FOCUS = 'bank';
