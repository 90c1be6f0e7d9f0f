import { ScrollView, StyleSheet } from 'react-native';
import { RetryRow } from '@/app/ui/RetryRow';
import { useLoad } from '@/app/ui/useLoad';
import { getCachedBusinessId } from '@/core/identity';
import { loadTeamDirectory } from '@/core/teamDirectory';
import { t } from '@/i18n/messages';
import { shortMemberName } from '@/i18n/names';
import { type MemberFilter, UNASSIGNED } from '../weekSchedule';
import { Pill } from './Pill';

interface Props {
  chosen: MemberFilter;
  onChoose: (filter: MemberFilter) => void;
}

/** Chooses whose jobs the calendar shows. */
export function CrewChips({ chosen, onChoose }: Props) {
  const { data: team = [], failure, reload } = useLoad(loadTeam, []);
  const chip = (filter: MemberFilter, label: string) => (
    <Pill key={filter} label={label} selected={filter === chosen} onPress={() => onChoose(filter)} />
  );
  return (
    <>
      <ScrollView
        horizontal
        showsHorizontalScrollIndicator={false}
        style={styles.scroller}
        contentContainerStyle={styles.chips}
      >
        {chip(null, t('calendar.everyone'))}
        {chip(UNASSIGNED, t('calendar.unassigned'))}
        {team.map(({ user_id, display_name }) =>
          chip(user_id, shortMemberName(display_name) || t('term.crew')),
        )}
      </ScrollView>
      {failure ? (
        <RetryRow message={t('calendar.crewLoadFailed')} onRetry={reload} style={styles.retry} />
      ) : null}
    </>
  );
}

async function loadTeam() {
  const businessId = getCachedBusinessId();
  if (!businessId) throw new Error('Missing business');
  return loadTeamDirectory(businessId, { activeOnly: true, timeoutMs: 8000 });
}

const styles = StyleSheet.create({
  scroller: { flexGrow: 0, flexShrink: 0 },
  chips: { gap: 6, paddingHorizontal: 12 },
  retry: { marginHorizontal: 12 },
});
