import type { PhotoTarget } from './types';

export interface PhotosSummary {
  /** Showing on the invoice. */
  shared: number;
  /** Of the target. */
  total: number;
  failed: boolean;
  loading: boolean;
}

interface Props {
  /** Null shows nothing. */
  target: PhotoTarget | null;
  /** The invoice that sets a limit. */
  capInvoiceId?: string | null;
  context?: 'invoice' | 'job';
  variant?: 'wizard' | 'sheet';
  cameraMode?: 'system' | 'inApp';
  onAdded?: () => void;
  onChanged?: () => void;
  onSummary?: (summary: PhotosSummary) => void;
}

export function PhotosPanel(_props: Props) {
  return null;
}
