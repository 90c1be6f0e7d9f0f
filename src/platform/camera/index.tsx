import { Camera, CameraView as ExpoCameraView } from 'expo-camera';
import { useImperativeHandle, useRef } from 'react';
import type { CameraPermission, CameraView as View } from './types';

// The package works in browsers too.

export const cameraPermission: CameraPermission = {
  read: Camera.getCameraPermissionsAsync,
  ask: Camera.requestCameraPermissionsAsync,
};

export const CameraView: View = ({ ref, onReady, ...props }) => {
  const camera = useRef<ExpoCameraView>(null);
  useImperativeHandle(
    ref,
    () => ({
      pictureSizes: async () => (await camera.current?.getAvailablePictureSizesAsync()) ?? [],
      // A browser takes PNG unless told otherwise.
      take: async (quality) => camera.current?.takePictureAsync({ quality, imageType: 'jpg' }),
    }),
    [], // the handle never changes
  );
  return <ExpoCameraView {...props} ref={camera} onCameraReady={onReady} />;
};
