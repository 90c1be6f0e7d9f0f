/**
 * The database refuses a whole request for one null character or half emoji. Phones that cut a long text may leave half
 * an emoji.
 */
export const storableText = (text: string): string => text.toWellFormed().replaceAll('\0', '');

export function storable(body: object): unknown {
  return JSON.parse(JSON.stringify(body), (_key, value: unknown) =>
    typeof value === 'string' ? storableText(value) : value,
  );
}
