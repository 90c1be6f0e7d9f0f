import { Text } from 'react-native';
import type { IconName } from '../ui/Icon';

interface Props {
  title?: string;
  rightIcon?: IconName;
  onRightPress?: () => void;
  showBack?: boolean;
  onBack?: () => void;
}

export const AppHeader = ({ title }: Props) => <Text role="heading">{title}</Text>;
