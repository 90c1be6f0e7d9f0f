import type { AutoPayState, SeasonalAgreement } from './types';

interface Props {
  agreement: SeasonalAgreement;
  autoPay?: AutoPayState;
  /** How the agreement's contract stands, in words. */
  contractLine?: string;
  hideClient?: boolean;
  onPress: () => void;
  onBookFirstVisit: () => void;
}

/** A seasonal agreement in a list. Draws nothing for now: no agreements are loaded yet. */
export const SeasonalCard = (_props: Props) => null;
