export const safeFailureText = (text: unknown, max = 400): string =>
  typeof text === 'string' ? text.slice(0, max) : '';
