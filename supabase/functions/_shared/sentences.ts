export type MessageParams = Readonly<Record<string, string | number | null | undefined>>;

/** "Smith & Co." and "2 p. m." bring their own full stop, so no second one follows them. */
export const withFullStop = (text: string, stop: string): string => (text.endsWith('.') ? text : text + stop);

/** A placeholder without a value stays as written; inserted values are not searched again. */
export const fill = (text: string, params: MessageParams): string =>
  text.replace(/\{(\w+)\}(\.(?!\.))?/g, (placeholder, name: string, stop: string = '') => {
    const value = params[name] ?? null;
    return value === null ? placeholder : withFullStop(String(value), stop);
  });

/** Removes doubled full stops. `fill` avoids them by itself. */
export const withSingleStops = (text: string): string => text.replace(/([^.])\.\.(?!\.)/g, '$1.');

const GREETING =
  /^\s*(?:hi|hiya|hello|hey|dear|greetings|good (?:morning|afternoon|evening|day)|g['’]day|kia ora|hola|buenos d[ií]as|buenas tardes)(?![\p{L}-])/iu;

/** Whether a message begins with a greeting. If so, its e-mail adds none. */
export const hasGreeting = (message: string): boolean => GREETING.test(message);
