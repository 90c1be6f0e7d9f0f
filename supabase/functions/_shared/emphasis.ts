interface Piece {
  text: string;
  look?: 'bold' | 'italic';
}

const EMPHASIS = /(\*\*[^*]+\*\*|\*[^*]+\*)/;

/** Cuts a text at its `**bold**` and `*slanted*` words. Asterisks that enclose nothing stay. */
export const piecesOfText = (text: string): Piece[] =>
  text.split(EMPHASIS).flatMap((part, place): Piece | [] => {
    if (place % 2 === 0) return part ? { text: part } : [];
    const marks = part.startsWith('**') ? 2 : 1;
    return { text: part.slice(marks, -marks), look: marks === 2 ? 'bold' : 'italic' };
  });

/** For notices, which would show the asterisks. */
export const withoutEmphasis = (text: string): string =>
  piecesOfText(text)
    .map((piece) => piece.text)
    .join('');
