/**
 * The database refuses null characters and half emojis, with all that comes with them. Phones that cut a long text may
 * leave half an emoji.
 */
export const storableText = (text: string): string => text.toWellFormed().replaceAll('\0', '');

export function storable(body: object): unknown {
  return JSON.parse(JSON.stringify(body), (_key, value: unknown) =>
    typeof value === 'string' ? storableText(value) : value,
  );
}
