import type { Contract } from '../contractRow';

interface Props {
  visible: boolean;
  contract: Contract | null;
  onClose: () => void;
}

/** A contract that has left its draft: its state, the evidence of its signature, and the text as the client reads it. */
export const ContractViewerModal = (_props: Props) => null;
