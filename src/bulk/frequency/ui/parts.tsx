import type { ReactNode } from 'react';
import { Pressable, ScrollView, Text, View, type StyleProp, type ViewStyle } from 'react-native';
import { ChoiceMark } from '@/app/ui/ChoiceMark';
import { Icon } from '@/app/ui/Icon';
import { useTheme } from '@/app/ui/theme';
import { useSheetStyles } from './styles';

type Fold = 'moreTargets' | 'allDays' | 'jobs' | 'notChanging';

/** Which sections are unfolded. They stay so in the next step and the next opening. */
export interface Folds {
  isOpen: (fold: Fold) => boolean;
  toggle: (fold: Fold) => void;
}

export const Page = ({ children }: { children: ReactNode }) => (
  <ScrollView contentContainerStyle={useSheetStyles().page}>{children}</ScrollView>
);

export function Bullets({ lines }: { lines: string[] }) {
  const styles = useSheetStyles();
  return lines.map((line, place) => <Text key={place} style={styles.body}>{`• ${line}`}</Text>);
}

interface ExpanderProps {
  label: string;
  /** Replaces `label` while the section is open. */
  openLabel?: string;
  fold: Fold;
  folds: Folds;
  children: ReactNode;
}

export function Expander({ label, openLabel = label, fold, folds, children }: ExpanderProps) {
  const { primary } = useTheme();
  const styles = useSheetStyles();
  const isOpen = folds.isOpen(fold);
  return (
    <View style={styles.group}>
      <Pressable role="button" aria-expanded={isOpen} onPress={() => folds.toggle(fold)} style={styles.row}>
        <Text style={[styles.label, { color: primary }]}>{isOpen ? openLabel : label}</Text>
        <Icon name={isOpen ? 'chevron-up' : 'chevron-down'} size={18} color={primary} />
      </Pressable>
      {isOpen ? children : null}
    </View>
  );
}

interface ChoiceProps {
  role: 'radio' | 'checkbox';
  title: string;
  checked: boolean;
  disabled?: boolean;
  onPress: () => void;
  style?: StyleProp<ViewStyle>;
  children?: ReactNode;
}

export function ChoiceRow({ role, title, checked, disabled, onPress, style, children }: ChoiceProps) {
  const styles = useSheetStyles();
  return (
    <Pressable
      role={role}
      aria-checked={checked}
      disabled={disabled}
      onPress={onPress}
      style={[styles.row, style, disabled && styles.dimmed]}
    >
      <ChoiceMark role={role} isOn={checked} size={26} />
      <View style={styles.fill}>
        <Text style={styles.label}>{title}</Text>
        {children}
      </View>
    </Pressable>
  );
}
