/** In one line, without blanks around it. Empty for what is no text. */
export const tidy = (text: unknown): string =>
  typeof text === 'string' ? text.replace(/\s+/g, ' ').trim() : '';
