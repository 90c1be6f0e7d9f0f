/** Red, green and blue, 0 to 255, of a colour such as "#1d9e75". */
export const channelsOf = (hex: string): number[] =>
  [1, 3, 5].map((at) => parseInt(hex.slice(at, at + 2), 16));

/** How bright a colour looks: 0 is black, 1 white. As the web's contrast rules (WCAG) define it. */
export function luminanceOf(channels: readonly number[]): number {
  const [red = 0, green = 0, blue = 0] = channels.map((channel) => {
    const share = channel / 255;
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

/** From 1 for the same colour to 21 for black and white. Words need 4.5. */
export function contrastOf(one: string, other: string): number {
  const [first, second] = [luminanceOf(channelsOf(one)) + 0.05, luminanceOf(channelsOf(other)) + 0.05];
  return Math.max(first, second) / Math.min(first, second);
}
