/** JSON for fingerprints: equal content gives the same text on every platform, whatever the order of its fields. */
export function canonicalJson(value: unknown): string {
  if (typeof value === 'string') return quoted(value);
  if (Array.isArray(value)) return `[${Array.from(value, canonicalJson).join(',')}]`;
  if (typeof value !== 'object' || value === null) return JSON.stringify(value) ?? 'null';
  const fields = Object.entries(value)
    .filter(([, field]) => field !== undefined)
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .map(([name, field]) => `${quoted(name)}:${canonicalJson(field)}`);
  return `{${fields.join(',')}}`;
}

// `JSON.stringify` would also escape half a surrogate pair, so it gets only quotes, backslashes and control characters.
const quoted = (text: string): string =>
  `"${text.replace(/["\\]|[^ -\uffff]/g, (character) => JSON.stringify(character).slice(1, -1))}"`;
