import { useEffect, useState } from 'react';
import { FlatList, StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { TitledScreen } from '@/app/header/TitledScreen';
import type { ScreenProps } from '@/app/navigation/routes';
import { Button } from '@/app/ui/Button';
import { LoadFailed } from '@/app/ui/LoadFailed';
import { RetryRow } from '@/app/ui/RetryRow';
import { Loading } from '@/app/ui/Loading';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { toast } from '@/core/dialogs';
import { isOffice } from '@/core/identity';
import { t, tPlural } from '@/i18n/messages';
import { PullToReload } from '@/platform/pullToReload';
import { AddMemberSheet } from './ui/AddMemberSheet';
import { AssignSheet } from './ui/AssignSheet';
import { ColourSheet } from './ui/ColourSheet';
import { LoginSheet } from './ui/LoginSheet';
import { PinSheet } from './ui/PinSheet';
import { MemberRow } from './ui/MemberRow';
import { MemberSheet } from './ui/MemberSheet';
import { PasswordSheet } from './ui/PasswordSheet';
import { RateSheet } from './ui/RateSheet';
import { TeamPermissionsSheet } from './ui/TeamPermissionsSheet';
import { useAddMember } from './useAddMember';
import { useMemberActions } from './useMemberActions';
import { useSheets } from './useSheets';
import { type Team, useTeam } from './useTeam';

/** The people of the owner's business: their logins, rates, colours and clock PINs. */
export function TeamManagementScreen({ navigation }: ScreenProps<'TeamManagement'>) {
  useEffect(() => {
    if (!isOffice()) return;
    toast(t('team.adminOnlyBody'));
    navigation.goBack();
  }, [navigation]);
  const team = useTeam();
  const sheets = useSheets();
  const form = useAddMember(sheets, team);
  const actions = useMemberActions(team);
  const [isRefreshing, setIsRefreshing] = useState(false);
  const { bottom } = useSafeAreaInsets();

  const { members, reload, unassignedCount } = team;
  const workers = members.filter(({ is_active, role }) => is_active && role !== 'office');

  async function refresh(): Promise<void> {
    setIsRefreshing(true);
    await reload();
    setIsRefreshing(false);
  }
  function showSaved(): void {
    sheets.close();
    void reload();
  }
  return (
    <TitledScreen titleKey="team.title">
      <FlatList
        data={members}
        keyExtractor={({ id }) => id}
        renderItem={({ item }) => (
          <MemberRow member={item} onOpen={(member) => sheets.open('member', { member })} />
        )}
        ListHeaderComponent={
          <View style={styles.buttons}>
            {team.failure && members.length ? (
              <RetryRow action="" message={t('phaseB3.teamDirectoryRetry')} onRetry={() => void reload()} />
            ) : null}
            <Button label={t('team.addMember')} onPress={form.open} />
            <Button
              variant="quiet"
              label={t('menu.timesheets')}
              onPress={() => navigation.navigate('Timesheets')}
            />
            {unassignedCount > 0 && workers.length > 1 ? (
              <Button
                variant="info"
                label={tPlural('team.assignUnassignedBtn', unassignedCount)}
                onPress={() => sheets.open('assign')}
              />
            ) : null}
          </View>
        }
        ListEmptyComponent={<Nobody team={team} />}
        refreshControl={<PullToReload refreshing={isRefreshing} onRefresh={() => void refresh()} />}
        contentContainerStyle={[styles.list, { paddingBottom: bottom + Spacing.lg }]}
      />
      <MemberSheet sheets={sheets} actions={actions} />
      <RateSheet sheets={sheets} onSaved={showSaved} />
      <ColourSheet sheets={sheets} members={members} onSaved={showSaved} />
      <PinSheet sheets={sheets} reload={reload} />
      <AssignSheet sheets={sheets} team={team} people={workers} />
      <AddMemberSheet sheets={sheets} form={form} />
      {/* The key drops what was typed for another member. */}
      <PasswordSheet key={sheets.member?.id} sheets={sheets} />
      <LoginSheet sheets={sheets} ownerEmail={team.ownerEmail} />
      {/* Stays closed until the server can revoke rights at once. */}
      <TeamPermissionsSheet member={null} onClose={sheets.close} />
    </TitledScreen>
  );
}

/** Shown in place of an empty list. */
function Nobody({ team: { isLoaded, failure, reload } }: { team: Team }) {
  const texts = useTextStyles();
  if (failure)
    return (
      <LoadFailed title={t('calendar.crewLoadFailed')} message={failure} onRetry={() => void reload()} />
    );
  if (!isLoaded) return <Loading />;
  return (
    <View style={styles.nobody}>
      <Text style={texts.title}>{t('team.noMembersYet')}</Text>
      <Text style={texts.quiet}>{t('team.noMembersSubtitle')}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  list: { flexGrow: 1, gap: Spacing.sm, padding: Spacing.md },
  buttons: { gap: Spacing.sm, marginBottom: Spacing.sm },
  nobody: { alignItems: 'center', gap: Spacing.sm, padding: Spacing.xl },
});
