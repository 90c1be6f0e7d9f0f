/*
 * Shows a card that counts the setup steps still to do and opens the checklist when pressed. The
 * settings store supplies the stored row and the number of clients, `useSetupChecklist` turns them
 * into items, and the card is absent when no item is left.
 */
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { openScreen } from '@/app/navigation/ref';
import { Icon } from '@/app/ui/Icon';
import { textStyles } from '@/app/ui/textStyles';
import { Radius, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { toneColors } from '@/app/ui/tones';
import { t } from '@/i18n/messages';
import { useSetupChecklist } from '@/app/firstRun/checklist';
import { useSettingsStore } from './useSettingsStore';

export function SetupStepsCard() {
  const { row, clientCount } = useSettingsStore().settings;
  const { items, hasUrgent } = useSetupChecklist(row, clientCount);
  const styles = useThemedStyles(makeStyles);
  // One tone colours the background, icon, title and "continue" text, so urgency shows everywhere
  // at once. The steps line keeps the primary text colour.
  const { color, backgroundColor } = toneColors(useTheme(), hasUrgent ? 'danger' : 'warning');
  // This return has to stay below the hooks: React needs the same hooks in the same order on each
  // render, also when the list of items becomes empty.
  if (!items.length) return null;
  return (
    <Pressable
      role="button"
      onPress={() => openScreen('SetupChecklist')}
      style={({ pressed }) => [styles.card, { backgroundColor }, pressed && styles.pressed]}
    >
      <Icon name={hasUrgent ? 'alert-circle' : 'information-circle'} size={24} color={color} />
      <View style={styles.words}>
        <Text style={[styles.title, { color }]}>{t('phase9.getStarted')}</Text>
        <Text style={styles.steps}>
          {items.length === 1
            ? t('phase9.oneStepRemaining')
            : t('phase9.stepsRemaining', { count: items.length })}
        </Text>
      </View>
      <Text style={[styles.title, { color }]}>{t('common.continue')}</Text>
    </Pressable>
  );
}

/**
 * `minHeight` instead of a fixed height lets the card grow when its text wraps or is enlarged.
 */
const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {
      minHeight: 56,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 12,
      paddingHorizontal: 14,
      paddingVertical: 10,
      borderRadius: Radius.md,
    },
    pressed: { opacity: 0.6 },
    words: { flex: 1 },
    title: textStyles(colors).label,
    steps: { ...textStyles(colors).hint, color: colors.textPrimary },
  });
