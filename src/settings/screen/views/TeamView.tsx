import { StyleSheet, View } from 'react-native';
import { Spacing } from '@/app/ui/theme';
import { useHasOperators } from '@/app/useHasOperators';
import { t } from '@/i18n/messages';
import { TeamRow } from '../../TeamRow';
import { SettingsGroup } from '../../ui/SettingsGroup';
import { SettingsNote } from '../../ui/SettingsNote';

export function TeamView() {
  const hasCrew = useHasOperators();
  return (
    <View style={styles.view}>
      <SettingsNote>{t(hasCrew ? 'settings.teamActiveDesc' : 'settings.teamSetupDesc')}</SettingsNote>
      <SettingsGroup>
        <TeamRow />
      </SettingsGroup>
    </View>
  );
}

const styles = StyleSheet.create({ view: { gap: Spacing.sm } });
