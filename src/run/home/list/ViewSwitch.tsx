import { StyleSheet } from 'react-native';
import { Tabs } from '@/app/ui/Tabs';
import { Spacing } from '@/app/ui/theme';
import type { HomeScope } from '../scope';
import type { HomeView } from '../types';

const VIEWS = [
  ['run', 'phase8.run'],
  ['crew', 'phase8.byCrew'],
] as const;

interface Props {
  scope: HomeScope;
  view: HomeView;
  onChange: (view: HomeView) => void;
}

/** Switches between the day's run and the day by person, in a business with crew. */
export function ViewSwitch({ scope, view, onChange }: Props) {
  if (!scope.data.crewIds.size) return null;
  return <Tabs tabs={VIEWS} selected={view} onSelect={onChange} style={styles.tabs} />;
}

const styles = StyleSheet.create({ tabs: { marginHorizontal: Spacing.md } });
