import type { ReactNode } from 'react';
import { ActivityIndicator, ScrollView, StyleSheet, Text } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Icon } from '@/app/ui/Icon';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { ReviewPage } from './ReviewPage';

interface Props {
  title: string;
  /** Null while the user still has something to do. */
  heading: string | null;
  lines: string[];
  notice?: string | null;
  /** What the user still has to do */
  children: ReactNode;
  /** The user can't leave yet. */
  isBusy?: boolean;
  onHeadHome: () => void;
  onClose: () => void;
}

/** Tells what is being charged and invoiced, once the review is done. */
export function BatchView(props: Props) {
  const { title, heading, lines, notice, isBusy = false, onHeadHome, onClose } = props;
  const styles = useThemedStyles(makeStyles);
  const buttons = (
    <>
      <Button icon="home-outline" label={t('dayClosure.headHome')} disabled={isBusy} onPress={onHeadHome} />
      {isBusy ? null : <Button variant="quiet" label={t('common.close')} onPress={onClose} />}
    </>
  );
  return (
    <ReviewPage
      title={title}
      leave={isBusy ? undefined : { icon: 'close', label: t('common.close'), onPress: onClose }}
      banners={[notice]}
      footer={buttons}
    >
      <ScrollView contentContainerStyle={styles.body}>
        {isBusy ? (
          <ActivityIndicator aria-label={t('common.loading')} size="large" color={styles.line.color} />
        ) : heading ? (
          <Icon name="checkmark-circle" size={72} color={styles.done.color} />
        ) : null}
        {heading ? (
          <Text role="status" style={styles.heading}>
            {heading}
          </Text>
        ) : null}
        {lines.map((line) => (
          <Text key={line} style={styles.line}>
            {line}
          </Text>
        ))}
        {props.children}
      </ScrollView>
    </ReviewPage>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    body: {
      flexGrow: 1,
      alignItems: 'center',
      justifyContent: 'center',
      gap: Spacing.md,
      padding: Spacing.lg,
    },
    done: { color: colors.successText },
    heading: { ...boldText(24), textAlign: 'center', color: colors.textPrimary },
    line: { ...textStyles(colors).quiet, textAlign: 'center' },
  });
