import { expect, test } from 'vitest';
import { contrastOf } from './luminance';
import { dark, light } from './theme';
import { toneColors } from './tones';

const TONES = ['danger', 'warning', 'primary', 'success', 'quiet'] as const;

test.each([
  ['light', light],
  ['dark', dark],
])('the kit’s words can be read outdoors, %s', (_name, colors) => {
  const { bgCard, bgCanvas, bgSecondary, textPrimary, textSecondary, primary, white, successStrong } = colors;
  const pairs = [
    ...TONES.flatMap((tone) => {
      const { color, backgroundColor } = toneColors(colors, tone);
      return [backgroundColor, bgCard, bgCanvas, bgSecondary].map((behind) => [color, behind] as const);
    }),
    ...[textPrimary, textSecondary, primary].flatMap((color) =>
      [bgCard, bgCanvas, bgSecondary].map((behind) => [color, behind] as const),
    ),
    [white, successStrong] as const,
  ];
  expect(pairs.filter(([color, behind]) => contrastOf(color, behind) < 4.5)).toEqual([]);
});
