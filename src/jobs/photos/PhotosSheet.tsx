import type { PhotoRow } from './targets';
import type { PhotoTarget } from './types';

interface Props {
  visible: boolean;
  /** A job, or a row that stands for an invoice. */
  job?: PhotoRow | null;
  /** In place of the row's own. */
  target?: PhotoTarget | null;
  capInvoiceId?: string | null;
  context?: 'invoice' | 'job';
  cameraMode?: 'system' | 'inApp';
  onClose: () => void;
  onChanged?: () => void;
}

export function PhotosSheet(_props: Props) {
  return null;
}
