const SAMPLE_LENGTH = 2000;
const MAX_UNREADABLE_SHARE = 0.05;

/** The characters of Windows-1252 from 0x80 to 0x9F. All other bytes are the same as in Unicode. */
const WINDOWS_SIGNS = '€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8DŽ\x8F\x90‘’“”•–—˜™š›œ\x9DžŸ';

/** The text of a file in UTF-16, UTF-8 or Windows-1252. Null if the file isn't text. */
export function decodeText(bytes: Uint8Array): string | null {
  const wide = fromUtf16(bytes);
  const text = wide ?? new TextDecoder().decode(bytes);
  // Checked before Windows-1252 is tried, which accepts any bytes.
  if (!looksLikeText(text)) return null;
  // Spreadsheets often use Windows-1252 for "Save As → CSV".
  return wide !== null || isUtf8(bytes) ? text : fromWindows1252(bytes);
}

function looksLikeText(text: string): boolean {
  const sample = text.slice(0, SAMPLE_LENGTH).split('');
  const unreadable = sample.filter((character) => character === '\0' || character === '\uFFFD');
  return unreadable.length <= sample.length * MAX_UNREADABLE_SHARE;
}

function isUtf8(bytes: Uint8Array): boolean {
  try {
    new TextDecoder('utf-8', { fatal: true }).decode(bytes);
    return true;
  } catch {
    return false;
  }
}

// The next two functions don't use `TextDecoder`: on phones it is reliable for UTF-8 only.

/** Null without the byte-order mark. */
function fromUtf16(bytes: Uint8Array): string | null {
  const isLittleEndian = bytes[0] === 0xff && bytes[1] === 0xfe;
  if (!isLittleEndian && !(bytes[0] === 0xfe && bytes[1] === 0xff)) return null;
  const units = new DataView(bytes.buffer, bytes.byteOffset + 2, bytes.length - 2);
  return Array.from({ length: Math.floor(units.byteLength / 2) }, (_, index) =>
    String.fromCharCode(units.getUint16(index * 2, isLittleEndian)),
  ).join('');
}

const fromWindows1252 = (bytes: Uint8Array): string =>
  Array.from(bytes, (byte) => WINDOWS_SIGNS[byte - 0x80] ?? String.fromCharCode(byte)).join('');
