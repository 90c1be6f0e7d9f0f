import type { IconName } from '@/app/ui/Icon';

interface Props {
  title: string;
  detail: string;
  /** With its currency. */
  amount: string;
  selected: boolean;
  /** What a tap does, in words. */
  actionLabel: string;
  showActionWhenSelected?: boolean;
  icon?: IconName;
  onPress: () => void;
}

export const SelectableWorkCard = (_props: Props) => null;
