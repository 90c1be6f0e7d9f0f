/** Longer ones are phone numbers: "Mrs Price 0412555301" */
const NUMBER = String.raw`(?!\d{6})\d(?:[.,]?\d)*`;
const AMOUNT = String.raw`\p{Sc}? ?${NUMBER}(?: ?\p{Sc})?`;
const OFTEN = String.raw`(?:\p{L}*(?:hr|hour|dai|week|night|month|quarter|year)ly|quincenal|mensual)`;
const TIME = String.raw`(?:hr|hour|week|fortnight|month|visit|cut|mow|clean|job|time|hora|semana|mes|visita|corte)\b`;
/** What a price is for, and its tax. But in "$45 plus hedges", "$45 / dog" and "$200 la llave" stands something else. */
const UNIT = `(?:${[
  String.raw` ?/\p{L}+`,
  String.raw` (?:per|por(?! cobrar)) \p{L}+`,
  String.raw` (?:/|an?|each|al|la) ${TIME}`,
  ` (?:each|aud|nzd|usd|${OFTEN})`,
  String.raw` ?(?:\+|plus|inc\w*|ex(?:cl\w*)?)\.?(?: ?(?:[gh]st|vat|iva|tax|tips?|materials)\b)?`,
].join('|')}){0,2}`;

/** Stands before "price", but "Big dog price: $45" is for the crew. */
const WORD = String.raw`(?:(?!dogs?\b|gates?\b|perros?\b)(?:\p{L}[\p{L}/'’-]*|&) )`;
/** "Mow and edge price incl. GST: 55", "Weekly $: 38", "Winter rate $40" */
const PRICE = new RegExp(
  String.raw`^\W*(?:${WORD}{0,3}(?=.*:)|${WORD}?)(?:(?:price|rate|precio|tarifa)s?\b|\p{Sc}:)${UNIT}[: ]*${AMOUNT}${UNIT}$`,
  'iu',
);

const COST = '(?:charge|cost|fee|importe|cobro|coste|costo|gst|vat)s?';
const WORK = `${COST}|${OFTEN}|recurring|service|job|visit|unit|lawns?|mow(?:ing)?|clean(?:ing)?|value|amount|quote|total`;
/** "$45", "£14 per clean", "45 €", "Per visit: $55", "Recurring charge: 45", but not "Lost key charge: $80" */
const COSTS = new RegExp(
  String.raw`^\(?(?=.*(?:\p{Sc}|\b${COST}\b))(?:(?:${WORK}|(?:per |\p{Sc}/)\p{L}+)\b${UNIT}[: ]*){0,3}${AMOUNT}${UNIT}\)?$`,
  'iu',
);
/** In "Lost key, $80", "Broke a window, cost $300" and "Cash at the door; $45" the amount belongs to what stands before it. */
const BELONGS =
  /[:,.] $|(?:^|[;\n])[^:;\n]*\b(?:collect|cash|at (?:the )?door|ow(?:es|ing)|deposit|cobrar|efectivo)\b[^:;\n]*:?(?:; |\n)$/i;

/** A client's notes as the crew read them. What only mentions money stays, such as "Collect $45 from the tin". */
export function withoutPrices(notes: string): string {
  // The import writes "9 Elm St: Tuesday, Price: $55; 3 Oak Rd: Price: $50".
  const pieces = notes.match(/[^]+?(?:[;,] |(?<!(?:inc|exc?)l?)\. |: (?=[^:;,.\n]+: )|\n|$)/g) ?? [];
  const read = pieces.reduce((before, piece) => {
    // "Price (incl. GST)", but not "Dog (price $45)"
    const text = piece
      .replace(/[;:,.\s]+$/, '')
      .trimStart()
      .replace(/\(([^\d()]*)\)/, '$1');
    if (!PRICE.test(text) && (!COSTS.test(text) || BELONGS.test(before))) return before + piece;
    // "gate 22, " then ends as the price did, so that the next house stays apart.
    return before.replace(/[:,] $/, /(?:[;,.] |\n|)$/.exec(piece)![0]);
  }, '');
  return read === notes ? notes : read.replace(/[;,\s]+$/, '');
}
