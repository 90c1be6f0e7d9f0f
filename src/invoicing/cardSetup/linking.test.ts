/*
 * Checks by table that linking depends on the country, whatever its case or outer spaces, except
 * once onboarded on the US platform.
 */
import { expect, test } from 'vitest';
import { canLinkExistingStripe } from './linking';

test.each([
  [' gb ', null, false, true],
  ['US', 'au', false, false],
  ['AU', 'us', false, true],
  ['AU', 'us', true, false],
  [null, null, false, false],
])(
  'in %j, on platform %s and onboarded %s, linking is offered: %s',
  (country, platform, onboarded, isOffered) => {
    expect(canLinkExistingStripe(country, platform, onboarded)).toBe(isOffered);
  },
);
