import type { ComponentProps } from 'react';
import { t } from '@/i18n/messages';
import { ModalLayer } from '@/platform/layers';
import { CameraCapture } from '../CameraCapture';

interface Props extends ComponentProps<typeof CameraCapture> {
  visible: boolean;
}

/** The app's camera over the whole screen. It closes before a picture is handed on. */
export const CameraLayer = ({ visible, onCapture, ...props }: Props) => (
  <ModalLayer
    visible={visible}
    animationType="slide"
    aria-label={t('jobCard.camera')}
    onRequestClose={props.onClose}
  >
    <CameraCapture
      {...props}
      onCapture={(uri) => {
        props.onClose();
        onCapture(uri);
      }}
    />
  </ModalLayer>
);
