import { findCardKit } from '@/platform/cardKit';

/** Whether this build can take a card in person. */
export const paymentSheetCapable = (): boolean => findCardKit() !== null;
