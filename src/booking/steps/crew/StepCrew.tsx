import { useRef } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { RetryRow } from '@/app/ui/RetryRow';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import type { CrewOption } from '../../types';
import { StepFooter } from '@/app/ui/StepFooter';
import { StepTitle } from '@/app/ui/StepTitle';
import { Waiting } from '../workload/Notices';
import { jobToPlace, type DaySearch } from '../workload/jobToPlace';
import { CrewRow } from './CrewRow';
import { useCrewScores } from './useCrewScores';

export interface StepCrewProps extends DaySearch {
  operators: readonly CrewOption[];
  selectedCrewId?: string | null;
  /** Also called when the step itself selects the best member. */
  onSelect: (userId: string, bestDay: string) => void;
  onBack: () => void;
  onNext: () => void;
}

/** Who does the job: each member with the day that suits them best. */
export function StepCrew(props: StepCrewProps) {
  const { clientId, operators, homePos, routeDirection, jobId, dayStartTime, selectedCrewId, onSelect } =
    props;
  useLanguage();
  const styles = useThemedStyles(makeStyles);
  const ownChoice = useRef<string>(undefined);
  const { rows, isLoading, hasFailed, retry } = useCrewScores(
    { clientId, job: jobToPlace(props), operators, homePos, routeDirection, jobId, dayStartTime },
    ([best]) => {
      const hasUserChosen = ownChoice.current && ownChoice.current !== selectedCrewId;
      if (!best || hasUserChosen) return;
      ownChoice.current = best.userId;
      onSelect(best.userId, best.bestDay.date);
    },
  );

  return (
    <View style={styles.step}>
      <ScrollView contentContainerStyle={styles.content}>
        <StepTitle title={t('quickAdd.crewTitle')} />
        {hasFailed ? <RetryRow action="" message={t('quickAdd.crewLoadError')} onRetry={retry} /> : null}
        {isLoading ? (
          <Waiting text={t('quickAdd.scoringCrew')} />
        ) : (
          rows.map((member, place) => (
            <CrewRow
              key={member.userId}
              member={member}
              isBest={place === 0}
              isSelected={member.userId === selectedCrewId}
              onPress={() => onSelect(member.userId, member.bestDay.date)}
            />
          ))
        )}
        {isLoading || hasFailed || rows.length ? null : (
          <View style={styles.nobody}>
            <Icon name="people-outline" size={40} color={styles.nobodyText.color} />
            <Text style={styles.nobodyText}>{t('quickAdd.noCrew')}</Text>
          </View>
        )}
      </ScrollView>
      <StepFooter onBack={props.onBack} isDisabled={isLoading || !selectedCrewId} onNext={props.onNext} />
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    step: { flex: 1, backgroundColor: colors.bgCard },
    content: { gap: Spacing.sm, padding: Spacing.md },
    nobody: { alignItems: 'center', gap: Spacing.sm, padding: Spacing.xl },
    nobodyText: { fontSize: 16, lineHeight: 22, color: colors.textSecondary },
  });
