export type MessageParams = Readonly<Record<string, string | number | null | undefined>>;

/** A placeholder without a value stays as written; inserted values are not searched again. */
export const fill = (text: string, params: MessageParams): string =>
  text.replace(/\{(\w+)\}/g, (placeholder, name: string) => String(params[name] ?? placeholder));
