const NUMBER = String.raw`\d[\d.,]*`;
/** "/cut", " per clean", " + GST", " weekly" */
const UNIT = String.raw`(?:(?: ?[/+]| (?:per|a|each|por|plus|inc\w*|ex\w*)\b)(?: ?\p{L}+)?| \p{L}+ly){0,2}`;
const TITLE = String.raw`\b(?:price|rate|charge|cost|precio|tarifa|importe|cobro|coste|costo|gst|vat)s?\b|\p{Sc}\)?:`;

/** "Price incl GST: $55.00", "Weekly $: 38" */
const TITLED = new RegExp(
  String.raw`^\D*(?:${TITLE})(?:${UNIT}|[^:]{0,12}\))[:\p{Sc} ]*${NUMBER}(?: ?\p{Sc})?${UNIT}$`,
  'iu',
);
/** "$45", "£14 per clean", "45 €" */
const ALONE = new RegExp(String.raw`^\(?(?:\p{Sc} ?${NUMBER}|${NUMBER} ?\p{Sc})${UNIT}\)?$`, 'iu');

/** A client's notes as the crew read them. What only mentions money stays, such as "Collect $45 from the tin". */
export function withoutPrices(notes: string): string {
  const pieces = notes.match(/[^]+?(?:[;,] |\n|$)/g) ?? [];
  const kept = pieces.filter((piece, i) => {
    const text = piece.replace(/[;,.\s]+$/, '').trimStart();
    // In "Collect cash, $45" the amount belongs to what stands before it.
    return !(TITLED.test(text) || (ALONE.test(text) && !pieces[i - 1]?.endsWith(', ')));
  });
  return kept.length < pieces.length ? kept.join('').replace(/[;,\s]+$/, '') : notes;
}
