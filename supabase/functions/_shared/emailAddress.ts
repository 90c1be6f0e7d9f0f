/** By the mail service's rules: it refuses a whole mail for one malformed address. */
export const isEmailAddress = (text: string): boolean =>
  /^[\w!#$%&'*+/=?^`{|}~-]+(\.[\w!#$%&'*+/=?^`{|}~-]+)*@[a-z\d-]+(\.[a-z\d-]+)+$/i.test(text);

/**
 * Apple's address for users who hide their own. It takes mail from registered senders only, so clients can't write to
 * it.
 */
export const isRelayAddress = (text: string): boolean =>
  /@(privaterelay\.appleid|private\.icloud)\.com$/i.test(text.trim());

export function usableAddress(text?: string | null): string | undefined {
  const address = text?.trim() ?? '';
  return isEmailAddress(address) ? address : undefined;
}
