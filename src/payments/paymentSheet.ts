/** Whether this build can take a card in person: none carries the card processor's sheet yet. */
export const paymentSheetCapable = (): boolean => false;
