import { IconButton } from './IconButton';

interface Props {
  label: string;
  size?: number;
  onPress: () => void;
}

export const CloseButton = ({ size = 26, ...props }: Props) => (
  <IconButton icon="close" size={size} {...props} />
);
