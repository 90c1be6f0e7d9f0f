import { Pressable, StyleSheet, Text, View } from 'react-native';
import { textStyles } from '@/app/ui/textStyles';
import { type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import type { ThreadRow } from '../../support/types';
import { Bubble, StressedText } from './Bubble';

interface Props {
  row: ThreadRow;
  isLast: boolean;
  onRetry: (clientMsgId: string) => void;
}

export function SupportRow({ row, isLast, onRetry }: Props) {
  const styles = useThemedStyles(makeStyles);
  if (row.kind === 'pending') {
    const { client_msg_id, body, state } = row.item;
    const hasFailed = state === 'failed';
    const content = (
      <>
        <Bubble isOwn isFaded={hasFailed}>
          {body}
        </Bubble>
        <Text style={[styles.state, hasFailed && styles.failed]}>
          {t(hasFailed ? 'support.failed' : 'support.sending')}
        </Text>
      </>
    );
    if (!hasFailed) return <View style={styles.row}>{content}</View>;
    return (
      <Pressable role="button" onPress={() => onRetry(client_msg_id)} style={styles.row}>
        {content}
      </Pressable>
    );
  }

  const { sender, body } = row.message;
  if (sender === 'system') return <Text style={styles.note}>{body}</Text>;
  if (sender === 'user') {
    return (
      <View style={styles.row}>
        <Bubble isOwn>{body}</Bubble>
        {isLast ? <Text style={styles.state}>{t('support.sent')}</Text> : null}
      </View>
    );
  }
  return (
    <View style={styles.row}>
      <Text style={styles.sender}>{t('support.labelSupport')}</Text>
      <Bubble>
        <StressedText text={body} />
      </Bubble>
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: { gap: 2 },
    sender: textStyles(colors).hint,
    state: { ...textStyles(colors).hint, textAlign: 'right' },
    failed: { fontWeight: '700', color: colors.danger },
    note: { ...textStyles(colors).hint, textAlign: 'center' },
  });
