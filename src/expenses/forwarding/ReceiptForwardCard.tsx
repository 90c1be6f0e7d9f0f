import { Pressable, StyleSheet, Text, View } from 'react-native';
import { EmailField } from '@/app/ui/Field';
import { Icon } from '@/app/ui/Icon';
import { IconButton } from '@/app/ui/IconButton';
import { InlineError } from '@/app/ui/InlineError';
import { textStyles } from '@/app/ui/textStyles';
import { Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { useForwarding } from './useForwarding';

/** The address to which the business mails its receipts, and who else may mail there. `country` is the business's. */
export function ReceiptForwardCard({ country }: { country: string | null }) {
  const styles = useThemedStyles(makeStyles);
  const forwarding = useForwarding(country);
  const { address, isExpanded } = forwarding;
  if (!address) return null;
  const { color } = styles.title;
  return (
    <View style={[styles.card, isExpanded && styles.expanded]}>
      <Pressable role="button" aria-expanded={isExpanded} onPress={forwarding.toggle} style={styles.row}>
        <Icon name="mail-outline" size={20} color={color} />
        <Text style={styles.title}>{t('expenses.forwardCardTitle')}</Text>
        <Icon name={isExpanded ? 'chevron-up' : 'chevron-down'} size={20} color={color} />
      </Pressable>
      {isExpanded ? (
        <>
          <Pressable
            role="button"
            onPress={() => void forwarding.copy()}
            style={[styles.row, styles.address]}
          >
            <Text numberOfLines={1} style={styles.text}>
              {address}
            </Text>
            <Icon name="copy-outline" size={18} color={color} />
          </Pressable>
          <Text style={styles.hint}>{t('expenses.forwardCardHint')}</Text>
          <Senders {...forwarding} />
          <InlineError message={forwarding.message} />
        </>
      ) : null}
    </View>
  );
}

function Senders(props: ReturnType<typeof useForwarding>) {
  const { senders, typed, isBusy, addSender, removeSender } = props;
  const styles = useThemedStyles(makeStyles);
  return (
    <>
      {senders.map((sender) => (
        <View key={sender} style={[styles.row, styles.sender]}>
          <Text numberOfLines={1} style={styles.text}>
            {sender}
          </Text>
          <IconButton
            icon="close-circle"
            color={styles.hint.color}
            label={t('clients.importRemoveSource', { name: sender })}
            disabled={isBusy}
            onPress={() => void removeSender(sender)}
          />
        </View>
      ))}
      <EmailField label={t('expenses.addSenderPlaceholder')} value={typed} onChangeText={props.type}>
        <IconButton
          icon="add-circle"
          size={28}
          label={t('common.add')}
          disabled={!typed.trim() || isBusy}
          onPress={() => void addSender()}
        />
      </EmailField>
    </>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {
      paddingHorizontal: Spacing.md,
      gap: Spacing.sm,
      borderRadius: Radius.md,
      backgroundColor: colors.infoBg,
    },
    expanded: { paddingBottom: Spacing.md },
    row: { minHeight: 48, flexDirection: 'row', alignItems: 'center', gap: Spacing.sm },
    title: { ...textStyles(colors).label, flex: 1, paddingVertical: Spacing.sm },
    address: {
      paddingHorizontal: Spacing.sm + Spacing.xs,
      borderRadius: Radius.sm,
      backgroundColor: colors.bgCard,
    },
    text: { ...textStyles(colors).body, flex: 1 },
    hint: textStyles(colors).hint,
    sender: { paddingLeft: Spacing.sm + Spacing.xs, borderRadius: Radius.sm, backgroundColor: colors.bgCard },
  });
