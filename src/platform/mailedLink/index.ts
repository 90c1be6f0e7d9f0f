import type { TakeMailedLink } from './types';

/** On a phone, such links open in its browser. */
export const takeMailedLink: TakeMailedLink = () => null;
