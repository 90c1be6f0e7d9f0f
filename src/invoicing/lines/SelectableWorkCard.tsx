import { Pressable, StyleSheet, Text, View } from 'react-native';
import { chosenState } from '@/app/ui/chosenState';
import { Icon, type IconName } from '@/app/ui/Icon';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';

interface Props {
  title: string;
  detail: string;
  /** With its currency. */
  amount: string;
  selected: boolean;
  actionLabel: string;
  showActionWhenSelected?: boolean;
  icon?: IconName;
  onPress: () => void;
}

/** Offers an existing visit or quote, whose work can be used. */
export function SelectableWorkCard(props: Props) {
  const { title, detail, amount, selected, actionLabel, showActionWhenSelected, onPress } = props;
  const styles = useThemedStyles(makeStyles);
  const text = selected && styles.selectedText;
  const faint = selected && styles.selectedFaint;
  return (
    <Pressable
      role="button"
      aria-label={[title, detail, amount, actionLabel].join('. ')}
      {...chosenState(selected)}
      onPress={onPress}
      style={({ pressed }) => [styles.card, selected && styles.selected, pressed && styles.pressed]}
    >
      <View style={styles.badge}>
        <Icon name={props.icon ?? 'document-text-outline'} size={20} color={styles.title.color} />
      </View>
      <View style={styles.texts}>
        <Text style={[styles.title, text]}>{title}</Text>
        <Text numberOfLines={1} style={[styles.detail, faint]}>
          {detail}
        </Text>
      </View>
      <View style={styles.end}>
        <Text style={[styles.title, text]}>{amount}</Text>
        {selected && !showActionWhenSelected ? (
          <Icon name="checkmark-circle" size={17} color={styles.selectedText.color} />
        ) : (
          <Text style={[styles.action, faint]}>{`${selected ? '✓ ' : ''}${actionLabel}`}</Text>
        )}
      </View>
    </Pressable>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {
      minHeight: 64,
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.md,
      padding: Spacing.md,
      borderWidth: 1,
      borderColor: colors.border,
      borderRadius: Radius.md,
      backgroundColor: colors.bgCard,
    },
    selected: { borderColor: colors.textPrimary, backgroundColor: colors.textPrimary },
    pressed: { opacity: 0.5 },
    badge: {
      width: 36,
      height: 36,
      alignItems: 'center',
      justifyContent: 'center',
      borderRadius: Radius.sm,
      backgroundColor: colors.bgSecondary,
    },
    texts: { flex: 1, gap: 2 },
    end: { maxWidth: '45%', alignItems: 'flex-end', gap: 2 },
    title: { ...boldText(16), color: colors.textPrimary },
    detail: textStyles(colors).hint,
    action: { fontSize: 13, lineHeight: 17, textAlign: 'right', color: colors.textSecondary },
    selectedText: { color: colors.bgCard },
    selectedFaint: { color: colors.border },
  });
