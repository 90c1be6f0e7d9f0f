import Ionicons from '@expo/vector-icons/Ionicons';
import type { ComponentProps } from 'react';
import { View } from 'react-native';

export type IconName = ComponentProps<typeof Ionicons>['name'];

interface Props {
  name: IconName;
  size?: number;
  color: string;
}

/** A drawing alone: what it means stands in the label of its button, or beside it. */
export const Icon = (props: Props) => (
  <View aria-hidden>
    <Ionicons {...props} allowFontScaling={false} />
  </View>
);
