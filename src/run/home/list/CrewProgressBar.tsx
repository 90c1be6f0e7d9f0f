/*
 * Shows how far the whole crew is with the day's jobs as a bar that opens into one row per member.
 * The totals and the rows come from a single `crewProgress` call over everybody's jobs, so they
 * rest on the same data. Tapping a member closes the list and hands the id and name to `onPick`;
 * the only state kept here is whether the bar is open.
 */
import { useState } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { boldText, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { wholeAmount } from '@/core/money';
import { useOfficePermissions } from '@/core/permissions';
import { t } from '@/i18n/messages';
import { shortMemberName } from '@/i18n/names';
import type { HomeScope } from '../scope';
import type { HomeView } from '../types';
import { ProgressTrack } from '../ui/ProgressTrack';
import { crewProgress, everybodysJobs, type PickPerson } from './people';

interface Props {
  scope: HomeScope;
  view: HomeView;
  onPick: PickPerson;
}

/** The team's progress on the viewed day, whoever's run is shown. It expands to each member's progress. */
export function CrewProgressBar({ scope, view, onPick }: Props) {
  const styles = useThemedStyles(makeStyles);
  // The earned amount needs both permissions. With just one of them, the summary falls back to the
  // counts, and the members' rows show no amounts for anyone.
  const { seePay, seeFinances } = useOfficePermissions();
  const [isExpanded, setIsExpanded] = useState(false);
  const { crewIds, operatorMap } = scope.data;
  const { done, total, earned, byOperator } = crewProgress(everybodysJobs(scope), operatorMap);
  // Nothing is drawn outside the run view, without a crew, or on a day without jobs. The hooks
  // have to stay above this return, since React needs them called in the same order on every
  // render.
  if (view !== 'run' || !crewIds.size || !total) return null;

  function pick(id: string, name: string): void {
    // Collapses first, so the list doesn't stay open above the run of the person who was picked.
    setIsExpanded(false);
    onPick(id, name);
  }

  // Icons take their color as a prop, so it is read from the text style to keep both alike in
  // every theme.
  const { color } = styles.text;
  return (
    <View style={styles.bar}>
      <Pressable
        role="button"
        aria-expanded={isExpanded}
        onPress={() => setIsExpanded(!isExpanded)}
        style={styles.row}
      >
        <Icon name="people" size={18} color={color} />
        <Text style={[styles.text, styles.summary]}>
          {seePay && seeFinances
            ? t('home.teamProgress', { done, total, amount: wholeAmount(earned) })
            : t('phase8.progress', { done, total })}
        </Text>
        <Icon name={isExpanded ? 'chevron-up' : 'chevron-down'} size={18} color={color} />
      </Pressable>
      {isExpanded
        ? byOperator.map((member) => (
            <Pressable
              key={member.id}
              role="button"
              aria-label={`${member.name}, ${t('phase8.progress', { done: member.done, total: member.total })}`}
              onPress={() => pick(member.id, member.name)}
              style={styles.row}
            >
              <Text numberOfLines={1} style={[styles.text, styles.name]}>
                {shortMemberName(member.name)}
              </Text>
              <ProgressTrack done={member.done} total={member.total} />
              <Text style={[styles.text, styles.count]}>{`${member.done}/${member.total}`}</Text>
            </Pressable>
          ))
        : null}
    </View>
  );
}

/**
 * The fixed width of `name` makes the progress tracks start at the same place in each row, and
 * `count` reserves room so that short values such as 3/8 don't shift where they end. `row` serves
 * the summary and the members alike, so a change to its height affects both.
 */
const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    bar: { borderBottomWidth: 1, borderBottomColor: colors.border, backgroundColor: colors.bgCard },
    row: {
      minHeight: 48,
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.sm,
      paddingHorizontal: Spacing.md,
    },
    text: { ...boldText(15), color: colors.textPrimary },
    summary: { flex: 1 },
    name: { width: 96 },
    count: { minWidth: 40, textAlign: 'right' },
  });
