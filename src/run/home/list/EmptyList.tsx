import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Icon, type IconName } from '@/app/ui/Icon';
import { LoadFailed } from '@/app/ui/LoadFailed';
import { Loading } from '@/app/ui/Loading';
import { boldText, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { t, type TextKey } from '@/i18n/messages';
import type { EmptyCase } from './emptyCase';

interface Props {
  emptyCase: EmptyCase;
  onRetry: () => void;
  onCloseDay: () => void;
  onAddClient: () => void;
}

export function EmptyList({ emptyCase, onRetry, onCloseDay, onAddClient }: Props) {
  const { success } = useTheme();
  switch (emptyCase) {
    case 'allDone':
      return (
        <Notice
          icon="checkmark-circle"
          color={success}
          titleKey="home.allRunsComplete"
          textKey="home.greatWork"
        >
          <Button label={t('home.closeDay')} icon="stats-chart" onPress={onCloseDay} />
        </Notice>
      );
    case 'guided':
      return null;
    case 'noClients':
      return (
        <Notice icon="people-outline" titleKey="home.addFirstClient" textKey="home.addFirstClientSub">
          <Button label={t('home.addClient')} icon="person-add" onPress={onAddClient} />
        </Notice>
      );
    case 'noJobs':
      return <Notice icon="calendar-outline" titleKey="home.noJobs" textKey="home.noJobsSub" />;
    case 'noBusiness':
      return <Notice icon="add-circle-outline" titleKey="home.tapPlusFirst" textKey="home.tapPlusFirstSub" />;
    case 'unknown':
      return <LoadFailed message={t('calendar.loadDayFailed')} onRetry={onRetry} />;
    case 'loading':
      return <Loading />;
    case 'nothingCompleted':
      return (
        <Notice
          icon="checkmark-circle-outline"
          titleKey="home.nothingCompleted"
          textKey="home.nothingCompletedSub"
        />
      );
    case 'nothingSkipped':
      return (
        <Notice icon="arrow-undo-outline" titleKey="home.nothingSkipped" textKey="home.nothingSkippedSub" />
      );
  }
}

interface NoticeProps {
  icon: IconName;
  color?: string;
  titleKey: TextKey;
  textKey: TextKey;
  children?: ReactNode;
}

function Notice({ icon, color, titleKey, textKey, children }: NoticeProps) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={styles.notice}>
      <Icon name={icon} size={48} color={color ?? styles.text.color} />
      <Text role="heading" style={styles.title}>
        {t(titleKey)}
      </Text>
      <Text style={styles.text}>{t(textKey)}</Text>
      {children}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    notice: { alignItems: 'center', gap: Spacing.sm, paddingHorizontal: Spacing.xl, paddingTop: Spacing.lg },
    title: { ...boldText(20), textAlign: 'center', color: colors.textPrimary },
    text: {
      marginBottom: Spacing.sm,
      fontSize: 16,
      lineHeight: 22,
      textAlign: 'center',
      color: colors.textSecondary,
    },
  });
