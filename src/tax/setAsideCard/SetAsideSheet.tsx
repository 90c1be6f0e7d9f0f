import { useState } from 'react';
import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';
import { InlineError } from '@/app/ui/InlineError';
import { KeyboardSafeScrollView } from '@/app/ui/KeyboardSafeScrollView';
import { RetryRow } from '@/app/ui/RetryRow';
import { SwitchRow } from '@/app/ui/SwitchRow';
import { useTextStyles } from '@/app/ui/textStyles';
import { Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useBusy } from '@/app/ui/useOneAtATime';
import { t } from '@/i18n/messages';
import { FiguresBlock } from './FiguresBlock';
import { Guidance } from './Guidance';
import { NextDue } from './NextDue';
import { PercentCard } from './PercentCard';
import type { useTaxSetAside } from './useTaxSetAside';

type Props = ReturnType<typeof useTaxSetAside>;

export function SetAsideSheet({ state, reload, loadFigures, setPct, setReminders }: Props) {
  const texts = useTextStyles();
  const styles = useThemedStyles(makeStyles);
  const { status, cfg, windows, period, yearToDate, figuresLoading, figuresError } = state;
  const isWaiting = figuresLoading || (!yearToDate && !figuresError);
  return (
    <KeyboardSafeScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={styles.body}>
      <Text style={styles.notice}>{t('setAside.disclaimer')}</Text>
      {cfg ? <PercentCard state={state} setPct={setPct} /> : null}
      {status === 'error' ? (
        <RetryRow action="" message={t('setAside.loadFailed')} onRetry={() => void reload()} />
      ) : isWaiting ? (
        <ActivityIndicator aria-label={t('common.loading')} />
      ) : null}
      {figuresError && !figuresLoading ? (
        <RetryRow message={t('setAside.figuresFailed')} onRetry={() => void loadFigures()} />
      ) : null}
      {figuresLoading ? null : (
        <>
          <FiguresBlock
            title={t('setAside.thisPeriod')}
            figures={period}
            state={state}
            onRetry={loadFigures}
          />
          {windows && !windows.sameWindow ? (
            <FiguresBlock
              title={t('setAside.yearToDate')}
              figures={yearToDate}
              state={state}
              onRetry={loadFigures}
            />
          ) : null}
        </>
      )}
      {cfg ? (
        <>
          <NextDue cfg={cfg} due={windows?.due} recentPast={state.recentPast} />
          <Reminders isOn={state.remindersOn} setReminders={setReminders} />
          <Guidance cfg={cfg} />
          <Text style={texts.hint}>{t('setAside.disclaimer')}</Text>
        </>
      ) : null}
    </KeyboardSafeScrollView>
  );
}

const REFUSALS = {
  denied: 'setAside.remindersDenied',
  unavailable: 'setAside.remindersUnavailable',
} as const;

function Reminders({ isOn, setReminders }: Pick<Props, 'setReminders'> & { isOn: boolean }) {
  const [isBusy, whileBusy] = useBusy();
  const [message, setMessage] = useState('');
  const toggle = (enabled: boolean) =>
    whileBusy(async () => {
      setMessage('');
      const answer = await setReminders(enabled);
      if (enabled && (answer === 'denied' || answer === 'unavailable')) setMessage(t(REFUSALS[answer]));
    });
  return (
    <View>
      <SwitchRow
        title={t('setAside.remindersTitle')}
        hint={t('setAside.remindersHelp')}
        value={isOn}
        busy={isBusy}
        onChange={toggle}
      />
      <InlineError message={message} />
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    body: { gap: Spacing.md, padding: Spacing.md },
    notice: {
      padding: Spacing.md,
      borderRadius: Radius.md,
      fontSize: 14,
      lineHeight: 19,
      color: colors.textPrimary,
      backgroundColor: colors.infoBg,
    },
  });
