import Ionicons from '@expo/vector-icons/Ionicons';
import type { ComponentProps } from 'react';
import { View } from 'react-native';

export type IconName = ComponentProps<typeof Ionicons>['name'];

interface Props {
  name: IconName;
  size?: number;
  color: string;
}

/** Hidden from screen readers: the button's label, or the text beside it, says what it means. */
export const Icon = (props: Props) => (
  <View aria-hidden>
    <Ionicons {...props} allowFontScaling={false} />
  </View>
);
