import {
  ActivityIndicator,
  type StyleProp,
  StyleSheet,
  Text,
  type TextStyle,
  View,
  type ViewStyle,
} from 'react-native';
import { Button } from '@/app/ui/Button';
import { textStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { useEmailSender } from './useEmailSender';

interface Props {
  rowStyle?: StyleProp<ViewStyle>;
  /** For the title. */
  textStyle?: StyleProp<TextStyle>;
}

/** Shows the owner from which address e-mails to clients are sent, and lets them connect their own mailbox. */
export function EmailSenderRow({ rowStyle, textStyle }: Props) {
  const styles = useThemedStyles(makeStyles);
  const { row, isBusy, ...sender } = useEmailSender();
  if (!row) return null;
  return (
    <View style={[rowStyle, styles.row]}>
      <View style={styles.texts}>
        <Text style={textStyle}>{row.title}</Text>
        <Text style={[styles.line, row.isWarning && styles.warning]}>{row.line}</Text>
      </View>
      {isBusy ? (
        <ActivityIndicator aria-label={t('common.loading')} color={styles.line.color} />
      ) : (
        <View style={styles.actions}>
          {row.actions.map(({ does, kind, label }) => (
            <Button
              key={label}
              label={t(label)}
              variant={does === 'connect' ? 'main' : 'quiet'}
              onPress={() => void sender[does](kind)}
            />
          ))}
        </View>
      )}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    // The buttons go below the texts where these would get too narrow, as on small phones in large text.
    row: { flexWrap: 'wrap' },
    texts: { flex: 1, minWidth: 170, gap: Spacing.xs },
    line: textStyles(colors).hint,
    warning: { color: colors.warningText },
    actions: { gap: Spacing.sm },
  });
