import { StyleSheet, Text, View } from 'react-native';
import { CloseButton } from '@/app/ui/CloseButton';
import { Icon, type IconName } from '@/app/ui/Icon';
import { Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import type { ImportSource } from '../limits';
import type { SourceFormat } from '../../../../supabase/functions/import-clients/wire';

const ICONS: Record<SourceFormat, IconName> = {
  image: 'image-outline',
  pdf: 'document-outline',
  csv: 'reader-outline',
  text: 'reader-outline',
};

export function SourceChip({ source, onRemove }: { source: ImportSource; onRemove: () => void }) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={styles.chip}>
      <Icon name={ICONS[source.format]} size={20} color={styles.label.color} />
      <Text numberOfLines={1} style={styles.label}>
        {source.label}
      </Text>
      <CloseButton
        label={t('clients.importRemoveSource', { name: source.label })}
        size={20}
        onPress={onRemove}
      />
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    chip: {
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.sm,
      paddingLeft: 12,
      borderRadius: Radius.md,
      backgroundColor: colors.infoBg,
    },
    label: { flex: 1, fontSize: 15, color: colors.textPrimary },
  });
