import { StyleSheet, View } from 'react-native';
import { Spacing } from '@/app/ui/theme';
import { useHasOperators } from '@/app/useHasOperators';
import { t } from '@/i18n/messages';
import { DefaultCrewRow } from '../../rows/DefaultCrewRow';
import { useCrewCandidates } from '../../rows/useCrewCandidates';
import { ManageTeamRow } from '../../ManageTeamRow';
import { SettingsGroup } from '@/app/ui/SettingsGroup';
import { SettingsNote } from '../../ui/SettingsNote';
import { useSettingsStore } from '../useSettingsStore';

export function TeamView() {
  const hasCrew = useHasOperators();
  const { store, settings } = useSettingsStore();
  const candidates = useCrewCandidates();
  return (
    <View style={styles.view}>
      <SettingsNote>{t(hasCrew ? 'settings.teamActiveDesc' : 'settings.teamSetupDesc')}</SettingsNote>
      <SettingsGroup>
        <ManageTeamRow />
        {settings.row && candidates.length ? (
          <DefaultCrewRow candidates={candidates} profile={settings.profile} setProfile={store.editProfile} />
        ) : null}
      </SettingsGroup>
    </View>
  );
}

const styles = StyleSheet.create({ view: { gap: Spacing.sm } });
