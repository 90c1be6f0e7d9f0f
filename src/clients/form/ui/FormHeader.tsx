import { useContext } from 'react';
import { ActivityIndicator, Pressable, StyleSheet, Text, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { boldText, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';

interface Props {
  title: string;
  saving: boolean;
  /** If not, Save is dimmed. It can still be pressed, and then tells why. */
  canSave: boolean;
  onCancel: () => void;
  onSave: () => void;
}

export function FormHeader({ title, saving, canSave, onCancel, onSave }: Props) {
  const styles = useThemedStyles(makeStyles);
  const topInset = useContext(SafeAreaInsetsContext)?.top ?? 0;
  return (
    <View style={[styles.header, { paddingTop: topInset + Spacing.sm }]}>
      <Pressable role="button" onPress={() => onCancel()} style={styles.corner}>
        <Text style={styles.cancel}>{t('common.cancel')}</Text>
      </Pressable>
      <Text role="heading" numberOfLines={1} style={styles.title}>
        {title}
      </Text>
      <Pressable
        role="button"
        aria-label={t('common.save')}
        aria-busy={saving}
        disabled={saving}
        onPress={() => onSave()}
        style={[styles.corner, styles.end]}
      >
        {saving ? (
          <ActivityIndicator color={styles.save.color} />
        ) : (
          <Text style={[styles.save, !canSave && styles.dimmed]}>{t('common.save')}</Text>
        )}
      </Pressable>
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    header: {
      flexDirection: 'row',
      alignItems: 'center',
      paddingBottom: Spacing.xs,
      borderBottomWidth: 1,
      borderBottomColor: colors.border,
    },
    corner: { minWidth: 100, minHeight: 48, justifyContent: 'center', paddingHorizontal: Spacing.md },
    end: { alignItems: 'flex-end' },
    title: { flex: 1, ...boldText(20), textAlign: 'center', color: colors.textPrimary },
    cancel: { ...boldText(17), color: colors.textSecondary },
    save: { ...boldText(18), color: colors.primary },
    dimmed: { opacity: 0.5 },
  });
