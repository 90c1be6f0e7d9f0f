/**
 * Phones cut long texts anywhere, also through an emoji. The database refuses half a character, and null
 * characters: one such text would keep out all that comes with it.
 */
export const storableText = (text: string): string => text.toWellFormed().replaceAll('\0', '');

export function storable(body: object): unknown {
  return JSON.parse(JSON.stringify(body), (_key, value: unknown) =>
    typeof value === 'string' ? storableText(value) : value,
  );
}
