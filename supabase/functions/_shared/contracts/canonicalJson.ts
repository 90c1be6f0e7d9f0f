/** The same text for equal content, whatever the order in which a record's fields were set. */
export function canonicalJson(_value: unknown): string {
  throw new Error('not built yet');
}
