// A text of the GSM 03.38 alphabet travels in segments of 160 characters, any other in segments of 70.
// When it needs several, each gives up some room to the header that joins them.

const GSM_BASIC =
  '@£$¥èéùìòÇ\nØø\rÅåΔ_ΦΓΛΩΠΨΣΘΞÆæßÉ !"#¤%&\'()*+,-./0123456789:;<=>?' +
  '¡ABCDEFGHIJKLMNOPQRSTUVWXYZÄÖÑÜ§¿abcdefghijklmnopqrstuvwxyzäöñüà';
/** Each counts as two characters. */
const GSM_EXTENDED = '^{}\\[~]|€';

const isGsm = (text: string) =>
  text.split('').every((unit) => GSM_BASIC.includes(unit) || GSM_EXTENDED.includes(unit));

export const smsSegmentLength = (text: string): 160 | 70 => (isGsm(text) ? 160 : 70);

export function smsSegmentCount(text: string): number {
  if (!text) return 0;
  if (!isGsm(text)) return text.length <= 70 ? 1 : Math.ceil(text.length / 67);
  const length = text.length + text.split('').filter((unit) => GSM_EXTENDED.includes(unit)).length;
  return length <= 160 ? 1 : Math.ceil(length / 153);
}

/** Emojis and signs such as "™", with the invisible characters that join and colour them */
const PICTURES =
  /[\p{Extended_Pictographic}\p{Emoji_Modifier}\p{Regional_Indicator}\p{Variation_Selector}\p{Join_Control}]/gu;

/**
 * Turns "García" into "Garcia", as the SMS alphabet has no "í". Keeps "ñ", which it has, and letters without a plain
 * form. Leaves out pictures.
 */
export const inSmsLetters = (text: string): string =>
  text
    .normalize('NFC')
    .replace(/[`\u00B4]/g, "'") // typed for an apostrophe
    .replace(PICTURES, '')
    .replace(/[^\0-\x7f]/gu, (letter) => {
      const plain = letter.normalize('NFD').replace(/\p{M}/gu, '');
      return !isGsm(letter) && isGsm(plain) ? plain : letter;
    });

/** For letters that aren't a plain letter with an accent */
const NEAREST: Record<string, string> = {
  ß: 'ss',
  æ: 'ae',
  œ: 'oe',
  ø: 'o',
  ł: 'l',
  đ: 'd',
  ð: 'd',
  þ: 'th',
  ı: 'i',
  '’': "'",
};

function nearestTo(letter: string): string {
  const plain = NEAREST[letter.toLowerCase()] ?? '';
  return letter === letter.toLowerCase() ? plain : plain.charAt(0).toUpperCase() + plain.slice(1);
}

/** Turns "Zoë" into "Zoe": one letter outside the SMS alphabet would cut the text's segments to 70 characters. */
export const inAscii = (text?: string | null): string =>
  (text ?? '')
    .normalize('NFD')
    .replace(/[\u0080-\uFFFF]/g, nearestTo)
    .trim();
