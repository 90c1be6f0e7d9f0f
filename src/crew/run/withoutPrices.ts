const NUMBER = String.raw`\d(?:[.,]?\d)*`;
/** "/cut", " per clean", " + GST", " weekly". In "$45 / dog" and "$45 + dog" stands something else. */
const UNIT = String.raw`(?: ?/\p{L}+| / (?:hr|hour|week|fortnight|month|visit|cut|mow|clean|job)\b| ?\+ ?(?:gst|vat|iva|tips?|materials)\b| (?:per|an?|each|por|al?|la|plus|inc\w*|ex\w*)\b\.?(?: ?\p{L}+)?| \p{L}+ly| (?:quincenal|mensual)){0,2}`;
const TITLE = String.raw`\b(?:price|rate|charge|cost|precio|tarifa|importe|cobro|coste|costo|gst|vat)s?\b|^fee\b|\p{Sc}\)?:`;
/** Before a title, as in "Winter price". What stands before the price in "Dog! Price $45" is for the crew. */
const WORD = String.raw`(?:(?:\p{L}[\p{L}/'’-]*|&) )`;

/** "Price incl GST: $55.00", "Weekly $: 38" */
const TITLED = new RegExp(
  String.raw`^\W*(?:${WORD}{0,3}(?=[^:]*:)|${WORD}?)(?:${TITLE})${UNIT}(?:[^:]{0,12}\))?[:\p{Sc} ]*${NUMBER}(?: ?\p{Sc})?${UNIT}$`,
  'iu',
);
/** "$45", "£14 per clean", "45 €", "Per visit: $55" */
const ALONE = new RegExp(
  String.raw`^\(?(?:(?:(?:\p{Sc}/|per )\p{L}+|job|visit|value|amount|quote|total|fee)[: ]*)*(?:\p{Sc} ?${NUMBER}|${NUMBER} ?\p{Sc})${UNIT}\)?$`,
  'iu',
);
/** In "Lost key, $80", "Broke a window, cost $300" and "Collect cash; $45" the amount belongs to what stands before it. */
const BELONGS = /[:,.] $|\b(?:collect|cobrar)\b[^;\n]*(?:; |\n)$/i;

/** A client's notes as the crew read them. What only mentions money stays, such as "Collect $45 from the tin". */
export function withoutPrices(notes: string): string {
  const isPrice = (piece: string, before: string) => {
    const text = piece.replace(/[;:,.\s]+$/, '').trimStart();
    return BELONGS.test(before)
      ? /price|rate|precio|tarifa/i.test(text) && TITLED.test(text)
      : TITLED.test(text) || ALONE.test(text);
  };
  // The import writes "9 Elm St: Tuesday, Price: $55; 3 Oak Rd: Price: $50".
  const pieces = notes.match(/[^]+?(?:[;,] |(?<!(?:inc|exc?)l?)\. |: (?=[^:;,.\n]+: )|\n|$)/g) ?? [];
  const read = pieces.reduce((before, piece) => {
    if (!isPrice(piece, before)) return before + piece;
    // "gate 22, " then ends as the price did, so that the next house stays apart.
    return before.replace(/[:,] $/, /(?:[;,.] |\n|)$/.exec(piece)![0]);
  }, '');
  return read === notes ? notes : read.replace(/[;,\s]+$/, '');
}
