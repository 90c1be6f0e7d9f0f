import { memo } from 'react';
import { FlatList, Pressable, StyleSheet, Text, View } from 'react-native';
import { chosenState } from '@/app/ui/chosenState';
import { Icon } from '@/app/ui/Icon';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { AutopayMark } from '@/run/cards/cardFrame';
import type { BookingClient } from '../../types';

interface Props {
  clients: readonly BookingClient[];
  autopayIds: ReadonlySet<string>;
  chosenId?: string;
  onSelect: (client: BookingClient) => void;
}

/** Memoized, so that typing doesn't render the rows again. */
export const ClientRows = memo(function ClientRows({ clients, autopayIds, chosenId, onSelect }: Props) {
  return (
    <FlatList
      data={clients}
      keyExtractor={({ id }) => id}
      renderItem={({ item }) => (
        <ClientRow
          client={item}
          hasAutopay={autopayIds.has(item.id)}
          isChosen={item.id === chosenId}
          onSelect={onSelect}
        />
      )}
      initialNumToRender={15}
      maxToRenderPerBatch={10}
      windowSize={5}
      keyboardShouldPersistTaps="handled"
      keyboardDismissMode="on-drag"
    />
  );
});

interface RowProps extends Pick<Props, 'onSelect'> {
  client: BookingClient;
  hasAutopay: boolean;
  isChosen: boolean;
}

const ClientRow = memo(function ClientRow({ client, hasAutopay, isChosen, onSelect }: RowProps) {
  useLanguage();
  const colors = useTheme();
  const styles = useThemedStyles(makeStyles);
  const { name, address_text: address } = client;
  return (
    <Pressable
      role="button"
      aria-label={[name, hasAutopay && t('term.autopay'), address].filter(Boolean).join(', ')}
      {...chosenState(isChosen)}
      onPress={() => onSelect(client)}
      style={({ pressed }) => [styles.row, isChosen && styles.chosen, pressed && styles.pressed]}
    >
      <View style={styles.texts}>
        <View style={styles.nameLine}>
          <Text numberOfLines={1} style={styles.name}>
            {name}
          </Text>
          {hasAutopay ? <AutopayMark /> : null}
        </View>
        {address ? (
          <Text numberOfLines={1} style={styles.address}>
            {address}
          </Text>
        ) : null}
      </View>
      {isChosen ? <Icon name="checkmark" size={24} color={colors.primary} /> : null}
    </Pressable>
  );
});

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: {
      minHeight: 64,
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.sm,
      paddingHorizontal: Spacing.md,
      paddingVertical: Spacing.sm,
      borderBottomWidth: 1,
      borderBottomColor: colors.bgSecondary,
    },
    chosen: { backgroundColor: colors.infoBg },
    pressed: { backgroundColor: colors.bgSecondary },
    texts: { flex: 1, gap: 2 },
    nameLine: { flexDirection: 'row', alignItems: 'center' },
    name: { flexShrink: 1, ...boldText(18), color: colors.textPrimary },
    address: textStyles(colors).hint,
  });
