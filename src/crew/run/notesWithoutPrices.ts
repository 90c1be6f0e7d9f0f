const PRICE = 'price prices rate rates precio precios tarifa tarifas';
const COST = 'charge charges cost costs fee fees quote quoted amount importe cobro coste costo presupuesto';
const REST = `gst hst vat iva tax usd aud nzd gbp eur incl inc including excl exc ex plus con sin incluido más
  per a an each ea every for por al el la agreed usual normal regular recurring standard set fixed
  current new old our unit total value amt billing contract labour labor job service visit lawn lawns mow mowing cut
  trim clean cleaning visita corte trabajo servicio césped summer winter spring autumn season seasonal
  hr hour hourly hrly day daily wk week weekly fortnight fortnightly month monthly quarter quarterly
  year yearly annual hora semana semanal quincenal mes mensual`;

const wordsOf = (text: string): string[] => text.toLowerCase().match(/\p{L}+/gu) ?? [];
const PRICE_WORDS = new Set(wordsOf(PRICE));
const COST_WORDS = new Set(wordsOf(COST));
/**
 * A part of the notes counts as a price only if all its words are in this list. Otherwise, it may be a warning that the
 * crew needs.
 */
const USUAL_WORDS = new Set(wordsOf(`${PRICE} ${COST} ${REST}`));

/** One number, shorter than a phone number, and no signs such as "⚠️" */
const ONE_AMOUNT =
  /^(?!.*[^\p{L}\d\s\p{Sc}.,:;()/+&'’-])\D*\d{1,3}(?:,?\d{3})?(?:[.,]\d{1,2})?(?![.,]?\d)\D*$/su;
/** In "Lost key, $80", "Broke a window, cost $300" and "Cash at the door; $45", the amount is no price. */
const BELONGS =
  /[:,.] $|(?:^|[;\n])[^:;\n]*\b(?:collect|cash|at (?:the )?door|ow(?:es|ing)|deposit|cobrar|efectivo)\b[^:;\n]*:?(?:; |\n)$/i;

function isPrice(piece: string, before: string): boolean {
  const words = wordsOf(piece);
  if (!ONE_AMOUNT.test(piece) || !words.every((word) => USUAL_WORDS.has(word))) return false;
  // The number in "4417 - Price: " isn't the price, which comes after the colon.
  if (words.some((word) => PRICE_WORDS.has(word))) return !piece.endsWith(': ');
  // "Charge: 45", but not "Charge 2 hours"
  const isCost = /: *\d/.test(piece) && words.some((word) => COST_WORDS.has(word));
  return (isCost || /\p{Sc}/u.test(piece)) && !BELONGS.test(before);
}

/** Removes prices from a client's notes. Other amounts stay, such as "Collect $45 from the tin". */
export function notesWithoutPrices(notes: string): string {
  // The import writes "9 Elm St: Tuesday, Price: $55; 3 Oak Rd: Price: $50".
  const pieces = notes.match(/(?:\b(?:inc|exc?)l?\. |[^])+?(?:[;,.] |: (?=[^:;,.\n]+: )|\n|$)/gi) ?? [];
  const read = pieces.reduce((before, piece) => {
    if (!isPrice(piece, before)) return before + piece;
    // "gate 22, Price: $55; 3 Oak Rd" becomes "gate 22; 3 Oak Rd".
    return before.replace(/[:,] $/, /(?:[;,.] |\n|)$/.exec(piece)![0]);
  }, '');
  return read === notes ? notes : read.replace(/[;,\s]+$/, '');
}
