import { useContext } from 'react';
import { StyleSheet } from 'react-native';
import { GestureHandlerRootView } from 'react-native-gesture-handler';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { LinkButton } from '@/app/ui/LinkButton';
import { Spacing, useTheme } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { AdminDayClosureScreen, type DayClosureProps } from '../admin/AdminDayClosureScreen';

interface Props {
  date: string;
  /** Closes the sheet, then navigates. */
  navigate: DayClosureProps['navigation']['navigate'];
  onBack: () => void;
}

/** The review of the day, over the whole sheet. */
export function DayClosureInSheet({ date, navigate, onBack }: Props) {
  const { bgCanvas } = useTheme();
  const paddingTop = useContext(SafeAreaInsetsContext)?.top;
  return (
    // The review has rows to swipe, and Android's modals lie outside the app's own root view.
    <GestureHandlerRootView
      testID="eod-team-details"
      style={[StyleSheet.absoluteFill, { paddingTop, backgroundColor: bgCanvas }]}
    >
      <LinkButton
        testID="eod-open-full-day"
        label={t('phase8.openFullDay')}
        icon="open-outline"
        onPress={() => navigate('AdminDayClosure', { date })}
        style={styles.link}
      />
      <AdminDayClosureScreen
        isInSheet
        key={date}
        navigation={{ goBack: onBack, navigate }}
        route={{ params: { date } }}
      />
    </GestureHandlerRootView>
  );
}

const styles = StyleSheet.create({ link: { justifyContent: 'center', paddingHorizontal: Spacing.md } });
