interface Props {
  visible: boolean;
  onClose: () => void;
}

export const AlertsSheet = (_props: Props) => null;
