import { StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing, useTheme } from '@/app/ui/theme';
import { t, tPlural } from '@/i18n/messages';
import type { EmailBounces } from '../figures';

export function BounceWarning({ count, lastDate }: EmailBounces) {
  const { danger, warningText } = useTheme();
  const texts = useTextStyles();
  const looksDead = count > 1;
  const color = looksDead ? danger : warningText;
  return (
    <View style={styles.row}>
      <Icon name={looksDead ? 'alert-circle' : 'warning'} size={18} color={color} />
      <Text style={[texts.hint, styles.text, { color }]}>
        {tPlural('client.emailBounceWarning', count)}
        {lastDate ? ` ${t('client.emailLastDate', { date: lastDate })}` : ''}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({ row: { flexDirection: 'row', gap: Spacing.sm }, text: { flex: 1 } });
