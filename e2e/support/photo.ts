import type { Phone } from './phone.ts';

/** A photo of printed lines, as wide as today's cameras make them. */
export async function photoOf(phone: Phone, lines: string[]): Promise<Buffer> {
  const paper = await phone.context().newPage();
  const style = 'width: 3000px; box-sizing: border-box; padding: 150px; font: 110px sans-serif';
  await paper.setContent(`<main style="${style}">${lines.map((line) => `<p>${line}</p>`).join('')}</main>`);
  return paper
    .locator('main')
    .screenshot()
    .finally(() => paper.close());
}
