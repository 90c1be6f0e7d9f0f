import { Icon } from './Icon';
import { useTheme } from './theme';

const MARKS = {
  radio: { on: 'radio-button-on', off: 'radio-button-off' },
  checkbox: { on: 'checkbox', off: 'square-outline' },
} as const;

interface Props {
  /** The role of the row around it. */
  role: keyof typeof MARKS;
  isOn: boolean;
  size?: number;
}

export function ChoiceMark({ role, isOn, size = 24 }: Props) {
  const { primary, textSecondary } = useTheme();
  return <Icon name={MARKS[role][isOn ? 'on' : 'off']} size={size} color={isOn ? primary : textSecondary} />;
}
