import { StyleSheet, View } from 'react-native';
import { AppHeader } from '@/app/header/AppHeader';
import type { ScreenProps } from '@/app/navigation/routes';
import { type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { NotifyClientsWizard } from './NotifyClientsWizard';

export function BulkEmailScreen({ navigation }: ScreenProps<'BulkEmail'>) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={styles.screen}>
      <AppHeader title={t('phase6.title')} showBack />
      <NotifyClientsWizard visible clientsMode onClose={navigation.goBack} />
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({ screen: { flex: 1, backgroundColor: colors.bgCanvas } });
