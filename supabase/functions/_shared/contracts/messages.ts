// What the business writes to its client about a contract.

type Text = string | null | undefined;

export function contractInviteText(
  _language: Text,
  _clientName: Text,
  _businessName: Text,
  _url: string,
): string {
  throw new Error('not built yet');
}

/** `deadline` is the last day on which the client can cancel. */
export function contractCopyText(
  _language: Text,
  _clientName: Text,
  _businessName: Text,
  _url: string,
  _deadline?: string | null,
): string {
  throw new Error('not built yet');
}

/** `ended` for a signed contract, else it was withdrawn. */
export function contractClosedText(
  _language: Text,
  _clientName: Text,
  _businessName: Text,
  _ended: boolean,
  _endDate?: string | null,
): string {
  throw new Error('not built yet');
}
