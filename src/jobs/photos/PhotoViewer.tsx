import type { JobPhoto } from './types';

interface Props {
  visible: boolean;
  photos: JobPhoto[];
  initialIndex?: number;
  onClose: () => void;
  /** After it was deleted: the caller takes it off its list. */
  onDelete?: (photo: JobPhoto) => void;
  canDelete?: boolean;
  /** After the change was saved: the caller notes it in its list. */
  onToggleShare?: (photo: JobPhoto, shared: boolean) => void;
}

export function PhotoViewer(_props: Props) {
  return null;
}
