/** As the mail service takes them: it turns a whole mail down for one malformed address. */
export const isEmailAddress = (text: string): boolean =>
  /^[\w!#$%&'*+/=?^`{|}~-]+(\.[\w!#$%&'*+/=?^`{|}~-]+)*@[a-z\d-]+(\.[a-z\d-]+)+$/i.test(text);

export function usableAddress(text?: string | null): string | undefined {
  const address = text?.trim() ?? '';
  return isEmailAddress(address) ? address : undefined;
}
