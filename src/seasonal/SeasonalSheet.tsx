import type { AutoPayState, SeasonalAgreement } from './types';

interface Props {
  visible: boolean;
  agreement: SeasonalAgreement | null;
  autoPay?: AutoPayState;
  onClose: () => void;
  onChanged: () => void;
  onBookFirstVisit: (agreement: SeasonalAgreement) => void;
  onPauseAutoPay: () => void;
}

/** A seasonal agreement with its bills and actions. Draws nothing for now: no agreements are loaded yet. */
export const SeasonalSheet = (_props: Props) => null;
