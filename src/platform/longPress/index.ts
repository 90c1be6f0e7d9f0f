import type { IgnoreRelease } from './types';

// On a phone a touch stays with the button on which it began.
export const ignoreRelease: IgnoreRelease = () => {};
