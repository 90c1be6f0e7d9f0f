interface Props {
  onDismiss: () => void;
  onDone: () => void;
  onOpenMileage: () => void;
}

/** The offer to record drives isn't drawn yet. */
export const MileageOfferCard = (_props: Props) => null;
