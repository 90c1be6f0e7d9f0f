import { Pressable, ScrollView, StyleSheet, Text } from 'react-native';
import { chosenState } from '@/app/ui/chosenState';
import { boldText, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { shortMemberName } from '@/i18n/names';
import type { HomeScope } from '../scope';
import type { HomeView } from '../types';
import type { PersonFilter } from '@/scheduling/runLead';
import { chipCounts, everybodysJobs, type PickPerson } from './people';

interface Props {
  scope: HomeScope;
  view: HomeView;
  onPick: PickPerson;
}

/** Chooses whose jobs the run shows, in a business with crew. */
export function PersonChips({ scope, view, onPick }: Props) {
  const styles = useThemedStyles(makeStyles);
  if (view !== 'run' || !scope.data.crewIds.size) return null;
  const { all, members, unassigned } = chipCounts(
    everybodysJobs(scope),
    scope.data.operatorMap,
    scope.filter,
  );

  function chip(person: PersonFilter, name: string, label: string) {
    const isActive = person === scope.filter;
    return (
      <Pressable
        key={String(person)}
        role="button"
        {...chosenState(isActive)}
        onPress={() => onPick(person, name)}
        style={styles.touch}
      >
        <Text
          style={[
            styles.chip,
            isActive && styles.active,
            person === null && (isActive ? styles.warned : styles.warning),
          ]}
        >
          {label}
        </Text>
      </Pressable>
    );
  }

  return (
    <ScrollView
      horizontal
      showsHorizontalScrollIndicator={false}
      style={styles.row}
      contentContainerStyle={styles.chips}
    >
      {chip(undefined, '', t('home.allCount', { count: all }))}
      {members.map(({ id, name, count }) => chip(id, name, `${shortMemberName(name)} (${count})`))}
      {unassigned || scope.filter === null
        ? chip(null, t('home.unassigned'), `${t('home.unassigned')} (${unassigned})`)
        : null}
    </ScrollView>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: { flexGrow: 0, marginTop: 2 },
    chips: { gap: 6, paddingHorizontal: Spacing.md },
    touch: { minHeight: 48, justifyContent: 'center' },
    chip: {
      ...boldText(15),
      paddingHorizontal: 11,
      paddingVertical: 7,
      borderWidth: 1,
      borderColor: colors.borderStrong,
      borderRadius: 18,
      overflow: 'hidden',
      color: colors.textPrimary,
      backgroundColor: colors.bgCard,
    },
    active: { borderColor: colors.primary, color: colors.bgCard, backgroundColor: colors.primary },
    warned: { borderColor: colors.warningDark },
    warning: { borderColor: colors.warningDark, color: colors.warningText },
  });
