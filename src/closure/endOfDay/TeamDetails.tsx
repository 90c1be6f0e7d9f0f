import { useContext } from 'react';
import { StyleSheet, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { LinkButton } from '@/app/ui/LinkButton';
import { Spacing, useTheme } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { AdminDayClosureScreen, type DayClosureProps } from '../admin/AdminDayClosureScreen';

interface Props {
  date: string;
  /** Closes the sheet before it leads on. */
  navigate: DayClosureProps['navigation']['navigate'];
  onBack: () => void;
}

const NO_INSETS = { top: 0, bottom: 0, left: 0, right: 0 };

/** The owner's review of the day, over the whole sheet. */
export function TeamDetails({ date, navigate, onBack }: Props) {
  const { bgCanvas } = useTheme();
  const insets = useContext(SafeAreaInsetsContext) ?? NO_INSETS;
  return (
    <View
      testID="eod-team-details"
      style={[StyleSheet.absoluteFill, { paddingTop: insets.top, backgroundColor: bgCanvas }]}
    >
      <LinkButton
        testID="eod-open-full-day"
        label={t('phase8.openFullDay')}
        icon="open-outline"
        onPress={() => navigate('AdminDayClosure', { date })}
        style={styles.link}
      />
      {/* The link stands between the screen and the phone's status bar. */}
      <SafeAreaInsetsContext value={{ ...insets, top: 0 }}>
        <AdminDayClosureScreen
          isInSheet
          key={date}
          navigation={{ goBack: onBack, navigate }}
          route={{ params: { date } }}
        />
      </SafeAreaInsetsContext>
    </View>
  );
}

const styles = StyleSheet.create({ link: { justifyContent: 'center', paddingHorizontal: Spacing.md } });
