import type { ReactNode, Ref } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';
import type { Permission } from '../pictures/types';

export interface Picture {
  /** An address that `files` accepts. */
  uri: string;
  /** In pixels; 0 when unknown. */
  width: number;
  height: number;
}

export interface CameraHandle {
  /** Such as "1920x1080". */
  pictureSizes(): Promise<string[]>;
  /** As JPEG, of a quality from 0 to 1. */
  take(quality: number): Promise<Picture | undefined>;
}

interface Props {
  ref?: Ref<CameraHandle>;
  facing: 'back' | 'front';
  /** One of `pictureSizes`. By default, the camera chooses. */
  pictureSize?: string;
  /** Pictures can be taken now. */
  onReady: () => void;
  style?: StyleProp<ViewStyle>;
}

export type CameraView = (props: Props) => ReactNode;

export interface CameraPermission {
  read(): Promise<Permission>;
  ask(): Promise<Permission>;
}
