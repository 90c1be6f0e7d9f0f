interface Props {
  /** Gets where the picture lies. The caller closes the camera. */
  onCapture: (uri: string) => void;
  onClose: () => void;
  /** Offers the gallery too. */
  onPickGallery?: () => void;
}

export function CameraCapture(_props: Props) {
  return null;
}
