import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Icon } from '@/app/ui/Icon';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { FooterBar } from '@/app/ui/FooterBar';

interface Props {
  hasReceipt: boolean;
  onDone: () => void;
  onAddAnother: () => void;
}

export function DoneView({ hasReceipt, onDone, onAddAnother }: Props) {
  const { success } = useTheme();
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={styles.view}>
      <View style={styles.message}>
        <Icon name="checkmark-circle" size={96} color={success} />
        <Text role="heading" style={styles.title}>
          {t('expenses.expenseSaved')}
        </Text>
        <Text style={styles.tip}>
          {t(hasReceipt ? 'expenses.receiptAttachedTip' : 'expenses.keepReceiptsTip')}
        </Text>
      </View>
      <FooterBar style={styles.buttons}>
        <Button label={t('common.done')} onPress={onDone} />
        <Button variant="quiet" label={t('expenses.addAnother')} onPress={onAddAnother} />
      </FooterBar>
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    view: { flex: 1 },
    message: {
      flex: 1,
      alignItems: 'center',
      justifyContent: 'center',
      gap: Spacing.sm,
      padding: Spacing.lg,
    },
    title: { ...boldText(24), color: colors.textPrimary },
    tip: { ...textStyles(colors).quiet, textAlign: 'center' },
    buttons: { gap: Spacing.sm },
  });
