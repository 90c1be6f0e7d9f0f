/** The logo's white shape, in a square of 32 units. `npm run icons` draws the phones' icons with it too. */
export const LOGO_MARK = 'M6 8h20v4.5H6z M13.5 12.5h5c0 6-.5 10-4 14.5-1.500-4.500-1.500-9-1-14.500z';

/** The radius of the green square's corners. */
export const LOGO_CORNER = 9;
