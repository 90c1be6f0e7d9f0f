import { type StyleProp, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import { Icon, type IconName } from '@/app/ui/Icon';
import { boldText, type ThemePalette, useTheme } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import type { WorkItem } from './workItem';

interface Mark {
  icon: IconName;
  /** For screen readers alone. */
  label: string;
  color?: string;
}

/** The most important mark comes first. */
export function marksOf(flags: WorkItem['flags'], colors: ThemePalette): Mark[] {
  const marks: Mark[] = [];
  const add = (icon: IconName, label: string, color?: string) => marks.push({ icon, label, color });
  if (flags.autopay) add('checkmark-circle', t('jobCard.autopayActive'), colors.stripe);
  if (flags.pinned) add('time-outline', t('phase2.pinned'));
  if (flags.unassigned) add('alert-circle-outline', t('jobCard.unassigned'), colors.warningText);
  else if (flags.assignedName)
    add('person-circle-outline', t('phase2.assignedTo', { name: flags.assignedName }));
  if (flags.hasPhotos) add('images-outline', t('phase2.photosMark'));
  if (flags.hasNotes) add('document-text-outline', t('phase2.notes'));
  if (flags.helperName) add('people-outline', flags.helperName);
  return marks;
}

interface Props {
  marks: Mark[];
  /** A "+" stands for the rest. */
  atMost?: number;
  style?: StyleProp<ViewStyle>;
}

export function Marks({ marks, atMost = marks.length, style }: Props) {
  const { textSecondary } = useTheme();
  if (!marks.length) return null;
  return (
    <View style={[styles.row, style]}>
      {marks.slice(0, atMost).map(({ icon, label, color = textSecondary }) => (
        <View key={icon} accessible role="img" aria-label={label}>
          <Icon name={icon} size={16} color={color} />
        </View>
      ))}
      {marks.length > atMost ? <Text style={[styles.more, { color: textSecondary }]}>+</Text> : null}
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: 5 },
  more: boldText(14),
});
