/** Draws nothing yet. */
export const TaxSetAsideCard = (_props: { visible: boolean }) => null;
