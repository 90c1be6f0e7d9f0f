const PRICE =
  'price|rate|charge|cost|fee|quote|precio|tarifa|importe|cobro|coste|costo|presupuesto|gst|vat|iva';
const WORK =
  'job|visit|cut|mow|mowing|clean|cleaning|service|lawn|hedge|window|hour|hr|week|fortnight|month|year|visita|corte|hora|semana|mes';
const MORE =
  'agreed|quoted|usual|regular|recurring|standard|default|current|new|our|unit|season|contract|billing|amount|amt|total|value|per|an?|each|plus|inc|incl|ex|excl|monto|por|al?|la|más|con|incluido|semanal|quincenal|mensual';
const OFTEN = '(?:hour|hr|week|wk|fortnight|month|year)ly';

/**
 * What stands beside a price and says nothing else: "Price incl GST: $55.00", "£14 per clean". Any other word may be for
 * the crew, as in "Lost key fee: $80", and so may "hours" in "Charge 2 hours".
 */
const ITS_WORDS = new RegExp(
  String.raw`(?<!\p{L})(?:${PRICE}|${MORE}|${OFTEN}|(?<!\d ?)(?:${WORK}))s?(?!\p{L})`,
  'giu',
);
/** What is left of a price without those words. "4417 - Price: " isn't one: it goes on behind the colon. */
const AMOUNT = /^[\p{P}\p{Sc}+\s]*\d(?:[.,]?\d)*[\p{P}\p{Sc}+\s]*(?<!: )$/u;
const TITLED = new RegExp(String.raw`^\D*\b(?:${PRICE})s?\b`, 'iu');
/** In "Lost key, $80", "Broke a window, cost $300" and "Collect cash; $45" the amount belongs to what stands before it. */
const BELONGS = /[:,.] $|\b(?:collect|cobrar)\b[^;\n]*(?:; |\n)$/i;

/** A client's notes as the crew read them. What only mentions money stays, such as "Collect $45 from the tin". */
export function withoutPrices(notes: string): string {
  const isPrice = (piece: string, before: string) =>
    AMOUNT.test(piece.replace(ITS_WORDS, '')) &&
    (BELONGS.test(before) ? /price|precio/i.test(piece) : TITLED.test(piece) || /\p{Sc}/u.test(piece));
  // The import writes "9 Elm St: Tuesday, Price: $55; 3 Oak Rd: Price: $50".
  const pieces = notes.match(/[^]+?(?:[;,] |(?<!(?:inc|ex)l?)\. |: (?=[^:;,.\n]+: )|\n|$)/g) ?? [];
  const read = pieces.reduce((before, piece) => {
    if (!isPrice(piece, before)) return before + piece;
    // "gate 22, " then ends as the price did, so that the next house stays apart.
    return before.replace(/[:,] $/, /(?:[;,.] |\n|)$/.exec(piece)![0]);
  }, '');
  return read === notes ? notes : read.replace(/[;,\s]+$/, '');
}
